/**
 * Keeps titles in their place, which is the same on all pages of a deck. A title that exceeds its line by a word or two
 * becomes slightly smaller, and so does a longer one that would exceed its frame.
 */
import { sumOf } from "../../../../shared/index.ts";
import type { SlideModel } from "../../../file/index.ts";
import { TITLE_TYPES } from "../../../file/portable.ts";
import type { OpRecord } from "../../../ops/index.ts";
import type { RenderSlide, ShapeRenderNode, TextLayout } from "../../../render/index.ts";
import { isBlank } from "../../../render/portable.ts";
import { type FittingText, isUpright, targetOf, textNode } from "./fitting-texts.ts";
import { scaleBefore, shrinking } from "./shrink-texts.ts";

/**
 * For titles that exceed their line by a word or two, which would then be alone on a second line. `least` is the
 * smallest scale for fitting them on one line, relative to their scale on two, and `reserve` the extra width that other
 * programs may need.
 */
const ON_ONE_LINE = { least: 0.8, reserve: 1.03 };
/** The smallest scale for keeping a title within its frame, in percent. */
const MIN_SCALE_PCT = 50;
const SPACE_EMS = 0.3;
/** The minimum overflow. A smaller one can't be seen. */
const SPILL_PX = 4;
const STEP_PCT = 5;

export function isWrappedTitle(fitting: FittingText): boolean {
  const { placeholder, text } = fitting.element;
  return TITLE_TYPES.has(placeholder ?? "") && text?.wrap === true && isUpright(fitting);
}

export function titleOps(
  titles: readonly FittingText[],
  slide: SlideModel,
  slideIndex: number,
  draw: (slide: SlideModel) => RenderSlide,
  drawBefore: (() => RenderSlide) | undefined,
): OpRecord[] {
  const drawn = draw(slide);
  const before = drawBefore?.();
  return titles.flatMap((title) => {
    const { id } = title.element;
    const node = textNode(drawn, id);
    const inScale = (fontScale: number) => textNode(draw(shrinking(slide, new Set([id]), fontScale)), id);
    const earlier = before && textNode(before, id)?.text;
    const least = scaleBefore(title, earlier);
    // If the title already had several lines, or was given larger type, people prefer its size to a single line.
    const isOnLines = least !== undefined || (earlier !== undefined && writtenLines(earlier).length > 1);
    const fitted = node && titleScale(node, inScale, isOnLines ? 1 : ON_ONE_LINE.least);
    if (!fitted) return [];
    const fontScale = Math.max(fitted, least ?? 0);
    const target = targetOf(title, slideIndex);
    return { op: "setTextBodyProps", target, props: { autofit: "shrink" }, shrinkage: { fontScale } };
  });
}

/**
 * The scale at which a title fits into its place. It gets a single line, unless this would make it smaller than `least`
 * times its size on several lines.
 */
function titleScale(
  node: ShapeRenderNode,
  inScale: (fontScale: number) => ShapeRenderNode | undefined,
  least: number,
): number | undefined {
  const onOneLine = oneLineScale(node) ?? 0;
  if (onOneLine >= least) return onOneLine;
  const inPlace = scaleInPlace(node, inScale);
  return onOneLine >= least * (inPlace ?? node.text?.fontScale ?? 1) ? onOneLine : inPlace;
}

/**
 * The largest scale at which a title of several lines fits into its frame. Undefined if it fits already, or would
 * become too small.
 */
function scaleInPlace(
  node: ShapeRenderNode,
  inScale: (fontScale: number) => ShapeRenderNode | undefined,
): number | undefined {
  const isHeld = ({ box, text }: ShapeRenderNode) =>
    !text || text.contentHeight - emptyBelow(text) + text.insets.t + text.insets.b <= box.h + SPILL_PX;
  if (isHeld(node) || !node.text || writtenLines(node.text).length === 1) return undefined;
  for (let percent = Math.round(100 * node.text.fontScale) - STEP_PCT; percent >= MIN_SCALE_PCT; percent -= STEP_PCT) {
    const tried = inScale(percent / 100);
    if (tried && isHeld(tried)) return percent / 100;
  }
  return undefined;
}

/** The height of the empty lines at the end. These may exceed the frame, since nobody sees them. */
function emptyBelow(text: TextLayout): number {
  const [written, last] = [writtenLines(text).at(-1), text.lines.at(-1)];
  return written && last ? last.top + last.height - written.top - written.height : 0;
}

function writtenLines({ lines }: TextLayout) {
  return lines.slice(0, lines.findLastIndex(({ runs }) => runs.some(({ text }) => !isBlank(text))) + 1);
}

function oneLineScale({ box, text }: ShapeRenderNode): number | undefined {
  const [first, second, another] = text?.lines ?? [];
  if (!text || !first || !second || another || second.paraStart || first.softBreakAfter !== undefined) return undefined;
  const runs = [...first.runs, ...second.runs];
  const space = first.trailingSpace ? SPACE_EMS * (first.runs.at(-1)?.fontSizePx ?? 0) : 0;
  const width = (sumOf(runs.map(({ widthPx }) => widthPx)) + space) / text.fontScale;
  const scale = Math.floor((100 * (box.w - text.insets.l - text.insets.r)) / (ON_ONE_LINE.reserve * width)) / 100;
  return scale < 1 ? scale : undefined;
}
