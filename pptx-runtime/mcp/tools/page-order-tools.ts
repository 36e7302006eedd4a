/** Copies, moves and deletes pages by their ids. */
import { z } from "zod";
import { compact, errorCode } from "../../../shared/index.ts";
import { collectNodeInfos, hasText } from "../../analysis/index.ts";
import { emptiedCopyOps, pageTitles, sharedElements, tagOfOldSection, withPagesMoved } from "../../authoring/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import { auditNewPage, deltaAudit } from "../framework/audits.ts";
import { createdBy, recordsOf } from "../framework/compact-records.ts";
import { fail, ifAny } from "../framework/results.ts";
import { defineTool, revisionSchema, stableSlideIdSchema } from "../framework/tool.ts";
import { indexOfSlide, type ToolCall } from "../framework/tool-call.ts";

/** Names for each page of `after` the index that it had before. A copy has that of the page `copied`. */
function orderOf(before: DeckSnapshot, { slideIds }: DeckSnapshot, copied = ""): number[] {
  return slideIds.map((id) => before.slideIds.indexOf(before.slideIds.includes(id) ? id : copied));
}

/**
 * Updates typed page numbers, which would otherwise be moved with their pages. `after` has the pages in their new order.
 */
async function withNumbersKept(
  call: ToolCall,
  before: DeckSnapshot,
  after: DeckSnapshot,
  { copied = "", continuesLastStep = true } = {},
): Promise<DeckSnapshot> {
  const commands = withPagesMoved(before.slides, orderOf(before, after, copied));
  if (commands.length === 0) return after;
  try {
    const request = { commands, isolation: "per_op", expectedRevision: after.revision, continuesLastStep } as const;
    return (await call.mutate(request)).snapshot;
  } catch (error) {
    if (errorCode(error) !== "STALE_REVISION") throw error;
    // Other writers may have moved pages meanwhile.
    return withNumbersKept(call, before, call.readSnapshot(), { copied, continuesLastStep: false });
  }
}

const MAX_PREVIEW_LENGTH = 40;
/** The types of elements that are content. Everything else is more likely to be part of the design. */
const CONTENT_TYPES = ["chart", "picture", "table", "media"];

/** Lists the empty placeholders of a copied page, and the remaining content of the original. */
function leftToFill(source: DeckSnapshot, sourceIndex: number, copied: DeckSnapshot, slideIndex: number) {
  const [from, to] = [source.slides[sourceIndex], copied.slides[slideIndex]];
  if (!from || !to) return {};
  const infos = collectNodeInfos(to).filter(({ locked }) => !locked);
  const title = pageTitles(source.slides)[sourceIndex]?.id;
  const emptied = collectNodeInfos(from).flatMap(({ id, groupId, text, ...info }) => {
    const isEmptied = hasText({ id, text, ...info }) && infos.some((copy) => copy.id === id && !hasText(copy));
    const had = text.replace(/\s+/g, " ").trim().slice(0, MAX_PREVIEW_LENGTH);
    return isEmptied ? compact({ elementId: id, group: groupId, had, isTitle: id === title || undefined }) : [];
  });
  const shared = sharedElements(copied.slides, slideIndex).map(({ id }) => id);
  const kept = infos.filter(({ id, type }) => CONTENT_TYPES.includes(type) && !shared.includes(id));
  const names = kept.map(({ id, type }) => `${id} (${type})`).join(", ");
  const notice = `The copy still shows what page ${sourceIndex + 1} does: ${names}. Replace or delete what doesn't belong to the new page.`;
  return { emptied: ifAny(emptied), notices: ifAny(kept.length > 0 ? [notice] : []) };
}

