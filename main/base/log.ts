/** The launcher log. It is written unbuffered, since its last lines matter most when the process dies. */
import { appendFileSync, closeSync, mkdirSync, openSync, renameSync, rmSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { getOrCreate, MIB, runUnobserved } from "../../shared/index.ts";
import { resolveLumaroUserDataRoot } from "./data-root.ts";
import { isReleaseRoot, resolveProjectRoot } from "./installation.ts";

export type LogLevel = "INFO" | "WARN" | "ERROR";

const MAX_LOG_SIZE = 10 * MIB;
const KEEP_FILES = 5;
const FILE = "desktop-launcher.log";

/** Whether a checkout's folder can have the log. One that someone else has set up, such as an administrator, can't. */
const isOpen = new Map<string, boolean>();

function canLogIn(folder: string): boolean {
  return getOrCreate(isOpen, folder, () => {
    try {
      mkdirSync(folder, { recursive: true, mode: 0o700 });
      closeSync(openSync(join(folder, FILE), "a", 0o600));
      return true;
    } catch {
      return false;
    }
  });
}

export function logFolder(): string {
  if (process.env.QUORVEL_LOG_DIR) return process.env.QUORVEL_LOG_DIR;
  const root = resolveProjectRoot();
  const inCheckout = join(root, "logs");
  return isReleaseRoot(root) || !canLogIn(inCheckout) ? join(resolveLumaroUserDataRoot(), "logs") : inCheckout;
}

export function logFilePath(): string {
  return join(logFolder(), FILE);
}

/** Writes to the log. This never fails, and redacts nothing: callers keep secrets out of their messages. */
export function appendLog(message: string, level: LogLevel = "INFO", module = "logging"): void {
  try {
    const path = logFilePath();
    runUnobserved(() => mkdirSync(dirname(path), { recursive: true, mode: 0o700 }));
    rotateIfNeeded(path);
    appendFileSync(path, `${[new Date().toISOString(), level, module, message].join(" | ")}\n`, { mode: 0o600 });
  } catch {
    writeToStandardError(`[appendLog failed] ${level}/${module}: ${message}`);
  }
}

/** The last resort when the log can't be written. */
export function writeToStandardError(line: string): void {
  runUnobserved(() => console.error(line));
}

/** The steps are independent, so the next one is tried even if one fails. */
function rotateIfNeeded(path: string): void {
  if ((statSync(path, { throwIfNoEntry: false })?.size ?? 0) < MAX_LOG_SIZE) return;
  runUnobserved(() => rmSync(`${path}.${KEEP_FILES}`));
  for (let age = KEEP_FILES - 1; age >= 1; age--)
    runUnobserved(() => renameSync(`${path}.${age}`, `${path}.${age + 1}`));
  runUnobserved(() => renameSync(path, `${path}.1`));
}

/**
 * Removes the query and the fragment of every address in a text for the log, since they may contain a ticket or a login
 * code.
 */
export function withoutQueries(text: string): string {
  return text.replace(/[^\s"]+/g, (word) => {
    const start = word.search(/[?#]/);
    const isAddress = start >= 0 && (word.lastIndexOf("/", start) >= 0 || word.includes("=", start));
    // In a stack trace, an address is followed by a position, which is kept.
    return isAddress ? word.slice(0, start) + (/:\d+:\d+\)?$/.exec(word)?.[0] ?? "") : word;
  });
}
