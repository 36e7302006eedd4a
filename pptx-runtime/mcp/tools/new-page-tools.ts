/** Adds a page and fills it in a single transaction. */
import { z } from "zod";
import { errorCode } from "../../../shared/index.ts";
import { ignoredOpFields, normalizeOpFields } from "../../agent-ops/index.ts";
import { collectNodeInfos, hasText, likeliestTitle } from "../../analysis/index.ts";
import { isGoodbye, isShortGoodbye, missingLine, newPageCommands, planNewPage } from "../../authoring/index.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import type { Written } from "../adapter/writes.ts";
import { auditAddedPage, pagesLeftBlank } from "../framework/audits.ts";
import { createdBy, recordsOf } from "../framework/compact-records.ts";
import { failedMutation, ifAny, ToolRefusal, type ToolResult } from "../framework/results.ts";
import { defineTool, revisionSchema, stableSlideIdSchema } from "../framework/tool.ts";
import { indexOfSlide, type ToolCall } from "../framework/tool-call.ts";
import { asSent } from "../ops/as-sent.ts";
import { MAX_BATCH_OPS, rawOpSchema, UNIT_PARAM_DOC, unitSchema } from "../ops/deck-units.ts";
import { validateComposedOps } from "../ops/vocabulary.ts";
import { withWholePictures } from "../ops/whole-pictures.ts";

const newPageArgs = {
  ops: z
    .array(rawOpSchema)
    .min(1)
    .max(MAX_BATCH_OPS - 1)
    .describe('What fills the page. Omit target.slide. Write the title with setText on target.el "@title".'),
  unit: unitSchema.describe(UNIT_PARAM_DOC),
  expectedRevision: revisionSchema.optional(),
};

const ON_NEW_PAGES = `The page comes in the likeness of its neighbours, with their title, footer, number and logo. Write its title and its running text with setText on target.el "@title" and "@body": these have the deck's fonts, sizes, colours and bullets, so give none. What you leave unwritten is removed. A page that only thanks the audience, or asks for questions, looks like the deck's cover; draw nothing on it yourself. The other ops are those of apply_ops, all aimed at the new page; deck-wide and structural ops are refused, and describe_ops explains unfamiliar fields. Returns the new slideId and the page's layout audit. Pass expectedRevision to be refused if the deck has changed, or omit it when several agents each build a page at once.`;

type NewPageRequest = z.infer<z.ZodObject<typeof newPageArgs>>;

/** The place of the new page. */
interface Placement {
  readonly verb: "append" | "compose";
  anchorIndex(snapshot: DeckSnapshot): number;
}

export const appendSlideTool = defineTool({
  name: "append_slide",
  kind: "write",
  description: `Add a page at the end of the deck, even behind a closing page, and fill it, as one atomic transaction. ${ON_NEW_PAGES}`,
  args: newPageArgs,
  run: (request, call) =>
    addPage(call, request, {
      verb: "append",
      anchorIndex({ slides }) {
        if (slides.length === 0) throw new ToolRefusal("append_slide requires at least one existing page");
        return slides.length - 1;
      },
    }),
});

export const composeSlideTool = defineTool({
  name: "compose_slide",
  kind: "write",
  description: `Insert a page after a given page and fill it, as one atomic transaction. ${ON_NEW_PAGES}`,
  args: { insertAfterSlideId: stableSlideIdSchema, ...newPageArgs },
  run: (request, call) =>
    addPage(call, request, {
      verb: "compose",
      anchorIndex: (snapshot) => indexOfSlide(snapshot, "insertAfterSlideId", request.insertAfterSlideId),
    }),
});

const MAKING_OPS = ["duplicateSlide", "addSlideWithLayout", "addBlankSlide"];

