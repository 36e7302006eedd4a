/**
 * Gives the tables of turned pages definitions of their built-in styles, which can be recoloured. Most built-in styles have
 * light cells on any page, and a deck can't change them.
 */
import { ACCENTS, type ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { getAttr, xmlTag } from "../../../../ooxml/index.ts";
import { resolveTableStyle } from "../../model/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { srgbHex } from "../../patch/index.ts";
import { TABLE_STYLES_PATH } from "../../slides/index.ts";
import { ensureTableStylePart } from "../table-styles.ts";
import { turnedMap } from "./color-remap.ts";
import { rewriteParts } from "./theme-parts.ts";

type Style = NonNullable<ReturnType<typeof resolveTableStyle>>;
type Line = NonNullable<Style["insideH"]>;

/** The parts of a style that built-in ones have, in the file format's order. */
const AREAS = [
  "wholeTbl",
  "band1H",
  "band1V",
  "lastCol",
  "firstCol",
  "lastRow",
  "seCell",
  "swCell",
  "firstRow",
] as const;
const EDGES = { l: "left", r: "right", t: "top", b: "bottom", insideH: "insideH", insideV: "insideV" } as const;
const STYLE_ID = /(?<=<a:tableStyleId>)\{[\dA-F-]+\}(?=<\/a:tableStyleId>)/g;
const DEFINITION = /<a:tblStyle\s[^>]*>.*?<\/a:tblStyle>/gs;

/** Defines the styles whose colours don't turn with the pages by themselves, and has the tables use the definitions. */
export function defineBuiltinStyles(archive: PackageArchive, parts: ReadonlySet<string>, theme: ThemeModel): void {
  const turned = { ...theme, clrMap: turnedMap(theme) };
  rewriteParts(archive, [...parts], (xml) =>
    xml.replace(STYLE_ID, (id) => {
      const style = resolveTableStyle(id, undefined, theme);
      const isDefined = archive.sharedText(TABLE_STYLES_PATH)?.includes(`styleId="${id}"`);
      const turnsByItself = JSON.stringify(style) !== JSON.stringify(resolveTableStyle(id, undefined, turned));
      if (!style || isDefined || turnsByItself) return id;
      ensureTableStylePart({ archive }, counterpart(id), definitionXml(counterpart(id), style, theme));
      return counterpart(id);
    }),
  );
}

/** Has the tables use the built-in styles again, and removes the definitions. */
export function restoreBuiltinStyles(archive: PackageArchive, parts: ReadonlySet<string>): void {
  const isOurs = (id: string) => resolveTableStyle(counterpart(id), undefined, undefined) !== undefined;
  rewriteParts(archive, [...parts], (xml) => xml.replace(STYLE_ID, (id) => (isOurs(id) ? counterpart(id) : id)));
  rewriteParts(archive, [TABLE_STYLES_PATH], (xml) =>
    xml.replace(DEFINITION, (definition) => (isOurs(getAttr(definition, "styleId") ?? "") ? "" : definition)),
  );
}

/** The id of a built-in style's definition, or the built-in style for such an id: the last twelve digits are inverted. */
function counterpart(id: string): string {
  return id.replace(/[\dA-F]{12}(?=\}$)/, (digits) =>
    Array.from(digits, (digit) => (15 - Number.parseInt(digit, 16)).toString(16).toUpperCase()).join(""),
  );
}

function definitionXml(id: string, style: Style, theme: ThemeModel): string {
  const colorXml = (color: string) => {
    const accent = ACCENTS.find((slot) => theme.colors[slot] === color);
    return accent ? xmlTag("a:schemeClr", { val: accent }) : xmlTag("a:srgbClr", { val: srgbHex(color) });
  };
  const fillXml = (fill: Line["fill"] | undefined) =>
    fill?.type === "solid" ? xmlTag("a:solidFill", {}, colorXml(fill.color)) : "";
  const edgesOf = (area: (typeof AREAS)[number]): Partial<Record<keyof typeof EDGES, Line | null>> => ({
    ...(area === "wholeTbl" && { ...style.outer, insideH: style.insideH, insideV: style.insideV }),
    ...(area === "firstRow" && style.firstRowBottom && { b: style.firstRowBottom }),
    ...(area === "lastRow" && style.lastRowTop && { t: style.lastRowTop }),
    ...style.partEdges?.[area],
  });
  const areas = AREAS.map((area) => {
    const { fill, textColor, bold } = style[area] ?? {};
    const edges = edgesOf(area);
    const lines = (Object.keys(EDGES) as (keyof typeof EDGES)[]).map((side) => {
      const line = edges[side];
      if (!line) return "";
      const look = xmlTag("a:ln", { w: line.width, cmpd: line.compound ?? "sng" }, fillXml(line.fill));
      return xmlTag(`a:${EDGES[side]}`, {}, look);
    });
    const text = xmlTag("a:tcTxStyle", bold ? { b: "on" } : {}, textColor ? colorXml(textColor) : "");
    const cell = xmlTag("a:tcBdr", {}, lines.join("")) + (fill ? xmlTag("a:fill", {}, fillXml(fill)) : "");
    return style[area] || lines.some(Boolean) ? xmlTag(`a:${area}`, {}, text + xmlTag("a:tcStyle", {}, cell)) : "";
  });
  return xmlTag("a:tblStyle", { styleId: id, styleName: "Table on these pages" }, areas.join(""));
}
