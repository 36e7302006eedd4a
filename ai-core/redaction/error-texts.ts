import { errorMessage } from "../../shared/index.ts";
import { applyMasks, type Mask, SPACED_FOLDERS } from "./masks.ts";

const MAX_ERROR_TEXT = 16_384;
/** Anything shorter would mask ordinary words. */
const MIN_SECRET_LENGTH = 4;

const PATH_START = String.raw`(?:[A-Za-z]:\\|/(?:Users|home|var|private|tmp)/)`;
/** Names may have spaces, and quotation marks show where such a path ends. */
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

/** A failure as a page or a log may have it. Providers quote the key that they refuse, so name the one that was sent. */
export function publicAiError(error: unknown, secrets?: readonly string[]): string {
  return redactSensitiveText(errorMessage(error), secrets).slice(0, MAX_ERROR_TEXT);
}
