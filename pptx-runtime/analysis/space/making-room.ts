/** Finds room for a new element on a page, and the texts that can give way for it. */
import { maxOf, sumOf } from "../../../shared/index.ts";
import type { GlyphRun, PxRect, RenderSlide, ShapeRenderNode, TextLayout } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { nodeIndex } from "../reading/node-ids.ts";
import { collectNodeInfos, type NodeInfo, roomOf } from "../reading/node-infos.ts";
import { runsOf } from "../reading/node-text.ts";
import { areaOf, bottomOf, intersectionArea, pageRect, rightOf } from "../rectangles.ts";
import { bestBy } from "../tally.ts";
import { contentArea, hasWords, isVacant, withoutGround } from "./content-area.ts";
import { type BlockRegion, largestFreeRegion, type RoomNeed, usableArea } from "./free-region.ts";
import { visibleRects } from "./visible-rects.ts";

/** The distance between a new element and existing ones. */
const GUTTER = 0.014;
/** The size of a free area from which on text boxes aren't trimmed to get more space. */
const AMPLE = { w: 0.35, h: 0.35 };
/** The space that remains in a trimmed text box, because other programs may need slightly more for the same text. */
const WRAP_SLACK = 0.03;
/** The shares of the area that a column of text can take, what has to be won by it, and the shortest lines that read well. */
const COLUMN = { shares: [0.4, 0.5], gain: 1.25, minEms: 9 };

/** The area for a new element, with the changes that make it free. */
export interface FreeRoom {
  readonly region: BlockRegion;
  /** Empty placeholders, which are removed. */
  readonly vacant: NodeInfo[];
  /** Text boxes with empty space at their ends, each with its reduced size. */
  readonly trimmed: { readonly box: NodeInfo; readonly w: number; readonly h: number }[];
}

type TextSizes = ReadonlyMap<string, Size>;
type Size = Pick<PxRect, "w" | "h">;

/**
 * The best empty part of the area; all zero when none is large enough. Where an element would be pressed flat, the texts
 * above it are wrapped into a column beside it.
 */
export function freeRoom(slide: RenderSlide, area: PxRect, need: RoomNeed): FreeRoom {
  const standing = withoutGround(slide, area);
  const search = (rects: readonly PxRect[]) =>
    largestFreeRegion(slide, need, [...around(area, slide), ...rects.map((rect) => withGutter(rect, slide))]);
  const besideTexts = (sizes: TextSizes) =>
    search(visibleRects(standing).map((rect) => ({ ...rect, ...sizes.get(rect.id) })));
  const textSizes = textSizesOn(standing, (node) => textSize(node));
  const beside = search(collectNodeInfos(standing).map(roomOf));
  const isAmple = beside.w >= AMPLE.w && beside.h >= AMPLE.h;
  // If there is enough space, the text boxes keep a free line for other texts.
  const easy = isAmple ? beside : besideTexts(textSizesOn(standing, (node) => textSize(node, 1)));
  const region = easy.w > 0 ? easy : besideTexts(textSizes);

  if (need.widest !== undefined) {
    const columnsTo = (end: number) => textSizesOn(standing, (node) => columnSize(node, end) ?? textSize(node, 1));
    const others = [textSizes, ...COLUMN.shares.map((share) => columnsTo(area.x + share * area.w))];
    const worth = (room: BlockRegion) => usableArea(room, need, slide);
    const rooms = others.map((sizes) => ({ region: besideTexts(sizes), sizes }));
    const best = bestBy(rooms, (room) => worth(room.region));
    if (best && worth(best.region) > COLUMN.gain * worth(region)) return roomAt(slide, best.region, best.sizes);
  }
  return roomAt(slide, region, textSizes);
}

/** The texts in a region that can give way. */
export function roomAt(
  slide: RenderSlide,
  region: BlockRegion,
  textSizes: TextSizes = textSizesOn(withoutGround(slide, contentArea(slide)), (node) => textSize(node)),
): FreeRoom {
  const taken = contentArea(slide, region);
  const infos = collectNodeInfos(slide);
  const inTheWay = [...nodeIndex(slide)].flatMap(([id, node]) => {
    const info = infos.find((each) => each.id === id);
    return info && !info.locked && !info.inGroup && intersectionArea(info, taken) > 0 ? { info, node } : [];
  });
  return {
    region,
    vacant: inTheWay.flatMap(({ info, node }) => (isVacant(node) ? info : [])),
    trimmed: inTheWay.flatMap(({ info, node }) => {
      const size = textSizes.get(node.id);
      const isFree = size && intersectionArea({ ...info, ...size }, taken) === 0;
      return isFree ? { box: info, ...leftBeside(withGutter(taken, slide), info, size) } : [];
    }),
  };
}

