import type { ChatMessage, SiteDelivery } from "../../../shared/conversation/index.ts";
import { pagesWrittenIn } from "./slide-pages.ts";

interface Candidate {
  readonly path: string;
  readonly timestamp: number;
  /** The delivered site. Absent for a file. */
  readonly site?: SiteDelivery;
}

/**
 * The deliveries of a reply. A deck of HTML pages counts by its first page only, or each further page would open it
 * again.
 */
function candidatesOf(message: ChatMessage, projectPath: string): Candidate[] {
  if (message.type !== "assistant") return [];
  const { sendFileReady, siteDelivery = [] } = message.extra ?? {};
  const sites = siteDelivery.map((site) => ({ path: site.appId, timestamp: site.timestamp, site }));
  const files = sendFileReady?.events.flatMap(({ paths: [path], timestamp, metadata }) =>
    path && !metadata?.isQuiet ? { path, timestamp } : [],
  );
  if (files?.length || sites.length > 0) return [...(files ?? []), ...sites];
  const [page] = pagesWrittenIn(message, projectPath);
  return page ? [{ path: page.htmlPath, timestamp: page.updatedAt }] : [];
}

export function latestFileDelivery(messages: readonly ChatMessage[], projectPath: string): Candidate | undefined {
  let latest: Candidate | undefined;
  for (const candidate of messages.flatMap((message) => candidatesOf(message, projectPath))) {
    if (!latest || candidate.timestamp >= latest.timestamp) latest = candidate;
  }
  return latest;
}
