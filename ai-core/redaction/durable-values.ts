/** Prepares values for being stored: secrets, capabilities and local paths are removed, and all sizes are limited. */
import type { JsonValue } from "../messages.ts";
import { applyMasks, type Mask, SPACED_FOLDERS } from "./masks.ts";
import { sanitizeAgentPayload } from "./payloads.ts";

const DEFAULTS = { maxDepth: 8, maxStringChars: 16_384, maxArrayItems: 256, maxObjectKeys: 256 };

const TRUNCATED = "[redacted:truncated]";
const CAPABILITY = "[redacted:capability]";
const PATH = "[redacted:absolute-path]";

const SECRET_KEY = /api.?key|password|passwd|secret|authorization|cookie|access.?token|refresh.?token|private.?key/i;
const CAPABILITY_KEY = /(?:handle|capability|drop.?token|media.?ref|attachment.?ref|preview.?id|path.?token)$/i;
const UNIX_ROOT = "/(?:Users|home|tmp|var|private|Volumes|mnt|opt|etc)/";
const ABSOLUTE_PATH = new RegExp(String.raw`^(?:${UNIX_ROOT}|[A-Za-z]:\\)`);

const MASKS: readonly Mask[] = [
  [/\bBearer\s+[\w.~+/=-]{6,}/gi, "Bearer [redacted:credential]"],
  [/\b(?:Set-)?Cookie\s*[:=]\s*[^\r\n]*/gi, "[redacted:cookie]"],
  [/\bquorvel-ai-media:[^\s"'<>]*/gi, "[redacted:media-ref]"],
  [/\b(?:attachment|drop|preview|path)-(?:handle|capability|token|ref):[^\s"'<>]*/gi, CAPABILITY],
  [new RegExp(String.raw`(?<!\w)${SPACED_FOLDERS}[^\s"'<>]*`, "g"), PATH],
  [new RegExp(String.raw`(?<=^|[\s("'=])${UNIX_ROOT}[^\s"'<>]*`, "g"), PATH],
];

export function redactDurableValue(value: unknown, limits: Partial<typeof DEFAULTS> = {}): JsonValue {
  const { maxDepth, maxStringChars, maxArrayItems, maxObjectKeys } = { ...DEFAULTS, ...limits };
  const visited = new Set<object>();

  function visit(value: unknown, depth: number, key = ""): JsonValue {
    if (depth > maxDepth) return "[redacted:depth]";
    if (value === null || typeof value === "boolean") return value;
    if (typeof value === "number") return Number.isFinite(value) ? value : "[redacted:number]";
    if (typeof value === "string") return maskByKey(key, value) ?? sanitizeString(value, maxStringChars);
    if (typeof value === "bigint") return String(value);
    if (typeof value !== "object") return "[redacted:unsupported]";
    if (visited.has(value)) return "[redacted:cycle]";
    visited.add(value);
    if (Array.isArray(value)) {
      const items = Array.from(value.slice(0, maxArrayItems), (item) => visit(item, depth + 1));
      return value.length > maxArrayItems ? [...items, TRUNCATED] : items;
    }
    const members = Object.entries(value);
    const kept = members.slice(0, maxObjectKeys).map(([name, member]) => [name, visit(member, depth + 1, name)]);
    return Object.fromEntries(members.length > maxObjectKeys ? [...kept, ["__quorvelRedacted", TRUNCATED]] : kept);
  }

  return visit(value, 0);
}

function maskByKey(key: string, text: string): string | undefined {
  if (SECRET_KEY.test(key)) return "[redacted:secret]";
  if (CAPABILITY_KEY.test(key)) return CAPABILITY;
  return /path$/i.test(key) && ABSOLUTE_PATH.test(text) ? PATH : undefined;
}

function sanitizeString(text: string, maxChars: number): string {
  const masked = applyMasks(sanitizeAgentPayload(text.replace(/https?:\/\/[^\s"'<>]*/gi, bareUrl)), MASKS);
  return masked.length > maxChars ? masked.slice(0, maxChars) + TRUNCATED : masked;
}

function bareUrl(address: string): string {
  if (!URL.canParse(address)) return "[redacted:url]";
  const { origin, pathname } = new URL(address);
  return origin + pathname;
}