function textSizesOn({ nodes }: RenderSlide, sizeOf: (node: ShapeRenderNode) => Size | undefined): TextSizes {
  return new Map(
    nodes.flatMap((node) => {
      const size = isShapeNode(node) && sizeOf(node);
      return size ? [[node.id, size] as const] : [];
    }),
  );
}

/**
 * The size of a text box beside a taken area. Only the side that is in the way is cut, and only as far as necessary:
 * new words may need the rest, and peers stay alike.
 */
function leftBeside(taken: PxRect, { x, y, w, h }: PxRect, needed: Size): Size {
  const above = Math.floor(Math.min(h, taken.y - y));
  if (above >= Math.floor(needed.h)) return { w, h: above };
  const beside = Math.floor(Math.min(w, taken.x - x));
  if (beside >= Math.floor(needed.w)) return { w: beside, h };
  return { w: Math.ceil(needed.w), h: Math.ceil(needed.h) };
}

/** The part of a plain text box that its text takes up, where cutting the rest off moves no word. */
function textSize(node: ShapeRenderNode, furtherLines = 0): Size | undefined {
  const text = trimmableText(node);
  if (!text) return undefined;
  const { box } = node;
  const { insets, lines, contentHeight } = text;
  const right = maxOf(
    runsOf(text).map(({ x, widthPx }) => x + widthPx),
    0,
  );
  const slack = WRAP_SLACK * box.w;
  return {
    w: isLeftAligned(text) ? Math.min(box.w, insets.l + right + insets.r + slack) : box.w,
    h: Math.min(box.h, insets.t + contentHeight * (1 + furtherLines / lines.length) + insets.b),
  };
}

/** The size of a text box whose lines are wrapped again to end here. Undefined if they would be too short, or too many. */
function columnSize(node: ShapeRenderNode, end: number): Size | undefined {
  const text = trimmableText(node);
  const { x, w, h } = node.box;
  if (!text?.wrap || !isLeftAligned(text) || x + w <= end) return undefined;
  const { insets, lines, contentHeight } = text;
  const paragraphs: GlyphRun[][] = [];
  for (const { paraStart, runs } of lines) {
    const words = runs.filter(({ isBullet }) => !isBullet);
    if (paraStart || paragraphs.length === 0) paragraphs.push(words);
    else paragraphs.at(-1)?.push(...words);
  }
  const width = end - x - insets.l - insets.r;
  const counts = paragraphs.map(([first, ...others]) => {
    if (!first) return 1;
    const room = width - first.x;
    const length = sumOf([first, ...others].map(({ widthPx }) => widthPx));
    return room < COLUMN.minEms * first.fontSizePx
      ? Number.POSITIVE_INFINITY
      : Math.ceil((length * (1 + WRAP_SLACK)) / room);
  });
  const height = insets.t + (contentHeight * sumOf(counts)) / lines.length + insets.b;
  return height <= h ? { w: end - x, h: height } : undefined;
}

/** The text of a box without fill and outline, whose end can be cut off without moving a word. */
function trimmableText(node: ShapeRenderNode): TextLayout | undefined {
  const { box, text, fill, stroke, line } = node;
  const isPlain = fill.kind === "none" && !stroke && !line && box.rotationDeg === 0;
  const isTrimmable = isPlain && text && !text.vert && !text.turned && text.anchor === "top";
  return isTrimmable && hasWords(node) ? text : undefined;
}

function isLeftAligned({ lines }: TextLayout): boolean {
  return lines.every(({ align = "left" }) => align === "left");
}

function around(area: PxRect, slide: RenderSlide): PxRect[] {
  const { w, h } = pageRect(slide);
  return [
    { x: 0, y: 0, w, h: area.y },
    { x: 0, y: bottomOf(area), w, h: h - bottomOf(area) },
    { x: 0, y: 0, w: area.x, h },
    { x: rightOf(area), y: 0, w: w - rightOf(area), h },
  ].filter((strip) => areaOf(strip) > 0);
}

function withGutter({ x, y, w, h }: PxRect, { widthPx }: RenderSlide): PxRect {
  const gutter = GUTTER * widthPx;
  return { x: x - gutter, y: y - gutter, w: w + 2 * gutter, h: h + 2 * gutter };
}
