/**
 * The canvas on which every layout draws a chart: its size, the measures of texts and lines, and the node to which
 * everything is added.
 */
import { type Point, resolveEaFontRef } from "../../../ooxml/drawing/portable.ts";
import { compact, maxOf } from "../../../shared/index.ts";
import type {
  ChartBorder,
  ChartMarkFill,
  ChartModel,
  ChartPlace,
  ChartStroke,
  ChartTextBox,
  ChartTextLook,
} from "../../file/index.ts";
import { CJK_RE, characterScript, defaultLookIn } from "../../file/portable.ts";
import type { TextMetrics, TextRunStyle } from "../text/index.ts";
import {
  type ChartGridLine,
  type ChartLabel,
  type ChartMarker,
  type ChartPath,
  type ChartPolyline,
  type ChartRenderNode,
  emuToPx,
  type MediaResolver,
  type PxRect,
  ptToPx,
  type RenderFill,
  resolveFill,
} from "../tree/index.ts";
import { automaticColor, dashArray, LABEL_FONT, type LabelFonts, labelFonts, TRANSPARENT } from "./defaults.ts";
import { thinToLimit } from "./wire-limits.ts";

/** The style by which a label's text is measured and drawn. The text's letters decide which of the fonts is used. */
export interface LabelStyle extends Omit<ChartLabel, "text" | "x" | "y" | "fontFamily"> {
  fonts: LabelFonts;
}
type Pen = Pick<ChartPolyline, "color" | "dash" | "widthPx">;
export type GridStroke = Pick<ChartGridLine, "color" | "dash" | "widthPx">;

/** The part of a label that is at its x. */
export type LabelAnchor = "start" | "middle" | "end";

/** Fills the canvas's node. Returns false, and leaves the node unchanged, if the chart has nothing to draw. */
export type ChartLayout = (canvas: ChartCanvas) => boolean;

/** The distance from a label's top to its visual centre, in font sizes. */
export const LABEL_MIDDLE = 0.55;

const DEFAULT_TEXT_PT = 10;
const ANCHOR_SHARES: Record<LabelAnchor, number> = { start: 0, middle: 0.5, end: 1 };

function penOf(color: string, widthPx: number, dash: string | undefined): Pen {
  return { color, widthPx, dash: dash ? dashArray(dash, widthPx) : undefined };
}

export class ChartCanvas {
  readonly w: number;
  private readonly defaultLook: ChartTextLook;

  constructor(
    readonly node: ChartRenderNode,
    readonly model: ChartModel,
    private readonly scale: number,
    private readonly metrics: TextMetrics,
    private readonly media?: MediaResolver,
    readonly h: number = node.box.h,
  ) {
    this.w = node.box.w;
    this.defaultLook = defaultLookIn(model);
  }

  /**
   * The position of an item that may have been moved from its automatic place. It stays within the chart: its own
   * program may have measured it in a narrower font.
   */
  placed(place: ChartPlace | undefined, [left, top]: Point, { w, h }: { w: number; h: number }): Point {
    if (!place) return [left, top];
    const { x = 0, xMode, y = 0, yMode } = place;
    const wantedX = (xMode === "edge" ? 0 : left) + x * this.w;
    const wantedY = (yMode === "edge" ? this.frameTop : top) + y * this.node.box.h;
    return [Math.max(Math.min(wantedX, this.w - w), 0), Math.max(Math.min(wantedY, this.h - h), this.frameTop)];
  }

  markFill(fill: ChartMarkFill | undefined): RenderFill | undefined {
    return fill && resolveFill(fill, { scale: this.scale }, this.media);
  }

  /** A canvas of another height that fills the same node. */
  withHeight(h: number): ChartCanvas {
    return new ChartCanvas(this.node, this.model, this.scale, this.metrics, this.media, h);
  }

  /** A canvas of another chart that fills the same node. */
  withModel(model: ChartModel): ChartCanvas {
    return new ChartCanvas(this.node, model, this.scale, this.metrics, this.media, this.h);
  }

  pt(points: number): number {
    return ptToPx(points, this.scale);
  }

  emu(length: number): number {
    return emuToPx(length, this.scale);
  }

  /** The top of the chart's frame. It is above the canvas if there is a title. */
  get frameTop(): number {
    return this.h - this.node.box.h;
  }

  /** The outer margin of a chart with axes. */
  get margin(): number {
    return Math.max(4, 0.01 * this.w);
  }

  /** The outer margin of a chart without axes: a pie, a radar or a funnel. */
  get figureMargin(): number {
    return Math.max(6, 0.03 * Math.min(this.w, this.h));
  }

  get axisWidth(): number {
    return Math.max(1, this.pt(1));
  }

  lineWidth(statedPt: number | undefined): number {
    return statedPt === undefined ? this.seriesLineWidth : Math.max(1, this.pt(statedPt));
  }

