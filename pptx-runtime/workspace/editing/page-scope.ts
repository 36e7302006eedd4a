/**
 * Checks batches that are bound to one page: their precondition is that page's revision, and they may touch nothing
 * else.
 */
import { slideDurableId } from "../../file/index.ts";
import { isOpName, type OpRecord, opDocumentMutationScope, slideIndexOf, targetOf } from "../../ops/index.ts";
import { invalidRequest, SlidesWorkspaceError } from "../errors.ts";
import type { DocumentSession } from "../session/records.ts";
import { documentOf, type Workspace } from "../session/workspace.ts";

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
 * Returns the revision on which to write a person's edit of one slide, which was planned on what the page showed while
 * others went on editing. That is the present revision if the edit still means the same there. Otherwise it is the old
 * one, which will be refused. Ops that place or remove a whole element need only the slide to exist; all others need it
 * unchanged.
 */
export function revisionForSlideEdit(
  workspace: Workspace,
  accessToken: string,
  planned: number,
  slideIndex: number,
  needs: "place" | "content",
): number {
  const { revision, state, pageVersions } = documentOf(workspace, accessToken);
  const slide = state.opened.deck.slides[slideIndex];
  if (!slide || !pageVersions.isSamePageSince(planned, slideIndex)) return planned;
  return needs === "place" || pageVersions.isUnchangedSince(planned, slideDurableId(slide)) ? revision : planned;
}

/**
 * Like `revisionForSlideEdit`, for an edit that waits until a file is chosen or fetched, while others may add or change
 * slides. The answered function is to be called in the document's turn.
 */
export function revisionOnceChosen(
  workspace: Workspace,
  accessToken: string,
  slideIndices: readonly number[],
  needs: "place" | "content",
): () => number {
  const { revision: planned, state } = documentOf(workspace, accessToken);
  const slideIds = slideIndices.map((index) => durableIdAt(state, index));
  return () => {
    const { revision, state: present, pageVersions } = documentOf(workspace, accessToken);
    const isAsPlanned = slideIds.every(
      (slideId, position) =>
        slideId !== undefined &&
        slideId === durableIdAt(present, slideIndices[position] ?? -1) &&
        (needs === "place" || pageVersions.isUnchangedSince(planned, slideId)),
    );
    return isAsPlanned ? revision : planned;
  };
}

function durableIdAt({ opened }: DocumentSession["state"], index: number): string | undefined {
  const slide = opened.deck.slides[index];
  return slide && slideDurableId(slide);
}

/**
 * Tells whether an op could reach beyond its page. Unknown ops are left to the executor, whose answer lists the
 * existing ones.
 */
function reachesBeyondItsPage(name: string): boolean {
  return isOpName(name) ? opDocumentMutationScope(name) !== "slide" : name === "addSlide";
}
