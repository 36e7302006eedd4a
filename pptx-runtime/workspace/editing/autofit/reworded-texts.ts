/**
 * Prevents new words from touching anything that the old words didn't touch: elements beside and below, even thin
 * lines, and the edge of their card. The frame is enlarged first, if there is free room, and then the text is made
 * smaller. Rotated frames stay as they are.
 */
import {
  bottomOf,
  cutOffPx,
  facing,
  overrunBy,
  rightOf,
  type Surroundings,
  surroundings,
  TOUCH,
  textRoom,
  unbrokenScale,
  wordsBox,
} from "../../../analysis/index.ts";
import type { SlideModel } from "../../../file/index.ts";
import type { OpRecord } from "../../../ops/index.ts";
import type { PxRect, RenderSlide, ShapeRenderNode, TextLayout } from "../../../render/index.ts";
import { type FittingText, isPainted, isSquare, placingOp, textNode } from "./fitting-texts.ts";
import { isOneLined, widened } from "./long-lines.ts";
import { scaleBefore, shrinking, shrinkingOp, willShrink, withoutShrinkage } from "./shrink-texts.ts";

/** The minimum overflow in px. A smaller one isn't visible. */
const SPILL_PX = 4;
const MOVED_PX = 2;

interface Reworded {
  readonly fitting: FittingText;
  readonly node: ShapeRenderNode;
  readonly old: ShapeRenderNode;
  /** The surroundings, turned to the direction of the text's lines. */
  readonly around: Surroundings;
  /** The area of the old words, in the frame's new place. */
  readonly core: PxRect;
  readonly overruns: boolean;
  /** Whether the text has been shrunk, and may fit at its full size if its frame grows. */
  readonly isSmaller: boolean;
  /** Whether the text kept its words, but got larger type. */
  readonly isEnlarged: boolean;
}

/** The ops that make the new words of wrapping texts fit. Widened texts have to be checked once more. */
export function rewordedOps(
  texts: readonly FittingText[],
  slide: SlideModel,
  slideIndex: number,
  draw: (slide: SlideModel) => RenderSlide,
  before: () => RenderSlide,
): OpRecord[] {
  const earlier = before();
  const drawn = draw(withoutShrinkage(slide, texts));
  const [was, page] = [surroundings(earlier), surroundings(drawn)];
  const inTrouble = texts.flatMap((fitting) => {
    const { id } = fitting.element;
    const [node, old] = [textNode(drawn, id), textNode(earlier, id)];
    return node && old ? (troubled(fitting, node, old, was, page) ?? []) : [];
  });
  const shrunk = inTrouble.some(({ fitting: { element } }) => element.text?.autofit === "resize")
    ? draw(shrinking(slide, new Set(inTrouble.map(({ fitting: { element } }) => element.id))))
    : undefined;
  return inTrouble.flatMap((text) => {
    const { fitting, node, old, around, core, overruns, isSmaller, isEnlarged } = text;
    const { element } = fitting;
    const placed = (place: Partial<PxRect>) => placingOp(fitting, slideIndex, drawn, node.box, place);
    const isFree = isSquare(fitting) && !element.placeholder && !isPainted(node);
    if (isFree && old.text && isOneLined(old.text)) {
      const place = widened(node, around, core);
      if (place.w > node.box.w + MOVED_PX) return [placed(place)];
    }
    const isResizing = element.text?.autofit === "resize";
    // The text doesn't even fit in the smallest readable size.
    const fitted = shrunk && textNode(shrunk, element.id);
    if (isResizing && !isEnlarged && (!fitted || spillOf(fitted) > SPILL_PX)) return [];
    // Placeholders and boxes with a fill or an outline only grow for larger type, and only if they resize with their
    // text. Others would no longer be aligned with the elements beside them.
    const isOpen = isEnlarged && (isFree || (isResizing && isSquare(fitting)));
    const mayMove = isOpen || (isSquare(fitting) && !isPainted(node) && (overruns || isSmaller));
    const place = mayMove ? heightened(text, isFree || isOpen) : node.box;
    const isMoved = Math.abs(place.y - node.box.y) + Math.abs(place.h - node.box.h) > MOVED_PX;
    return [
      ...(isMoved ? [placed({ y: place.y, h: place.h })] : []),
      ...(willShrink(element) ? [] : [shrinkingOp(fitting, slideIndex)]),
    ];
  });
}

