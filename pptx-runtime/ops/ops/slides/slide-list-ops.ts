/** The ops that add, remove and move slides. */
import { z } from "zod";
import { clamp, isRecord } from "../../../../shared/index.ts";
import {
  addPicture,
  deleteSlide,
  duplicateSlide,
  elementCNvPrId,
  ensureLayoutPart,
  type HeaderFooterState,
  headerFooterEdits,
  insertBlankSlide,
  insertSlideWithLayout,
  type MergeSlideSource,
  mergeSlideFromSource,
  moveSlide,
  type OpenedPptx,
  pasteElements,
  pasteSlide,
  promoteSlideBackground,
  type SlideBundle,
  type SlideModel,
  slideDurableId,
} from "../../../file/index.ts";
import { isFiniteNumber, isNonEmptyText, nullAsAbsent, readField, readText } from "../../fields.ts";
import { GuidedError, needs, refusal } from "../../guided-error.ts";
import { defineOp, type OpOutcome, type OpRecord } from "../../op.ts";
import { resolveElementRefs, resolveSlide } from "../../targets.ts";

const deleteSlideOp = defineOp({
  scope: "deck",
  validate: (op, ctx) => resolveSlide(ctx, op),
  apply({ index }, { opened }, op) {
    if (!deleteSlide(opened, index)) throw refusal(op, `slide ${index} could not be removed`);
    return { before: { index } };
  },
});

const duplicateSlideOp = defineOp({
  scope: "deck",
  validate(op, ctx) {
    const { slide, index } = resolveSlide(ctx, op);
    const { clearText } = op;
    if (!Array.isArray(clearText)) return { index, clearText: clearText === true };
    // A new page that is based on another one keeps the texts that both have in common.
    const ids = resolveElementRefs(op, { slide, index }, clearText);
    const emptied = slide.elements.filter(({ id }) => ids.includes(id));
    return { index, clearText: emptied.flatMap((element) => elementCNvPrId(element) ?? []) };
  },
  apply({ index, clearText }, { opened }, op) {
    const copy = duplicateSlide(opened, index, { clearText });
    if (!copy) throw refusal(op, `slide ${index} could not be duplicated`);
    return { created: [slideDurableId(copy)], after: { index: index + 1 } };
  },
});

const HEADER_FOOTER = nullAsAbsent(
  z.object({
    footer: z.string().nullable(),
    slideNum: z.boolean(),
    date: z.string().nullable(),
    dateField: z.string().optional(),
  }),
);

const readHeaderFooter = (op: OpRecord) => readField(op, "headerFooter", HEADER_FOOTER);

/** Adds the footer of the layout. A new slide has none by default. */
function addHeaderFooter(opened: OpenedPptx, slide: SlideModel, wanted: HeaderFooterState | undefined): void {
  if (!wanted) return;
  const { added } = headerFooterEdits(opened, slide, wanted);
  pasteElements(opened, opened.deck.slides.indexOf(slide), added, { dx: 0, dy: 0 });
}

const addBlankSlideOp = defineOp({
  scope: "deck",
  validate: (op, ctx) => ({ ...resolveSlide(ctx, op), headerFooter: readHeaderFooter(op) }),
  apply({ index, headerFooter }, { opened }, op) {
    const blank = insertBlankSlide(opened, index);
    if (!blank) throw refusal(op, `a blank slide could not be inserted after ${index}`);
    addHeaderFooter(opened, blank, headerFooter);
    return { created: [slideDurableId(blank)], after: { index: index + 1 } };
  },
});

const addSlideWithLayoutOp = defineOp({
  scope: "deck",
  validate: (op, ctx) => ({
    ...resolveSlide(ctx, op),
    layoutPath: readText(op, "layoutPath", '"layoutPath" (a resolved layout part path)'),
    headerFooter: readHeaderFooter(op),
  }),
  apply({ index, slide, layoutPath, headerFooter }, { opened }, op) {
    const partPath = ensureLayoutPart(opened, slide, layoutPath);
    const added = insertSlideWithLayout(opened, index, partPath);
    if (!added) throw refusal(op, `layout "${layoutPath}" was not found`);
    addHeaderFooter(opened, added, headerFooter);
    return { created: [slideDurableId(added)], after: { index: index + 1 } };
  },
});

type SlidePaste = { readonly afterIndex: number } & ({ readonly png: string } | { readonly bundle: SlideBundle });

