/** A text grows to hold longer wording, and the texts that flow below it move down by as much. */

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
  lineRoom,
  type NodeInfo,
  nodeIndex,
  rightOf,
} from "../../analysis/index.ts";
import { isFooterType } from "../../file/index.ts";
import type { EditParagraph, OpRecord } from "../../ops/index.ts";
import { GuidedError } from "../../ops/index.ts";
import { HeuristicMetrics, type PxRect, ptToPx, type RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { moveOp, nodeOp, textNodes } from "../node-ops.ts";

/** A follower may start a little above the text's bottom, left of it, or indented by a share of its width. */
const FOLLOWER = { abovePx: 2, leftPx: 24, indentShare: 0.42 };
const FLOW_GAP = { leastPx: 72, pxPerPt: 4, defaultPt: 20 };
/** In ems. */
const MIN_LINE_CAPACITY = 8;
/** The usual ones, together. */
const SIDE_INSETS_PX = 19.2;
const LINE_HEIGHT = 1.3;
const ADVANCE = { least: 0.75, most: 1.2 };
const HEIGHT_PAD_PX = 18;
const BOTTOM_MARGIN_PX = 18;
/** Of a text that lies on a panel. */
const PANEL_SHARE = 0.9;

/** How far the tops of two columns may lie apart. */
const COLUMN_PX = 4;
/** In shares of the page: a text whose middle is lower stands in the footer. */
const FOOTER_TOP = 0.9;

interface ReflowPlan {
  readonly commands: OpRecord[];
  readonly reflowedFollowerIds: string[];
}

/**
 * The box never shrinks, and grows only as far as its followers can move. The lowest of them, most often the page's running
 * text, give up what their frames have free below the words.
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
  const followers = verticalTextFollowers(slide, texts, node);
  const spare = new Map(followers.map((follower) => [follower, spareBelow(slide, follower, followers)]));
  const asFilled = followers.map((follower) => ({ ...follower, h: follower.h - (spare.get(follower) ?? 0) }));
  const room = Math.min(
    slide.heightPx - BOTTOM_MARGIN_PX - maxOf(asFilled.map(bottomOf), bottomOf(node)),
    freeBelow(slide, [node, ...asFilled]),
  );
  const advance = advanceOf(slide, node);
  const frame = { ...node, w: widthForText(slide, node) };
  const needed = neededHeight(slide, frame, replacement, advance);
  // The estimate is generous, and may call a box too small that holds its present text well.
  const held = linesIn(slide, node, node.h);
  // Less than a line would push the page down for nothing: the text has to shrink all the same.
  const grows =
    needed > neededHeight(slide, frame, node.text, advance) &&
    held < lineCount(slide, frame, replacement, advance) &&
    held < linesIn(slide, node, Math.min(needed, node.h + room));
  const shift =
    grows && followers.every((follower) => standsFreely(slide, follower, followers))
      ? Math.max(0, Math.min(needed - node.h, room))
      : 0;
  const moved = shift >= 1 ? followers : [];
  const page = { slide, slideIndex };
  return {
    commands: [
      nodeOp("setText", slideIndex, node, { paragraphs }),
      moveOp(page, node, { h: node.h + shift }),
      ...moved.map((follower) => {
        const cut = Math.min(shift, spare.get(follower) ?? 0);
        return moveOp(page, follower, { y: follower.y + shift, ...(cut > 0 && { h: follower.h - cut }) });
      }),
    ],
    reflowedFollowerIds: moved.map(({ id }) => id),
  };
}

/** Moved alone, the texts of a diagram would leave its boxes and lines behind. */
function standsFreely(slide: RenderSlide, follower: NodeInfo, followers: readonly NodeInfo[]): boolean {
  const stay = collectNodeInfos(slide).filter(
    (info) => !info.locked && !isBackdrop(info, slide) && !followers.some(({ id }) => id === info.id),
  );
  return stay.every((info) => intersectionArea(info, follower) === 0);
}

/** How much of a frame that nobody sees is free below its words, and below it none of the others. */
function spareBelow(slide: RenderSlide, text: NodeInfo, others: readonly NodeInfo[]): number {
  const node = nodeIndex(slide).get(text.id);
  if (!node || !isShapeNode(node) || !node.text || node.fill.kind !== "none" || node.stroke) return 0;
  const { anchor, contentHeight, insets, lines, vert } = node.text;
  const isLowest = others.every((other) => other.y < bottomOf(text) || !isAbove(text, other));
  const spare = text.h - contentHeight - insets.t - insets.b;
  return isLowest && anchor === "top" && !vert && spare >= contentHeight / lines.length ? spare : 0;
}

function isAbove(text: PxRect, other: PxRect): boolean {
  return other.x < rightOf(text) && text.x < rightOf(other);
}

/** How far these can move down before one of them meets what stays, or leaves the panel on which it stands. */
function freeBelow(slide: RenderSlide, moving: readonly NodeInfo[]): number {
  const staying = collectNodeInfos(slide).filter(
    (info) => isSeen(info) && !isBackdrop(info, slide) && !moving.some(({ id }) => id === info.id),
  );
  return minOf(
    moving.flatMap((text) =>
      staying
        .filter((info) => info.x < rightOf(text) && text.x < rightOf(info))
        .flatMap((info) => {
          const isPanel = intersectionArea(info, text) >= PANEL_SHARE * areaOf(text);
          if (isPanel) return Math.max(0, bottomOf(info) - bottomOf(text));
          return info.y > text.y ? Math.max(0, info.y - bottomOf(text)) : [];
        }),
    ),
    slide.heightPx,
  );
}

/** An empty frame takes up no room. */
function isSeen(info: NodeInfo): boolean {
  const isFrame = info.type === "shape" || info.type === "text" || info.type === "group";
  return !isFrame || hasText(info) || info.fill !== undefined || info.strokeColor !== undefined;
}

/** A frame whose lines don't wrap widens with them. */
function widthForText(slide: RenderSlide, node: NodeInfo): number {
  const layout = nodeIndex(slide).get(node.id);
  return layout && "text" in layout && layout.text?.wrap === false ? lineRoom(node, slide).w : node.w;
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

/** How many lines as high as its present ones a frame of this height holds. */
function linesIn(slide: RenderSlide, { id }: NodeInfo, height: number): number {
  const layout = nodeIndex(slide).get(id);
  if (!layout || !isShapeNode(layout) || !layout.text?.contentHeight) return 0;
  const { contentHeight, insets, lines } = layout.text;
  return Math.max(1, Math.floor(((height - insets.t - insets.b) * lines.length) / contentHeight));
}

/** How wide the font runs against the estimate, which the present text shows. */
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

/** The texts below, down to the first wide gap. The deck's footer stays where it is on all pages. */
function verticalTextFollowers(slide: RenderSlide, texts: readonly NodeInfo[], node: NodeInfo): NodeInfo[] {
  const gap = Math.max(FLOW_GAP.leastPx, FLOW_GAP.pxPerPt * (node.fontSizePt ?? FLOW_GAP.defaultPt));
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
  // Columns begin at one height.
  const beside = below.filter(
    (other) =>
      !followers.includes(other) &&
      other.x < rightOf(node) &&
      followers.some(({ y }) => Math.abs(other.y - y) <= COLUMN_PX),
  );
  return [...followers, ...beside];
}