/** The ops that shrink the texts whose frames have become too narrow for a word or figure. */
export function crampedOps(
  texts: readonly FittingText[],
  slide: RenderSlide,
  slideIndex: number,
  earlier: RenderSlide,
): OpRecord[] {
  return texts.flatMap((fitting) => {
    const [node, old] = [slide, earlier].map((drawn) => textNode(drawn, fitting.element.id));
    return node && old && isCramped(node, old) ? [shrinkingOp(fitting, slideIndex)] : [];
  });
}

function troubled(
  fitting: FittingText,
  node: ShapeRenderNode,
  old: ShapeRenderNode,
  was: Surroundings,
  page: Surroundings,
): Reworded | undefined {
  const { element } = fitting;
  const [before, around] = [facing(was, old.box, old.box.rotationDeg), facing(page, node.box, node.box.rotationDeg)];
  const words = wordsBox(before, element.id) ?? old.box;
  // Letters of another script may overlap slightly more in the same position.
  const known = overrunBy(before, element.id, words, TOUCH / 2);
  const core = movedWith(node.box, old.box, words);
  const overruns = isSquare(fitting) && [...overrunBy(around, element.id, core)].some((id) => !known.has(id));
  const hasEnd = !isSquare(fitting) || element.placeholder !== undefined || isPainted(node);
  const isOutgrown =
    (hasEnd || touchesItsText(node, around)) &&
    !willShrink(element) &&
    spillOf(node) > Math.max(0, spillOf(old)) + SPILL_PX;
  const isCutOff = cutOf(node, page) > cutOf(old, was) + MOVED_PX;
  const isSmaller = !hasEnd && (node.text?.fontScale ?? 1) < (old.text?.fontScale ?? 1);
  if (!overruns && !isOutgrown && !isCutOff && !isCramped(node, old) && !isSmaller) return undefined;
  const isEnlarged = scaleBefore(fitting, old.text) !== undefined;
  return { fitting, node, old, around, core, overruns, isSmaller, isEnlarged };
}

/** Where the old words would be now, if the edit has also moved their frame. */
function movedWith(now: PxRect, old: PxRect, words: PxRect): PxRect {
  const isResized = Math.abs(now.w - old.w) + Math.abs(now.h - old.h) > MOVED_PX;
  return isResized ? words : { ...words, x: words.x + now.x - old.x, y: words.y + now.y - old.y };
}

/**
 * A text's frame as high as its words need, or as there is room above and below. Placeholders with the layout's
 * position don't grow.
 */
function heightened({ node: { box, text, sourceId }, around, core }: Reworded, mayGrow: boolean): PxRect {
  const room = textRoom(around, sourceId, box, core);
  const anchor = text?.anchor ?? "top";
  const above = anchor === "top" ? 0 : box.y - room.y;
  const below = anchor === "bottom" ? 0 : bottomOf(room) - bottomOf(box);
  const lack = mayGrow && text ? Math.max(0, fullHeight(text) - box.h) : 0;
  const growth = anchor === "middle" ? Math.max(0, Math.min(above, below, lack / 2)) : lack;
  const top = Math.min(above, growth);
  const h = box.h + top + Math.min(below, growth);
  return h < core.h ? box : { ...box, y: box.y - top, h };
}

/** The height of a text at its full size, where lines are higher and there are more of them. */
function fullHeight({ contentHeight, insets, fontScale, lnSpcReduction = 0 }: TextLayout): number {
  return contentHeight / fontScale ** 2 / (1 - lnSpcReduction) + insets.t + insets.b;
}

/** Tells whether a heading ends right where the frame of its text begins, and would seem to be a part of it. */
function touchesItsText(heading: ShapeRenderNode, { things }: Surroundings): boolean {
  const { box, sourceId } = heading;
  const bottom = bottomOf(box);
  return things.some(
    ({ id, words, frame }) =>
      id !== sourceId &&
      words.length > 0 &&
      frame.y >= bottom - MOVED_PX &&
      frame.y < bottom + spillOf(heading) &&
      frame.x < rightOf(box) &&
      rightOf(frame) > box.x,
  );
}

function isCramped(now: ShapeRenderNode, old: ShapeRenderNode): boolean {
  return breaksWord(now) && !breaksWord(old);
}

function breaksWord({ box, text }: ShapeRenderNode): boolean {
  return text !== undefined && unbrokenScale(text, textWidth(box, text)) < 1;
}

function textWidth({ w }: PxRect, { insets }: TextLayout): number {
  return w - insets.l - insets.r;
}

function cutOf(node: ShapeRenderNode, { page }: Surroundings): number {
  return node.text ? cutOffPx({ ...node.box, node }, node.text, page) : 0;
}

function spillOf({ box, text }: ShapeRenderNode): number {
  return text ? text.contentHeight + text.insets.t + text.insets.b - box.h : 0;
}
