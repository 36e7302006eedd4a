import { applyMasks, type Mask } from "./masks.ts";

const MASKS: readonly Mask[] = [
  [/\b(?:sk-|AIza|ghp_|secret_)[\w-]{16,}/g, "[REDACTED_API_KEY]"],
  // The scheme is checked with a lookbehind, since searching for it first would take quadratic time in long words.
  [/(:\/\/(?<=[a-z][a-z\d+.-]*:\/\/)[^\s:@/]+:)[^\s@/]+@/gi, "$1[REDACTED_CREDENTIALS]@"],
  [/((?:password|passwd|secret_key|private_key)\s*[:=]\s*)["'][^"']+["']/gi, '$1"[REDACTED_SECURE_TOKEN]"'],
];

/** Removes keys and passwords from a text before it is sent to a model. */
export function sanitizeAgentPayload(text: string): string {
  return applyMasks(text, MASKS);
}
