import { errorMessage } from "../../shared/index.ts";
import { applyMasks, type Mask, SPACED_FOLDERS } from "./masks.ts";

const MAX_ERROR_TEXT = 16_384;
/** Shorter secrets are not masked, since they could be parts of ordinary words. */
const MIN_SECRET_LENGTH = 4;

const PATH_START = String.raw`(?:[A-Za-z]:\\|/(?:Users|home|var|private|tmp)/)`;
/** A path in quotation marks, which may contain spaces. */
const QUOTED_PATH = String.raw`(?<=(["']))${PATH_START}[^:*?"'<>|\r\n]*(?=\1)`;

const MASKS: readonly Mask[] = [
  [/\bBearer\s+[^\s"']+/gi, "Bearer [REDACTED]"],
  [/\b(?:sk|brw|api[_-]?key)[-_:=][a-z\d._~-]{4,}/gi, "[REDACTED]"],
  [new RegExp(String.raw`${QUOTED_PATH}|(?:${SPACED_FOLDERS}|${PATH_START})[^\s"']*`, "g"), "[PATH]"],
];

export function redactSensitiveText(text: string, secrets: readonly string[] = []): string {
  const known = secrets.filter((secret) => secret.length >= MIN_SECRET_LENGTH);
  return applyMasks(
    known.reduce((masked, secret) => masked.replaceAll(secret, "[REDACTED]"), text),
    MASKS,
  );
}

/**
 * The message of an error for pages and logs. `secrets` should have the key that was sent, since providers quote keys
 * that they refuse.
 */
export function publicAiError(error: unknown, secrets?: readonly string[]): string {
  return redactSensitiveText(errorMessage(error), secrets).slice(0, MAX_ERROR_TEXT);
}
