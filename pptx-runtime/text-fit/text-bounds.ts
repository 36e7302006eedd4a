/** Measures the painted area of a rendered node, in the pixels of its parent. */
import { maxOf, minOf } from "../../shared/index.ts";
import type {
  GlyphRun,
  InkBox,
  PxRect,
  RenderBox,
  RenderEffects,
  RenderNode,
  ShapeRenderNode,
  TextLayout,
  TextLine,
} from "../render/index.ts";
import { anchorShift, hasPlainGlyphs, isBlank, isFiniteInk } from "../render/portable.ts";

export interface VisualBounds {
  readonly ink: PxRect;
  /**
   * How the bounds were determined: by the outlines of glyphs, by a box that the element fills exactly, or by its box
   * as an estimate.
   */
  readonly inkKind: "trusted-ink" | "exact-box" | "fallback-box";
  readonly inkEpsilonPx: number;
}

export interface TextFrameBounds extends PxRect {
  /** Whether the bounds are those of the glyphs' outlines, or of the lines in the layout. */
  readonly kind: "ink" | "layout";
  readonly epsilonPx: number;
}

export type TextNode = ShapeRenderNode & { readonly text: TextLayout };
type InkedRun = GlyphRun & { readonly ink: InkBox; readonly inkEpsilonPx: number };

export function visualBounds(node: RenderNode): VisualBounds {
  const { x, y, w, h } = node.box;
  const inkKind = fillsItsBox(node) ? "exact-box" : "fallback-box";
  return trustedInk(node) ?? { ink: { x, y, w, h }, inkKind, inkEpsilonPx: 0 };
}

/**
 * The bounds of the text's glyphs if they are known, or else of its lines. Undefined if it is blank, rotated or runs
 * right to left.
 */
export function positionedTextBounds(node: RenderNode, visual: VisualBounds): PxRect | undefined {
  if (!hasUprightText(node)) return undefined;
  return visual.inkKind === "trusted-ink" ? visual.ink : lineBounds(node, contentBottom);
}

/** The bounds of the text, if they have an area. */
export function measuredTextBounds(node: RenderNode, visual: VisualBounds): PxRect | undefined {
  const bounds = positionedTextBounds(node, visual);
  return bounds && bounds.w > 0 && bounds.h > 0 ? bounds : undefined;
}

/** The area of a text, without its frame. Undefined if it is blank, rotated or runs right to left. */
export function textFrameBounds(node: RenderNode): TextFrameBounds | undefined {
  if (!hasUprightText(node)) return undefined;
  const certified = certifiedInk(node);
  if (certified) return { ...certified.ink, kind: "ink", epsilonPx: certified.inkEpsilonPx };
  const lines = lineBounds(node, descentBottom);
  if (!lines) return undefined;
  const y = Math.max(lines.y, wordsTop(node));
  return { ...lines, y, h: Math.max(0, lines.y + lines.h - y), kind: "layout", epsilonPx: 0 };
}

/**
 * The top of the words. A font that replaces a missing one may be higher than the original's lines, but not its words.
 */
function wordsTop(node: TextNode): number {
  const words = visibleRuns(node.text.lines).filter(({ isBullet }) => !isBullet);
  if (words.length === 0 || !words.every(hasTrustedInk)) return -Infinity;
  return (
    node.box.y +
    node.text.insets.t +
    minOf(
      words.map(({ ink }) => ink.y0),
      Infinity,
    )
  );
}

/** Horizontal text in a frame that is neither rotated nor flipped. */
export function hasUprightText(node: RenderNode): node is TextNode {
  return isShapeNode(node) && isUpright(node.box) && node.text !== undefined && !node.text.vert && !node.text.turned;
}

export function visibleRuns(lines: readonly TextLine[]): GlyphRun[] {
  return lines.flatMap(({ runs }) => runs.filter(({ text }) => !isBlank(text)));
}

/** The runs without punctuation that hangs beyond the end of its line, which needs no space in the frame. */
function standingRuns(lines: readonly TextLine[]): GlyphRun[] {
  return visibleRuns(lines).filter(({ hangs }) => !hangs);
}

