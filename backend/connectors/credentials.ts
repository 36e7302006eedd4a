/** Keys and tokens among a connector's values. People seldom mark what they import, and otherwise mark too much, so the name tells. */
import type { StoredConnector } from "./records.ts";

const CREDENTIAL = /key|token|secret|passw|pwd|auth|credential|cookie/i;
/** Anything shorter would take ordinary words away. */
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
