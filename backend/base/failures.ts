import { redactSensitiveText } from "../../ai-core/index.ts";
import { errorCode, errorMessage, isOneOf } from "../../shared/index.ts";

/** Logs a failure to standard error, which the supervisor stores. */
export function logFailure(what: string, error: unknown): void {
  const detail = error instanceof Error ? (error.stack ?? error.message) : String(error);
  console.error(`[backend] ${what}: ${redactSensitiveText(detail)}`);
}

/**
 * Whether an error means that the disk is full. The database reports other problems of the disk in the same way, so
 * these count as well.
 */
export function isDiskFull(error: unknown): boolean {
  return isOneOf(errorCode(error), ["ENOSPC", "EDQUOT"]) || /disk I\/O error|disk is full/.test(errorMessage(error));
}
