/** New text and fill for a shape that the file has. All else about it stays. */
import type { WorkbookVisualEdit } from "../../../../shared/workbook/index.ts";
import { refuse } from "../draft/errors.ts";
import { textTag } from "../draft/markup.ts";
import { withPrefix, XmlNode } from "../draft/node.ts";
import { solidFill } from "./chart-markup.ts";

const FILLS = ["noFill", "solidFill", "gradFill", "blipFill", "pattFill", "grpFill"];
const PROPERTIES = [
  "xfrm",
  "custGeom",
  "prstGeom",
  ...FILLS,
  "ln",
  "effectLst",
  "effectDag",
  "scene3d",
  "sp3d",
  "extLst",
];
const SHAPE = ["nvSpPr", "spPr", "style", "txBody", "extLst"];

export function editShape(anchor: XmlNode, { text, fillColor }: NonNullable<WorkbookVisualEdit["shape"]>): void {
  const shape = anchor.child("sp") ?? refuse("Only a shape has a text and a fill.");
  const properties = shape.ensure("spPr", SHAPE);
  // The name of the drawing language's own elements, which differ from those of the sheet's.
  const prefix = properties.children[0]?.prefix ?? "a:";
  const own = (xml: string) => XmlNode.parse(withPrefix(xml.replaceAll("a:", ""), prefix));
  if (fillColor) {
    properties.drop(...FILLS);
    properties.add(own(solidFill(fillColor)), PROPERTIES);
  }
  if (text === undefined) return;
  const body = shape.ensure("txBody", SHAPE);
  if (!body.child("bodyPr")) body.add(own("<bodyPr/>"), ["bodyPr", "lstStyle", "p"]);
  const [first] = body.all("p");
  const [paragraph, run] = [first?.child("pPr"), first?.child("r")?.child("rPr") ?? first?.child("endParaRPr")];
  run?.rename("rPr");
  body.drop("p");
  for (const line of text.split(/\r?\n/)) {
    const added = body.add(own("<p/>"));
    if (paragraph) added.add(XmlNode.parse(String(paragraph)));
    const words = added.add(own("<r/>"));
    if (run) words.add(XmlNode.parse(String(run)));
    words.add(own(textTag("t", line)));
  }
}