async function addPage(call: ToolCall, request: NewPageRequest, placement: Placement): Promise<ToolResult> {
  const problem = validateComposedOps(request.ops, `${placement.verb}_slide`);
  if (problem) throw new ToolRefusal(problem);
  const { written, notices, ownFrom } = await writePage(call, request, placement);
  const { snapshot } = written;
  const slideId = MAKING_OPS.map((op) => createdBy(op, written)).find(Boolean);
  const slideIndex = snapshot.slideIds.indexOf(slideId ?? "");
  const fields = {
    applied: true,
    pageNumber: slideIndex + 1,
    slideIndex,
    slideId,
    notices: ifAny([
      ...notices,
      ...missingLine(snapshot.slides, slideIndex),
      ...pagesLeftBlank(snapshot, slideIndex),
      ...closingPageBefore(snapshot, slideIndex),
    ]),
    records: recordsOf(written).slice(ownFrom, ownFrom + request.ops.length),
    ignoredFields: ifAny(ignoredOpFields(normalizeOpFields(request.ops))),
    saved: null,
    ...auditAddedPage(snapshot, slideIndex),
  };
  return call.answer(fields, snapshot);
}

/**
 * Tells whether exactly the first and the last page have the layout of a cover, so that the last one closes the deck. If
 * there are more, they begin chapters.
 */
function isSecondCover(slides: DeckSnapshot["slides"]): boolean {
  const covers = [...slides.keys()].filter((at) =>
    slides[at]?.nodes.some((node) => "placeholder" in node && node.placeholder === "ctrTitle"),
  );
  return covers.length === 2 && covers[0] === 0 && covers[1] === slides.length - 1;
}

/** The closing page before a new one. A page that is added at the end is usually meant to come before it. */
function closingPageBefore({ slides, slideIds }: DeckSnapshot, newIndex: number): string[] {
  const slide = slides[newIndex - 1];
  if (!slide || newIndex < 2 || newIndex < slides.length - 1) return [];
  const texts = collectNodeInfos(slide).filter((info) => !info.locked && hasText(info));
  const title = likeliestTitle(texts, slide)?.text.trim() ?? "";
  const { length } = texts.map(({ text }) => text).join("");
  const isLast =
    isGoodbye(title, length) || (isShortGoodbye(title, length) && isSecondCover(slides.slice(0, newIndex)));
  if (!isLast) return [];
  const move = JSON.stringify({ slideId: slideIds[newIndex - 1], toPage: newIndex + 1 });
  const after = JSON.stringify({ insertAfterSlideId: slideIds[newIndex] });
  return [
    `Page ${newIndex} (${JSON.stringify(title)}) looks like the closing page, and now stands before the new one. To have it last again, call move_slide with ${move}, and add further pages by compose_slide with ${after}.`,
  ];
}

/**
 * Writes a new page. It has no id yet, so its ops use its index, which is only valid for the revision that was read. If
 * the caller didn't require a revision and there was another write meanwhile, the page is planned again.
 */
async function writePage(
  call: ToolCall,
  request: NewPageRequest,
  placement: Placement,
): Promise<{ written: Written; notices: string[]; ownFrom: number }> {
  const before = call.readSnapshot();
  const anchor = placement.anchorIndex(before);
  const deck = { slides: before.slides, ...call.readTemplateOf(anchor) };
  const plan = planNewPage(deck, anchor, normalizeOpFields(request.ops));
  const notices = [...plan.notices];
  const { commands, ownFrom } = newPageCommands(
    plan,
    anchor,
    (slideIndex, ids) => call.adapter.copyElements(call.capability, slideIndex, ids),
    (ops) => withWholePictures(call.inDeckUnits(ops, request.unit, before), notices),
  );
  try {
    const { expectedRevision = before.revision } = request;
    const written = asSent(await call.mutate({ commands, expectedRevision }), request.ops, ownFrom);
    if (written.mutation.transaction.applied) return { written, notices, ownFrom };
    throw failedMutation(written, `${placement.verb} transaction failed`);
  } catch (error) {
    if (request.expectedRevision !== undefined || errorCode(error) !== "STALE_REVISION") throw error;
    return writePage(call, request, placement);
  }
}