const pasteSlideOp = defineOp({
  scope: "deck",
  validate(op): SlidePaste {
    if (!isFiniteNumber(op.afterIndex)) throw needs(op, '"afterIndex": the slide index to paste after');
    const afterIndex = Math.trunc(op.afterIndex);
    const { mode, png, bundle } = op;
    if (mode === "picture") {
      if (isNonEmptyText(png)) return { afterIndex, png };
      throw new GuidedError('op "pasteSlide" mode "picture" needs "png": base64 slide bitmap.');
    }
    if (!isSlideBundle(bundle)) throw needs(op, '"bundle": a copied slide bundle');
    return { afterIndex, bundle };
  },
  apply(paste, { opened }, op) {
    if ("png" in paste) return pasteBitmap(op, opened, paste.afterIndex, paste.png);
    const pasted = pasteSlide(opened, paste.afterIndex, paste.bundle, { keepSourceFormatting: op.mode === "source" });
    if (!pasted) throw refusal(op, "the copied slide could not be pasted");
    return { after: { index: opened.deck.slides.findIndex(({ path }) => path === pasted.path) } };
  },
});

/** Recognises a bundle by its fields alone, since bundles are only made in this process, by copying a slide. */
function isSlideBundle(value: unknown): value is SlideBundle {
  return isRecord(value) && typeof value.slideXml === "string" && Array.isArray(value.rels) && isRecord(value.parts);
}

/** Pastes a picture onto an existing slide. No slide is created. */
function pasteBitmap(op: OpRecord, opened: OpenedPptx, afterIndex: number, png: string): OpOutcome {
  const { slides, size } = opened.deck;
  const index = clamp(afterIndex, 0, slides.length - 1);
  const slide = slides[index];
  if (!slide) throw refusal(op, "no anchor slide for the bitmap");
  const bytes = Buffer.from(png, "base64");
  const offset = { x: 0, y: 0, cx: size.cx, cy: size.cy };
  const picture = bytes.length > 0 && addPicture(opened, slide, { bytes, ext: "png", offset });
  if (!picture) throw refusal(op, "the slide bitmap could not be placed");
  return { created: [picture.id], after: { index } };
}

/** Inserts a page that was generated outside the deck. */
const insertSlidePptxOp = defineOp({
  scope: "deck",
  validate(op, { opened }) {
    const { source, replace } = op;
    if (!isMergeSource(source)) throw needs(op, '"source": an extracted single-slide pptx (main-process payload)');
    const count = opened.deck.slides.length;
    const at = op.at ?? count;
    if (!isFiniteNumber(at) || !Number.isInteger(at) || at < 0 || at > count)
      throw refusal(op, `"at" is out of range (0-${count})`);
    if (replace && at === count) throw refusal(op, '"replace" needs "at" pointing at an existing slide');
    return { source, at, count };
  },
  apply({ source, at, count }, { opened }, op) {
    const slide = mergeSlideFromSource(opened, source);
    if (!slide) throw refusal(op, "the source page could not be merged");
    promoteSlideBackground(slide, opened.deck.size);
    if (at < count && !moveSlide(opened, count, at)) throw refusal(op, "positioning the new page failed");
    if (op.replace && !deleteSlide(opened, at + 1)) throw refusal(op, "removing the replaced page failed");
    return { created: [slideDurableId(slide)], after: { index: at } };
  },
});

/** Recognises a merge source, which is only made in this process, like a bundle. */
function isMergeSource(value: unknown): value is MergeSlideSource {
  return isRecord(value) && typeof value.slideXml === "string";
}

const moveSlideOp = defineOp({
  scope: "deck",
  validate(op, ctx) {
    const { index } = resolveSlide(ctx, op);
    if (!isFiniteNumber(op.to)) throw needs(op, '"to": a slide index');
    return { index, to: op.to };
  },
  apply({ index, to }, { opened }, op) {
    if (!moveSlide(opened, index, to)) throw refusal(op, `cannot move slide ${index} to ${to}`);
    return { before: { index }, after: { index: to } };
  },
});

export const SLIDE_LIST_OPS = {
  deleteSlide: deleteSlideOp,
  duplicateSlide: duplicateSlideOp,
  addBlankSlide: addBlankSlideOp,
  addSlideWithLayout: addSlideWithLayoutOp,
  pasteSlide: pasteSlideOp,
  insertSlidePptx: insertSlidePptxOp,
  moveSlide: moveSlideOp,
};
