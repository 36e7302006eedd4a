/**
 * Records socket events, to trace problems of a conversation. To switch this on, store "on" under
 * `quorvel-debug-capture` in either storage, or `{"enabled": true, "size": 200, "ttlMs": 60000, "expiresAt": …}`. Then
 * load the page again, and call `quorvelDebugCapture()` for the recording.
 */
import { z } from "zod";
import { compact } from "../../../shared/index.ts";

const KEY = "quorvel-debug-capture";
const DEFAULT_SIZE = 500;
const DEFAULT_LIFETIME_MS = 30 * 60_000;

const ifValid = <Schema extends z.ZodType>(schema: Schema) => schema.optional().catch(undefined);
const text = ifValid(z.string());
const flag = ifValid(z.boolean());

/** Only these fields are recorded, so that the recording contains nothing that was said. */
const RecordSchema = z.object({
  event: z.string(),
  timestamp: z.number().catch(() => Date.now()),
  threadId: text,
  action: text,
  mode: text,
  reason: text,
  /** The thread on screen, which can be another one than the event's. */
  routeThreadId: text,
  agentId: text,
  messageId: text,
  invocationId: text,
  origin: ifValid(z.enum(["stream", "callback"])),
  isFinal: flag,
  queueLength: ifValid(z.number()),
  queueStatuses: ifValid(
    z.array(z.unknown()).transform((all) => all.filter((s) => typeof s === "string").slice(0, 32)),
  ),
  queuePaused: flag,
  hasActiveInvocation: flag,
});

const SettingSchema = z.object({
  enabled: z.boolean(),
  size: z.int().positive().catch(DEFAULT_SIZE),
  ttlMs: z.number().positive().catch(DEFAULT_LIFETIME_MS),
  expiresAt: z.number().catch(Number.POSITIVE_INFINITY),
});
type Setting = z.infer<typeof SettingSchema>;

let setting: Setting | undefined;
let records: z.infer<typeof RecordSchema>[] = [];

function settingIn(storage: Storage): Setting | undefined {
  try {
    const value = storage.getItem(KEY) ?? "";
    const found = SettingSchema.parse(/^(on|off)$/.test(value) ? { enabled: value === "on" } : JSON.parse(value));
    if (!found.enabled || found.expiresAt > Date.now()) return found;
    storage.removeItem(KEY);
  } catch {
    // An unreadable setting counts as none.
  }
  return undefined;
}

function held(): typeof records {
  const now = Date.now();
  const { ttlMs = 0, expiresAt = 0, size = 0 } = setting ?? {};
  records = now < expiresAt ? records.filter(({ timestamp }) => now - timestamp < ttlMs).slice(-size) : [];
  return records;
}

/** Reads the setting, and returns whether the capture is on. */
export function applyDebugCaptureSetting(): boolean {
  setting = settingIn(sessionStorage) ?? settingIn(localStorage);
  if (setting?.enabled) Object.assign(globalThis, { quorvelDebugCapture: held });
  return setting?.enabled ?? false;
}

export function recordSocketDiagnostic(description: { readonly event: string } & Record<string, unknown>): void {
  if (setting?.enabled) held().push(compact(RecordSchema.parse(description)));
}
