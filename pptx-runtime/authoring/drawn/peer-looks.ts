/** Gives an element that an agent adds to a row or column of similar ones their looks. */
import { contrastRatio, luminance, presetTextMargins, type Sides } from "../../../ooxml/drawing/portable.ts";
import { compact, groupBy, isRecord, maxOf, roundTo } from "../../../shared/index.ts";
import {
  bestBy,
  collectNodeInfos,
  hasText,
  hex6,
  layoutOf,
  type NodeInfo,
  neighbours,
  nodeIndex,
  PPT_SINGLE,
  rightOf,
  wordsOf,
} from "../../analysis/index.ts";
import { LINE_KINDS } from "../../file/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import type { PxRect, RenderNode, RenderSlide, TextLayout, TextLine } from "../../render/index.ts";
import { ptToPx } from "../../render/portable.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { emuBox } from "../node-ops.ts";
import { solidColor } from "./deck-cards.ts";
import { PLAIN_BULLET, SPACINGS } from "./deck-points.ts";
import { isFigure } from "./fitted-texts.ts";
import { areParagraphs, boxOf, paragraphsOf, type RunLooks, runsOf, textOf, withRunLooks } from "./sent-texts.ts";

const SAME_EDGE_PX = 4;
const SAME_SIZE_PX = 1;
const SIZES = ["w", "h"] as const;
/** How much wider an element may be than its neighbour in a row, or in a column. */
const WIDER = { inRow: 1.6, inColumn: 1.2 };
/** The minimum contrast of text that is easy to read. */
const EASY = 4.5;
/** The vertical alignments by their names in ops. */
export const ANCHORS = { top: "t", middle: "ctr", bottom: "b" } as const;

/**
 * Completes the looks that an op leaves open by those of its peers. These are two or more elements of the same kind
 * that are in its row or column and look alike, or a single box of the same size. `fonts` are the template's, which new
 * texts have anyway.
 */
export function likePeers(op: OpRecord, page: RenderSlide, fonts: readonly (string | undefined)[]): OpRecord {
  const box = op.op === "addElement" && !LINE_KINDS.has(String(op.kind)) ? boxOf(op) : undefined;
  if (!box) return op;
  const isWritten = textOf(op.paragraphs).trim() !== "";
  const isAlike = ({ type, fill }: NodeInfo) =>
    op.kind === "textbox" ? !fill && (type === "text" || type === "shape") : type === "shape";
  const peers = collectNodeInfos(page).filter(
    (info) => isAlike(info) && !info.locked && hasText(info) === isWritten && isInLine(info, box),
  );
  const runs = paragraphsOf(op).flatMap(runsOf);
  const isColored = runs.length > 0 && runs.every(({ color }) => color);
  // If the new element has its own colours, the elements beside it may all have different ones.
  const looks = groupBy(peers, ({ fill, textColor, fontSizePx }) =>
    JSON.stringify([op.fill ? undefined : fill, isColored ? undefined : textColor, fontSizePx]),
  );
  const sent = runs[0] ?? {};
  const alike = [...looks.values()].sort(
    (a, b) => resemblance(box, sent, b) - resemblance(box, sent, a) || b.length - a.length,
  );
  const [peer, another] = alike[0] ?? [];
  const isPair = peer?.fill !== undefined && SIZES.every((side) => Math.abs(peer[side] - box[side]) <= SAME_SIZE_PX);
  if (!peer || !(another || isPair)) return op;
  const colorsLike = ({ fill, textColor }: NodeInfo) =>
    Number(isSameColor(fill, op.fill)) + Number(isSameColor(textColor, sent.color));
  return withLooksOf(bestBy(alike[0] ?? [], colorsLike) ?? peer, op, page, fonts);
}

/**
 * Rates how much a new element resembles a group of others, by the looks with which it was sent and then by its place.
 * In a column of headings with descriptions, this shows which of the two it is.
 */
