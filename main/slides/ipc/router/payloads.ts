/** Checks the size and the depth of messages. This comes before all other checks, even that of the sender. */
import { failure, type SlidesIpcResult, type SlidesMethod } from "../../../../pptx-runtime/contract/index.ts";
import { isPlainRecord, MIB } from "../../../../shared/index.ts";
import { PUBLIC_API_LARGE_PAYLOAD_METHODS } from "./method-sets.ts";

const MAX_DEPTH = 16;
const MAX_ITEMS = 100_000;
const MAX_KEYS = 1000;
const MAX_KEY_LENGTH = 256;

const ORDINARY = { maxBytes: 4 * MIB, maxString: 1_000_000 };
const LARGE = { maxBytes: 16 * MIB, maxString: 16 * MIB };
/**
 * The limits for conversations. Each turn sends the whole conversation, which may contain several pictures of 5 MiB in
 * base64.
 */
const CONVERSATION = { maxBytes: 64 * MIB, maxString: 16 * MIB };

export function payloadRefusal(method: SlidesMethod | undefined, payload: unknown): SlidesIpcResult | undefined {
  const isLarge = method !== undefined && PUBLIC_API_LARGE_PAYLOAD_METHODS.has(method);
  const { maxBytes, maxString } = method === "aiStream" ? CONVERSATION : isLarge ? LARGE : ORDINARY;
  const byteLength = payloadByteLength(payload);
  if (byteLength <= maxBytes && isBoundedJson(payload, 0, maxString)) return undefined;
  return isLarge && byteLength > maxBytes && Number.isFinite(byteLength)
    ? failure(
        "PAYLOAD_REQUIRES_STREAMING",
        "The public Slides API is limited to 16 MiB; use the native resource stream",
      )
    : failure("IPC_PAYLOAD_INVALID", "The IPC payload is malformed or too large");
}

/** The size of a value as JSON. Infinite if it can't be converted to JSON. */
export function payloadByteLength(value: unknown): number {
  if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) return value.byteLength;
  try {
    return Buffer.byteLength(JSON.stringify(value));
  } catch {
    return Number.POSITIVE_INFINITY;
  }
}

function isBoundedJson(value: unknown, depth: number, maxString: number): boolean {
  if (depth > MAX_DEPTH) return false;
  if (value === null || typeof value === "boolean") return true;
  if (typeof value === "number") return Number.isFinite(value);
  if (typeof value === "string") return value.length <= maxString;
  const isBounded = (member: unknown) => isBoundedJson(member, depth + 1, maxString);
  if (Array.isArray(value)) return value.length <= MAX_ITEMS && value.every(isBounded);
  if (!isPlainRecord(value)) return false;
  const keys = Object.keys(value);
  return keys.length <= MAX_KEYS && keys.every((key) => key.length <= MAX_KEY_LENGTH && isBounded(value[key]));
}
