/** The context that all parts of a chart's drawing share. */
import { fmtDataLabel } from "../../../../ooxml/charts/portable.ts";
import { isSameJson } from "../../../../shared/index.ts";
import type { ChartSummary } from "../../../../shared/workbook/index.ts";
import type { ChartElement } from "../layer/visual-store.ts";

export interface ChartDrawingProps {
  readonly chart: ChartSummary;
  readonly width: number;
  readonly height: number;
  readonly palette: readonly string[];
  readonly selected?: ChartElement | undefined;
}

/** The attribute that makes a part of the drawing selectable. */
export function partOf(element: ChartElement): { readonly "data-chart-part": string } {
  return { "data-chart-part": JSON.stringify(element) };
}

export function isSelected(selected: ChartElement | undefined, element: ChartElement): boolean {
  return isSameJson(selected, element);
}

export function axisFormat({ yAxis, series }: ChartSummary): (value: number) => string {
  const code = yAxis?.numFmt ?? series[0]?.numberFormat;
  return (value) => fmtDataLabel(value, code);
}

export function labelFormat({ dataLabelFormat, series }: ChartSummary, index = 0): (value: number) => string {
  const code = dataLabelFormat ?? series[index]?.numberFormat;
  return (value) => fmtDataLabel(value, code);
}
