import { applyMasks, type Mask } from "./masks.ts";

const MASKS: readonly Mask[] = [
  [/\b(?:sk-|AIza|ghp_|secret_)[\w-]{16,}/g, "[REDACTED_API_KEY]"],
  // The scheme is looked at from behind: searching for it first would take quadratic time in a long word.
  [/(:\/\/(?<=[a-z][a-z\d+.-]*:\/\/)[^\s:@/]+:)[^\s@/]+@/gi, "$1[REDACTED_CREDENTIALS]@"],
  [/((?:password|passwd|secret_key|private_key)\s*[:=]\s*)["'][^"']+["']/gi, '$1"[REDACTED_SECURE_TOKEN]"'],
];

/** Keeps keys and passwords that somebody typed or pasted from reaching a model. */
export function sanitizeAgentPayload(text: string): string {
  return applyMasks(text, MASKS);
}
