/**
 * Writes new lines and arrows. They are connectors without any shapes at their ends, from the top left to the bottom
 * right of the frame.
 */
import { compact, EMU_PER_PT } from "../../../../shared/index.ts";
import { line, type ShapeElement, type SlideModel } from "../../model/index.ts";
import { presetGeometryXml } from "../geometry/preset-geometry.ts";
import { offsetXml } from "../geometry/transform.ts";
import { opaqueFillXml } from "../paint/fill.ts";
import { fromLineWidth } from "../units.ts";
import type { NewElementSpec, NewStroke } from "./element-spec.ts";
import { newCNvPrXml, newElementBase, nextCNvPrId } from "./insertion.ts";

/** The names of the presets that a connector can have, by the words for it. */
const CONNECTORS = {
  "Straight Connector": ["straightConnector1"],
  "Elbow Connector": ["bentConnector2", "bentConnector3", "bentConnector4", "bentConnector5"],
  "Curved Connector": ["curvedConnector2", "curvedConnector3", "curvedConnector4", "curvedConnector5"],
};

interface LineKind {
  readonly preset: string;
  readonly name: string;
  readonly headEnd?: true;
  readonly tailEnd?: true;
}

export const LINE_KINDS: ReadonlyMap<string, LineKind> = new Map<string, LineKind>([
  ["line", { preset: "line", name: "Straight Connector" }],
  ["lineArrow", { preset: "straightConnector1", name: "Straight Connector", tailEnd: true }],
  ["lineArrowDouble", { preset: "straightConnector1", name: "Straight Connector", headEnd: true, tailEnd: true }],
  ["lineBent", { preset: "bentConnector3", name: "Elbow Connector" }],
  ["lineCurved", { preset: "curvedConnector3", name: "Curved Connector" }],
  // Only connectors can be attached to shapes.
  ...Object.entries(CONNECTORS).flatMap(([name, presets]) =>
    presets.map((preset): [string, LineKind] => [preset, { preset, name }]),
  ),
]);

const DEFAULT_LINE_STROKE: NewStroke = { color: "#000000", widthEmu: EMU_PER_PT };

export function newLine(slide: SlideModel, spec: NewElementSpec, kind: LineKind): ShapeElement {
  const stroke = spec.stroke ?? DEFAULT_LINE_STROKE;
  return {
    ...newElementBase(slide, "spnew", buildCxnSpXml(slide, spec, kind, stroke), spec.offset),
    type: "shape",
    presetGeometry: kind.preset,
    fill: { type: "none" },
    stroke: compact({
      ...line(stroke.color, fromLineWidth(stroke.widthEmu)),
      headEnd: kind.headEnd && { type: "triangle" },
      tailEnd: kind.tailEnd && { type: "triangle" },
    }),
  };
}

function buildCxnSpXml(slide: SlideModel, spec: NewElementSpec, kind: LineKind, stroke: NewStroke): string {
  const id = nextCNvPrId(slide);
  const arrow = (end: "headEnd" | "tailEnd") => (kind[end] ? `<a:${end} type="triangle" w="med" len="med"/>` : "");
  return (
    `<p:cxnSp><p:nvCxnSpPr>${newCNvPrXml(id, `${kind.name} ${id}`)}<p:cNvCxnSpPr/><p:nvPr/></p:nvCxnSpPr>` +
    `<p:spPr><a:xfrm>${offsetXml(spec.offset)}</a:xfrm>${presetGeometryXml(kind.preset)}` +
    `<a:ln w="${fromLineWidth(stroke.widthEmu)}" cap="flat">` +
    `${opaqueFillXml(stroke.color)}${arrow("headEnd")}${arrow("tailEnd")}</a:ln></p:spPr></p:cxnSp>`
  );
}
