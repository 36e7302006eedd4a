/**
 * Widens the frame of a text that doesn't wrap, as far as there is free room. A line that is still too long is wrapped.
 */
import { clamp, maxOf, minOf, sumOf } from "../../../../shared/index.ts";
import {
  rightOf,
  type Surroundings,
  surroundings,
  textRoom,
  unwrappedLines,
  wordsBox,
} from "../../../analysis/index.ts";
import type { OpRecord } from "../../../ops/index.ts";
import type { PxRect, RenderSlide, ShapeRenderNode, TextLayout } from "../../../render/index.ts";
import { type FittingText, placingOp, targetOf, textNode } from "./fitting-texts.ts";

const TOLERANCE_PX = 0.5;
/**
 * The tolerance for centred frames, relative to the page. A frame that is as narrow as its line and this close to the
 * page's centre was centred on purpose.
 */
const CENTRED = 0.02;
/** A text with more lines than this in a narrower frame is a column. */
const COLUMN = { maxLines: 5, minEms: 12 };
/** A reserve for other programs, which may set text a little wider. */
const WRAP_SLACK = 1.03;

/** The ops that widen frames. `texts` aren't rotated and don't wrap. `before` is the slide with their old words. */
export function lineOps(
  texts: readonly FittingText[],
  slide: RenderSlide,
  slideIndex: number,
  before: () => RenderSlide | undefined,
): OpRecord[] {
  const tooLong = texts.flatMap((fitting) => {
    const node = textNode(slide, fitting.element.id);
    if (!node?.text) return [];
    const needed = neededWidth(node.text);
    // In a shape with a fill, such as a circle with a number, words may extend into the margins.
    const { l, r } = node.text.insets;
    const spare = node.fill.kind === "none" ? 0 : l + r;
    return needed - spare > node.box.w + TOLERANCE_PX ? { fitting, node, needed } : [];
  });
  if (tooLong.length === 0) return [];
  const [earlier, page] = [before(), surroundings(slide)];
  const old = earlier && surroundings(earlier);
  return tooLong.flatMap(({ fitting, node, needed }) => {
    const beside = widened(node, page, (old && wordsBox(old, fitting.element.id)) ?? node.box);
    const place = legible(beside, node, needed, page.page);
    const widening = placingOp(fitting, slideIndex, slide, node.box, place);
    if (needed <= place.w + TOLERANCE_PX) return [widening];
    return [widening, { op: "setTextBodyProps", target: targetOf(fitting, slideIndex), props: { wrap: true } }];
  });
}

/**
 * A long text between close neighbours would be wrapped after each word. It overlaps them instead, which the audit
 * reports.
 */
function legible(place: Pick<PxRect, "x" | "w">, { box, text }: ShapeRenderNode, needed: number, page: PxRect) {
  const em = text?.lines[0]?.runs[0]?.fontSizePx ?? 0;
  const w = Math.min(COLUMN.minEms * em, page.w);
  if (place.w >= w || needed <= COLUMN.maxLines * place.w) return place;
  return { x: clamp(box.x + (box.w - w) / 2, page.x, rightOf(page) - w), w };
}

/**
 * Widens the frame of a text as far as its words need, and as far as there is room beside `core`, the area of the old
 * words. Lines that don't wrap may also use the room on their other side.
 */
export function widened({ sourceId, box, text }: ShapeRenderNode, around: Surroundings, core: PxRect) {
  const { page } = around;
  const room = textRoom(around, sourceId, box, core);
  const align = text?.lines[0]?.align ?? "left";
  const middle = box.x + box.w / 2;
  const isMidPage = Math.abs(middle - page.x - page.w / 2) <= CENTRED * page.w;
  const isCentred = align === "center" || (!text?.wrap && isMidPage);
  const ahead = rightOf(room) - box.x;
  const behind = rightOf(box) - room.x;
  const beside = isCentred ? 2 * Math.min(ahead, behind) - box.w : align === "right" ? behind : ahead;
  const needed = text ? Math.ceil(neededWidth(text)) : 0;
  const w = Math.max(box.w, Math.min(needed, text?.wrap ? beside : room.w));
  const x = isCentred ? middle - w / 2 : align === "right" ? rightOf(box) - w : box.x;
  return { x: text?.wrap ? x : Math.max(Math.min(x, rightOf(room) - w), Math.min(room.x, box.x)), w };
}

export function isOneLined({ lines }: TextLayout): boolean {
  return lines.every(({ paraStart }) => paraStart);
}

/** The width of the longest line or, where lines wrap, of the longest paragraph at its full size. */
function neededWidth({ lines, insets, wrap, fontScale }: TextLayout): number {
  if (!wrap) {
    // A centred line that is too long begins to the left of its frame.
    const runs = lines.flatMap((line) => line.runs);
    const [starts, ends] = [runs.map(({ x }) => x), runs.map(({ x, widthPx }) => x + widthPx)];
    return maxOf(ends, 0) - minOf(starts, 0) + insets.l + insets.r;
  }
  const hanging = lines.map(({ runs: [first, next] }) => (first?.isBullet && next ? next.x - first.x : 0));
  const lengths = unwrappedLines(lines).map((words) => sumOf(words.map(({ widthPx }) => widthPx)));
  return maxOf(hanging, 0) + (WRAP_SLACK * maxOf(lengths, 0)) / fontScale + insets.l + insets.r;
}
