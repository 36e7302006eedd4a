/** Addresses as people paste them, and as requests need them. */
import type { ProtocolName } from "./provider-table.ts";

/** What examples and consoles show behind the address that is asked for. */
const PASTED: Record<ProtocolName, RegExp> = {
  openai: /\/(chat\/completions|completions|responses|models|embeddings)$/,
  anthropic: /(\/v1)?\/messages$/,
  gemini: /\/models(\/[^/]*)?$/,
};

/** The part that is most often left out, or written where it doesn't belong. */
const VERSION: Record<ProtocolName, string> = { openai: "/v1", anthropic: "", gemini: "/v1beta" };

/** On the person's own machine or network. */
const OWN_SERVER = /^(localhost|127\.|10\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.|\[|[\w-]+$|.*\.(local|lan)$)/;

export function isOwnServer(host: string): boolean {
  return OWN_SERVER.test(host);
}

export function tidyAddress(protocol: ProtocolName, address: string): string {
  const bare = address
    .trim()
    .replace(/[?#].*$/, "")
    .replace(/\/+$/, "");
  const tidy = bare.replace(PASTED[protocol], "").replace(/\/+$/, "");
  if (!tidy || tidy.includes("://")) return tidy;
  // Few servers of one's own have a certificate.
  return (isOwnServer(tidy.replace(/(:\d+)?(\/.*)?$/, "")) ? "http://" : "https://") + tidy;
}

/** Where a model may answer that doesn't answer at this address. Nothing else is as likely. */
export function likelierAddress(protocol: ProtocolName, address: string): string | undefined {
  if (protocol === "anthropic") return /\/v1$/.test(address) ? address.slice(0, -"/v1".length) : undefined;
  return /\/v\d/.test(address) ? undefined : address + VERSION[protocol];
}

export function exampleAddress(protocol: ProtocolName): string {
  return `https://api.example.com${VERSION[protocol]}`;
}
