/** Converts addresses as people enter them to those that requests need. */
import type { ProtocolName } from "./provider-table.ts";

/** The ends of addresses in examples and consoles, which don't belong to the base address. */
const PASTED: Record<ProtocolName, RegExp> = {
  openai: /\/(chat\/completions|completions|responses|models|embeddings)$/,
  anthropic: /(\/v1)?\/messages$/,
  gemini: /\/models(\/[^/]*)?$/,
};

/** The version in the address, which people often leave out or put in the wrong place. */
const VERSION: Record<ProtocolName, string> = { openai: "/v1", anthropic: "", gemini: "/v1beta" };

/** Matches addresses of the person's own computer or network. */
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
  // Servers in the person's own network rarely have a certificate.
  return (isOwnServer(tidy.replace(/(:\d+)?(\/.*)?$/, "")) ? "http://" : "https://") + tidy;
}

/** The most probable address of a model that doesn't answer at this one. */
export function probableAddress(protocol: ProtocolName, address: string): string | undefined {
  if (protocol === "anthropic") return /\/v1$/.test(address) ? address.slice(0, -"/v1".length) : undefined;
  return /\/v\d/.test(address) ? undefined : address + VERSION[protocol];
}

export function exampleAddress(protocol: ProtocolName): string {
  return `https://api.example.com${VERSION[protocol]}`;
}
