/** Writes table styles: a definition for the deck's table-style part, and the `a:tblPr` that refers to it. */
import { appendChild, DRAWING_NS, findElement, nextTag, setAttr } from "../../../../ooxml/index.ts";
import { srgbHex } from "../paint/color.ts";
import { opaqueFillXml } from "../paint/fill.ts";
import { fromLineWidth } from "../units.ts";

/** The looks of one part of a table. */
interface PartLook {
  fill?: string;
  text?: string;
  bold?: boolean;
  /** The lines between rows. `width` is in EMU. */
  insideH?: { color: string; width: number };
}

export interface TableLook {
  whole: PartLook;
  band?: string;
  firstCol?: PartLook;
  lastRow?: PartLook;
  header?: PartLook;
}

export type TableFlag = "firstRow" | "bandRow" | "firstCol" | "lastRow";

export function tblPrXml(styleId: string, flags: readonly TableFlag[] = []): string {
  const attributes = flags.map((flag) => ` ${flag}="1"`).join("");
  return `<a:tblPr${attributes}><a:tableStyleId>${styleId}</a:tableStyleId></a:tblPr>`;
}

/** An `a:tblStyle` with its parts in the schema's order. */
export function tableStyleXml(id: string, name: string, { whole, band, firstCol, lastRow, header }: TableLook): string {
  const parts = [
    partXml("a:wholeTbl", { ...whole, text: whole.text ?? "000000" }),
    band ? partXml("a:band1H", { fill: band }) : "",
    firstCol ? partXml("a:firstCol", firstCol) : "",
    lastRow ? partXml("a:lastRow", lastRow) : "",
    partXml("a:firstRow", { ...header, bold: header?.bold ?? true }),
  ];
  return `<a:tblStyle styleId="${id}" styleName="${name}">${parts.join("")}</a:tblStyle>`;
}

function partXml(name: string, { fill, text, bold, insideH }: PartLook): string {
  const color = text ? `<a:srgbClr val="${srgbHex(text)}"/>` : "";
  const textStyle = color || bold ? `<a:tcTxStyle${bold ? ' b="on"' : ""}>${color}</a:tcTxStyle>` : "";
  const line = insideH && `<a:ln w="${fromLineWidth(insideH.width)}" cap="flat">${opaqueFillXml(insideH.color)}</a:ln>`;
  const borders = line ? `<a:tcBdr><a:insideH>${line}</a:insideH></a:tcBdr>` : "";
  const cell = borders + (fill ? `<a:fill>${opaqueFillXml(fill)}</a:fill>` : "");
  return `<${name}>${textStyle}${cell && `<a:tcStyle>${cell}</a:tcStyle>`}</${name}>`;
}

const STYLE_LIST = "a:tblStyleLst";
/** A new table-style part. Its default is the built-in medium style 2 with accent 1. */
const EMPTY_TABLE_STYLES_XML =
  '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n' +
  `<${STYLE_LIST} xmlns:a="${DRAWING_NS}" def="{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}"/>`;

/** Adds a definition to the table-style part, which is created if there is none. An existing definition is kept. */
export function ensureTableStyleXml(stored: string | null | undefined, styleId: string, styleDefXml: string): string {
  const root = stored ? nextTag(stored, 0) : undefined;
  if (!stored || !root || !/(^|:)tblStyleLst$/.test(root.name))
    return ensureTableStyleXml(EMPTY_TABLE_STYLES_XML, styleId, styleDefXml);
  const list = findElement(stored, root.name, root.start);
  // The list also names its default style, which it needn't define.
  if (!list || stored.includes(`styleId="${styleId}"`)) return stored;
  // If the list has another prefix, it may not declare the usual one.
  const definition = list.name === STYLE_LIST ? styleDefXml : setAttr(styleDefXml, "xmlns:a", DRAWING_NS);
  return appendChild(stored, list, definition);
}
