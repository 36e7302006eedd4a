/**
 * The floor and walls on which 3D columns and areas stand, in an oblique projection. In its space x runs along the
 * categories, y down from the axis maximum and z from the front to the back.
 */
import type { ChartArea3D } from "../../../../pptx-engine/index.ts";
import { D2R, PathB, type Point } from "../../../geometry/index.ts";
import type { PxRect } from "../../../tree/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import { SCAFFOLD_COLOR } from "../../defaults.ts";
import { axisColor, axisLabelStyle, reservesLabels, showsLabels, tickText } from "../../elements/axes.ts";
import {
  addSeriesLegend,
  areaBesideLegend,
  LEGEND_COLUMN_PITCH,
  LEGEND_ROW_BAND,
  widestSeriesName,
} from "../../elements/legend.ts";
import { type AxisScale, fractionOf } from "../../ticks.ts";

export type Corner = readonly [x: number, y: number, z: number];

/** How the stage is proportioned and where it stands in the room that labels and legend leave. */
export interface StageFit {
  /** Depth for each unit of width. */
  depthRatio: number;
  widthShare: number;
  heightShare: number;
  /** The shares of the spare room that lie to its left and above it. */
  spareLeft: number;
  spareAbove: number;
  hasCategoryBand: boolean;
}

export interface Stage {
  width: number;
  height: number;
  depth: number;
  scale: AxisScale;
  room: PxRect;
  /** Where the room beside a legend column ends. */
  right: number;
  yOf(value: number): number;
  project(corner: Corner): Point;
}

/** Shading of the faces that are seen from above. */
export const TOP_SHADE = 0.82;
/** A face less tall than this is left out. */
export const MIN_FACE_HEIGHT = 0.5;
const MIN_SIZE = 20;
const LABEL_GAP = 6;

export function fitStage(canvas: ChartCanvas, view: ChartArea3D, scale: AxisScale, fit: StageFit): Stage {
  const { room, right } = stageRoom(canvas, view, scale, fit.hasCategoryBand);
  const [sinTilt, cosTilt] = [Math.sin(view.rotX * D2R), Math.cos(view.rotX * D2R)];
  const [sinTurn, cosTurn] = [Math.sin(view.rotY * D2R), Math.cos(view.rotY * D2R)];
  const width = (room.w * fit.widthShare) / (cosTurn + fit.depthRatio * sinTurn);
  const depth = fit.depthRatio * width;
  const frontDrop = width * sinTilt * sinTurn;
  const backRise = depth * sinTilt * cosTurn;
  const height = Math.max((room.h * fit.heightShare - frontDrop - backRise) / cosTilt, MIN_SIZE);
  const originX = room.x + (room.w - width * cosTurn - depth * sinTurn) * fit.spareLeft;
  const originY = room.y + (room.h - height * cosTilt - frontDrop - backRise) * fit.spareAbove + backRise;
  return {
    width,
    height,
    depth,
    scale,
    room,
    right,
    yOf: (value) => height * (1 - fractionOf(scale, value)),
    project: ([x, y, z]) => [
      originX + x * cosTurn + z * sinTurn,
      originY + y * cosTilt + x * sinTilt * sinTurn - z * sinTilt * cosTurn,
    ],
  };
}

function stageRoom(canvas: ChartCanvas, view: ChartArea3D, scale: AxisScale, hasCategoryBand: boolean) {
  const { model } = canvas;
  const valueStyle = axisLabelStyle(canvas, model.valAxis);
  const categoryStyle = axisLabelStyle(canvas, model.catAxis);
  const size = valueStyle.fontSizePx;
  const area = areaBesideLegend(canvas, size + widestSeriesName(canvas, valueStyle) + 12, LEGEND_ROW_BAND * size);
  const tickTexts = reservesLabels(model.valAxis) ? scale.ticks.map((tick) => tickText(model, tick)) : [];
  const x = area.left + canvas.widest(tickTexts, valueStyle) + 8;
  const y = area.top + 0.6 * size;
  const right = area.right - (view.serAxLabels ? (widestSeriesName(canvas, categoryStyle) + 8) / 2 : 0);
  const bottom = area.bottom - (hasCategoryBand ? 1.6 * categoryStyle.fontSizePx : 0);
  return { room: { x, y, w: Math.max(right - x, MIN_SIZE), h: Math.max(bottom - y, MIN_SIZE) }, right: area.right };
}

/** Walls, floor, the front edge as the axis, and the value labels. */
export function drawStage(canvas: ChartCanvas, { width, height, depth, scale, yOf, project }: Stage): void {
  const { model } = canvas;
  const color = model.valAxis?.gridColor ?? SCAFFOLD_COLOR;
  const edge = (from: Corner, to: Corner) => canvas.gridLine(project(from), project(to), { color });
  for (const y of scale.ticks.map(yOf)) {
    edge([0, y, depth], [width, y, depth]);
    edge([0, y, 0], [0, y, depth]);
  }
  edge([0, height, 0], [0, height, depth]);
  edge([width, height, 0], [width, height, depth]);
  edge([0, height, depth], [width, height, depth]);
  edge([0, 0, depth], [0, height, depth]);
  canvas.axisLine(project([0, height, 0]), project([width, height, 0]), axisColor(model));

  if (!showsLabels(model.valAxis)) return;
  const style = axisLabelStyle(canvas, model.valAxis);
  for (const tick of scale.ticks) {
    const [x, y] = project([0, yOf(tick), 0]);
    canvas.labelBeside(tickText(model, tick), [x - LABEL_GAP, y], style, "end");
  }
}

export function facePath({ project }: Stage, corners: readonly Corner[]): string {
  const path = new PathB();
  for (const [index, corner] of corners.entries()) path[index === 0 ? "M" : "L"](...project(corner));
  return path.Z().d();
}

/** A face that looks to the right. */
export function sideFace(x: number, top: number, bottom: number, front: number, back: number): Corner[] {
  return [
    [x, top, front],
    [x, top, back],
    [x, bottom, back],
    [x, bottom, front],
  ];
}

/** Below the floor's front edge. */
export function drawCategoryLabel(canvas: ChartCanvas, stage: Stage, text: string, along: number): void {
  const style = axisLabelStyle(canvas, canvas.model.catAxis);
  const [x, y] = stage.project([along, stage.height, 0]);
  canvas.label(text, [x, y + 0.4 * style.fontSizePx], style, "middle");
}

/** Beside the floor's right edge, each in the middle of its series' row. */
export function drawSeriesAxisLabels(canvas: ChartCanvas, stage: Stage): void {
  const { series, catAxis } = canvas.model;
  const style = axisLabelStyle(canvas, catAxis);
  for (const [row, { name }] of series.entries()) {
    const [x, y] = stage.project([stage.width, stage.height, ((row + 0.5) * stage.depth) / series.length]);
    if (name) canvas.label(name, [x + LABEL_GAP, y - 0.35 * style.fontSizePx], style);
  }
}

export function drawStageLegend(canvas: ChartCanvas, { room, right, project }: Stage): void {
  const { legendPos, series, valAxis } = canvas.model;
  const columnHeight = series.length * LEGEND_COLUMN_PITCH * axisLabelStyle(canvas, valAxis).fontSizePx;
  const drop = legendPos === "l" || legendPos === "r" ? Math.max((room.h - columnHeight) / 2, 0) : 0;
  const [x] = project([0, 0, 0]);
  addSeriesLegend(canvas, { x, y: room.y + drop, w: right - x, h: room.h });
}
