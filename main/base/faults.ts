/** Handles faults of the main process. Each is logged once, and a fatal one also produces a crash report. */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { orElse } from "../../shared/index.ts";
import { errorClassName, type FaultSummary, summarizeFault } from "./fault-summary.ts";
import { appendLog, logFolder, writeToStandardError } from "./log.ts";

type Disposition = "fatal" | "continue";
type RejectionAllowlistEntry = (reason: unknown) => boolean;

export interface MainProcessFaultContext {
  readonly launchId: string | null;
  readonly phase: string | null;
}

interface MainProcessFault {
  readonly source: "uncaughtException" | "unhandledRejection";
  readonly error: unknown;
  readonly disposition: Disposition;
  readonly context?: object;
}

const CRASH_DIR_NAME = "crash";
const MAX_RECORDED_FAULT_KEYS = 256;
const NO_CONTEXT: MainProcessFaultContext = { launchId: null, phase: null };

const recordedErrors = new WeakSet<object>();
const recordedKeys = new Set<string>();
const rejectionAllowlist: RejectionAllowlistEntry[] = [];
let provideContext = () => NO_CONTEXT;
let isBootstrapped = false;

export function setMainProcessFaultContextProvider(provider: () => MainProcessFaultContext): void {
  provideContext = provider;
}

export function registerRejectionAllowlistEntry(entry: RejectionAllowlistEntry): void {
  rejectionAllowlist.push(entry);
}

export function classifyUnhandledRejection(reason: unknown): Disposition {
  return rejectionAllowlist.some((allows) => orElse(() => allows(reason), false)) ? "continue" : "fatal";
}

/** Writes a crash report and returns its path. Unlike all other functions here, it throws if it can't write. */
export function writeCrashReport(error: Error, context: object = {}): string {
  const folder = join(logFolder(), CRASH_DIR_NAME);
  const timestamp = new Date().toISOString();
  const path = join(folder, `${timestamp.replace(/[:.]/g, "")}-${errorClassName(error)}.json`);
  mkdirSync(folder, { recursive: true });
  writeFileSync(
    path,
    JSON.stringify({ timestamp, message: error.message, stack: error.stack ?? "", context }, null, 2),
  );
  return path;
}

/** Records a fault. The caller decides whether to end the process. */
export function recordMainProcessFault({ source, error, disposition, context }: MainProcessFault): void {
  try {
    const summary = summarizeFault(error);
    const { category, messageDigest, stackDigest } = summary;
    if (!isNews(error, [source, category, messageDigest].join("|"))) return;
    const { launchId, phase } = orElse(provideContext, NO_CONTEXT);
    const record = { source, category, disposition, launchId, phase, messageDigest, stackDigest };
    appendLog(`mainProcessFault: ${JSON.stringify(record)}`, "ERROR", "process");
    if (disposition === "continue") return;
    writeCrashReport(toSanitizedCrashError(error, summary), {
      ...context,
      fault: { source, category, launchId, phase },
    });
  } catch {
    writeToStandardError(`[recordMainProcessFault failed] source=${source}`);
  }
}

/** Installs the handlers of the whole process, once. */
export function bootstrap(): void {
  if (isBootstrapped) return;
  isBootstrapped = true;
  const handle = (fault: MainProcessFault) => {
    recordMainProcessFault(fault);
    if (fault.disposition === "fatal") process.exit(1);
  };
  process.on("uncaughtException", (error) => handle({ source: "uncaughtException", error, disposition: "fatal" }));
  process.on("unhandledRejection", (error) =>
    handle({ source: "unhandledRejection", error, disposition: classifyUnhandledRejection(error) }),
  );
}

function isNews(error: unknown, key: string): boolean {
  if (typeof error === "object" && error !== null) {
    if (recordedErrors.has(error)) return false;
    recordedErrors.add(error);
  }
  if (recordedKeys.has(key)) return false;
  const [oldest = ""] = recordedKeys;
  if (recordedKeys.size >= MAX_RECORDED_FAULT_KEYS) recordedKeys.delete(oldest);
  recordedKeys.add(key);
  return true;
}

/**
 * Creates an error of the same class with only the redacted texts of the original, whose cause could contain a secret.
 */
function toSanitizedCrashError(error: unknown, { category, messageDigest, stackDigest }: FaultSummary): Error {
  const sanitized = Object.assign(new Error(messageDigest), { name: category, stack: stackDigest });
  return error instanceof Error ? Object.setPrototypeOf(sanitized, Object.getPrototypeOf(error)) : sanitized;
}
