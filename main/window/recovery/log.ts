import { errorMessage } from "../../../shared/index.ts";
import { appendLog, type LogLevel } from "../../base/index.ts";

export function logRecovery(line: string, level: LogLevel = "INFO"): void {
  appendLog(line, level, "recovery");
}

/** Calls an observer. If it throws, that is logged, and the recovery isn't affected. */
export function observed(failure: string, step: () => unknown): void {
  try {
    step();
  } catch (error) {
    logRecovery(`${failure}: ${errorMessage(error)}`, "WARN");
  }
}
