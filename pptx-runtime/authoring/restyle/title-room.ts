/** Calculates how large a title can become without overlapping the elements around it. */

import { maxOf } from "../../../shared/index.ts";
import {
  depthFirst,
  intersectionArea,
  liesWithin,
  nodeIndex,
  pageRect,
  surroundings,
  unwrappedLines,
} from "../../analysis/index.ts";
import type { GlyphRun, PxRect, RenderSlide } from "../../render/index.ts";
import { anchorShift, isBlank, ptToPx } from "../../render/portable.ts";
import { runningText, type Title } from "./page-titles.ts";

/** In px: the distance to keep from elements that the title doesn't touch at present. */
const MARGIN_PX = 6;
const GROUND_SLACK_PX = 2;
const THINNEST_PX = 2;
/**
 * Elements that can't be the background of a title. If a title is over one of these, it is in an empty part of the
 * element, and has to stay there.
 */
const FIGURES: readonly string[] = ["chart", "table"];
/** The factor by which lines may be wider in other programs. */
const WIDTH_RESERVE = 1.03;
const BOLDER = 1.07;
const MAX_LINES = 2;
/** The minimum size to which a title is reduced when bold letters make it wider, relative to its present size. */
const MIN_SHARE = 0.85;

export interface TitleSetting {
  readonly fontSizePt: number;
  readonly isBold: boolean;
}

interface Thing extends PxRect {
  /** Whether the element can be the background of text. */
  readonly isGround: boolean;
}

/** The area of a text, with the line breaks that it has there. */
interface TextSpace extends PxRect {
  readonly lineCount: number;
  readonly breaksWords: boolean;
}

/**
 * Returns the wanted size, or the largest one below it that fits. If none does, this is the smaller of the present and
 * the wanted size. A title that is made smaller stays at least as large as the text below it.
 */
export function sizeWithRoom(slide: RenderSlide, title: Title, { fontSizePt, isBold }: TitleSetting): number {
  const { fontSizePt: present = fontSizePt, layout, rotation } = title;
  const wanted = Math.max(fontSizePt, Math.min(present, runningText(slide, title)?.fontSizePt ?? 0));
  const least = Math.min(present, wanted);
  if (layout.vert || layout.turned || rotation !== 0) return least;
  const now = spaceOfText(title, { fontSizePt: present, isBold: title.isBold });
  const around = elementsAround(slide, title);
  const hasRoom = (fontSizePt: number) => {
    const next = spaceOfText(title, { fontSizePt, isBold });
    return (
      next.lineCount <= Math.max(now.lineCount, MAX_LINES) &&
      (now.breaksWords || !next.breaksWords) &&
      liesWithin(next, pageRect(slide), 0) &&
      around.every((thing) => isAsClear(thing, now, next))
    );
  };
  for (let sizePt = wanted; sizePt >= MIN_SHARE * least; sizePt--) if (hasRoom(sizePt)) return sizePt;
  return least;
}

/**
 * Tells whether a title's frame has room for a gap below the text. Otherwise, the gap would enlarge the frame or shrink
 * the text.
 */
export function holdsGap({ scale }: RenderSlide, title: Title, setting: TitleSetting, gapPt: number): boolean {
  const { wrap, insets } = title.layout;
  const needed = spaceOfText(title, setting).h + insets.t + insets.b + ptToPx(gapPt, scale);
  return wrap && needed <= title.h;
}

/**
 * Tells whether the position of a title in relation to an element is still right: the title doesn't leave its
 * background, and doesn't overlap any other element more than before.
 */
function isAsClear({ isGround, ...rect }: Thing, now: PxRect, next: PxRect): boolean {
  if (isGround && liesWithin(now, rect, GROUND_SLACK_PX)) return liesWithin(next, rect, GROUND_SLACK_PX);
  return intersectionArea(rect, grown(next)) <= intersectionArea(rect, grown(now)) + 1;
}

function grown({ x, y, w, h }: PxRect): PxRect {
  return { x: x - MARGIN_PX, y: y - MARGIN_PX, w: w + 2 * MARGIN_PX, h: h + 2 * MARGIN_PX };
}

/** The visible elements around a title, including its own frame. Lines get a thickness, since they have no area. */
function elementsAround(slide: RenderSlide, title: Title): Thing[] {
  const own = nodeIndex(slide).get(title.id)?.sourceId;
  const figures = new Set(
    depthFirst(slide.nodes).flatMap(({ sourceId, type }) => (FIGURES.includes(type) ? sourceId : [])),
  );
  return surroundings(slide).things.flatMap(({ id, isPainted, x, y, w, h }) => {
    if (id === own && !isPainted) return [];
    const isGround = isPainted && !figures.has(id) && Math.min(w, h) >= THINNEST_PX;
    return { x, y, w: Math.max(w, THINNEST_PX), h: Math.max(h, THINNEST_PX), isGround };
  });
}

/** The area that the title's text would take up in a new setting. */
function spaceOfText(
  { x, y, w, h, align, layout, isBold: wasBold, fontSizePt }: Title,
  setting: TitleSetting,
): TextSpace {
  const scale = setting.fontSizePt / (fontSizePt ?? setting.fontSizePt);
  const { lines, insets, anchor, contentHeight, wrap, autofit } = layout;
  const stretch = scale * (setting.isBold && !wasBold ? BOLDER : 1) * (scale > 1 ? WIDTH_RESERVE : 1);
  const room = w - insets.l - insets.r;
  const widths = unwrappedLines(lines).flatMap((words) => brokenLines(words, stretch, wrap ? room : Infinity));
  const lineCount = Math.max(1, widths.length);
  const width = maxOf(widths, 0);
  const height = (contentHeight * scale * lineCount) / Math.max(1, lines.length);
  const side = align === "center" ? 0.5 : align === "right" ? 1 : 0;
  // A frame that adapts to its text grows downwards.
  const shift = autofit === "resize" ? 0 : anchorShift(anchor, h - insets.t - insets.b - height);
  return {
    x: x + insets.l + side * (room - width),
    y: y + insets.t + shift,
    w: width,
    h: height,
    lineCount,
    breaksWords: wrap && width > room + 1,
  };
}

/** Breaks words into lines, and returns the width of each line. */
function brokenLines(words: readonly Pick<GlyphRun, "text" | "widthPx">[], stretch: number, room: number): number[] {
  const lines: number[] = [];
  let [line, gap] = [0, 0];
  for (const { text, widthPx } of words) {
    const width = widthPx * stretch;
    if (isBlank(text)) gap += width;
    else if (line > 0 && line + gap + width > room + 1) {
      lines.push(line);
      [line, gap] = [width, 0];
    } else [line, gap] = [line + gap + width, 0];
  }
  return [...lines, line];
}
