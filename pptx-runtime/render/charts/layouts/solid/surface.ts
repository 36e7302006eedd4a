/**
 * A surface through the values of all series, which are its rows from front to back. It has a colour for each step of
 * the value axis. Seen from above, it is a map with contours.
 */
import { ACCENTS } from "../../../../../ooxml/drawing/portable.ts";
import { clamp } from "../../../../../shared/index.ts";
import type { ChartModel } from "../../../../file/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { shade } from "../../colors.ts";
import { paletteColor, TRANSPARENT } from "../../defaults.ts";
import { showsLabels, tickText } from "../../elements/axes.ts";
import { drawLegend, type LegendEntry } from "../../elements/legend.ts";
import { hasValues, pointCount } from "../../series-values.ts";
import type { AxisScale } from "../../ticks.ts";
import type { Corner } from "./projection.ts";
import {
  drawCategoryLabels,
  drawSeriesAxisLabels,
  drawStage,
  facePath,
  fitStage,
  type Stage,
  stageScale,
} from "./stage.ts";

/** A point of the surface: its shares of the width and of the depth, and its value. */
type Spot = readonly [across: number, back: number, value: number];

/** The corners of a cell: left and right at its front, and right and left at its back. */
type Cell = readonly [Spot, Spot, Spot, Spot];

interface Band {
  color: string;
  from: number;
  to: number;
}

/** The greatest number of cells along an edge. With more, they would only be a few pixels wide. */
const MAX_CELLS = 60;
/** With more steps than accents, these are used again, but darker. */
const LATER_ROUND_SHADE = 0.65;

export function layOutSurface(canvas: ChartCanvas): boolean {
  const { model } = canvas;
  const { surface: view, series } = model;
  if (!view || !series.some(hasValues)) return false;
  const scale = stageScale(model);
  const bands = bandsOf(model, scale);
  const legend = bands.map(({ color, from, to }): LegendEntry => {
    return { text: `${tickText(model, from)}-${tickText(model, to)}`, color };
  });
  const count = pointCount(model);
  const depthRatio = clamp((series.length / count) * (view.depthPct / 100), 0.2, 2);
  const stage = fitStage(canvas, view, scale, { depthRatio, hasCategoryBand: showsLabels(model.catAxis), legend });

  drawStage(canvas, stage);
  const rows = sampled(series.length).map((row) =>
    sampled(count).map((at): Spot => {
      const value = clamp(series[row]?.values[at] ?? 0, scale.min, scale.max);
      return [shareOf(at, count), shareOf(row, series.length), value];
    }),
  );
  for (const [row, front] of [...rows.entries()].reverse()) {
    for (const [at, spot] of front.entries()) {
      const [right, behind, across] = [front[at + 1], rows[row + 1]?.[at], rows[row + 1]?.[at + 1]];
      if (view.wireframe) {
        for (const end of [right, behind]) if (end) drawEdge(canvas, stage, bands, spot, end);
      } else if (right && behind && across) {
        drawCell(canvas, stage, bands, [spot, right, across, behind]);
      }
    }
  }
  drawCategoryLabels(canvas, stage, (category) => shareOf(category, count) * stage.width);
  if (view.serAxLabels) drawSeriesAxisLabels(canvas, stage, (row) => shareOf(row, series.length));
  drawLegend(canvas, stage.legend);
  return true;
}

function bandsOf(model: ChartModel, { ticks, min, max }: AxisScale): Band[] {
  const steps = [min, ...ticks.filter((tick) => tick > min && tick < max), max];
  return steps.slice(1).map((to, at) => {
    const round = Math.floor(at / (model.themePalette?.length ?? ACCENTS.length));
    const automatic = shade(paletteColor(model, at), LATER_ROUND_SHADE ** round);
    return { color: model.surface?.bandColors?.[at] ?? automatic, from: steps[at] ?? min, to };
  });
}

