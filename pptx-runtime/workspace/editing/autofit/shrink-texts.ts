/** Calculates how far texts with shrink-to-fit have to shrink when the file has no scale for them. */
import { compact, minOf } from "../../../../shared/index.ts";
import { bestBy, tally, unbrokenScale } from "../../../analysis/index.ts";
import { plainText, type ShapeElement, type SlideElement, type SlideModel } from "../../../file/index.ts";
import type { OpRecord } from "../../../ops/index.ts";
import {
  DEFAULT_SIZE_PT,
  MIN_AUTOFIT_FONT_SCALE,
  type RenderBox,
  type RenderSlide,
  type ShapeRenderNode,
  type TextLayout,
} from "../../../render/index.ts";
import { type FittingText, isPainted, targetOf, textNode } from "./fitting-texts.ts";

/** Scales are in hundredths, as in other programs. */
const SCALE_STEPS = 100;
/** Type sizes are rounded to whole points, and may be a little larger than the scale says. */
const ROUNDING = 0.96;
const PEER_TOLERANCE_PX = 2;
/**
 * The maximum difference between the widths of peers, relative to these widths. A new card may differ slightly from
 * those beside it.
 */
const PEER_WIDTH = 0.05;
/** The readable font size in px. Larger text may shrink more than in other programs, instead of breaking a word. */
const READABLE_PX = 16;

/** The slide as if these texts shrank to fit, but had no scale yet. */
export function withoutShrinkage(slide: SlideModel, texts: readonly FittingText[]): SlideModel {
  const isAsNoted = ({ text }: ShapeElement) => text?.fontScale === undefined && !text?.shrinksOnceEdited;
  const noted = new Set(texts.flatMap(({ element }) => (isAsNoted(element) ? [] : element.id)));
  return noted.size === 0 ? slide : shrinking(slide, noted);
}

/** The slide with these texts at the given scale. Without a scale, the layout shrinks each text until it fits. */
export function shrinking(slide: SlideModel, ids: ReadonlySet<string>, fontScale?: number): SlideModel {
  const shrink = (element: SlideElement): SlideElement => {
    if (element.type === "group") return { ...element, children: element.children.map(shrink) };
    if (!ids.has(element.id) || !("text" in element) || !element.text) return element;
    const { fontScale: _, lnSpcReduction: __, ...text } = element.text;
    return { ...element, text: { ...text, autofit: "shrink", ...(fontScale && { fontScale }) } };
  };
  return { ...slide, elements: slide.elements.map(shrink) };
}

/**
 * Turns on shrink-to-fit for placeholders of new pages if their template lets long words overflow. This isn't
 * noticeable, since nobody has seen these texts in a larger size.
 */
export function beginShrinkingOps(texts: readonly FittingText[], slide: RenderSlide, slideIndex: number): OpRecord[] {
  return texts.flatMap((fitting) => {
    const node = textNode(slide, fitting.element.id);
    if (!node?.text || !overflows(node.box.h, node.text)) return [];
    return [shrinkingOp(fitting, slideIndex)];
  });
}

export function shrinkingOp(fitting: FittingText, slideIndex: number): OpRecord {
  return { op: "setTextBodyProps", target: targetOf(fitting, slideIndex), props: { autofit: "shrink" } };
}

/** Scales texts so that each fits by itself. */
export function shrinkOps(texts: readonly FittingText[], slide: RenderSlide, slideIndex: number): OpRecord[] {
  return texts.flatMap((fitting) => {
    const node = textNode(slide, fitting.element.id);
    return node?.text ? scalingOps(fitting, node.box, node.text, node.text, slideIndex) : [];
  });
}

/**
 * Scales texts that an agent wrote so that they fit, no word is broken, and peers keep the same size. Peers may also be
 * among `others`, the remaining texts of the slide. If a text got larger type, it never becomes smaller than it was
 * before.
 */
export function shrinkAlikeOps(
  texts: readonly FittingText[],
  others: readonly FittingText[],
  slide: RenderSlide,
  slideIndex: number,
  earlier: RenderSlide | undefined,
): OpRecord[] {
  const laidOut = (some: readonly FittingText[]) =>
    some.flatMap((fitting) => laidOutText(fitting, slide, earlier) ?? []);
  const leaders = laidOut(texts);
  const followers = laidOut(others).filter((other) =>
    leaders.some((each) => arePeers(each, other) && wereOfOneSize(each, other)),
  );
  const all = [...leaders, ...followers];
  return all.flatMap((each) => {
    const { fitting, node, text, old } = each;
    const peers = all.filter((other) => other === each || arePeers(each, other));
    const shared = bestBy(peers, ({ shrinkage }) => -shrinkage.fontScale)?.shrinkage ?? each.shrinkage;
    const before = scaleBefore(fitting, old);
    const isHeldBack = before !== undefined && (before > shared.fontScale || overflows(node.box.h, text));
    const shrinkage = isHeldBack ? { fontScale: before, lnSpcReduction: old?.lnSpcReduction } : shared;
    return scalingOps(fitting, node.box, text, shrinkage, slideIndex);
  });
}

