/** The room that legend, titles and labels take around the plot of a category chart. */
import type { PxRect } from "../../../tree/index.ts";
import type { ChartCanvas } from "../../canvas.ts";
import {
  type AxisTitle,
  type AxisTitles,
  axisLabelStyle,
  axisTitle,
  MIN_PLOT_SIZE,
  plotBetween,
  RIGHT_OVERHANG,
  reservesLabels,
  TOP_OVERHANG,
  tickText,
  uprightAxisTitles,
} from "../../elements/axes.ts";
import { areaBesideLegend, type Insets, type Legend, measureLegend, seriesEntries } from "../../elements/legend.ts";
import { fmtDataLabel } from "../../number-format.ts";
import type { AxisScale } from "../../ticks.ts";
import { dataTableHeight, seriesNameRoom } from "./data-table.ts";
import type { Scales } from "./series.ts";
import { fitAxisLabels } from "./time-line.ts";

export interface Reserves {
  /** What margin and legend leave. */
  area: Insets;
  /** What everything leaves: the plot, unless the chart places that itself. */
  remainder: PxRect;
  legend?: Legend;
  titles: AxisTitles;
  secondaryTitle?: AxisTitle;
  /** Between the value labels and their axis. */
  valueLabelGap: number;
  /** Of the secondary axis's labels and title. */
  secondaryWidth: number;
  categoryLabelHeight: number;
  /** The category labels hang from the zero line, inside the plot. */
  labelsAtZero: boolean;
}

/** The row of group labels, in font sizes. */
export const GROUP_BAND = 1.5;

export function measureReserves(canvas: ChartCanvas, { primary, secondary }: Scales): Reserves {
  const { model } = canvas;
  const { valAxis } = model;
  const size = axisLabelStyle(canvas, valAxis).fontSizePx;
  const legend = measureLegend(canvas, seriesEntries(model));
  const area = areaBesideLegend(canvas, legend);
  const titles = uprightAxisTitles(canvas);
  const secondaryTitle = secondary && axisTitle(canvas, model.valAxis2, "side");
  const secondaryLabels = canvas.widest(
    secondary?.ticks.map((tick) => fmtDataLabel(tick, model.valAxis2?.numFmt)) ?? [],
    axisLabelStyle(canvas, model.valAxis2),
  );
  const secondaryWidth = secondaryLabels + (secondaryTitle?.band ?? 0);
  const valueLabelGap = reservesLabels(valAxis) ? 0.95 * size : 6;

  const { dataTable } = model;
  const besideAxis = valueLabelWidth(canvas, primary) + valueLabelGap;
  const besidePlot = Math.max(besideAxis, dataTable ? seriesNameRoom(canvas, dataTable) : 0);
  const left = area.left + (titles.left?.band ?? 0) + besidePlot;
  const top = area.top + (reservesLabels(valAxis) ? TOP_OVERHANG * size : 0);
  const right = area.right - (secondary ? secondaryWidth + 10 : RIGHT_OVERHANG * size);
  const fit = fitAxisLabels(canvas, Math.max(right - left, MIN_PLOT_SIZE));
  const labelsAtZero = fit.kind === "level" && mayLabelAtZero(canvas, primary);
  const bandBelow = dataTable ? dataTableHeight(canvas, dataTable, right - left) : categoryBand(canvas, fit.height);
  const below = labelsAtZero ? 0.6 * size : bandBelow;
  const remainder = plotBetween(left, top, right, area.bottom - below - (titles.bottom?.band ?? 0));
  return {
    area,
    remainder,
    legend,
    titles,
    secondaryTitle,
    valueLabelGap,
    secondaryWidth,
    categoryLabelHeight: fit.height,
    labelsAtZero,
  };
}

function valueLabelWidth(canvas: ChartCanvas, { ticks }: AxisScale): number {
  const { model } = canvas;
  const style = axisLabelStyle(canvas, model.valAxis);
  if (!reservesLabels(model.valAxis)) return 0;
  if (model.valAxis?.tickLblGarbage) return 1.2 * canvas.measure(fmtDataLabel(0, model.valAxis.numFmt), style);
  const texts = ticks.map((tick) => tickText(model, tick));
  return canvas.widest(texts, style);
}

function mayLabelAtZero({ model }: ChartCanvas, { min, max }: AxisScale): boolean {
  const { catAxis, categoryGroups, dataTable, plotLayout, pseudo3D } = model;
  const needsBottom = catAxis?.tickLblLow || categoryGroups?.length || dataTable || plotLayout || pseudo3D;
  return min < 0 && max > 0 && reservesLabels(catAxis) && !needsBottom;
}

function categoryBand(canvas: ChartCanvas, labelHeight: number): number {
  const { catAxis, categoryGroups } = canvas.model;
  if (!reservesLabels(catAxis)) return 0;
  return labelHeight + (categoryGroups?.length ? GROUP_BAND * axisLabelStyle(canvas, catAxis).fontSizePx : 0);
}
