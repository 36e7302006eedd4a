/** Reads and edits the texts and numbers of a chart in place. Everything else in the chart keeps its bytes. */

import { resolveTarget } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import {
  ChartError,
  type ChartNumberEdit,
  type ChartPartPlan,
  type ChartTextEdit,
  type ChartTextEditResult,
  type ChartTextItem,
  chartModelTexts,
  chartPartTexts,
  chartsUsingWorkbook,
  ONLY_CLASSIC_CHARTS,
  parseChartXml,
  planChartTextEdit,
  withFittingScales,
} from "../../charts/index.ts";
import type { ChartElement, ChartModel, OpenedPptx, SlideModel } from "../../model/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { chartFrame, chartPart, chartPartIsShared, isolateChart } from "./chart-frame.ts";

export function readChartText(archive: PackageArchive, slide: SlideModel, element: ChartElement): ChartTextItem[] {
  const path = chartPart(archive, slide, element);
  return (path ? chartPartTexts(archive, path) : undefined) ?? chartModelTexts(element.chart);
}

/**
 * Sets texts of a chart and the workbook cells behind them. If one of them can't be set, an error is thrown and nothing
 * changes. For a chart within a group, the new XML of its frame is in its anchor afterwards, and the caller has to
 * insert it into the group's.
 */
export function editChartText(
  opened: OpenedPptx,
  slide: SlideModel,
  element: ChartElement,
  edits: readonly ChartTextEdit[],
  numbers?: readonly ChartNumberEdit[],
): ChartTextEditResult {
  const { archive } = opened;
  const originalPath = chartPart(archive, slide, element);
  if (!originalPath) throw new ChartError("CHART_TEXT_REFUSED", ONLY_CLASSIC_CHARTS);
  const plan = planChartTextEdit(archive, originalPath, edits, numbers);
  if (!plan) return { warnings: [], affectedText: [] };
  storeChartPart(opened, slide, element, originalPath, plan);

  const edited = parseChartXml(plan.chartXml);
  if (edited) element.chart = withTextsOf(element.chart, edited);
  return { warnings: plan.warnings, affectedText: plan.affectedText };
}

/**
 * Stores the planned changes of the chart's part. The element's model is outdated afterwards, so the slide has to be
 * read again.
 */
export function editChartPart(
  opened: OpenedPptx,
  slide: SlideModel,
  element: ChartElement,
  plan: (archive: PackageArchive, chartPath: string) => ChartPartPlan,
): void {
  const path = chartPart(opened.archive, slide, element);
  if (!path) throw new ChartError("CHART_TEXT_REFUSED", ONLY_CLASSIC_CHARTS);
  storeChartPart(opened, slide, element, path, plan(opened.archive, path));
}

/** Stores a part. If other charts use the part or its workbook, this one gets copies. */
function storeChartPart(
  opened: OpenedPptx,
  slide: SlideModel,
  element: ChartElement,
  originalPath: string,
  { chartXml, workbook }: ChartPartPlan,
): void {
  const { archive, deck } = opened;
  const before = archive.readText(originalPath) ?? chartXml;
  element.anchor.originalXml = chartFrame(slide, element);
  const sharesWorkbook = workbook && chartsUsingWorkbook(archive, workbook.path).some((user) => user !== originalPath);
  const isShared = sharesWorkbook || chartPartIsShared(archive, deck.slides, slide, element, originalPath);
  const path = isShared ? isolateChart(opened, slide, element, originalPath) : originalPath;
  if (!path) throw new ChartError("CHART_TEXT_REFUSED", "Could not isolate the shared chart part.");

  const workbookRel = workbook && archive.readRels(path).get(workbook.relId);
  if (workbook && workbookRel) archive.entries.set(resolveTarget(path, workbookRel.target), workbook.bytes);
  archive.writeText(path, withFittingScales(chartXml, before));
  slide.structureDirty = true;
}

/** Copies only the texts of the edited chart. It was read without the slide's theme, and so has no colours. */
function withTextsOf(chart: ChartModel, edited: ChartModel): ChartModel {
  const axis = (name: "catAxis" | "valAxis" | "valAxis2") =>
    chart[name] && compact({ ...chart[name], title: edited[name]?.title });
  return compact({
    ...chart,
    title: edited.title,
    titleLines: edited.titleLines,
    categories: edited.categories,
    series: chart.series.map((series, index) =>
      compact({ ...series, name: edited.series[index]?.name, pointLabels: edited.series[index]?.pointLabels }),
    ),
    catAxis: axis("catAxis"),
    valAxis: axis("valAxis"),
    valAxis2: axis("valAxis2"),
  });
}
