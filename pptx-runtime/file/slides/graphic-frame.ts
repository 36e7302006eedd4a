/**
 * Reads a `p:graphicFrame`: a table, a chart, or other content that is kept unchanged and shown by a preview, if there
 * is one.
 */

import type { XmlElement } from "../../../ooxml/index.ts";
import { compact } from "../../../shared/index.ts";
import {
  type ChartElement,
  type ElementAnchor,
  type PassthroughElement,
  parseTable,
  parseXfrm,
  type SlideParseContext,
  type TableElement,
  uid,
} from "../model/index.ts";
import { parseChartFrame, showsEmptyChart } from "./chart-frame.ts";
import { diagramPreview, olePreview } from "./frame-previews.ts";

/** The kinds of frames by a part of the `uri` of their graphic data. The first match is used. */
const FRAME_KINDS: readonly [uriPart: string, kind: PassthroughElement["kind"]][] = [
  ["/table", "table"],
  ["/chart", "chart"],
  ["/diagram", "smartart"],
  ["SmartArt", "smartart"],
  ["/ole", "ole"],
];

export function graphicFramePassthrough(
  frame: XmlElement,
  anchor: ElementAnchor,
  ctx: SlideParseContext,
): TableElement | ChartElement | PassthroughElement {
  const data = frame.at("a:graphic", "a:graphicData");
  const uri = data?.attr("uri") ?? "";
  const kind = FRAME_KINDS.find(([uriPart]) => uri.includes(uriPart))?.[1] ?? "unknown";

  const tbl = kind === "table" ? data?.child("a:tbl") : undefined;
  const table = tbl && parseTable(frame, tbl, anchor, ctx);
  if (table) return table;
  const chart = data && kind === "chart" ? parseChartFrame(frame, data, anchor, ctx) : undefined;
  if (chart) return chart;

  const transform = parseXfrm(frame.child("p:xfrm"));
  const previewShapes = data && kind === "smartart" ? diagramPreview(data, transform, ctx) : undefined;
  return compact<PassthroughElement>({
    id: uid("gf"),
    type: "passthrough",
    anchor,
    transform,
    kind,
    previewShapes,
    // A diagram without any content isn't visible at all.
    noChip: previewShapes?.length === 0 || undefined,
    blank: (data && kind === "chart" && showsEmptyChart(data, ctx)) || undefined,
    previewPicture: data && kind === "ole" ? olePreview(data, anchor, transform, ctx) : undefined,
  });
}
