/** Finds the chart part of an element, and whether other frames use it, too. */

import {
  findStartTag,
  getAttr,
  isExternal,
  nextTag,
  relsLeadingTo,
  resolveTarget,
  setAttr,
} from "../../../../ooxml/index.ts";
import { cloneChartPart } from "../../charts/index.ts";
import { relate } from "../../deck/index.ts";
import type { ChartElement, GroupElement, OpenedPptx, SlideElement, SlideModel } from "../../model/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { sliceOfChild } from "../groups/children.ts";
import { withResourceCleanup } from "../resource-cleanup.ts";

const RELATIONSHIP_REFERENCE = /\sr:(?:embed|link|id)\s*=\s*["']([^"']*)["']/g;

/**
 * The XML of a chart's graphic frame. Within a group, it is taken from the group's XML, since the copy in the chart's
 * anchor may be outdated.
 */
export function chartFrame(slide: SlideModel, chart: ChartElement): string {
  for (const element of slide.elements) {
    const grouped = element.type === "group" && frameInGroup(element, element.anchor.originalXml, chart);
    if (grouped) return grouped;
  }
  return chart.anchor.originalXml;
}

function frameInGroup(group: GroupElement, groupXml: string, chart: ChartElement): string | undefined {
  const child = group.children.find((candidate) => holds(candidate, chart));
  const xml = child && sliceOfChild(group, child, groupXml)?.xml;
  return xml && child?.type === "group" ? frameInGroup(child, xml, chart) : xml;
}

function holds(element: SlideElement, chart: ChartElement): boolean {
  return element === chart || (element.type === "group" && element.children.some((child) => holds(child, chart)));
}

/**
 * The position of the element that refers to the chart part. A link of the frame also has an `r:id`, and comes before
 * it.
 */
function chartReferenceAt(frameXml: string): number | undefined {
  const data = findStartTag(frameXml, "a:graphicData");
  return data && nextTag(frameXml, data.end)?.start;
}

/** The path of an element's classic chart part. Undefined for an extended chart or an invalid reference. */
export function chartPart(archive: PackageArchive, slide: SlideModel, chart: ChartElement): string | undefined {
  const frame = chartFrame(slide, chart);
  const id = getAttr(frame, "r:id", chartReferenceAt(frame));
  const rel = id ? archive.readRels(slide.path).get(id) : undefined;
  if (!rel?.type.endsWith("/chart") || isExternal(rel)) return undefined;
  return resolveTarget(slide.path, rel.target);
}

/**
 * Copies a chart's part and workbook, and makes the frame in its anchor refer to the copy. Returns the path of the
 * copy, if there is a part.
 */
export function isolateChart(
  opened: OpenedPptx,
  slide: SlideModel,
  { anchor }: ChartElement,
  chartPath: string,
): string | undefined {
  const copy = cloneChartPart(opened.archive, chartPath);
  if (!copy) return undefined;
  withResourceCleanup(opened, slide, () => {
    const frame = anchor.originalXml;
    const id = relate(opened.archive, slide.path, "chart", copy);
    anchor.originalXml = setAttr(frame, "r:id", id, chartReferenceAt(frame));
    slide.structureDirty = true;
  });
  return copy;
}

/** Whether changing the part in place would also change the chart of another frame. Only slides are searched. */
export function chartPartIsShared(
  archive: PackageArchive,
  slides: readonly SlideModel[],
  slide: SlideModel,
  chart: ChartElement,
  chartPath: string,
): boolean {
  const relsOf = ({ path }: SlideModel) => relsLeadingTo(archive, path, chartPath);
  const [rel, another] = relsOf(slide);
  if (another || slides.some((other) => other.path !== slide.path && relsOf(other).length > 0)) return true;

  // The references are counted, since the XML of a group also has that of the chart within it.
  const references = (xml: string) =>
    [...xml.matchAll(RELATIONSHIP_REFERENCE)].filter(([, id]) => id === rel?.id).length;
  const onSlide = slide.elements.reduce((sum, element) => sum + references(element.anchor.originalXml), 0);
  return onSlide > references(chartFrame(slide, chart));
}
