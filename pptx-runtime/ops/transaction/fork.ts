/**
 * Copies an opened deck, so that a list of ops can change the copy without changing the original. Only the records that
 * these ops change are copied, so the cost of an edit doesn't depend on the deck's size.
 */
import { deepCopy, getOrCreate } from "../../../shared/index.ts";
import {
  elementSpid,
  matchesElementRef,
  type OpenedPptx,
  type SlideElement,
  type SlideModel,
} from "../../file/index.ts";
import { isOpRecord, type OpRecord, targetOf } from "../op.ts";
import { opDocumentMutationScope } from "../registry.ts";
import { slideIndexOf, targetedPart } from "../targets.ts";

/** The ops for dragging, inserting and deleting. They only change the elements that they move. */
const INTERACTIVE_OPS: ReadonlySet<string> = new Set(["addElement", "deleteElement", "setTransform"]);

/** Texts are immutable, and decorations are only ever replaced as a whole, so both stay shared. */
export function cloneSlide({ decorations, ...own }: SlideModel): SlideModel {
  const copy = deepCopy(own);
  return decorations ? { ...copy, decorations } : copy;
}

/** A copy that any op may write into. Part bytes and font faces are shared. */
export function cloneOpened(opened: OpenedPptx): OpenedPptx {
  return withSlides(opened, opened.deck.slides.map(cloneSlide));
}

/** Whether each op writes into the one slide that it names, and into no other slide, master or layout. */
export function opsStayOnTheirSlides(ops: readonly unknown[]): boolean {
  return ops.filter(isOpRecord).every((op) => opDocumentMutationScope(op.op) === "slide" && !targetedPart(op));
}

/** A copy that these ops can change. For further ops, another copy is needed. */
export function forkOpenedForOps(opened: OpenedPptx, ops: readonly unknown[]): OpenedPptx {
  if (ops.filter(isOpRecord).every(writesIntoNoSlide)) return withSlides(opened, opened.deck.slides.slice());
  if (!opsStayOnTheirSlides(ops)) return cloneOpened(opened);
  const slides = opened.deck.slides.slice();
  for (const [index, slideOps] of opsBySlide(opened, ops)) {
    const slide = slides[index];
    if (slide)
      slides[index] = canForkInteractiveSlide(slideOps) ? forkInteractiveSlide(slide, slideOps) : cloneSlide(slide);
  }
  return withSlides(opened, slides);
}

/** Copies the parsed masters and layouts that the ops address. The others are shared. */
export function forkPartsForOps(
  parts: ReadonlyMap<string, SlideModel>,
  ops: readonly unknown[],
): Map<string, SlideModel> {
  const addressed = new Set(ops.filter(isOpRecord).map(targetedPart));
  return new Map([...parts].map(([path, part]) => [path, addressed.has(path) ? cloneSlide(part) : part]));
}

/**
 * Whether the op changes no existing slide. A slide that is pasted as a picture is added to an existing one, and an
 * element that any op names gets a creation id.
 */
function writesIntoNoSlide(op: OpRecord): boolean {
  return opDocumentMutationScope(op.op) === "deck" && op.mode !== "picture" && targetOf(op).el === undefined;
}

function canForkInteractiveSlide(ops: readonly OpRecord[]): boolean {
  return ops.every(
    (op) => INTERACTIVE_OPS.has(op.op) && !("group" in op) && !targetOf(op).group && op.resizeTableGrid !== true,
  );
}

/** Copies a slide with its element list, and the frames of the elements that move and of their connectors. */
function forkInteractiveSlide(slide: SlideModel, ops: readonly OpRecord[]): SlideModel {
  const written = new Set(ops.flatMap((op) => elementsWrittenBy(op, slide, ops)));
  return {
    ...slide,
    elements: slide.elements.map((element) => (written.has(element) ? withOwnFrame(element) : element)),
  };
}

function elementsWrittenBy(op: OpRecord, { elements }: SlideModel, batch: readonly OpRecord[]): SlideElement[] {
  const ref = targetOf(op).el;
  if (op.op === "deleteElement" || typeof ref !== "string") return [];
  // All matching elements are used, since an earlier op may delete the first. Every op gives its target a creation id.
  const targets = elements.filter((element) => matchesElementRef(element, ref));
  if (op.op !== "setTransform") return targets;
  // A new element can get the shape id of a deleted one, to which a connector may still refer.
  const mayMoveNewElement = targets.length === 0 && batch.some((other) => other.op === "addElement");
  const moved = new Set(targets.map(elementSpid));
  const follows = (element: SlideElement) => gluedShapeIds(element).some((id) => mayMoveNewElement || moved.has(id));
  return [...targets, ...elements.filter(follows)];
}

function gluedShapeIds(element: SlideElement): number[] {
  if (!("connection" in element)) return [];
  return [element.connection?.start, element.connection?.end].flatMap((end) => end?.id ?? []);
}

function withOwnFrame(element: SlideElement): SlideElement {
  return { ...element, anchor: deepCopy(element.anchor), transform: deepCopy(element.transform) };
}

function opsBySlide(opened: OpenedPptx, ops: readonly unknown[]): Map<number, OpRecord[]> {
  const bySlide = new Map<number, OpRecord[]>();
  for (const op of ops.filter(isOpRecord)) {
    const index = slideIndexOf(opened, targetOf(op).slide);
    if (index !== undefined) getOrCreate(bySlide, index, () => []).push(op);
  }
  return bySlide;
}

function withSlides(
  { deck, archive, embeddedFonts, embeddedFontsSkipped }: OpenedPptx,
  slides: SlideModel[],
): OpenedPptx {
  return {
    deck: { ...deck, slides, size: { ...deck.size } },
    archive: archive.clone(),
    embeddedFonts,
    embeddedFontsSkipped: [...embeddedFontsSkipped],
  };
}
