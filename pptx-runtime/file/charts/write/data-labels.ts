/** The values that a new chart shows at its marks. */

import { contrastRatio, luminance } from "../../../../ooxml/drawing/portable.ts";
import { solidFillXml } from "../../patch/index.ts";
import { chartTag, numFmtXml, settingsXml, textLookXml } from "./fragments.ts";
import { type NewChartContent, type NewChartKind, PIE_KINDS, seriesColor, showsShares } from "./new-chart.ts";

const NOTHING = { showLegendKey: 0, showVal: 0, showCatName: 0, showSerName: 0, showPercent: 0, showBubbleSize: 0 };
const VALUES_ONLY = settingsXml({ ...NOTHING, showVal: 1 });
const SHARES_ONLY = settingsXml({ ...NOTHING, showPercent: 1 });

/**
 * The position of labels for the kinds of charts whose labels lie on the marks. Without one, an application may move
 * those of a pie off their slices. The labels of doughnuts and areas must not have any.
 */
const ON_THE_MARK: Partial<Record<NewChartKind, string>> = {
  pie: settingsXml({ dLblPos: "ctr" }),
  pie3D: settingsXml({ dLblPos: "ctr" }),
  doughnut: "",
  barStacked: "",
  barPercentStacked: "",
  area: "",
};
const AT_FOOT = settingsXml({ dLblPos: "inBase" });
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

/** The labels of a line if some of them are below their points, or couldn't be read on the columns behind them. */
export function lineLabelsXml(chart: NewChartContent, series: number): string {
  const { dataLabels, labelsBelow, dataLabelFmt, labelLook } = chart;
  const below = labelsBelow?.[series] ?? [];
  const ground = groundOfLineLabels(chart, series);
  if (!dataLabels || (below.length === 0 && !ground)) return "";
  const color = ground && readableOnMark(ground, textColorOf(chart));
  const box = ground ? chartTag("spPr", solidFillXml(ground)) : "";
  const format = numFmtXml(dataLabelFmt) + box + textLookXml(color ? { ...labelLook, color } : labelLook);
  const labels = below.map((idx) =>
    chartTag("dLbl", settingsXml({ idx }), format, settingsXml({ dLblPos: "b" }), VALUES_ONLY),
  );
  return chartTag("dLbls", ...labels, format, settingsXml({ dLblPos: "t" }), VALUES_ONLY);
}

/**
 * The labels of a series that lie on its marks. Where the chart's text colour wouldn't be readable, they get a colour of
 * their own.
 */
export function markLabelsXml(chart: NewChartContent, series: number): string {
  const { kind, dataLabels, labelsAtFoot, pointColors, labelLook } = chart;
  const foot = kind === "comboBarLine" && labelsAtFoot ? AT_FOOT : "";
  const position = foot || ON_THE_MARK[kind];
  if (!dataLabels || position === undefined) return "";
  const usual = textColorOf(chart);
  const mark = PIE_KINDS.includes(kind) ? undefined : seriesColor(chart, series);
  const shared = readableOnMark(mark, usual);
  const { format, shown } = contentOf(chart);
  // The labels at both ends of an area reach over its edge, so they bring its colour along.
  const box = kind === "area" && mark ? chartTag("spPr", solidFillXml(mark)) : "";
  const look = (color: string) => format + box + textLookXml(color === usual ? labelLook : { ...labelLook, color });
  const labels = (pointColors?.[series] ?? []).flatMap((point, idx) => {
    const color = readableOnMark(point ?? mark, usual);
    return color === shared ? [] : chartTag("dLbl", settingsXml({ idx }), look(color), position, shown);
  });
  return labels.length > 0 || shared !== usual || box || foot
    ? chartTag("dLbls", ...labels, look(shared), foot, shown)
    : "";
}

/** The line's colour if its labels need it as a background, since some lie on columns on which they can't be read. */
function groundOfLineLabels(chart: NewChartContent, line: number): string | undefined {
  const usual = textColorOf(chart);
  const isLost = chart.series
    .slice(0, line)
    .some((_, column) => readableOnMark(seriesColor(chart, column), usual) !== usual);
  return chart.labelsOnColumns && isLost ? seriesColor(chart, line) || undefined : undefined;
}

function textColorOf({ labelLook, textColor }: NewChartContent): string {
  return labelLook?.color ?? textColor ?? BLACK;
}

/** The usual text colour if it can be read on a mark, or else white or black. */
export function readableOnMark(mark: string | undefined, usual: string): string {
  const ground = luminance(mark ?? "");
  if (ground === undefined || contrastRatio(usual, ground) >= READABLE_CONTRAST) return usual;
  return contrastRatio(WHITE, ground) >= READABLE_CONTRAST ? WHITE : BLACK;
}
