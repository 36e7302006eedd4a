/** Pies and doughnuts. Only the first series is drawn, and the legend lists the categories. */
import { clamp, maxOf } from "../../../../../shared/index.ts";
import type { ChartSeriesModel } from "../../../../file/index.ts";
import type { Point } from "../../../geometry/index.ts";
import type { ChartWedge, PxRect } from "../../../tree/index.ts";
import type { ChartCanvas, LabelStyle } from "../../canvas.ts";
import { chartLabelColor, chartTextPt } from "../../defaults.ts";
import {
  composeDataLabel,
  DATA_LABEL_SCALE,
  INSIDE_LABEL_COLOR,
  pointLabelOverride,
  showsDataLabels,
  valueText,
} from "../../elements/data-labels.ts";
import { drawLegend, isRowLegend, legendColumnHeight, legendInsets, legendRowOrigin } from "../../elements/legend.ts";
import { fmtDataLabel } from "../../number-format.ts";
import { cutSlices, type Disc, discOf, discPoint, middleDeg, type Slice, sliceColor } from "./slices.ts";
import { drawTiltedSlices, tiltedDisc } from "./tilted-pie.ts";

/** Between a flat pie and the edge of its room. */
const RIM_GAP_EMU = 144000;
/** Where a full slice has its label, in radii. */
const LABEL_REACH = 0.66;

export function layOutPie(canvas: ChartCanvas): boolean {
  const { model, node } = canvas;
  const [series] = model.series;
  if (!series) return false;
  const slices = cutSlices(model, series);
  if (slices.length === 0) return false;

  const style = { fontSizePx: canvas.pt(chartTextPt(model)), color: chartLabelColor(model) };
  const plot = plotRect(canvas, style);
  const explosions = slices.map(({ explosion }) => explosion);
  const spread = 1 + 2 * maxOf(explosions, 0);
  const hole = clamp(model.holePct ?? 0, 0, 90) / 100;
  const tilted = model.pseudo3D && hole === 0;
  const disc = tilted ? tiltedDisc(plot, spread, model.rotXDeg) : flatDisc(canvas, plot, spread);

  node.wedges = tilted ? [] : slices.map((slice) => wedgeOf(slice, disc, hole));
  if (tilted) drawTiltedSlices(canvas, slices, disc);
  const labelReach = hole > 0 ? (1 + hole) / 2 : LABEL_REACH;
  for (const slice of slices) {
    drawSliceLabel(canvas, slice, discPoint(discOf(slice, disc), middleDeg(slice), labelReach), style);
  }
  if (model.legendPos) drawCategoryLegend(canvas, series, disc, style);
  return true;
}

function legendColumnWidth(canvas: ChartCanvas, style: LabelStyle): number {
  return Math.min(0.4 * canvas.w, canvas.widest(canvas.model.categories, style) + 2.2 * style.fontSizePx);
}

function plotRect(canvas: ChartCanvas, style: LabelStyle): PxRect {
  const margin = canvas.figureMargin;
  const legend = legendInsets(canvas.model.legendPos, legendColumnWidth(canvas, style), 1.5 * style.fontSizePx);
  return {
    x: margin + legend.left,
    y: margin + legend.top,
    w: canvas.w - 2 * margin - legend.left - legend.right,
    h: canvas.h - 2 * margin - legend.top - legend.bottom,
  };
}

/** The pie may reach into the margin, but not towards a legend on the left or at the top. */
function flatDisc(canvas: ChartCanvas, plot: PxRect, spread: number): Disc {
  const { legendPos } = canvas.model;
  const reach = Math.min(
    plot.w / 2 + (legendPos === "l" ? 0 : canvas.figureMargin),
    plot.h / 2 + (legendPos === "t" ? 0 : canvas.figureMargin),
  );
  const radius = Math.max(reach - canvas.emu(RIM_GAP_EMU), 5) / spread;
  return { cx: plot.x + plot.w / 2, cy: plot.y + plot.h / 2, rx: radius, ry: radius };
}

function wedgeOf(slice: Slice, disc: Disc, hole: number): ChartWedge {
  const { cx, cy, rx } = discOf(slice, disc);
  const { startDeg, sweepDeg, color } = slice;
  return { cx, cy, outerR: rx, innerR: hole * rx, startDeg, sweepDeg, color };
}

function drawSliceLabel(canvas: ChartCanvas, { at, value, share }: Slice, center: Point, base: LabelStyle): void {
  const { model } = canvas;
  const override = pointLabelOverride(model, 0, at);
  if (!(override?.on ?? showsDataLabels(model, 0))) return;
  const text =
    (override?.pct ?? model.dataLabelsPct)
      ? shareText(share, override?.fmt ?? model.dataLabelFmt)
      : valueText(model, 0, value, override);
  const sizePt = override?.sizePt ?? model.dataLabelPt;
  const style = {
    fontSizePx: sizePt === undefined ? DATA_LABEL_SCALE * base.fontSizePx : canvas.pt(sizePt),
    color: INSIDE_LABEL_COLOR,
    bold: override?.bold ?? model.dataLabelBold,
  };
  canvas.labelBeside(composeDataLabel(model, 0, at, text, override), center, style, "middle");
}

function shareText(share: number, code: string | undefined): string {
  return fmtDataLabel(share, code?.includes("%") ? code : "0%");
}

function drawCategoryLegend(canvas: ChartCanvas, series: ChartSeriesModel, disc: Disc, style: LabelStyle): void {
  const { model, figureMargin: margin } = canvas;
  const entries = model.categories.map((text, at) => ({ text, color: sliceColor(model, series, at) }));
  const legend = { entries, style, swatchDrop: 0.25 };
  const columnX = model.legendPos === "l" ? margin : canvas.w - legendColumnWidth(canvas, style);
  const origin: Point = isRowLegend(model.legendPos)
    ? legendRowOrigin(canvas, legend, margin, margin / 2)
    : [columnX, Math.max(disc.cy - legendColumnHeight(legend) / 2, margin)];
  drawLegend(canvas, legend, origin);
}
