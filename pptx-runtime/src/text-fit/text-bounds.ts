/** Where a rendered node puts ink, in the pixels of its parent. */
import {
  anchorShift,
  type GlyphRun,
  hasPlainGlyphs,
  type InkBox,
  isBlank,
  isFiniteInk,
  type PxRect,
  type RenderBox,
  type RenderEffects,
  type RenderNode,
  type ShapeRenderNode,
  type TextLayout,
  type TextLine,
} from "../../pptx-render/index.ts";

export interface VisualBounds {
  readonly ink: PxRect;
  /** The outlines of its glyphs, a box that it fills exactly, or its box for want of anything better. */
  readonly inkKind: "trusted-ink" | "exact-box" | "fallback-box";
  /**
   * The largest value among the visible runs for "trusted-ink", and 0 for both box kinds.
   */
  readonly inkEpsilonPx: number;
}

export type TextNode = ShapeRenderNode & { readonly text: TextLayout };
type InkedRun = GlyphRun & { readonly ink: InkBox; readonly inkEpsilonPx: number };

/**
 * Measured glyph ink wins over the box. A rotated or flipped node gets its box as stated, without
 * the turn applied, and is marked "fallback-box".
 */
export function visualBounds(node: RenderNode): VisualBounds {
  const { x, y, w, h } = node.box;
  const inkKind = fillsItsBox(node) ? "exact-box" : "fallback-box";
  return trustedInk(node) ?? { ink: { x, y, w, h }, inkKind, inkEpsilonPx: 0 };
}

/** The text's ink where that is known, else its lines. Absent when it is blank, turned or runs right to left. */
export function positionedTextBounds(node: RenderNode, visual: VisualBounds): PxRect | undefined {
  if (!hasUprightText(node)) return undefined;
  // `visual` must come from the same node, as its ink is returned without another look.
  if (visual.inkKind === "trusted-ink") return visual.ink;
  const { box, text } = node;
  // Blank lines are dropped so that they cannot stretch the bounds upwards or downwards.
  const lines = text.lines.filter((line) => visibleRuns([line]).length > 0);
  const runs = visibleRuns(lines);
  if (runs.length === 0 || runs.some((run) => run.rotate90 || run.rotate270 || run.rtl)) return undefined;

  const { insets } = text;
  const contentBottom = text.inkBottom ?? text.contentHeight;
  // The second argument is the height left over: a box of 100 with insets of 10 and 10 and content
  // down to 30 gives 50. It is negative when the text overflows.
  const shift = anchorShift(text.anchor, Math.max(1, box.h - insets.t - insets.b) - contentBottom);
  const y0 = Math.min(...lines.map(({ top, leadAbove = 0 }) => top + leadAbove));
  // Only the content's bottom gets the shift; line tops are used as they stand. With content to
  // 30, a shift of 50 and a last line from 62 to 86, the lower edge is 80.
  const y1 = Math.min(contentBottom + shift, Math.max(...lines.map(({ top, height }) => top + height)));
  const isPlaced = runs.every(({ x, widthPx }) => Number.isFinite(x) && Number.isFinite(widthPx));
  // A single run without a finite position or width makes the text span the full box: inParent
  // adds insets.l back, so the left edge is box.x and the width box.w.
  const x0 = isPlaced ? Math.min(...runs.map(({ x }) => x)) : -insets.l;
  const x1 = isPlaced ? Math.max(...runs.map(({ x, widthPx }) => x + widthPx)) : box.w - insets.l;
  return inParent(node, { x0, y0, x1, y1: Math.max(y0, y1) });
}

/** Horizontal text in a frame that is neither rotated nor flipped. */
export function hasUprightText(node: RenderNode): node is TextNode {
  return isShape(node) && isUpright(node.box) && node.text !== undefined && !node.text.vert;
}

/**
 * Blank runs are left out, so an empty result means that nothing visible is drawn by the text.
 */
export function visibleRuns(lines: readonly TextLine[]): GlyphRun[] {
  return lines.flatMap(({ runs }) => runs.filter(({ text }) => !isBlank(text)));
}

function trustedInk(node: RenderNode): VisualBounds | undefined {
  // A fill, an effect or an extrusion paints beyond the glyphs, so their outlines alone would not
  // bound the ink.
  if (!hasUprightText(node) || node.fill.kind !== "none" || hasShapeEffects(node) || node.text.extrusion) {
    return undefined;
  }
  const runs = visibleRuns(node.text.lines);
  // One unmeasured run rejects the whole node. The check for no runs is needed because `every`
  // holds for an empty list, and the edges below would then be infinite.
  if (runs.length === 0 || !runs.every(hasTrustedInk)) return undefined;
  const edges = (edge: keyof InkBox) => runs.map(({ ink }) => ink[edge]);
  const union = {
    x0: Math.min(...edges("x0")),
    y0: Math.min(...edges("y0")),
    x1: Math.max(...edges("x1")),
    y1: Math.max(...edges("y1")),
  };
  const inkEpsilonPx = Math.max(...runs.map((run) => run.inkEpsilonPx));
  return { ink: inParent(node, union), inkKind: "trusted-ink", inkEpsilonPx };
}

function hasTrustedInk(run: GlyphRun): run is InkedRun {
  // NaN stands in for a missing epsilon, so the finite check rejects the run.
  const { ink, inkEpsilonPx = Number.NaN } = run;
  const isMeasured = isFiniteInk(ink) && Number.isFinite(inkEpsilonPx) && inkEpsilonPx >= 0;
  return isMeasured && hasPlainGlyphs(run);
}

/**
 * True for an upright picture without effects, or an upright filled shape without effects or
 * visible text.
 */
function fillsItsBox(node: RenderNode): boolean {
  if (!isUpright(node.box)) return false;
  if (node.type === "picture") return !hasEffects(node);
  if (!isShape(node) || node.fill.kind === "none" || hasShapeEffects(node)) return false;
  return visibleRuns(node.text?.lines ?? []).length === 0;
}

/**
 * Text coordinates start inside the insets: with box.x 100, insets.l 8, x0 2 and x1 52, the result
 * has x 110 and w 50.
 */
function inParent({ box, text: { insets } }: TextNode, { x0, y0, x1, y1 }: InkBox): PxRect {
  return { x: box.x + insets.l + x0, y: box.y + insets.t + y0, w: x1 - x0, h: y1 - y0 };
}

function isShape(node: RenderNode): node is ShapeRenderNode {
  return node.type === "shape" || node.type === "text";
}

function isUpright({ rotationDeg, flipH, flipV }: RenderBox): boolean {
  return rotationDeg === 0 && !flipH && !flipV;
}

function hasEffects({ stroke, shadow, glow, reflection }: RenderEffects): boolean {
  return Boolean(stroke ?? shadow ?? glow ?? reflection);
}

function hasShapeEffects(node: ShapeRenderNode): boolean {
  return hasEffects(node) || Boolean(node.fillOverlay ?? node.extrusion);
}