/** The positions along an edge that are drawn: all of them, or else the first, the last and some between. */
function sampled(count: number): number[] {
  const cells = Math.min(count - 1, MAX_CELLS);
  return Array.from({ length: cells + 1 }, (_, at) => Math.round((at / Math.max(cells, 1)) * (count - 1)));
}

function shareOf(at: number, count: number): number {
  return count > 1 ? at / (count - 1) : 0.5;
}

function outlineOf(stage: Stage, spots: readonly Spot[]): string {
  const corners = spots.map(([across, back, value]): Corner => {
    return [across * stage.width, stage.yOf(value), back * stage.depth];
  });
  return facePath(stage, corners);
}

/** Draws a cell. Where the colour changes, it is four triangles around its middle, each of them cut there. */
function drawCell(canvas: ChartCanvas, stage: Stage, bands: readonly Band[], cell: Cell): void {
  const [left, right, across, behind] = cell;
  const middle = between(between(left, across, 0.5), between(right, behind, 0.5), 0.5);
  const triangles = cell.map((corner, at) => [corner, cell[(at + 1) % cell.length] ?? left, middle]);
  const light = lightOn(stage, cell);
  const crossed = bandsAt(bands, cell);
  for (const band of crossed) {
    const parts = crossed.length === 1 ? [cell] : triangles;
    const faces = parts.map((triangle) => partIn(band, triangle)).filter(({ length }) => length > 2);
    if (faces.length === 0) continue;
    const fill = shade(band.color, light);
    // The stroke covers the gaps between the faces.
    canvas.path({ d: faces.map((face) => outlineOf(stage, face)).join(" "), fill, stroke: fill });
  }
}

/** Draws the line between two points, in the colour of each band that it crosses. */
function drawEdge(canvas: ChartCanvas, stage: Stage, bands: readonly Band[], start: Spot, end: Spot): void {
  for (const band of bandsAt(bands, [start, end])) {
    const part = partIn(band, [start, end]);
    if (part.length > 1) canvas.path({ d: outlineOf(stage, part), fill: TRANSPARENT, stroke: band.color });
  }
}

function bandsAt(bands: readonly Band[], spots: readonly Spot[]): Band[] {
  const values = spots.map(([, , value]) => value);
  const [low, high] = [Math.min(...values), Math.max(...values)];
  return bands.filter(({ from, to }) => to >= low && from <= high);
}

function partIn({ from, to }: Band, figure: readonly Spot[]): Spot[] {
  return clip(clip(figure, from, 1), to, -1);
}

/** The part of a figure whose values are above a limit, or with the direction -1 below it. */
function clip(figure: readonly Spot[], limit: number, direction: 1 | -1): Spot[] {
  const excess = ([, , value]: Spot) => (value - limit) * direction;
  return figure.flatMap((spot, at) => {
    const next = figure[(at + 1) % figure.length] ?? spot;
    const [here, there] = [excess(spot), excess(next)];
    const cut = here * there < 0 ? [between(spot, next, here / (here - there))] : [];
    return here >= 0 ? [spot, ...cut] : cut;
  });
}

function between(from: Spot, to: Spot, share: number): Spot {
  const mix = (at: 0 | 1 | 2) => from[at] + (to[at] - from[at]) * share;
  return [mix(0), mix(1), mix(2)];
}

/** The brightness of a cell. Those that descend to the right or to the back are darker. */
function lightOn({ width, depth, height, yOf }: Stage, [left, right, across, behind]: Cell): number {
  if (height === 0) return 1;
  const dropTo = (ends: readonly Spot[], starts: readonly Spot[]) =>
    ends.reduce((sum, [, , value], at) => sum + yOf(value) - yOf(starts[at]?.[2] ?? value), 0) / 2;
  const toRight = dropTo([right, across], [left, behind]) / ((right[0] - left[0]) * width);
  const toBack = dropTo([behind, across], [left, right]) / ((behind[1] - left[1]) * depth);
  return clamp(0.95 - 0.12 * (toRight + toBack), 0.7, 1);
}
