import { errorMessage } from "../../shared/index.ts";
import { appendLog, type LogLevel } from "../base/index.ts";

export function logMain(message: string, level: LogLevel = "INFO"): void {
  appendLog(`[main] ${message}`, level, "main");
}

/** Runs a step. If it fails, the failure is logged, and everything else continues. */
export async function tryOrLog(what: string, step: () => unknown, level: LogLevel = "WARN"): Promise<void> {
  try {
    await step();
  } catch (error) {
    logMain(`${what} failed: ${errorMessage(error)}`, level);
  }
}
