/** Reads the shapes that people have drawn in a chart: notes, arrows, boxes and pictures, in the XML of slide shapes. */

import { tryParseXml, type XmlElement } from "../../../ooxml/index.ts";
import {
  detachedAnchor,
  type ElementAnchor,
  type EmuRect,
  parseConnector,
  parsePicture,
  parseRect,
  parseSpShape,
  type SlideElement,
  type SlideParseContext,
} from "../model/index.ts";
import { parseGroup } from "./group.ts";

type Reader = (node: XmlElement, anchor: ElementAnchor, ctx: SlideParseContext) => SlideElement;

const READERS: ReadonlyMap<string, Reader> = new Map<string, Reader>([
  ["p:sp", parseSpShape],
  ["p:cxnSp", parseConnector],
  ["p:pic", parsePicture],
  ["p:grpSp", (node, anchor, ctx) => parseGroup(node, anchor, ctx, readDrawn)],
]);

/**
 * Reads the shapes. Their positions are within the chart's frame, which has this size. They aren't part of the slide's
 * XML.
 */
export function parseChartDrawing(
  xml: string,
  size: Pick<EmuRect, "cx" | "cy">,
  ctx: SlideParseContext,
): SlideElement[] {
  const anchors = tryParseXml(xml.replace(/<(\/?)cdr:/g, "<$1p:"))?.child("c:userShapes")?.children ?? [];
  return anchors.flatMap((anchor) => {
    const [element] = anchor.children.flatMap((child) => readDrawn(child, ctx) ?? []);
    if (!element) return [];
    const offset = anchoredBox(anchor, size);
    // The position of the shape itself may be outdated, whereas the anchor is updated with the chart.
    if (element.type === "group") element.childOffset ??= element.transform.offset;
    return [{ ...element, transform: { ...element.transform, offset } }];
  });
}

function readDrawn(node: XmlElement, ctx: SlideParseContext): SlideElement | undefined {
  const isHidden = node.children.some((properties) => properties.child("p:cNvPr")?.flag("hidden"));
  return isHidden ? undefined : READERS.get(node.name)?.(node, detachedAnchor(), ctx);
}

/** The position of an anchor. It is given by two corners relative to the chart, or by one corner and a fixed size. */
function anchoredBox(anchor: XmlElement, { cx, cy }: Pick<EmuRect, "cx" | "cy">): EmuRect {
  const corner = (name: string) => {
    const share = (axis: string) => Number.parseFloat(anchor.at(name, axis)?.text ?? "") || 0;
    return { x: Math.round(share("p:x") * cx), y: Math.round(share("p:y") * cy) };
  };
  const from = corner("p:from");
  const extent = anchor.child("p:ext");
  if (extent) return { ...parseRect(undefined, extent), ...from };
  const to = corner("p:to");
  return { ...from, cx: Math.max(to.x - from.x, 0), cy: Math.max(to.y - from.y, 0) };
}
