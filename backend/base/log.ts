import { redactSensitiveText } from "../../ai-core/index.ts";

/** To standard error, which the supervisor keeps. */
export function logFailure(what: string, error: unknown): void {
  const detail = error instanceof Error ? (error.stack ?? error.message) : String(error);
  console.error(`[backend] ${what}: ${redactSensitiveText(detail)}`);
}
