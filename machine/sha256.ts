import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { sha256InTurns } from "../ooxml/index.ts";
import { MIB } from "../shared/index.ts";

/** The digest with 64 lowercase hexadecimal digits. Texts are encoded as UTF-8. */
export function sha256(content: Uint8Array | string): string {
  return createHash("sha256").update(content).digest("hex");
}

export function sha256OfFile(path: string): Promise<string> {
  return sha256InTurns(createReadStream(path, { highWaterMark: MIB }));
}

/** Whether a text has the form of a digest. Only then it may be used in a path. */
export function isSha256(value: unknown): value is string {
  return typeof value === "string" && /^[0-9a-f]{64}$/.test(value);
}
