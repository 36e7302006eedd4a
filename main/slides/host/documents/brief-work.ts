import type { CloseStatus, ContinueAction, QuiesceStatus } from "../../../../pptx-runtime/workspace/index.ts";

const BRIEF_MS = 2000;

/**
 * Waits for short work that can't be cancelled, such as opening a document, or a page that reads a deck after a save.
 * Otherwise the person would be asked about work that ends at once.
 */
export async function waitForBriefWork<Status extends CloseStatus | QuiesceStatus>(
  status: Status,
  lookAgain: (handle: string, action: ContinueAction) => Promise<Status>,
): Promise<Status> {
  if (status.status !== "blocked" || status.operations.some(({ cancellable }) => cancellable)) return status;
  return lookAgain(status.handle, { kind: "wait", timeoutMs: BRIEF_MS });
}
