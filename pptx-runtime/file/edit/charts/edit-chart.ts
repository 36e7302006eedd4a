/** Changes a chart's data and options by writing its part anew. Formats that the options don't include are lost. */

import { accentLinks, linkThemeColors } from "../../../../ooxml/drawing/portable.ts";
import { appendAttr, getAttr, setAttr } from "../../../../ooxml/index.ts";
import {
  attachChartWorkbook,
  buildChartSpaceXml,
  EDITABLE_CHART_MARKER,
  pageScale,
  withFittingScales,
} from "../../charts/index.ts";
import { chartById, type OpenedPptx, type SlideModel } from "../../model/index.ts";
import { removeUnreferencedOwnedParts } from "../../package/index.ts";
import { slideInheritanceCtx } from "../../slides/index.ts";
import { rewriteFirst } from "../rewrite.ts";
import { chartPart, chartPartIsShared, isolateChart } from "./chart-frame.ts";
import { type ChartEditPatch, type ChartElementData, chartData, mergeChartOptions } from "./chart-options.ts";

const EXTENDED_CHART_PART = /^ppt\/charts\/chartEx\d*\.xml$/;

export function getChartElementData(slide: SlideModel, elementId: string): ChartElementData | null {
  const element = chartById(slide, elementId);
  return element ? chartData(element.chart) : null;
}

/** Allows `editChartElement` to write the chart anew. This replaces the description of the frame by a marker. */
export function markChartEditable(slide: SlideModel, elementId: string): boolean {
  return describeChart(slide, elementId, EDITABLE_CHART_MARKER);
}

export function describeChart(slide: SlideModel, elementId: string, descr: string): boolean {
  const element = chartById(slide, elementId);
  if (!element) return false;
  if (element.descr === descr) return true;
  const xml = rewriteFirst(element.anchor.originalXml, "p:cNvPr", (properties) => {
    const write = getAttr(properties, "descr") === undefined ? appendAttr : setAttr;
    return write(properties, "descr", descr);
  });
  if (xml === null) return false;
  element.anchor.originalXml = xml;
  element.descr = descr;
  slide.structureDirty = true;
  return true;
}

/**
 * Edits a marked, classic chart. Colours that it has from the theme's accents stay references to them. The element's
 * model is outdated afterwards: read the slide again.
 */
export function editChartElement(
  opened: OpenedPptx,
  slideIndex: number,
  elementId: string,
  patch: ChartEditPatch,
): boolean {
  const { archive } = opened;
  const slide = opened.deck.slides[slideIndex];
  const element = slide && chartById(slide, elementId);
  if (!slide || element?.descr !== EDITABLE_CHART_MARKER) return false;
  const sourcePath = chartPart(archive, slide, element);
  const options = mergeChartOptions(element.chart, patch);
  if (!sourcePath || EXTENDED_CHART_PART.test(sourcePath) || !options) return false;

  const lineScale = pageScale(opened.deck.size);
  const oldXml = archive.readText(sourcePath) ?? "";
  const newXml = withFittingScales(buildChartSpaceXml({ ...options, lineScale }), oldXml);
  const { theme } = slideInheritanceCtx(archive, slide.path);
  const chartXml = element.chart.hasOwnTheme ? newXml : linkThemeColors(newXml, accentLinks(theme), oldXml);
  const isShared = chartPartIsShared(archive, opened.deck.slides, slide, element, sourcePath);
  const path = (isShared && isolateChart(opened, slide, element, sourcePath)) || sourcePath;
  const oldWorkbook = archive.relatedPath(path, "/package");
  archive.writeText(path, attachChartWorkbook(archive, path, chartXml, options));
  if (oldWorkbook) removeUnreferencedOwnedParts(archive, [oldWorkbook]);
  slide.structureDirty = true;
  return true;
}
