import type { ChatMessage, SiteDelivery } from "../../../shared/conversation/index.ts";
import { pagesWrittenIn } from "./slide-pages.ts";

interface Candidate {
  readonly path: string;
  readonly timestamp: number;
  /** In place of a file. */
  readonly site?: SiteDelivery;
}

/** A deck of pages counts by the first that the reply wrote, so that each further page doesn't open it again. */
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
