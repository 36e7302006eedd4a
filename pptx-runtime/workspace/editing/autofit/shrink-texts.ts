/** Calculates how far texts with shrink-to-fit have to shrink when the file has no scale for them. */
import { compact, minOf } from "../../../../shared/index.ts";
import { unbrokenScale } from "../../../analysis/index.ts";
import type { ShapeElement, SlideElement, SlideModel } from "../../../file/index.ts";
import type { OpRecord } from "../../../ops/index.ts";
import { MIN_AUTOFIT_FONT_SCALE, type RenderBox, type RenderSlide, type TextLayout } from "../../../render/index.ts";
import { type FittingText, targetOf, textNode } from "./fitting-texts.ts";

/** Scales are in hundredths, as in other programs. */
const SCALE_STEPS = 100;
/** Type sizes are rounded to whole points, and may be a little larger than the scale says. */
const ROUNDING = 0.96;
const PEER_TOLERANCE_PX = 2;
/** The share of their width by which the frames of peers may differ, such as that on a new card from those beside it. */
const PEER_WIDTH = 0.05;
/** The readable font size in px. Larger text may shrink more than in other programs, instead of breaking a word. */
const READABLE_PX = 16;

/** The slide as it would be laid out if these texts shrank to fit and had no scale yet. */
export function withoutShrinkage(slide: SlideModel, texts: readonly FittingText[]): SlideModel {
  const isAsNoted = ({ text }: ShapeElement) => text?.fontScale === undefined && !text?.shrinksOnceEdited;
  const noted = new Set(texts.flatMap(({ element }) => (isAsNoted(element) ? [] : element.id)));
  return noted.size === 0 ? slide : shrinking(slide, noted);
}

/** The slide with these texts shrunk to a scale. Without one, the layout shrinks each until it fits. */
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
 * Turns shrink-to-fit on for placeholders of new pages where the template lets long words overflow. Nobody has seen
 * these texts larger.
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

/** Shrinks texts that an agent wrote, so that they break no word and keep the same size as their peers. */
export function shrinkOps(
  texts: readonly FittingText[],
  slide: RenderSlide,
  slideIndex: number,
  isByHand: boolean,
): OpRecord[] {
  const laidOut = texts.flatMap((fitting) => laidOutText(fitting, slide, isByHand) ?? []);
  return laidOut.flatMap((each) => {
    const { element } = each.fitting;
    const peers = isByHand ? [each] : laidOut.filter((other) => arePeers(each, other));
    const { scale: fontScale, text } = peers.reduce((least, peer) => (peer.scale < least.scale ? peer : least), each);
    const noted = element.text?.fontScale ?? 1;
    // Other programs may shrink a text further than this layout does. Their scale stays while the text needs one.
    if (fontScale === noted || (overflows(each.box.h, each.text) && noted < fontScale)) return [];
    return compact({
      op: "setTextBodyProps",
      target: targetOf(each.fitting, slideIndex),
      props: { autofit: "shrink" },
      shrinkage: fontScale < 1 ? compact({ fontScale, lnSpcReduction: text.lnSpcReduction }) : undefined,
    });
  });
}

/** Shrinks new texts that fit together with their peers that don't. */
export function joinPeersOps(texts: readonly FittingText[], slide: RenderSlide, slideIndex: number): OpRecord[] {
  const laidOut = texts.flatMap((fitting) => laidOutText(fitting, slide, false) ?? []);
  const smaller = laidOut.filter(({ fitting, scale }) => willShrink(fitting.element) && scale < 1);
  return laidOut
    .filter((each) => !willShrink(each.fitting.element) && smaller.some((other) => arePeers(each, other)))
    .map(({ fitting }) => shrinkingOp(fitting, slideIndex));
}

export function willShrink({ text }: ShapeElement): boolean {
  return text?.autofit === "shrink" || text?.shrinksOnceEdited === true;
}

type Frame = Pick<RenderBox, "y" | "w" | "h">;

interface LaidOut {
  readonly fitting: FittingText;
  readonly box: RenderBox;
  readonly text: TextLayout;
  readonly scale: number;
}

function laidOutText(fitting: FittingText, slide: RenderSlide, isByHand: boolean): LaidOut | undefined {
  const node = textNode(slide, fitting.element.id);
  if (!node?.text) return undefined;
  const { box, text } = node;
  return { fitting, box, text, scale: isByHand ? text.fontScale : unbrokenFontScale(box, text) };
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
 * Tells whether two texts are peers: their frames and type have the same size, or had before new words needed more
 * room. In a row, a frame may be as high as its own words need.
 */
function arePeers(a: LaidOut, b: LaidOut): boolean {
  const isNear = (one: number, other: number) => Math.abs(one - other) <= PEER_TOLERANCE_PX;
  const areAlike = (frame: Frame, other: Frame) =>
    (isNear(frame.h, other.h) || isNear(frame.y, other.y)) &&
    Math.abs(frame.w - other.w) <= Math.max(PEER_TOLERANCE_PX, PEER_WIDTH * Math.max(frame.w, other.w));
  const hasPeerFrame = areAlike(a.box, b.box) || areAlike(earlierFrame(a), earlierFrame(b));
  return hasPeerFrame && isNear(fullSize(a), fullSize(b));
}

function earlierFrame({ box, fitting: { element, before, textChanged } }: LaidOut): Frame {
  if (!textChanged || !before) return box;
  const [{ offset: now }, { offset: was }] = [element.transform, before.transform];
  const pxPerEmu = now.cy > 0 ? box.h / now.cy : 0;
  return { y: box.y + (was.y - now.y) * pxPerEmu, w: (box.w * was.cx) / now.cx, h: (box.h * was.cy) / now.cy };
}

function fullSize({ text: { lines, fontScale } }: LaidOut): number {
  return (lines[0]?.runs[0]?.fontSizePx ?? 0) / fontScale;
}

function overflows(
  height: number,
  { contentHeight, insets }: { contentHeight: number; insets: { t: number; b: number } },
) {
  return contentHeight + insets.t + insets.b > height;
}
