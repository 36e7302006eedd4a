import { boundedText } from "../bounded-text.ts";
import type { PinnedAiNetworkEgress } from "./egress.ts";

export const MAX_URL_LENGTH = 4096;

/** Checks addresses that a model has chosen. They are checked again when they are requested. */
export async function requirePublicUrls(
  egress: PinnedAiNetworkEgress,
  urls: readonly string[],
  label: string,
  max: number,
): Promise<void> {
  if (urls.length > max) throw new TypeError(`${label} must be an array of at most ${max} URLs`);
  for (const url of urls) {
    const isPublic = await egress.isPublicHttps(boundedText(url, label, MAX_URL_LENGTH));
    if (!isPublic) throw new TypeError(`${label} contains a non-public HTTPS URL`);
  }
}
