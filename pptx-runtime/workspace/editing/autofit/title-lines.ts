/** Makes a title a little smaller if it exceeds its line by a word or two, which would stand alone on the next line. */
import { sumOf } from "../../../../shared/index.ts";
import { TITLE_TYPES } from "../../../file/portable.ts";
import type { OpRecord } from "../../../ops/index.ts";
import type { RenderSlide, ShapeRenderNode } from "../../../render/index.ts";
import { TITLE_ON_ONE_LINE } from "../../../text-fit/portable.ts";
import { type FittingText, isUpright, targetOf, textNode } from "./fitting-texts.ts";

const SPACE_EMS = 0.3;

export function isWrappedTitle(fitting: FittingText): boolean {
  const { placeholder, text } = fitting.element;
  return TITLE_TYPES.has(placeholder ?? "") && text?.wrap === true && isUpright(fitting);
}

export function oneLineOps(titles: readonly FittingText[], slide: RenderSlide, slideIndex: number): OpRecord[] {
  return titles.flatMap((title) => {
    const node = textNode(slide, title.element.id);
    const fontScale = node && oneLineScale(node);
    if (!fontScale) return [];
    const target = targetOf(title, slideIndex);
    return { op: "setTextBodyProps", target, props: { autofit: "shrink" }, shrinkage: { fontScale } };
  });
}

function oneLineScale({ box, text }: ShapeRenderNode): number | undefined {
  const [first, second, another] = text?.lines ?? [];
  if (!text || !first || !second || another || second.paraStart || first.softBreakAfter !== undefined) return undefined;
  const runs = [...first.runs, ...second.runs];
  const space = first.trailingSpace ? SPACE_EMS * (first.runs.at(-1)?.fontSizePx ?? 0) : 0;
  const width = (sumOf(runs.map(({ widthPx }) => widthPx)) + space) / text.fontScale;
  const scale = Math.floor((100 * (box.w - text.insets.l - text.insets.r)) / (TITLE_ON_ONE_LINE.reserve * width)) / 100;
  return scale >= TITLE_ON_ONE_LINE.least * text.fontScale && scale < 1 ? scale : undefined;
}
