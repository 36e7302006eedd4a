import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import { parseAvLst } from "../drawing/adjust-values.ts";
import { line, strokeOver } from "../drawing/stroke.ts";
import { shadowAndGlow, styleRefStroke } from "../drawing/style-refs.ts";
import { parseXfrm } from "../drawing/transform.ts";
import { uid } from "../element-identity.ts";
import type { SlideParseContext } from "../records/context.ts";
import type { Connection, ConnectionEnd, ElementAnchor, ShapeElement } from "../records/elements.ts";
import type { StrokeModel } from "../records/paint.ts";

/** Reads a `p:cxnSp`: a shape without fill and text, whose ends can be connected to other shapes. */
export function parseConnector(cxnSp: XmlElement, anchor: ElementAnchor, ctx: SlideParseContext): ShapeElement {
  const spPr = cxnSp.child("p:spPr");
  const nonVisual = cxnSp.child("p:nvCxnSpPr");
  const prstGeom = spPr?.child("a:prstGeom");
  return compact<ShapeElement>({
    id: uid("cxn"),
    type: "shape",
    anchor,
    transform: parseXfrm(spPr?.child("a:xfrm")),
    name: nonVisual?.child("p:cNvPr")?.attr("name"),
    presetGeometry: prstGeom?.attr("prst") ?? "line",
    adjust: parseAvLst(prstGeom?.child("a:avLst")),
    connection: parseConnection(nonVisual?.child("p:cNvCxnSpPr")),
    fill: { type: "none" },
    stroke: connectorStroke(cxnSp, ctx),
    ...shadowAndGlow(cxnSp, ctx),
  });
}

/** The outline of a connector. It has one by default, since it would be invisible otherwise. */
function connectorStroke(cxnSp: XmlElement, ctx: SlideParseContext): StrokeModel | undefined {
  const styled = styleRefStroke(cxnSp, ctx) ?? line(ctx.theme?.colors.dk1 ?? "#000000");
  return strokeOver(styled, cxnSp.child("p:spPr"), ctx);
}

function parseConnection(properties: XmlElement | undefined): Connection | undefined {
  const start = properties?.given("a:stCxn");
  const end = properties?.given("a:endCxn");
  return start || end ? compact({ start: parseEnd(start), end: parseEnd(end) }) : undefined;
}

function parseEnd(end: XmlElement | undefined): ConnectionEnd | undefined {
  const id = end?.int("id");
  return id === undefined ? undefined : { id, idx: end?.int("idx") ?? 0 };
}
