/** Reads the chart of a graphic frame, with the shapes that were drawn on it. */

import { parseChartClrMap, parseTheme } from "../../../ooxml/drawing/portable.ts";
import { readablePartTop, type XmlElement } from "../../../ooxml/index.ts";
import { compact } from "../../../shared/index.ts";
import { isEmptyChart, parseChartExXml, parseChartXml } from "../charts/index.ts";
import {
  type ChartElement,
  type ChartModel,
  type ElementAnchor,
  type EmuRect,
  parseFill,
  parseXfrm,
  type SlideParseContext,
  uid,
} from "../model/index.ts";
import { parseChartDrawing } from "./chart-drawing.ts";
import { chartWeight, markupWeight } from "./frame-weight.ts";

/** Reads the chart. Undefined if its part is missing or isn't supported. */
export function parseChartFrame(
  frame: XmlElement,
  data: XmlElement,
  anchor: ElementAnchor,
  ctx: SlideParseContext,
): ChartElement | undefined {
  const extended = data.attr("uri")?.includes("/chartex") ? readExtendedChart(data, ctx) : undefined;
  const transform = parseXfrm(frame.child("p:xfrm"));
  const content = extended ? { chart: extended } : readClassicChart(data, transform.offset, ctx);
  if (!content) return undefined;
  const { chart } = content;
  ctx.weighFrame?.(chartWeight(chart));
  const cNvPr = frame.at("p:nvGraphicFramePr", "p:cNvPr");
  return compact<ChartElement>({
    id: uid("chart"),
    type: "chart",
    anchor,
    transform,
    name: cNvPr?.attr("name"),
    descr: extended ? undefined : cNvPr?.attr("descr") || undefined,
    ...content,
  });
}

/** Whether the frame's chart is empty, as opposed to one that isn't supported. */
export function showsEmptyChart(data: XmlElement, ctx: SlideParseContext): boolean {
  const xml = ctx.chartXmls?.get(data.child("c:chart")?.attr("r:id") ?? "");
  return xml !== undefined && isEmptyChart(xml);
}

function readExtendedChart(data: XmlElement, ctx: SlideParseContext): ChartModel | undefined {
  const part = openChartPart(data.child("cx:chart"), ctx);
  return part && parseChartExXml(part.xml, part.ctx.theme);
}

function readClassicChart(
  data: XmlElement,
  size: EmuRect,
  slideCtx: SlideParseContext,
): Pick<ChartElement, "chart" | "drawnOver"> | undefined {
  const part = openChartPart(data.child("c:chart"), slideCtx);
  if (!part) return undefined;
  const { relId, xml, ctx } = part;
  const chart = parseChartXml(xml, ctx.theme, (spPr) => parseFill(spPr, ctx));
  if (!chart) return undefined;

  if (ctx.chartStyleRels?.has(relId)) chart.hasStylePart = true;
  if (ctx.chartThemeOverrides?.has(relId)) chart.hasOwnTheme = true;
  const drawing = ctx.chartUserShapes?.get(relId);
  if (!drawing) return { chart };
  ctx.weighFrame?.(markupWeight(drawing.xml));
  return { chart, drawnOver: parseChartDrawing(drawing.xml, size, { ...ctx, mediaRels: drawing.mediaRels }) };
}

/** The XML of the chart part, and a context with the chart's own pictures and theme. */
function openChartPart(reference: XmlElement | undefined, ctx: SlideParseContext) {
  const relId = reference?.attr("r:id") ?? "";
  const xml = ctx.chartXmls?.get(relId);
  if (!xml) return undefined;
  ctx.weighFrame?.(markupWeight(xml));
  const theme = chartTheme(xml, ctx.chartThemeOverrides?.get(relId), ctx);
  return { relId, xml, ctx: { ...ctx, theme, mediaRels: ctx.chartMediaRels?.get(relId) } };
}

/**
 * The theme of a chart. If it was pasted with its original format, it keeps the theme of its source. Missing parts come
 * from the slide's.
 */
function chartTheme(chartXml: string, overrideXml: string | undefined, { theme }: SlideParseContext) {
  const top = readablePartTop(overrideXml);
  if (!top) return theme;
  const override = parseTheme(top);
  const clrMap = parseChartClrMap(chartXml) ?? theme?.clrMap;
  return compact({ ...theme, ...override, colors: { ...theme?.colors, ...override.colors }, clrMap });
}
