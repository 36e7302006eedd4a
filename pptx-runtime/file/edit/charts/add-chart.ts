import { addContentTypeOverride, CHART_NS, nextPartNumber, RELATIONSHIP_NS, xmlTag } from "../../../../ooxml/index.ts";
import {
  attachChartWorkbook,
  buildChartSpaceXml,
  CHART_CONTENT_TYPE,
  EDITABLE_CHART_MARKER,
  type NewChartSpec,
  pageScale,
} from "../../charts/index.ts";
import { relate } from "../../deck/index.ts";
import { appendRawElement, type RereadElement } from "../../document/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import { newCNvPrXml, nextCNvPrId } from "../../patch/index.ts";

const NUMBERED_CHART_PART = /^ppt\/charts\/chart(\d+)\.xml$/;

/**
 * Adds a new chart with its workbook in front of a slide's elements, and returns the slide after it was read again.
 * Null without the slide, categories or series. Throws for an invalid chart, before anything is written.
 */
export function addChart(opened: OpenedPptx, slideIndex: number, spec: NewChartSpec): RereadElement | null {
  const { archive } = opened;
  const slide = opened.deck.slides[slideIndex];
  if (!slide || spec.categories.length === 0 || spec.series.length === 0) return null;

  const path = `ppt/charts/chart${nextPartNumber(archive, NUMBERED_CHART_PART)}.xml`;
  const chartXml = buildChartSpaceXml({ lineScale: pageScale(opened.deck.size), ...spec });
  archive.writeText(path, attachChartWorkbook(archive, path, chartXml, spec));
  addContentTypeOverride(archive, path, CHART_CONTENT_TYPE);
  const frame = frameXml(nextCNvPrId(slide), relate(archive, slide.path, "chart", path), spec);

  return appendRawElement(opened, slideIndex, frame);
}

function frameXml(id: number, relId: string, { title, offset: { x, y, cx, cy } }: NewChartSpec): string {
  const properties = newCNvPrXml(id, title ? `Chart ${id} - ${title}` : `Chart ${id}`, EDITABLE_CHART_MARKER);
  const chart = xmlTag("c:chart", { "xmlns:c": CHART_NS, "xmlns:r": RELATIONSHIP_NS, "r:id": relId });
  return (
    `<p:graphicFrame><p:nvGraphicFramePr>${properties}<p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>` +
    `<p:xfrm>${xmlTag("a:off", { x, y })}${xmlTag("a:ext", { cx, cy })}</p:xfrm>` +
    `<a:graphic><a:graphicData uri="${CHART_NS}">${chart}</a:graphicData></a:graphic></p:graphicFrame>`
  );
}
