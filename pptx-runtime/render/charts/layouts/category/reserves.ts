/** The space for the legend, titles and labels around the plot of a category chart. */

import { RADIANS_PER_DEGREE } from "../../../../../shared/index.ts";
import type { PxRect } from "../../../tree/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import {
  type AxisSide,
  axisFigure,
  axisLabelStyle,
  axisSide,
  GROUP_BAND,
  MIN_PLOT_SIZE,
  NEAR_SIDE,
  plotBetween,
  RIGHT_OVERHANG,
  reservesLabels,
  TOP_OVERHANG,
  tickText,
} from "../../elements/axes.ts";
import { type AxisTitle, type AxisTitles, axisTitle, uprightAxisTitles } from "../../elements/axis-titles.ts";
import type { LabelFit } from "../../elements/category-labels.ts";
import { areaBesideLegend, type Insets, type Legend, legendEntries, measureLegend } from "../../elements/legend.ts";
import { secondGroupView } from "../../series-values.ts";
import { type AxisScale, crossingValue } from "../../ticks.ts";
import { dataTableHeight, seriesNameRoom } from "./data-table.ts";
import type { Scales } from "./series.ts";
import { fitAxisLabels } from "./time-line.ts";

export interface Reserves {
  /** The area that margin and legend leave. */
  area: Insets;
  /** The remaining area, which is the plot unless that has a manual layout. */
  remainder: PxRect;
  legend?: Legend;
  titles: AxisTitles;
  secondaryTitle?: AxisTitle;
  /** The gap between the value labels and their axis. */
  valueLabelGap: number;
  /** The width of the secondary axis's labels and title. */
  secondaryWidth: number;
  categoryLabelHeight: number;
  /** Whether the category labels are inside the plot, below their axis. */
  labelsInside: boolean;
  /** Whether the category labels are above the plot. */
  labelsOnTop: boolean;
  valueSide: AxisSide;
}

/** How much of the chart's width rotated labels may take from the plot. */
const MAX_TURNED_SHARE = 0.35;

export function measureReserves(canvas: ChartCanvas, { primary, secondary }: Scales): Reserves {
  const { model } = canvas;
  const { valAxis } = model;
  const size = axisLabelStyle(canvas, valAxis).fontSizePx;
  const legend = measureLegend(canvas, legendEntries(model));
  const area = areaBesideLegend(canvas, legend);
  const titles = uprightAxisTitles(canvas);
  const secondaryTitle = secondary && axisTitle(canvas, model.valAxis2, "side");
  const secondaryView = secondGroupView(model, true);
  const secondaryTicks = reservesLabels(model.valAxis2) ? secondary?.ticks : undefined;
  const secondaryLabels = canvas.widest(
    secondaryTicks?.map((tick) => tickText(secondaryView, tick)) ?? [],
    axisLabelStyle(canvas, model.valAxis2),
  );
  const secondaryWidth = secondaryLabels + (secondaryTitle?.band ?? 0);
  const valueLabelGap = reservesLabels(valAxis) ? 0.95 * size : 6;

  const { dataTable } = model;
  const besideAxis = valueLabelWidth(canvas, primary) + valueLabelGap;
  const besidePlot = Math.max(besideAxis, dataTable ? seriesNameRoom(canvas, dataTable) : 0);
  // A second axis, a data table and the walls of a 3D chart have their places on the right.
  const valueSide = secondary || dataTable || model.pseudo3D ? NEAR_SIDE : axisSide(valAxis, model.catAxis);
  const valueRoom = (titles.left?.band ?? 0) + besidePlot;
  const left = area.left + (valueSide.labels ? RIGHT_OVERHANG * size : valueRoom);
  const farRoom = valueSide.labels ? valueRoom : RIGHT_OVERHANG * size;
  const right = area.right - (secondary ? secondaryWidth + 10 : farRoom);
  const fit = fitAxisLabels(canvas, Math.max(right - left, MIN_PLOT_SIZE));
  const labelsInside = fit.kind === "level" && mayLabelInside(canvas, primary);
  const labelsOnTop = fit.kind === "level" && !labelsInside && mayLabelOnTop(canvas);
  const bandBelow = dataTable ? dataTableHeight(canvas, dataTable, right - left) : categoryBand(canvas, fit.height);
  const band = (labelsInside ? 0.6 * size : bandBelow) + (titles.bottom?.band ?? 0);
  const overhang = reservesLabels(valAxis) ? TOP_OVERHANG * size : 0;
  const [above, below] = labelsOnTop ? [band, overhang] : [overhang, band];
  const remainder = plotBetween(
    Math.max(left, leftForRotatedLabels(canvas, fit, area.left, right)),
    area.top + above,
    right,
    area.bottom - below,
  );
  return {
    area,
    remainder,
    legend,
    titles,
    secondaryTitle,
    valueLabelGap,
    secondaryWidth,
    categoryLabelHeight: fit.height,
    labelsInside,
    labelsOnTop,
    valueSide,
  };
}

/**
 * The left edge of a plot at which the first rotated label, from the middle of its slot, reaches no further than
 * `edge`.
 */
function leftForRotatedLabels(canvas: ChartCanvas, fit: LabelFit, edge: number, right: number): number {
  if (fit.kind === "level" || fit.rotationDeg >= 0 || !reservesLabels(canvas.model.catAxis)) return edge;
  const style = axisLabelStyle(canvas, canvas.model.catAxis);
  const [first, last] = [fit.labels[0], fit.labels.at(-1)];
  const leftmost = (canvas.model.catAxis?.reversed ? last : first)?.text ?? "";
  const length = Math.min(canvas.measure(leftmost, style), fit.longest);
  const reach = length * Math.cos(fit.rotationDeg * RADIANS_PER_DEGREE) + 0.5 * style.fontSizePx;
  const half = 0.5 / fit.labels.length;
  return Math.min((edge + reach - half * right) / (1 - half), edge + MAX_TURNED_SHARE * canvas.w);
}

function valueLabelWidth(canvas: ChartCanvas, { ticks }: AxisScale): number {
  const { model } = canvas;
  const style = axisLabelStyle(canvas, model.valAxis);
  if (!reservesLabels(model.valAxis)) return 0;
  if (model.valAxis?.tickLblGarbage) return 1.2 * canvas.measure(axisFigure(model.valAxis, 0), style);
  const texts = ticks.map((tick) => tickText(model, tick));
  return canvas.widest(texts, style);
}

function mayLabelInside({ model }: ChartCanvas, scale: AxisScale): boolean {
  const { catAxis, categoryGroups, dataTable, plotLayout, pseudo3D } = model;
  const atEdge = catAxis?.tickLblLow || catAxis?.tickLblHigh;
  const needsBottom = atEdge || categoryGroups?.length || dataTable || plotLayout || pseudo3D;
  const crossing = crossingValue(scale, catAxis);
  return crossing > scale.min && crossing < scale.max && reservesLabels(catAxis) && !needsBottom;
}

function mayLabelOnTop({ model }: ChartCanvas): boolean {
  const { catAxis, valAxis, categoryGroups, dataTable, pseudo3D } = model;
  return axisSide(catAxis, valAxis).labels && !(categoryGroups?.length || dataTable || pseudo3D);
}

function categoryBand(canvas: ChartCanvas, labelHeight: number): number {
  const { catAxis, categoryGroups } = canvas.model;
  if (!reservesLabels(catAxis)) return 0;
  return labelHeight + (categoryGroups?.length ?? 0) * GROUP_BAND * axisLabelStyle(canvas, catAxis).fontSizePx;
}
