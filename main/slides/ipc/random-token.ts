import { randomBytes } from "node:crypto";

export function randomToken(prefix: string, byteCount: number): string {
  return `${prefix}:${randomBytes(byteCount).toString("base64url")}`;
}
