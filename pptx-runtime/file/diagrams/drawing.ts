/** Reads the drawing part of a diagram, which has its shapes as they were last drawn, in the form of slide shapes. */

import { parseXml, tryParseXml, XmlElement } from "../../../ooxml/index.ts";
import type { ShapeElement, SlideParseContext } from "../model/index.ts";
import { previewShape, rgbXml } from "./preview-shape.ts";

const UNPAINTED_RECTANGLE = parseXml('<a:prstGeom prst="rect"/><a:noFill/><a:ln><a:noFill/></a:ln>').children;

/** The shapes relative to the frame's corner. `textColors` comes from `diagramTextColors`. */
export function parseDiagramDrawing(
  drawingXml: string,
  ctx: SlideParseContext,
  textColors?: ReadonlyMap<string, string>,
): ShapeElement[] {
  const xml = drawingXml.replace(/<(\/?)dsp:/g, "<$1p:");
  const shapes = tryParseXml(xml)?.at("p:drawing", "p:spTree")?.all("p:sp") ?? [];
  return shapes.flatMap((drawn) => {
    const body = drawn.given("p:txBody");
    const color = body && textColors?.get(drawn.attr("modelId") ?? "");
    const shape = color ? withTextColor(drawn, color) : drawn;
    const textFrame = drawn.given("p:txXfrm");
    if (!body || !textFrame) return [previewShape(shape, ctx)];
    return [
      previewShape(withChildren(shape, childrenBut(shape, "p:txBody")), ctx),
      previewShape(textBoxOf(shape, textFrame, body), ctx),
    ];
  });
}

/** Sets the text colour of a shape. The font reference applies to all runs without a colour of their own. */
function withTextColor(shape: XmlElement, color: string): XmlElement {
  const fontRef = parseXml(`<a:fontRef idx="minor">${rgbXml(color)}</a:fontRef>`).children;
  const style = element("p:style", [...childrenBut(shape.child("p:style"), "a:fontRef"), ...fontRef]);
  return withChildren(shape, [...childrenBut(shape, "p:style"), style]);
}

/**
 * The text of a shape as a separate text box, if the drawing has a frame for it. Its rotation is relative to the
 * shape's.
 */
function textBoxOf(shape: XmlElement, textFrame: XmlElement, body: XmlElement): XmlElement {
  const rotation = (shape.at("p:spPr", "a:xfrm")?.int("rot") ?? 0) + (textFrame.int("rot") ?? 0);
  const attributes = [...textFrame.attrs().filter(([name]) => name !== "rot"), ["rot", String(rotation)]];
  const transform = element("a:xfrm", textFrame.children, attributes.flat());
  const fontRef = shape.at("p:style", "a:fontRef");
  return element("p:sp", [
    ...shape.all("p:nvSpPr"),
    element("p:spPr", [transform, ...UNPAINTED_RECTANGLE]),
    ...(fontRef ? [element("p:style", [fontRef])] : []),
    body,
  ]);
}

function childrenBut(parent: XmlElement | undefined, name: string): XmlElement[] {
  return parent?.children.filter((child) => child.name !== name) ?? [];
}

function withChildren(original: XmlElement, children: readonly XmlElement[]): XmlElement {
  return element(original.name, children, original.attrs().flat());
}

function element(name: string, children: readonly XmlElement[], attributes: readonly string[] = []): XmlElement {
  return new XmlElement(name, attributes, children, "", 0, 0);
}