function lineBounds(node: TextNode, bottomOf: (node: TextNode, lines: TextLine[]) => number): PxRect | undefined {
  const { box, text } = node;
  const lines = text.lines.filter((line) => visibleRuns([line]).length > 0);
  const runs = standingRuns(lines);
  if (runs.length === 0 || runs.some((run) => run.rotate90 || run.rotate270 || run.rtl)) return undefined;
  const y0 = minOf(
    lines.map(({ top, leadAbove = 0 }) => top + leadAbove),
    Infinity,
  );
  const isPlaced = runs.every(({ x, widthPx }) => Number.isFinite(x) && Number.isFinite(widthPx));
  const x0 = isPlaced
    ? minOf(
        runs.map(({ x }) => x),
        Infinity,
      )
    : -text.insets.l;
  const x1 = isPlaced
    ? maxOf(
        runs.map(({ x, widthPx }) => x + widthPx),
        -Infinity,
      )
    : box.w - text.insets.l;
  return inParent(node, { x0, y0, x1, y1: Math.max(y0, bottomOf(node, lines)) });
}

function contentBottom({ box, text }: TextNode, lines: readonly TextLine[]): number {
  const bottom = text.inkBottom ?? text.contentHeight;
  const shift = anchorShift(text.anchor, Math.max(1, box.h - text.insets.t - text.insets.b) - bottom);
  return Math.min(
    bottom + shift,
    maxOf(
      lines.map(({ top, height }) => top + height),
      -Infinity,
    ),
  );
}

/** The lower end of the last line, if it is known for all lines. */
function descentBottom(node: TextNode, lines: readonly TextLine[]): number {
  const lowest = maxOf(
    lines.map(({ top, inkBottomOffset = Number.NaN }) => top + inkBottomOffset),
    -Infinity,
  );
  return Number.isFinite(lowest) ? lowest : contentBottom(node, lines);
}

function trustedInk(node: RenderNode): VisualBounds | undefined {
  return hasUprightText(node) && node.fill.kind === "none" && !hasShapeEffects(node) ? certifiedInk(node) : undefined;
}

function certifiedInk(node: TextNode): VisualBounds | undefined {
  const runs = standingRuns(node.text.lines);
  if (node.text.extrusion || runs.length === 0 || !runs.every(hasTrustedInk)) return undefined;
  const edges = (edge: keyof InkBox) => runs.map(({ ink }) => ink[edge]);
  const union = {
    x0: minOf(edges("x0"), Infinity),
    y0: minOf(edges("y0"), Infinity),
    x1: maxOf(edges("x1"), -Infinity),
    y1: maxOf(edges("y1"), -Infinity),
  };
  const inkEpsilonPx = maxOf(
    runs.map((run) => run.inkEpsilonPx),
    0,
  );
  return { ink: inParent(node, union), inkKind: "trusted-ink", inkEpsilonPx };
}

function hasTrustedInk(run: GlyphRun): run is InkedRun {
  const { ink, inkEpsilonPx = Number.NaN } = run;
  const isMeasured = isFiniteInk(ink) && Number.isFinite(inkEpsilonPx) && inkEpsilonPx >= 0;
  return isMeasured && hasPlainGlyphs(run);
}

function fillsItsBox(node: RenderNode): boolean {
  if (!isUpright(node.box)) return false;
  if (node.type === "picture") return !hasEffects(node);
  if (!isShapeNode(node) || node.fill.kind === "none" || hasShapeEffects(node)) return false;
  return visibleRuns(node.text?.lines ?? []).length === 0;
}

function inParent({ box, text: { insets } }: TextNode, { x0, y0, x1, y1 }: InkBox): PxRect {
  return { x: box.x + insets.l + x0, y: box.y + insets.t + y0, w: x1 - x0, h: y1 - y0 };
}

/** Whether a node is a shape or a text box. */
export function isShapeNode(node: RenderNode): node is ShapeRenderNode {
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