export const duplicateSlideTool = defineTool({
  name: "duplicate_slide",
  kind: "write",
  description:
    "Copy one page to just after itself, as one undoable step, and return the copy's slideId. To add a page in the style of an existing one, set clearText and then fill the copy with focused edits.",
  args: {
    sourceSlideId: stableSlideIdSchema,
    clearText: z
      .boolean()
      .optional()
      .describe("true empties the text, that of tables too. Footer, page number, layout, pictures and charts stay."),
    expectedRevision: revisionSchema.optional(),
  },
  async run({ sourceSlideId, clearText, expectedRevision }, call) {
    const before = call.readSnapshot();
    const sourceIndex = indexOfSlide(before, "sourceSlideId", sourceSlideId);
    const commands = clearText
      ? emptiedCopyOps(before.slides, sourceIndex)
      : [{ op: "duplicateSlide", target: { slide: sourceSlideId } }];
    // A plan is based on the deck as it was read, so it requires that revision.
    const revision = expectedRevision ?? (clearText ? before.revision : undefined);
    const written = await call.commit({ commands, expectedRevision: revision }, "duplicate transaction failed");
    const snapshot = clearText
      ? written.snapshot
      : await withNumbersKept(call, before, written.snapshot, { copied: sourceSlideId });
    const slideId = createdBy("duplicateSlide", written);
    const slideIndex = snapshot.slideIds.indexOf(slideId ?? "");
    if (slideIndex < 0) return fail("duplicate transaction committed but the copied page was not found");
    const page = { sourceSlideId, pageNumber: slideIndex + 1, slideIndex, slideId };
    const rest = clearText ? leftToFill(before, sourceIndex, snapshot, slideIndex) : {};
    const audit = auditNewPage(snapshot, slideIndex);
    return call.answer(
      { applied: true, ...page, ...rest, records: recordsOf(written), saved: null, ...audit },
      snapshot,
    );
  },
});

export const moveSlideTool = defineTool({
  name: "move_slide",
  kind: "write",
  description:
    "Move one page to another position, as one undoable step; its content and geometry stay as they are. Use this rather than the raw move op.",
  args: {
    slideId: stableSlideIdSchema,
    toPage: z.int().min(1).describe("The page number it will have, counted from 1."),
    expectedRevision: revisionSchema.optional(),
  },
  async run({ slideId, toPage, expectedRevision }, call) {
    const before = call.readSnapshot();
    const fromPage = indexOfSlide(before, "slideId", slideId) + 1;
    const pageCount = before.slides.length;
    if (toPage > pageCount) return fail(`toPage ${toPage} is outside the current deck (P1–P${pageCount}).`);
    if (toPage === fromPage) {
      return call.answer({ applied: false, unchanged: true, pageNumber: toPage, slideId, saved: null }, before);
    }
    const commands = [{ op: "moveSlide", target: { slide: slideId }, to: toPage - 1 }];
    const written = await call.commit({ commands, expectedRevision }, "move transaction failed");
    const snapshot = await withNumbersKept(call, before, written.snapshot);
    const slideIndex = snapshot.slideIds.indexOf(slideId);
    if (slideIndex < 0) return fail("move transaction committed but the moved page was not found");
    const page = { fromPage, pageNumber: slideIndex + 1, slideIndex, slideId };
    const notices = ifAny(tagOfOldSection(before.slides, orderOf(before, snapshot), slideIndex));
    const audit = deltaAudit(snapshot, [slideIndex], call.asFound(before));
    return call.answer(
      { applied: true, ...page, notices, records: recordsOf(written), saved: null, ...audit },
      snapshot,
    );
  },
});

export const deleteSlideTool = defineTool({
  name: "delete_slide",
  kind: "write",
  description:
    "Delete one page, as one undoable step. First confirm its stable slideId and the neighbouring pages that are to stay. A deck's only page is never deleted. Use this rather than the raw delete op.",
  args: { slideId: stableSlideIdSchema, expectedRevision: revisionSchema.optional() },
  async run({ slideId, expectedRevision }, call) {
    const before = call.readSnapshot();
    const deletedPageNumber = indexOfSlide(before, "slideId", slideId) + 1;
    if (before.slides.length <= 1) return fail("delete_slide refuses to leave the deck without pages.");
    const commands = [{ op: "deleteSlide", target: { slide: slideId } }];
    const written = await call.commit({ commands, expectedRevision }, "delete transaction failed");
    const snapshot = await withNumbersKept(call, before, written.snapshot);
    const pages = { deletedSlideId: slideId, deletedPageNumber, remainingPages: snapshot.slides.length };
    return call.answer({ applied: true, ...pages, records: recordsOf(written), saved: null }, snapshot);
  },
});
