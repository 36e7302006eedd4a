import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { pagesWrittenIn } from "./slide-pages.ts";

interface Candidate {
  readonly path: string;
  readonly timestamp: number;
}

/** A deck of pages counts by the first that the reply wrote, so that each further page doesn't open it again. */
function candidatesOf(message: ChatMessage, projectPath: string): Candidate[] {
  if (message.type !== "assistant") return [];
  const events = message.extra?.sendFileReady?.events;
  if (events) return events.flatMap(({ paths: [path], timestamp }) => (path ? { path, timestamp } : []));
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
