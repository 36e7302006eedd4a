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
/** If a free area has this size, no text boxes are trimmed to get more space. */
const AMPLE = { w: 0.35, h: 0.35 };
/** The space that remains in a trimmed text box, because other programs may need slightly more for the same text. */
const WRAP_SLACK = 0.03;
/**
 * For narrowing a text to a column: the possible shares of the area, the minimum gain of space, and the minimum line
 * length.
 */
const COLUMN = { shares: [0.4, 0.5], gain: 1.25, minEms: 9 };

/** The area for a new element, with the changes that make it free. */
export interface FreeRoom {
  readonly region: BlockRegion;
  /** Empty placeholders, which are removed. */
  readonly vacant: NodeInfo[];
  /** Text boxes with empty space at their ends, each with its reduced place. */
  readonly trimmed: { readonly box: NodeInfo; readonly place: PxRect }[];
}

/** The parts of text boxes that hold their words. */
type TextParts = ReadonlyMap<string, PxRect>;

/**
 * The best empty part of the area; all zero when none is large enough. Where an element would be pressed flat, the texts
 * above it are wrapped into a column beside it.
 */
export function freeRoom(slide: RenderSlide, area: PxRect, need: RoomNeed): FreeRoom {
  const standing = withoutGround(slide, area);
  const search = (rects: readonly PxRect[]) =>
    largestFreeRegion(slide, need, [...around(area, slide), ...rects.map((rect) => withGutter(rect, slide))]);
  const besideTexts = (parts: TextParts) =>
    search(visibleRects(standing).map((rect) => ({ ...rect, ...parts.get(rect.id) })));
  const textParts = textPartsOn(standing, (node) => textPart(node));
  const beside = search(collectNodeInfos(standing).map(roomOf));
  const isAmple = beside.w >= AMPLE.w && beside.h >= AMPLE.h;
  // If there is enough space, the text boxes keep a free line for other texts.
  const easy = isAmple ? beside : besideTexts(textPartsOn(standing, (node) => textPart(node, 1)));
  const region = easy.w > 0 ? easy : besideTexts(textParts);

  if (need.widest !== undefined) {
    const columnsOf = (share: number) =>
      textPartsOn(standing, (node) => columnPart(node, area, share) ?? textPart(node, 1));
    const worth = (room: BlockRegion) => usableArea(room, need, slide);
    const rooms = [textParts, ...COLUMN.shares.map(columnsOf)].map((parts) => ({ region: besideTexts(parts), parts }));
    const best = bestBy(rooms, (room) => worth(room.region));
    if (best && worth(best.region) > COLUMN.gain * worth(region)) return roomAt(slide, best.region, best.parts);
  }
  return roomAt(slide, region, textParts);
}

/** The texts in a region that can give way. */
export function roomAt(
  slide: RenderSlide,
  region: BlockRegion,
  textParts: TextParts = textPartsOn(withoutGround(slide, contentArea(slide)), (node) => textPart(node)),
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
      const part = textParts.get(node.id);
      const isFree = part && intersectionArea(part, taken) === 0;
      return isFree ? { box: info, place: leftBeside(withGutter(taken, slide), info, part) } : [];
    }),
  };
}

function textPartsOn({ nodes }: RenderSlide, partOf: (node: ShapeRenderNode) => PxRect | undefined): TextParts {
  return new Map(
    nodes.flatMap((node) => {
      const part = isShapeNode(node) && partOf(node);
      return part ? [[node.id, part] as const] : [];
    }),
  );
}

/**
 * The place of a text box beside a taken area. Only the side that is in the way is cut, and only as far as necessary:
 * new words may need the rest, and peers stay alike.
 */
