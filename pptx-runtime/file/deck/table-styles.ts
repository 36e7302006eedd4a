/** The table styles of a deck, which are in a single part for all slides. Tables refer to them by id. */

import type { ThemeModel } from "../../../ooxml/drawing/portable.ts";
import {
  addContentTypeOverride,
  findElements,
  getAttr,
  innerXml,
  relsPathFor,
  sliceSpan,
  xmlTag,
} from "../../../ooxml/index.ts";
import { resolveTableStyle, type StrokeModel, type TableStyleModel } from "../model/index.ts";
import { type PackageArchive, PRESENTATION_PATH } from "../package/index.ts";
import { ensureTableStyleXml, solidFillXml, srgbClrXml } from "../patch/index.ts";
import { TABLE_STYLES_PATH } from "../slides/index.ts";
import { presentationContentType } from "./new-parts.ts";
import { relate } from "./part-relations.ts";

/** The parts of a style in the schema's order. */
const PARTS = [
  "wholeTbl",
  "band1H",
  "band2H",
  "band1V",
  "band2V",
  "lastCol",
  "firstCol",
  "lastRow",
  "seCell",
  "swCell",
  "firstRow",
  "neCell",
  "nwCell",
] as const;
/** The borders of a part in the schema's order. */
const EDGES = { l: "left", r: "right", t: "top", b: "bottom", insideH: "insideH", insideV: "insideV" } as const;

/** The `a:tblStyle` elements by the styles' ids. */
export type TableStyleDefinitions = Readonly<Record<string, string>>;

/** Adds a definition that the deck doesn't have yet. The part is created if it is missing. */
export function ensureTableStylePart(
  { archive }: { archive: PackageArchive },
  styleId: string,
  styleDefXml: string,
): void {
  const stored = archive.readText(TABLE_STYLES_PATH);
  const xml = ensureTableStyleXml(stored, styleId, styleDefXml);
  if (xml === stored) return;
  archive.writeText(TABLE_STYLES_PATH, xml);
  if (stored) return;
  addContentTypeOverride(archive, TABLE_STYLES_PATH, presentationContentType("tableStyles"));
  if (!archive.has(relsPathFor(PRESENTATION_PATH)) || archive.relatedPath(PRESENTATION_PATH, "/tableStyles")) return;
  relate(archive, PRESENTATION_PATH, "tableStyles", TABLE_STYLES_PATH);
}

/**
 * The definitions for the tables in some XML. One with a picture fill can't be used in another package, and is left
 * out.
 */
export function tableStylesUsedBy(archive: PackageArchive, xml: string): TableStyleDefinitions | undefined {
  const used = new Set(findElements(xml, "a:tableStyleId").map((span) => innerXml(xml, span).trim()));
  const list = (used.size > 0 && archive.readText(TABLE_STYLES_PATH)) || "";
  const definitions = findElements(list, "a:tblStyle")
    .map((span) => [getAttr(list, "styleId", span.start) ?? "", sliceSpan(list, span)] as const)
    .filter(([id, definition]) => used.has(id) && !definition.includes("<a:blip"));
  return definitions.length > 0 ? Object.fromEntries(definitions) : undefined;
}

/**
 * Adds definitions of the built-in styles that tables use, in the theme's present colours. Without a definition, the
 * colours of a table would change with the theme.
 */
export function defineBuiltInStyles(archive: PackageArchive, xmls: readonly string[], theme?: ThemeModel): void {
  const used = new Set(xmls.flatMap((xml) => findElements(xml, "a:tableStyleId").map((span) => innerXml(xml, span))));
  for (const id of used) {
    const style = resolveTableStyle(id, undefined, theme);
    if (style?.wholeTbl) ensureTableStylePart({ archive }, id, styleXml(id, style));
  }
}

/** Adds the definitions of another deck's styles, except for those that this deck has itself or that are built in. */
export function adoptTableStyles(archive: PackageArchive, definitions: TableStyleDefinitions = {}): void {
  for (const [id, definition] of Object.entries(definitions)) {
    if (!resolveTableStyle(id, archive.readText(TABLE_STYLES_PATH), undefined))
      ensureTableStylePart({ archive }, id, definition);
  }
}

function styleXml(styleId: string, style: TableStyleModel): string {
  const { outer, insideH, insideV, firstRowBottom, lastRowTop, partEdges } = style;
  const edges: TableStyleModel["partEdges"] = {
    ...partEdges,
    wholeTbl: { ...outer, insideH, insideV },
    firstRow: { b: firstRowBottom, ...partEdges?.firstRow },
    lastRow: { t: lastRowTop, ...partEdges?.lastRow },
  };
  const parts = PARTS.map((part) => {
    const { fill, textColor, bold } = style[part] ?? {};
    const borders = Object.entries(EDGES).map(([edge, name]) => {
      const border = edges[part]?.[edge as keyof typeof EDGES];
      return border ? xmlTag(`a:${name}`, {}, borderXml(border)) : "";
    });
    const text =
      textColor || bold ? xmlTag("a:tcTxStyle", { b: bold && "on" }, textColor && srgbClrXml(textColor)) : "";
    const ground = fill?.type === "solid" ? xmlTag("a:fill", {}, solidFillXml(fill.color)) : "";
    const cell = (borders.some(Boolean) ? xmlTag("a:tcBdr", {}, borders.join("")) : "") + ground;
    return text || cell ? xmlTag(`a:${part}`, {}, text + (cell && xmlTag("a:tcStyle", {}, cell))) : "";
  });
  return xmlTag("a:tblStyle", { styleId, styleName: "Table" }, parts.join(""));
}

function borderXml({ fill, width, compound }: StrokeModel): string {
  return xmlTag("a:ln", { w: width, cmpd: compound }, fill.type === "solid" ? solidFillXml(fill.color) : "");
}
