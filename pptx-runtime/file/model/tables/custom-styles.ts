/**
 * Reads the table styles that a deck defines itself. For their own fills and lines, only solid colours are supported.
 */

import { resolveColorElement, type ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { readablePartTop, type XmlElement } from "../../../../ooxml/index.ts";
import { compact, unlessEmpty } from "../../../../shared/index.ts";
import { solid } from "../drawing/fill.ts";
import { line, statedPattern } from "../drawing/stroke.ts";
import { themeFill } from "../drawing/style-refs.ts";
import type { FillModel, SolidFill, StrokeModel } from "../records/paint.ts";
import { type PartEdges, TABLE_PARTS, type TablePartStyle, type TableStyleModel } from "./table-style.ts";

type Theme = ThemeModel | undefined;

const BLACK_AND_WHITE: ReadonlyMap<string | undefined, string> = new Map([
  ["black", "#000000"],
  ["white", "#FFFFFF"],
]);

/** The last result. All tables of a deck need the same XML, one after another. */
let lastRead: { readonly xml: string; readonly styles: readonly XmlElement[] } | undefined;

function styleElements(xml: string): readonly XmlElement[] {
  if (lastRead?.xml !== xml) {
    lastRead = { xml, styles: readablePartTop(xml)?.child("a:tblStyleLst")?.all("a:tblStyle") ?? [] };
  }
  return lastRead.styles;
}

/** The style with an id from the XML of the table styles part. Undefined if it has no supported properties. */
export function parseTableStylesXml(xml: string, styleId: string, theme: Theme): TableStyleModel | undefined {
  const node = styleElements(xml).find((style) => style.attr("styleId") === styleId);
  if (!node) return undefined;
  const edge = (name: string) => readEdge(node.at("a:wholeTbl", "a:tcStyle", "a:tcBdr", name), theme) ?? undefined;
  const style: TableStyleModel = {
    tblBg: readFill(node.child("a:tblBg"), theme),
    tblBgRef: readFillRef(node.at("a:tblBg", "a:fillRef"), theme),
    insideH: edge("a:insideH"),
    insideV: edge("a:insideV"),
    outer: unlessEmpty({ l: edge("a:left"), r: edge("a:right"), t: edge("a:top"), b: edge("a:bottom") }),
  };
  for (const part of TABLE_PARTS) {
    style[part] = readPart(node.child(`a:${part}`), theme);
    const edges = part !== "wholeTbl" && readPartEdges(node.at(`a:${part}`, "a:tcStyle", "a:tcBdr"), theme);
    if (edges) style.partEdges = { ...style.partEdges, [part]: edges };
  }
  return unlessEmpty(style);
}

function readPart(part: XmlElement | undefined, theme: Theme): TablePartStyle | undefined {
  const text = part?.child("a:tcTxStyle");
  return unlessEmpty<TablePartStyle>({
    fill: readCellFill(part?.child("a:tcStyle"), theme),
    textColor: readColor(text, theme),
    bold: text?.attr("b") === "on" || undefined,
  });
}

function readCellFill(tcStyle: XmlElement | undefined, theme: Theme): FillModel | undefined {
  const reference = readFillRef(tcStyle?.child("a:fillRef"), theme);
  return reference ? themeFill(reference.idx, reference.phClr, { theme }) : readFill(tcStyle, theme);
}

function readFill(owner: XmlElement | undefined, theme: Theme): SolidFill | undefined {
  const color = readColor(owner?.at("a:fill", "a:solidFill"), theme);
  return color ? solid(color) : undefined;
}

function readFillRef(fillRef: XmlElement | undefined, theme: Theme): TableStyleModel["tblBgRef"] {
  const idx = fillRef?.int("idx") ?? 0;
  return idx > 0 ? compact({ idx, phClr: readColor(fillRef, theme) }) : undefined;
}

function readPartEdges(tcBdr: XmlElement | undefined, theme: Theme): PartEdges | undefined {
  const edge = (name: string) => readEdge(tcBdr?.child(`a:${name}`), theme);
  const inside = { insideH: edge("insideH"), insideV: edge("insideV") };
  return unlessEmpty({ l: edge("left"), r: edge("right"), t: edge("top"), b: edge("bottom"), ...inside });
}

/** Reads a border. Null if it is switched off. */
function readEdge(edge: XmlElement | undefined, theme: Theme): StrokeModel | null | undefined {
  const ln = edge?.child("a:ln");
  if (ln?.child("a:noFill")) return null;
  const lnRef = edge?.child("a:lnRef");
  const color = readColor(ln ? ln.child("a:solidFill") : lnRef, theme);
  const look = ln ?? theme?.lnStyles?.[(lnRef?.int("idx") ?? 0) - 1]?.child("a:ln");
  if (!color) return undefined;
  return { ...line(color, look?.int("w") || undefined), ...(look && statedPattern(look)) };
}

/**
 * Reads a colour. Fewer kinds are supported than for shapes: no system colours, and only black and white of the
 * presets.
 */
function readColor(holder: XmlElement | undefined, theme: Theme): string | undefined {
  const color = holder?.child("a:srgbClr") ?? holder?.child("a:schemeClr");
  return color ? resolveColorElement(color, theme) : BLACK_AND_WHITE.get(holder?.child("a:prstClr")?.attr("val"));
}
