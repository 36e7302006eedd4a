/** The values that a new chart shows at its marks. */
import { contrastRatio, luminance } from "../../../../ooxml/drawing/portable.ts";
import { chartTag, colorFillXml, numFmtXml, settingsXml, textDefaultsXml } from "./fragments.ts";
import type { NewChartContent, NewChartKind } from "./new-chart.ts";

const VALUES_ONLY = settingsXml({
  showLegendKey: 0,
  showVal: 1,
  showCatName: 0,
  showSerName: 0,
  showPercent: 0,
  showBubbleSize: 0,
});

/**
 * The position of pie labels. Without one, an application may move them off their slices. A doughnut's labels must not
 * have any.
 */
const ON_THE_SLICE: Partial<Record<NewChartKind, string>> = {
  pie: settingsXml({ dLblPos: "ctr" }),
  pie3D: settingsXml({ dLblPos: "ctr" }),
  doughnut: "",
};
const [BLACK, WHITE] = ["#000000", "#FFFFFF"];
const READABLE_CONTRAST = 4.5;

/** The labels of a plot. Without a position, an application uses the default for the kind of plot. */
export function plotLabelsXml({ dataLabels, dataLabelFmt }: NewChartContent, dLblPos?: "t"): string {
  return dataLabels ? chartTag("dLbls", numFmtXml(dataLabelFmt), settingsXml({ dLblPos }), VALUES_ONLY) : "";
}

/** The labels of a line if some of them are below their points. */
export function lineLabelsXml({ dataLabels, labelsBelow, dataLabelFmt }: NewChartContent, series: number): string {
  const below = labelsBelow?.[series] ?? [];
  if (!dataLabels || below.length === 0) return "";
  const format = numFmtXml(dataLabelFmt);
  const labels = below.map((idx) =>
    chartTag("dLbl", settingsXml({ idx }), format, settingsXml({ dLblPos: "b" }), VALUES_ONLY),
  );
  return chartTag("dLbls", ...labels, format, settingsXml({ dLblPos: "t" }), VALUES_ONLY);
}

/** The labels of slices. Those on which the chart's text colour wouldn't be readable get a colour of their own. */
export function sliceLabelsXml(chart: NewChartContent, series: number): string {
  const { kind, dataLabels, pointColors, textColor } = chart;
  const format = numFmtXml(chart.dataLabelFmt);
  const position = ON_THE_SLICE[kind];
  if (!dataLabels || position === undefined) return "";
  const labels = (pointColors?.[series] ?? []).flatMap((slice, idx) => {
    const ground = luminance(slice ?? "");
    if (ground === undefined || contrastRatio(textColor || BLACK, ground) >= READABLE_CONTRAST) return [];
    const color = contrastRatio(WHITE, ground) >= READABLE_CONTRAST ? WHITE : BLACK;
    return chartTag("dLbl", settingsXml({ idx }), format, textDefaultsXml(colorFillXml(color)), position, VALUES_ONLY);
  });
  return labels.length > 0 ? chartTag("dLbls", ...labels, format, VALUES_ONLY) : "";
}
