/** Parses the XML of a slide, layout or master into a model, in which each element keeps its position in the XML. */

import { attrOfFirst, elementParser, sliceSpan, type XmlElement, xmlBoolean } from "../../../ooxml/index.ts";
import { compact } from "../../../shared/index.ts";
import type { SlideElement, SlideModel, SlideParseContext } from "../model/index.ts";
import { scanSlide } from "../xml/index.ts";
import { inheritedBackground, parseBackground } from "./background.ts";
import { shapeReader } from "./dispatch.ts";
import { controlPreviews } from "./frame-previews.ts";

interface SlideSource {
  readonly slideXml: string;
  readonly path: string;
  readonly layoutPath?: string;
  readonly masterPath?: string;
  readonly ctx: SlideParseContext;
}

/** Parses a slide without its decorations. */
export function parseSlide({ slideXml, path, layoutPath, masterPath, ctx }: SlideSource): SlideModel {
  const bgOwn = /<p:bg[\s>]/.test(slideXml);
  const tree = parseShapeTree(slideXml, ctx);
  return compact<SlideModel>({
    path,
    originalXml: slideXml,
    ...tree,
    controls: controlPreviews(tree.bodySuffix, ctx),
    layoutPath,
    masterPath,
    background: (bgOwn ? parseBackground(slideXml, ctx) : undefined) ?? inheritedBackground(ctx),
    bgOwn: bgOwn || undefined,
    masterSpHidden: hidesMasterShapes(slideXml, "p:sld") || undefined,
  });
}

/**
 * Parses the shape tree. Each element is parsed during the scan, so the XML is read only once, and the parsed tree of
 * an element isn't kept.
 */
function parseShapeTree(
  xml: string,
  ctx: SlideParseContext,
): Pick<SlideModel, "bodyPrefix" | "bodySuffix" | "elements"> {
  const parseElement = shapeParser(xml);
  const elements: SlideElement[] = [];
  const readShape = shapeReader(ctx);
  const scan = scanSlide(xml, (start) => {
    const node = parseElement(start);
    const originalXml = sliceSpan(xml, node);
    elements.push(readShape(node, { spIndex: elements.length, originalXml, range: [start, node.end] }));
    return node.end;
  });
  for (const { anchor } of elements) {
    const gapAfter = scan.elements[anchor.spIndex]?.gapAfter;
    if (gapAfter) anchor.gapAfter = gapAfter;
  }
  return { bodyPrefix: scan.bodyPrefix, bodySuffix: scan.bodySuffix, elements };
}

/**
 * Parses single shapes. If the whole shape tree is invalid, as in a truncated part, the error of the scan is more
 * helpful than the parser's.
 */
function shapeParser(xml: string): (start: number) => XmlElement {
  const parseAt = elementParser(xml);
  return (start) => {
    try {
      return parseAt(start);
    } catch (error) {
      scanSlide(xml);
      throw error;
    }
  };
}

export function hidesMasterShapes(xml: string, rootName: "p:sld" | "p:sldLayout"): boolean {
  return xmlBoolean(attrOfFirst(xml, rootName, "showMasterSp")) === false;
}
