/**
 * Checks batches that are bound to one page: their precondition is that page's revision, and they may touch nothing
 * else.
 */
import { isOpName, type OpRecord, opDocumentMutationScope, slideIndexOf, targetOf } from "../../ops/index.ts";
import { invalidRequest, SlidesWorkspaceError } from "../errors.ts";
import type { DocumentSession } from "../session/records.ts";

export interface PageScope {
  /** The slide's durable id. */
  readonly slideId: string;
  readonly expectedSlideRevision: number;
}

export function assignedPageIndex({ state }: DocumentSession, slideId: string): number {
  const index = slideIndexOf(state.opened, slideId);
  if (index === undefined) throw new SlidesWorkspaceError("SLIDE_NOT_FOUND", "The assigned page was deleted");
  return index;
}

/** Checks the ops, and directs each to the page by its id. */
export function validatePageMutation(
  document: DocumentSession,
  { slideId, expectedSlideRevision }: PageScope,
  commands: readonly OpRecord[],
): OpRecord[] {
  const index = assignedPageIndex(document, slideId);
  const current = document.pageVersions.revisionOf(slideId);
  if (current !== expectedSlideRevision) {
    const message = `Expected page revision ${expectedSlideRevision}, current page revision is ${current}; re-read this page`;
    throw new SlidesWorkspaceError("STALE_SLIDE_REVISION", message);
  }
  return commands.map((command) => {
    const target = targetOf(command);
    if (target.part || reachesBeyondItsPage(command.op) || (target.slide !== slideId && target.slide !== index)) {
      throw invalidRequest("Translation accepts page-local operations on the assigned page only");
    }
    return { ...command, target: { ...target, slide: slideId } };
  });
}

/**
 * Tells whether an op could reach beyond its page. Unknown ops are left to the executor, whose answer lists the
 * existing ones.
 */
function reachesBeyondItsPage(name: string): boolean {
  return isOpName(name) ? opDocumentMutationScope(name) !== "slide" : name === "addSlide";
}
