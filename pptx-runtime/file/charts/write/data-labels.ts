/** The values that a new chart shows at its marks. */

import { contrastRatio, luminance } from "../../../../ooxml/drawing/portable.ts";
import { chartTag, numFmtXml, settingsXml, textLookXml } from "./fragments.ts";
import { type NewChartContent, type NewChartKind, showsShares } from "./new-chart.ts";

const NOTHING = { showLegendKey: 0, showVal: 0, showCatName: 0, showSerName: 0, showPercent: 0, showBubbleSize: 0 };
const VALUES_ONLY = settingsXml({ ...NOTHING, showVal: 1 });
const SHARES_ONLY = settingsXml({ ...NOTHING, showPercent: 1 });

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
export function plotLabelsXml(chart: NewChartContent, dLblPos?: "t"): string {
  const { format, shown } = contentOf(chart);
  return chart.dataLabels
    ? chartTag("dLbls", format, textLookXml(chart.labelLook), settingsXml({ dLblPos }), shown)
    : "";
}

/** What the labels show. Percentages have as many decimals as the chart's values. */
function contentOf(chart: NewChartContent) {
  const { dataLabelFmt, labelsShowShares } = chart;
  if (!labelsShowShares && (dataLabelFmt || !showsShares(chart.kind, chart.series)))
    return { format: numFmtXml(dataLabelFmt), shown: VALUES_ONLY };
  const isWhole = chart.series.every(({ values }) => values.every((value) => Number.isInteger(value ?? 0)));
  return { format: numFmtXml(dataLabelFmt ?? (isWhole ? "0%" : "0.0%")), shown: SHARES_ONLY };
}

/** The labels of a line if some of them are below their points. */
export function lineLabelsXml(chart: NewChartContent, series: number): string {
  const { dataLabels, labelsBelow, dataLabelFmt, labelLook } = chart;
  const below = labelsBelow?.[series] ?? [];
  if (!dataLabels || below.length === 0) return "";
  const format = numFmtXml(dataLabelFmt) + textLookXml(labelLook);
  const labels = below.map((idx) =>
    chartTag("dLbl", settingsXml({ idx }), format, settingsXml({ dLblPos: "b" }), VALUES_ONLY),
  );
  return chartTag("dLbls", ...labels, format, settingsXml({ dLblPos: "t" }), VALUES_ONLY);
}

/** The labels of slices. Those on which the chart's text colour wouldn't be readable get a colour of their own. */
export function sliceLabelsXml(chart: NewChartContent, series: number): string {
  const { kind, dataLabels, pointColors, labelLook } = chart;
  const textColor = labelLook?.color ?? chart.textColor;
  const { format, shown } = contentOf(chart);
  const position = ON_THE_SLICE[kind];
  if (!dataLabels || position === undefined) return "";
  const labels = (pointColors?.[series] ?? []).flatMap((slice, idx) => {
    const ground = luminance(slice ?? "");
    if (ground === undefined || contrastRatio(textColor || BLACK, ground) >= READABLE_CONTRAST) return [];
    const color = contrastRatio(WHITE, ground) >= READABLE_CONTRAST ? WHITE : BLACK;
    return chartTag("dLbl", settingsXml({ idx }), format, textLookXml({ ...labelLook, color }), position, shown);
  });
  return labels.length > 0 ? chartTag("dLbls", ...labels, format, textLookXml(labelLook), shown) : "";
}