function resemblance(box: PxRect, sent: RunLooks, group: readonly NodeInfo[]): number {
  const isSize = (px = Number.NaN) => Math.abs(px - Number(sent.fontSize)) <= SAME_SIZE_PX;
  const ofColor = sent.color ? group.filter(({ textColor }) => isSameColor(textColor, sent.color)) : [];
  const signs = [
    isSize(group[0]?.fontSizePx),
    ofColor.length > 1,
    isInRhythm(box, group),
    group.some(({ h }) => Math.abs(h - box.h) <= SAME_SIZE_PX),
  ];
  // Each sign counts more than all that follow it.
  return signs.reduce((sum, isGiven) => 2 * sum + Number(isGiven), 0);
}

function isInLine(one: PxRect, other: PxRect): boolean {
  const isNear = (a: number, b: number) => Math.abs(a - b) <= SAME_EDGE_PX;
  const wider = Math.max(one.w, other.w) / Math.min(one.w, other.w);
  const isBelow = isNear(one.x, other.x) || isNear(rightOf(one), rightOf(other));
  return (isNear(one.y, other.y) && wider <= WIDER.inRow) || (isBelow && wider <= WIDER.inColumn);
}

/** Tells whether an element continues a column of others that are at the same distance from each other. */
function isInRhythm(box: PxRect, peers: readonly PxRect[]): boolean {
  const tops = peers.map(({ y }) => y).sort((a, b) => a - b);
  const [step = 0, ...others] = neighbours(tops).map(([upper, lower]) => lower - upper);
  if (step <= SAME_EDGE_PX || others.some((other) => Math.abs(other - step) > SAME_EDGE_PX)) return false;
  const steps = (box.y - (tops[0] ?? 0)) / step;
  return Math.abs(steps - Math.round(steps)) * step <= SAME_EDGE_PX;
}

/** Compares colours without their transparency, which agents seldom send. */
export function isSameColor(one: string | undefined, other: unknown): boolean {
  return hex6(one) === hex6(typeof other === "string" ? other : undefined);
}

/** Completes the looks that an op leaves open by those of an element on `page`. */
export function withLooksOf(
  peer: NodeInfo,
  op: OpRecord,
  page: RenderSlide,
  fonts: readonly (string | undefined)[],
): OpRecord {
  const node = nodeIndex(page).get(peer.id);
  const { strokeColor } = peer;
  const stroke = node &&
    isShapeNode(node) &&
    node.stroke &&
    strokeColor && { color: strokeColor, width: node.stroke.widthPx };
  const isOpen = !op.stroke && (!op.fill || isSameColor(peer.fill, op.fill));
  const dressed = {
    ...op,
    ...(isOpen && compact({ fill: solidColor(node) ?? peer.fill, stroke: stroke || undefined })),
  };
  const isSameGround = isSameColor(peer.fill, dressed.fill) || isAsReadable(peer, dressed.fill);
  const words = layoutOf(node);
  const looks = words ? paragraphLooks(words, page) : [];
  const [fontFamily, ...others] = new Set((words ? wordsOf(words) : []).map(({ srcFontFamily }) => srcFontFamily));
  const ownFont = others.length > 0 || fonts.includes(fontFamily) ? undefined : fontFamily;
  const paragraphs = Array.isArray(op.paragraphs) ? op.paragraphs : [];
  // With more paragraphs than the other element has, sizes and bold type would be applied to the wrong ones.
  if (!words || !areParagraphs(paragraphs) || paragraphs.length > looks.length)
    return withRunLooks(dressed, { color: isSameGround ? peer.textColor : undefined });
  return {
    ...dressed,
    bodyPr: frameLike(words, node, op),
    paragraphs: paragraphs.map((paragraph, at) => {
      const { run: { color, ...look } = {}, format: { align, ...spacing } = {}, point } = looks[at] ?? {};
      const given = compact({ ...look, fontFamily: ownFont, color: isSameGround ? color : undefined });
      const isSpaced = SPACINGS.some((key) => key in paragraph);
      const format = { align, ...(!isSpaced && spacing), ...point, ...paragraph };
      return { ...format, runs: runsOf(paragraph).map((run) => ({ ...given, ...run })) };
    }),
  };
}