  get seriesLineWidth(): number {
    return Math.max(1.5, this.pt(this.model.seriesLinePt ?? 2.25));
  }

  /** The stroke of a series' line. */
  pen({ color = TRANSPARENT, widthPt, dash }: ChartStroke): Pen {
    return penOf(color, this.lineWidth(widthPt), dash);
  }

  get markerRadius(): number {
    return Math.max(2, this.pt(this.model.seriesMarkerPt ?? 7) / 2);
  }

  /** A label's style. `automatic` applies where neither the text nor the chart names a value. */
  textStyle(look?: ChartTextLook, automatic?: ChartTextLook): LabelStyle {
    const merged: ChartTextLook = { ...automatic, ...this.defaultLook, ...(look && compact(look)) };
    const { sizePt = DEFAULT_TEXT_PT, color = automaticColor(this.model), bold, italic } = merged;
    return { fontSizePx: this.pt(sizePt), color, bold, italic, fonts: labelFonts(this.model, merged) };
  }

  measure(text: string, style: LabelStyle): number {
    return this.metrics.measure(text, this.runStyle(text, style));
  }

  /**
   * Returns the style of a text's letters. If the text contains East Asian letters, their font is used for all of it.
   */
  private runStyle(text: string, { fontSizePx, bold = false, italic = false, fonts }: LabelStyle): TextRunStyle {
    if (!CJK_RE.test(text)) return { fontFamily: fonts.latin, fontSizePx, bold, italic };
    const substScript = fonts.script ?? characterScript(text);
    const fontFamily = resolveEaFontRef(fonts.eastAsian, this.model.themeFonts, substScript) ?? LABEL_FONT;
    return { fontFamily, substScript, fontSizePx, bold, italic };
  }

  /** The width of the widest text. Zero if there are none. */
  widest(texts: readonly string[], style: LabelStyle): number {
    const widths = texts.map((text) => this.measure(text, style));
    return maxOf(widths, 0);
  }

  label(text: string, [x, top]: Point, style: LabelStyle, anchor: LabelAnchor = "start"): void {
    const run = this.runStyle(text, style);
    const lead = anchor === "start" ? 0 : ANCHOR_SHARES[anchor] * this.metrics.measure(text, run);
    const fontFamily = this.metrics.displayFamily?.(run, text) ?? run.fontFamily;
    const { fonts: _, ...look } = style;
    this.node.labels.push(compact({ text, x: x - lead, y: top, ...look, fontFamily }));
  }

  /** A label centred on the height of a point. */
  labelBeside(text: string, [x, y]: Point, style: LabelStyle, anchor: LabelAnchor = "start"): void {
    this.label(text, [x, y - LABEL_MIDDLE * style.fontSizePx], style, anchor);
  }

  gridLine([x1, y1]: Point, [x2, y2]: Point, stroke: GridStroke): void {
    this.node.gridLines.push(compact({ x1, y1, x2, y2, ...stroke }));
  }

  axisLine([x1, y1]: Point, [x2, y2]: Point, color: string, widthPx = this.axisWidth): void {
    this.node.axisLines.push({ x1, y1, x2, y2, color, widthPx });
  }

  polyline(points: readonly Point[], style: Omit<ChartPolyline, "points">): void {
    this.node.polylines.push(compact({ points: thinToLimit(points, 2).flat(), ...style }));
  }

  /** A line that belongs to no series, by default thin and in the colour of text. */
  stroke(points: readonly Point[], { color, widthPt, dash }: ChartStroke): void {
    const widthPx = widthPt === undefined ? this.axisWidth : Math.max(this.pt(widthPt), 0.5);
    this.polyline(points, penOf(color ?? automaticColor(this.model), widthPx, dash));
  }

  /** Draws the outline of a box. */
  outline({ x, y, w, h }: PxRect, border: ChartBorder, fill?: string): void {
    const corners: Point[] = [
      [x, y],
      [x + w, y],
      [x + w, y + h],
      [x, y + h],
    ];
    this.polyline(corners, { ...this.edge(border), closed: true, fill });
  }

  /**
   * Draws the background and the border of a text, if it has any. The legend's keys are drawn later, and so appear
   * above it.
   */
  textBox(rect: PxRect, { color = TRANSPARENT, fill, border }: ChartTextBox): void {
    this.node.swatches.push(compact({ ...rect, color, fill: this.markFill(fill) }));
    if (border) this.outline(rect, border);
  }

  /** Returns the stroke for the outline of a figure. */
  edge({ color, widthEmu, dash }: ChartBorder): Pen {
    return penOf(color, Math.max(this.emu(widthEmu), 0.5), dash);
  }

  marker([x, y]: Point, look: Omit<ChartMarker, "x" | "y">): void {
    this.node.markers.push(compact({ x, y, ...look }));
  }

  path(path: ChartPath): void {
    this.node.paths ??= [];
    this.node.paths.push(compact(path));
  }
}
