/**
 * Finds keys and tokens among the values of a connector. People rarely mark them, or mark too many, so they are
 * recognised by their names.
 */
import type { StoredConnector } from "./records.ts";

const CREDENTIAL = /key|token|secret|passw|pwd|auth|credential|cookie/i;
/** The minimum length of values that are hidden. Shorter ones could be ordinary words. */
const MIN_HIDDEN_LENGTH = 8;

export function isCredential(name: string): boolean {
  return CREDENTIAL.test(name);
}

/**
 * Removes credentials from a server's answer. Some servers repeat their keys, as in an error, and neither the model nor
 * the thread's history should have them.
 */
export function hidingCredentials({
  env,
  headers,
}: Pick<StoredConnector, "env" | "headers">): (text: string) => string {
  const values = [...env, ...headers]
    .filter(({ key, sensitive }) => sensitive && isCredential(key))
    // The value is also masked without the preceding "Bearer".
    .flatMap(({ value = "" }) => [value, value.replace(/^\w+ +/, "")])
    .filter((value) => value.length >= MIN_HIDDEN_LENGTH)
    .sort((one, other) => other.length - one.length);
  return (text) => values.reduce((shown, value) => shown.replaceAll(value, "••••"), text);
}
