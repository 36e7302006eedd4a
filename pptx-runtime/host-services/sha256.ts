import { createHash } from "node:crypto";

/** As 64 lowercase hexadecimal digits; a text is digested as UTF-8. */
export function sha256(content: Uint8Array | string): string {
  return createHash("sha256").update(content).digest("hex");
}

/** Only a digest of exactly this form may become part of a path. */
export function isSha256(value: unknown): value is string {
  return typeof value === "string" && /^[0-9a-f]{64}$/.test(value);
}
