/**
 * Enlarges a text box for longer wording, and moves the texts below it down. Placeholders stay where all pages have
 * them, and their text becomes smaller instead.
 */

import { clamp, maxOf, minOf, sumOf } from "../../../shared/index.ts";
import {
  areaOf,
  bottomOf,
  collectNodeInfos,
  DEFAULT_TITLE_PT,
  findNodeInfo,
  hasText,
  intersectionArea,
  isBackdrop,
  likeliestTitle,
  type NodeInfo,
  nodeIndex,
  rightOf,
  type Surroundings,
  surroundings,
  textRoom,
  wordsBox,
} from "../../analysis/index.ts";
import { isFooterType } from "../../file/portable.ts";
import type { EditParagraph, OpRecord } from "../../ops/index.ts";
import { GuidedError } from "../../ops/index.ts";
import { HeuristicMetrics, type PxRect, ptToPx, type RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { moveOp, nodeOp, textNodes } from "../node-ops.ts";

/**
 * The position of a text that follows another one, relative to it. It may begin slightly above the other's end or to
 * the left of it, or be indented by a share of its width.
 */
const FOLLOWER = { abovePx: 2, leftPx: 24, indentShare: 0.42 };
const FLOW_GAP = { minPx: 72, pxPerPt: 4, defaultPt: 20 };
/** In ems: the minimum width of a line in the estimate. */
const MIN_LINE_CAPACITY = 8;
/** In px: the usual insets at both sides, together. */
const SIDE_INSETS_PX = 19.2;
const LINE_HEIGHT = 1.3;
const ADVANCE = { least: 0.75, most: 1.2 };
const HEIGHT_PAD_PX = 18;
const BOTTOM_MARGIN_PX = 18;
/** The share of a text that must be on a panel for the text to belong to it. */
const PANEL_SHARE = 0.9;

/** In px: the maximum distance between the tops of two columns. */
const COLUMN_PX = 4;
/** The upper edge of the footer, relative to the page's height. Texts belong to it if their middle is lower. */
const FOOTER_TOP = 0.9;
/** The lowest middle of a page's title, and the maximum height to which it grows, relative to the page's height. */
const TITLE = { lowest: 0.3, most: 0.25 };

interface ReflowPlan {
  readonly commands: OpRecord[];
  readonly reflowedFollowerIds: string[];
}

/**
 * Plans the new boxes of a text and its followers. The text grows only as far as its followers can move, and never
 * shrinks. The lowest follower, usually the page's running text, gives up the free room below its words.
 */
export function buildTextReflowPlan(
  slide: RenderSlide,
  slideIndex: number,
  elementId: string,
  replacement: string,
  paragraphs: readonly EditParagraph[],
): ReflowPlan {
  const texts = textNodes(slide);
  const node = findNodeInfo(texts, elementId);
  if (!node) throw new GuidedError(`elementId "${elementId}" is not an editable text element on P${slideIndex + 1}.`);
  const rewording = nodeOp("setText", slideIndex, node, { paragraphs });
  if (isPlaceholder(slide, node)) return { commands: [rewording], reflowedFollowerIds: [] };
  const followers = verticalTextFollowers(slide, texts, node);
  const movable = followers.every((follower) => standsFreely(slide, follower, node, followers)) ? followers : [];
  const spare = new Map(movable.map((follower) => [follower, spareBelow(slide, follower, movable)]));
  const around = surroundings(slide);
  const asFilled = movable.map((follower) => ({ ...follower, h: follower.h - (spare.get(follower) ?? 0) }));
  const forTitle = titleRoom(slide, node);
  // If the texts below can't move, the text doesn't grow. The page's title is an exception, since it may use the gap
  // above the content.
  const isStuck = movable.length < followers.length && forTitle === Number.POSITIVE_INFINITY;
  const room = Math.min(
    slide.heightPx - BOTTOM_MARGIN_PX - maxOf(asFilled.map(bottomOf), bottomOf(node)),
    freeBelow(around, [node, ...asFilled]),
    isStuck ? 0 : forTitle,
  );
  const advance = advanceOf(slide, node);
  const frame = { ...node, w: widthForText(around, node) };
  const needed = neededHeight(slide, frame, replacement, advance);
  // The estimated height is generous, so the number of lines that the frame holds at present counts as well.
  const held = linesIn(slide, node, node.h);
  // The frame only grows if it gains at least one line. Otherwise the text has to shrink anyway, and moving the content
  // would be useless.
  const grows =
    needed > neededHeight(slide, frame, node.text, advance) &&
    held < lineCount(slide, frame, replacement, advance) &&
    held < linesIn(slide, node, Math.min(needed, node.h + room));
  const shift = grows ? Math.max(0, Math.min(needed - node.h, room)) : 0;
  const moved = shift >= 1 ? movable : [];
  const page = { slide, slideIndex };
  return {
    commands: [
      rewording,
      moveOp(page, node, { h: node.h + shift }),
      ...moved.map((follower) => {
        const cut = Math.min(shift, spare.get(follower) ?? 0);
        return moveOp(page, follower, { y: follower.y + shift, ...(cut > 0 && { h: follower.h - cut }) });
      }),
    ],
    reflowedFollowerIds: moved.map(({ id }) => id),
  };
}

/**
 * Tells whether a text below another one can be moved. It can't if a picture, an icon or a box is beside it, since this
 * would stay behind. Elements that begin higher, such as those on a cover, are beside the upper text, and don't matter.
 */
function standsFreely(slide: RenderSlide, follower: NodeInfo, text: NodeInfo, followers: readonly NodeInfo[]): boolean {
  const stay = collectNodeInfos(slide).filter(
    (info) => !info.locked && !isBackdrop(info, slide) && ![text, ...followers].some(({ id }) => id === info.id),
  );
  // Texts in other columns stay in place.
  const isInLine = (info: NodeInfo) =>
    (!hasText(info) || info.fill !== undefined) &&
    info.y >= bottomOf(text) - FOLLOWER.abovePx &&
    info.y < bottomOf(follower) &&
    bottomOf(info) > follower.y;
  return !stay.some((info) => isInLine(info) || intersectionArea(info, follower) > 0);
}

/** The free height below the words of a text box without fill and outline, up to the next text. */
function spareBelow(slide: RenderSlide, text: NodeInfo, others: readonly NodeInfo[]): number {
  const node = nodeIndex(slide).get(text.id);
  if (!node || !isShapeNode(node) || !node.text || node.fill.kind !== "none" || node.stroke) return 0;
  const { anchor, contentHeight, insets, lines, vert } = node.text;
  const isLowest = others.every((other) => other.y < bottomOf(text) || !shareColumn(text, other));
  const spare = text.h - contentHeight - insets.t - insets.b;
  return isLowest && anchor === "top" && !vert && spare >= contentHeight / lines.length ? spare : 0;
}

function shareColumn(text: PxRect, other: PxRect): boolean {
  return other.x < rightOf(text) && text.x < rightOf(other);
}

/**
 * The height by which a page's title may grow. Longer titles get smaller letters, as on new pages, so that the content
 * keeps its space.
 */
function titleRoom(slide: RenderSlide, node: NodeInfo): number {
  const isAtTop = node.y + node.h / 2 <= TITLE.lowest * slide.heightPx;
  const isTitle = isAtTop && likeliestTitle(textNodes(slide), slide)?.id === node.id;
  return isTitle ? Math.max(0, TITLE.most * slide.heightPx - node.h) : Number.POSITIVE_INFINITY;
}

/**
 * The maximum distance by which texts can be moved down before one of them overlaps another element or leaves its
 * panel.
 */
function freeBelow(around: Surroundings, moving: readonly NodeInfo[]): number {
  const nodes = nodeIndex(around.slide);
  const texts = moving.map((text) => ({ text, id: nodes.get(text.id)?.sourceId ?? text.id }));
  const staying = around.things.filter((thing) => !texts.some(({ id }) => id === thing.id));
  return minOf(
    texts.flatMap(({ text, id }) => {
      const words = wordsBox(around, id) ?? text;
      return staying
        .filter((thing) => shareColumn(text, thing))
        .flatMap((thing) => {
          const isPanel = thing.isPainted && intersectionArea(thing, words) >= PANEL_SHARE * areaOf(words);
          if (isPanel) return Math.max(0, bottomOf(thing) - bottomOf(text));
          return thing.y > text.y ? Math.max(0, thing.y - bottomOf(text)) : [];
        });
    }),
    around.slide.heightPx,
  );
}

/** The width of the new text. A frame whose lines don't wrap gets wider with them. */
function widthForText(around: Surroundings, node: NodeInfo): number {
  const layout = nodeIndex(around.slide).get(node.id);
  if (!layout || !isShapeNode(layout) || layout.text?.wrap !== false) return node.w;
  return Math.max(node.w, textRoom(around, layout.sourceId, node, wordsBox(around, layout.sourceId) ?? node).w);
}

function neededHeight(slide: RenderSlide, node: NodeInfo, text: string, advance: number): number {
  return Math.ceil(lineCount(slide, node, text, advance) * emOf(slide, node) * LINE_HEIGHT + HEIGHT_PAD_PX);
}

function lineCount(slide: RenderSlide, node: NodeInfo, text: string, advance: number): number {
  const room = node.w - SIDE_INSETS_PX * slide.scale;
  const capacity = Math.max(MIN_LINE_CAPACITY, room / Math.max(1, emOf(slide, node)));
  return sumOf(text.split("\n").map((line) => Math.max(1, Math.ceil((advance * emsOf(line)) / capacity))));
}

function emOf({ scale }: RenderSlide, { fontSizePt = DEFAULT_TITLE_PT }: NodeInfo): number {
  return ptToPx(fontSizePt, scale);
}

function isPlaceholder(slide: RenderSlide, { id }: NodeInfo): boolean {
  const node = nodeIndex(slide).get(id);
  return node !== undefined && isShapeNode(node) && node.placeholder !== undefined;
}

/** The number of lines that fit a given height at the present line height. */
function linesIn(slide: RenderSlide, { id }: NodeInfo, height: number): number {
  const layout = nodeIndex(slide).get(id);
  if (!layout || !isShapeNode(layout) || !layout.text?.contentHeight) return 0;
  const { contentHeight, insets, lines } = layout.text;
  return Math.max(1, Math.floor(((height - insets.t - insets.b) * lines.length) / contentHeight));
}

/** The ratio of the font's real width to the estimate, measured on the present text. */
function advanceOf(slide: RenderSlide, { id, text, fontSizePx = 0 }: NodeInfo): number {
  const layout = nodeIndex(slide).get(id);
  const runs = layout && "text" in layout ? (layout.text?.lines ?? []).flatMap((line) => line.runs) : [];
  const width = sumOf(runs.map(({ widthPx, isBullet }) => (isBullet ? 0 : widthPx)));
  const estimated = emsOf(text.replaceAll("\n", " ")) * fontSizePx;
  return width > 0 && estimated > 0 ? clamp(width / estimated, ADVANCE.least, ADVANCE.most) : 1;
}

function emsOf(line: string): number {
  return new HeuristicMetrics().measure(line, { fontFamily: "", fontSizePx: 1, bold: false, italic: false });
}

/**
 * The texts below a text, up to the first large gap. The footer, which has the same position on all pages, isn't
 * included.
 */
function verticalTextFollowers(slide: RenderSlide, texts: readonly NodeInfo[], node: NodeInfo): NodeInfo[] {
  const gap = Math.max(FLOW_GAP.minPx, FLOW_GAP.pxPerPt * (node.fontSizePt ?? FLOW_GAP.defaultPt));
  const nodes = nodeIndex(slide);
  const isInFooter = ({ id, y, h }: NodeInfo) => {
    const other = nodes.get(id);
    const type = other && isShapeNode(other) ? other.placeholder : undefined;
    return isFooterType(type) || y + h / 2 > FOOTER_TOP * slide.heightPx;
  };
  const below = texts.filter(
    (other) => other !== node && other.y >= bottomOf(node) - FOLLOWER.abovePx && !isInFooter(other),
  );
  const inColumn = below.filter(
    (other) => other.x <= node.x + FOLLOWER.indentShare * node.w && rightOf(other) >= node.x - FOLLOWER.leftPx,
  );
  const followers: NodeInfo[] = [];
  let bottom = bottomOf(node);
  for (const candidate of inColumn.sort((a, b) => a.y - b.y)) {
    if (candidate.y - bottom > gap) break;
    followers.push(candidate);
    bottom = Math.max(bottom, bottomOf(candidate));
  }
  // Texts that begin at the same height are columns.
  const beside = below.filter(
    (other) =>
      !followers.includes(other) &&
      other.x < rightOf(node) &&
      followers.some(({ y }) => Math.abs(other.y - y) <= COLUMN_PX),
  );
  return [...followers, ...beside];
}