/** Tells whether a peer's text would be as easy to read on another fill as it is on its own. */
function isAsReadable({ textColor, fill }: NodeInfo, other: unknown): boolean {
  const [own, next] = [fill, other].map((color) => (typeof color === "string" ? luminance(color) : undefined));
  if (!textColor || own === undefined || next === undefined) return false;
  return contrastRatio(textColor, next) >= Math.min(EASY, contrastRatio(textColor, own));
}

/**
 * The alignment and the insets of a peer's text, unless the op has its own. The insets above and below are only used if
 * both have the same alignment.
 */
function frameLike(words: TextLayout, node: RenderNode | undefined, { bodyPr }: OpRecord): object {
  const sent = isRecord(bodyPr) ? bodyPr : {};
  const anchor = ANCHORS[words.anchor];
  const { l, t, r, b } = ownInsets(words, node);
  const isAlignedAlike = (sent.anchor ?? anchor) === anchor;
  return { anchor, insets: { l, r, ...(isAlignedAlike && { t, b }) }, ...sent };
}

/** The insets without the margins that the outline of a rounded box adds to them. */
export function ownInsets({ insets }: Pick<TextLayout, "insets">, node: RenderNode | undefined): Sides {
  const margins = node && isShapeNode(node) && presetTextMargins(node.presetGeometry, node.box, node.adjust);
  if (!margins) return insets;
  const { l, t, r, b } = insets;
  return { l: l - margins.l, t: t - margins.t, r: r - margins.r, b: b - margins.b };
}

export interface ParagraphLook {
  readonly format: { readonly align: string; readonly lineSpacingPct: number; readonly spaceBeforePt: number };
  /** The format of most letters in the paragraph. */
  readonly run: RunLooks;
  /** The paragraph's bullet, if it has one that looks the same in all fonts. */
  readonly point?: { readonly bullet: unknown; readonly marL: number; readonly indent: number } | undefined;
  readonly isFigure: boolean;
  readonly isRightToLeft: boolean;
}

export function paragraphLooks(words: TextLayout, page: RenderSlide): ParagraphLook[] {
  const { lines } = words;
  const starts = lines.flatMap(({ paraStart }, at) => (paraStart ? [at] : []));
  return starts.flatMap((start, index) => {
    const [first, above] = [lines[start], lines[start - 1]];
    const letters = wordsOf({ ...words, lines: lines.slice(start, starts[index + 1]) });
    const alike = groupBy(letters, ({ color, bold, fontSizePx }) => JSON.stringify([color, bold, fontSizePx]));
    const [letter] = bestBy(alike.values(), ({ length }) => length) ?? [];
    if (!first || !letter) return [];
    const gap = above ? first.top - above.top - above.height : 0;
    const largest = maxOf(
      first.runs.map(({ fontSizePx }) => fontSizePx),
      letter.fontSizePx,
    );
    const isRightToLeft = first.runs.some(({ rtl }) => rtl);
    const format = {
      align: first.align ?? (isRightToLeft ? "right" : "left"),
      lineSpacingPct: Math.round((100 * first.height) / (PPT_SINGLE * largest)),
      spaceBeforePt: roundTo(gap / ptToPx(1, page.scale), 1),
    };
    const run = { color: letter.color, bold: letter.bold || undefined, fontSize: roundTo(letter.fontSizePx, 3) };
    const isOne = isFigure(letters.map(({ text }) => text).join(""));
    return [{ format, run, point: pointOf(first, page), isFigure: isOne, isRightToLeft }];
  });
}

function pointOf({ runs, marLPx = 0, indentPx = 0 }: TextLine, page: RenderSlide): ParagraphLook["point"] {
  const [bullet, word] = [runs.find(({ isBullet }) => isBullet), runs.find(({ isBullet }) => !isBullet)];
  if (!bullet || !PLAIN_BULLET.test(bullet.text)) return undefined;
  const { x: marL, y: indent } = emuBox(page, { x: marLPx, y: indentPx, w: 0, h: 0 });
  const color = bullet.color === word?.color ? undefined : hex6(bullet.color);
  return { bullet: compact({ type: "char", char: bullet.text, font: bullet.srcFontFamily, color }), marL, indent };
}
