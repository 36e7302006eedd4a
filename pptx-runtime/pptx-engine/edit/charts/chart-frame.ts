/** The way from a chart element to its chart part: the frame's XML, its relationship, and who else uses the part. */
import { relsLeadingTo } from "../../charts/index.ts";
import type { ChartElement, SlideElement, SlideModel } from "../../model/index.ts";
import {
  appendRel,
  type PackageArchive,
  relationshipType,
  relativeTarget,
  resolveTarget,
} from "../../package/index.ts";
import { sliceGroupChildXmls } from "../../slides/index.ts";
import { findStartTag, getAttr, nextTag, setAttr } from "../../xml/index.ts";

const RELATIONSHIP_REFERENCE = /\sr:(?:embed|link|id)\s*=\s*["']([^"']*)["']/g;

/** The XML of a chart's graphic frame, be it inside groups; empty when the chart is not on the slide. */
export function chartFrame(slide: SlideModel, chart: ChartElement): string {
  return chart.anchor.originalXml || (xmlAmong(slide.elements, "", chart) ?? "");
}

function xmlAmong(elements: readonly SlideElement[], groupXml: string, wanted: SlideElement): string | undefined {
  for (const element of elements) {
    if (element !== wanted && element.type !== "group") continue;
    const xml = element.anchor.originalXml || childXml(groupXml, element.nvId);
    const found = element.type === "group" ? xmlAmong(element.children, xml, wanted) : xml;
    if (found !== undefined) return found;
  }
  return undefined;
}

function childXml(groupXml: string, nvId: string | undefined): string {
  const hasId = (xml: string) => getAttr(xml, "id", findStartTag(xml, "p:cNvPr")?.start) === nvId;
  return sliceGroupChildXmls(groupXml).find(hasId) ?? "";
}

/** Where the element that names the chart part begins. A link on the frame has an `r:id` too, and comes before it. */
function chartReferenceAt(frameXml: string): number | undefined {
  const data = findStartTag(frameXml, "a:graphicData");
  return data && nextTag(frameXml, data.end)?.start;
}

/** The path of an element's classic chart part; absent for an extended chart or a broken reference. */
export function chartPart(archive: PackageArchive, slide: SlideModel, chart: ChartElement): string | undefined {
  const frame = chartFrame(slide, chart);
  const id = getAttr(frame, "r:id", chartReferenceAt(frame));
  const rel = id ? archive.readRels(slide.path).get(id) : undefined;
  if (!rel?.type.endsWith("/chart") || rel.targetMode === "External") return undefined;
  return resolveTarget(slide.path, rel.target);
}

/** Gives a slide a relationship to a chart part, and returns its id. */
export function relateChart(archive: PackageArchive, slide: SlideModel, chartPath: string): string {
  return appendRel(archive, slide.path, {
    type: relationshipType("chart"),
    target: relativeTarget(slide.path, chartPath),
  });
}

/** A frame's XML naming its chart part by another relationship. */
export function withChartRelId(frameXml: string, relId: string): string {
  return setAttr(frameXml, "r:id", relId, chartReferenceAt(frameXml));
}

/** Whether writing the part in place would change another frame's chart too. Only slides are examined. */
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

  // Counted, because the XML of a group holds the reference of the chart inside it, which is no other frame's.
  const references = (xml: string) =>
    [...xml.matchAll(RELATIONSHIP_REFERENCE)].filter(([, id]) => id === rel?.id).length;
  const onSlide = slide.elements.reduce((sum, element) => sum + references(element.anchor.originalXml), 0);
  return onSlide > references(chartFrame(slide, chart));
}