function scalingOps(
  fitting: FittingText,
  { h }: RenderBox,
  text: TextLayout,
  { fontScale, lnSpcReduction }: Shrinkage,
  slideIndex: number,
): OpRecord[] {
  const noted = fitting.element.text?.fontScale ?? 1;
  // Other programs may shrink a text further than this layout does. Their scale stays while the text needs one.
  if (fontScale === noted || (overflows(h, text) && noted < fontScale)) return [];
  const shrinkage = fontScale < 1 ? compact({ fontScale, lnSpcReduction }) : undefined;
  const target = targetOf(fitting, slideIndex);
  return [compact({ op: "setTextBodyProps", target, props: { autofit: "shrink" }, shrinkage })];
}

export function willShrink({ text }: ShapeElement): boolean {
  return text?.autofit === "shrink" || text?.shrinksOnceEdited === true;
}

type Frame = Pick<RenderBox, "y" | "w" | "h">;
type Shrinkage = Pick<TextLayout, "fontScale" | "lnSpcReduction">;

interface LaidOut {
  readonly fitting: FittingText;
  readonly node: ShapeRenderNode;
  readonly text: TextLayout;
  readonly shrinkage: Shrinkage;
  /** The text before the edit. */
  readonly old: TextLayout | undefined;
}

function laidOutText(fitting: FittingText, slide: RenderSlide, earlier: RenderSlide | undefined): LaidOut | undefined {
  const { element, before } = fitting;
  const node = textNode(slide, element.id);
  if (!node?.text) return undefined;
  const { box, text } = node;
  const { lnSpcReduction } = text;
  const fontScale = willShrink(element) ? unbrokenFontScale(box, text) : text.fontScale;
  const old = earlier && before && textNode(earlier, before.id)?.text;
  return { fitting, node, text, shrinkage: { fontScale, lnSpcReduction }, old };
}

/** The scale at which no word breaks, in the precision of the format. */
function unbrokenFontScale({ w }: RenderBox, text: TextLayout): number {
  const unbroken = unbrokenScale(text, w - text.insets.l - text.insets.r);
  if (unbroken === 1) return text.fontScale;
  const scale = Math.floor(text.fontScale * unbroken * ROUNDING * SCALE_STEPS) / SCALE_STEPS;
  const sizes = text.lines.flatMap(({ runs }) => runs.map(({ fontSizePx }) => fontSizePx / text.fontScale));
  const least = Math.min(MIN_AUTOFIT_FONT_SCALE, READABLE_PX / minOf(sizes, Number.POSITIVE_INFINITY));
  return scale < least ? text.fontScale : scale;
}

/**
 * Tells whether two texts are peers. Their frames and type have the same size, or had the same size before new words
 * needed more room. In a row, the height of each frame may depend on its own words.
 */
function arePeers(a: LaidOut, b: LaidOut): boolean {
  const areAlike = (frame: Frame, other: Frame) =>
    (isNear(frame.h, other.h) || isNear(frame.y, other.y)) &&
    Math.abs(frame.w - other.w) <= Math.max(PEER_TOLERANCE_PX, PEER_WIDTH * Math.max(frame.w, other.w));
  const areBoxesInRow = isPainted(a.node) && isPainted(b.node) && isNear(a.node.box.y, b.node.box.y);
  const hasPeerFrame = areBoxesInRow || areAlike(a.node.box, b.node.box) || areAlike(earlierFrame(a), earlierFrame(b));
  return hasPeerFrame && isNear(fullSize(a), fullSize(b));
}

/** Tells whether a text had the same size as another one before the edit. */
function wereOfOneSize({ old }: LaidOut, other: LaidOut): boolean {
  return !other.old || (old !== undefined && isNear(firstPx(old), firstPx(other.old)));
}

/**
 * The scale at which a text that was given larger type, and kept its words, is as large as before. Undefined for other
 * texts.
 */
export function scaleBefore({ element, before }: FittingText, old: TextLayout | undefined): number | undefined {
  if (!before || !old || plainText(element) !== plainText(before)) return undefined;
  const [now, was] = [mainSize(element), mainSize(before)];
  return now > was ? Math.ceil((SCALE_STEPS * was * old.fontScale) / now) / SCALE_STEPS : undefined;
}

function earlierFrame({ node: { box }, fitting: { element, before, textChanged } }: LaidOut): Frame {
  if (!textChanged || !before) return box;
  const [{ offset: now }, { offset: was }] = [element.transform, before.transform];
  const pxPerEmu = now.cy > 0 ? box.h / now.cy : 0;
  return { y: box.y + (was.y - now.y) * pxPerEmu, w: (box.w * was.cx) / now.cx, h: (box.h * was.cy) / now.cy };
}

function fullSize({ text }: LaidOut): number {
  return firstPx(text) / text.fontScale;
}

function isNear(one: number, other: number): boolean {
  return Math.abs(one - other) <= PEER_TOLERANCE_PX;
}

function firstPx({ lines }: TextLayout): number {
  return lines[0]?.runs[0]?.fontSizePx ?? 0;
}

/** The full size of most letters. */
function mainSize({ text }: ShapeElement): number {
  const runs = text?.paragraphs.flatMap((paragraph) => paragraph.runs) ?? [];
  return tally(runs.map((run) => [run.fontSize ?? DEFAULT_SIZE_PT, run.text.length]))[0]?.[0] ?? 0;
}

function overflows(
  height: number,
  { contentHeight, insets }: { contentHeight: number; insets: { t: number; b: number } },
) {
  return contentHeight + insets.t + insets.b > height;
}