function leftBeside(taken: PxRect, { x, y, w, h }: PxRect, needed: PxRect): PxRect {
  const above = Math.floor(Math.min(h, taken.y - y));
  if (above >= Math.floor(needed.h)) return { x, y, w, h: above };
  const isAtRight = needed.x > x;
  const beside = Math.floor(Math.min(w, isAtRight ? x + w - rightOf(taken) : taken.x - x));
  if (beside >= Math.floor(needed.w)) return { x: isAtRight ? x + w - beside : x, y, w: beside, h };
  return { ...needed, w: Math.ceil(needed.w), h: Math.ceil(needed.h) };
}

/** The part of a plain text box that its text takes up, where cutting the rest off moves no word. */
function textPart(node: ShapeRenderNode, furtherLines = 0): PxRect | undefined {
  const text = trimmableText(node);
  if (!text) return undefined;
  const { box } = node;
  const { insets, lines, contentHeight } = text;
  const side = sideOf(text);
  const inner = box.w - insets.l - insets.r;
  const extents = runsOf(text).map((run) => (side === "right" ? inner - run.x : rightEnd(run)));
  const width = insets.l + maxOf(extents, 0) + insets.r + WRAP_SLACK * box.w;
  const height = insets.t + contentHeight * (1 + furtherLines / lines.length) + insets.b;
  return atSide(box, side, { w: side ? Math.min(box.w, width) : box.w, h: Math.min(box.h, height) });
}

/**
 * The part of a text box whose lines are wrapped again to a column with this share of the area. Undefined if they would
 * be too short, or too many.
 */
function columnPart(node: ShapeRenderNode, area: PxRect, share: number): PxRect | undefined {
  const text = trimmableText(node);
  const side = text && sideOf(text);
  const { box } = node;
  const w = side === "right" ? rightOf(box) - rightOf(area) + share * area.w : area.x + share * area.w - box.x;
  if (!text?.wrap || !side || box.w <= w) return undefined;
  const { insets, lines, contentHeight } = text;
  const paragraphs: GlyphRun[][] = [];
  for (const { paraStart, runs } of lines) {
    const words = runs.filter(({ isBullet }) => !isBullet);
    if (paraStart || paragraphs.length === 0) paragraphs.push(words);
    else paragraphs.at(-1)?.push(...words);
  }
  const inner = box.w - insets.l - insets.r;
  const width = w - insets.l - insets.r;
  const counts = paragraphs.map(([first, ...others]) => {
    if (!first) return 1;
    const length = sumOf([first, ...others].map(({ widthPx }) => widthPx));
    const indent = side === "right" ? inner - maxOf([first, ...others].map(rightEnd), 0) : first.x;
    const room = width - indent;
    return room < COLUMN.minEms * first.fontSizePx
      ? Number.POSITIVE_INFINITY
      : Math.ceil((length * (1 + WRAP_SLACK)) / room);
  });
  const height = insets.t + (contentHeight * sumOf(counts)) / lines.length + insets.b;
  return height <= box.h ? atSide(box, side, { w, h: height }) : undefined;
}

function rightEnd({ x, widthPx }: GlyphRun): number {
  return x + widthPx;
}

function atSide({ x, y, w }: PxRect, side: Side | undefined, size: Pick<PxRect, "w" | "h">): PxRect {
  return { x: side === "right" ? x + w - size.w : x, y, ...size };
}

/** The text of a box without fill and outline, whose end can be cut off without moving a word. */
function trimmableText(node: ShapeRenderNode): TextLayout | undefined {
  const { box, text, fill, stroke, line } = node;
  const isPlain = fill.kind === "none" && !stroke && !line && box.rotationDeg === 0;
  const isTrimmable = isPlain && text && !text.vert && !text.turned && text.anchor === "top";
  return isTrimmable && hasWords(node) ? text : undefined;
}

type Side = "left" | "right";

/** The side with which all lines of a text are aligned. */
function sideOf({ lines }: TextLayout): Side | undefined {
  const sides: readonly Side[] = ["left", "right"];
  return sides.find((side) => lines.every(({ align = "left" }) => align === side));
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
