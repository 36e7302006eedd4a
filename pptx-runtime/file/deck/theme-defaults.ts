/**
 * What makes a master show its theme: the background colour behind the slides, and the theme's typefaces in their texts.
 * Programs that open a master without them draw white slides in a typeface of their own.
 */
import {
  findElement,
  findStartTag,
  insertAt,
  insertChildBefore,
  rewriteElement,
  xmlTag,
} from "../../../ooxml/index.ts";

export const THEME_BACKGROUND_XML =
  '<p:bg><p:bgPr><a:solidFill><a:schemeClr val="bg1"/></a:solidFill><a:effectLst/></p:bgPr></p:bg>';

const TEXT_COLOR = '<a:solidFill><a:schemeClr val="tx1"/></a:solidFill>';
const OTHER_TEXT_SIZE = 1800;

function levels(count: number, font: "mj" | "mn", sz?: number): string {
  const faces = `<a:latin typeface="+${font}-lt"/><a:ea typeface="+${font}-ea"/><a:cs typeface="+${font}-cs"/>`;
  const run = xmlTag("a:defRPr", { sz }, TEXT_COLOR + faces);
  return Array.from({ length: count }, (_, level) => xmlTag(`a:lvl${level + 1}pPr`, {}, run)).join("");
}

/** Of titles and lists, only the layouts state sizes. */
const MASTER_STYLES = {
  "p:titleStyle": levels(1, "mj"),
  "p:bodyStyle": levels(9, "mn"),
  "p:otherStyle": levels(9, "mn", OTHER_TEXT_SIZE),
};

export const MASTER_TEXT_STYLES_XML = xmlTag(
  "p:txStyles",
  {},
  Object.entries(MASTER_STYLES)
    .map(([name, content]) => xmlTag(name, {}, content))
    .join(""),
);

/** For text boxes. */
export const DEFAULT_TEXT_STYLE_XML = xmlTag("p:defaultTextStyle", {}, levels(9, "mn", OTHER_TEXT_SIZE));

export function hasBackground(partXml: string | undefined): boolean {
  return partXml !== undefined && findStartTag(partXml, "p:bg") !== undefined;
}

export function withThemeBackground(masterXml: string): string {
  const cSld = hasBackground(masterXml) ? undefined : findStartTag(masterXml, "p:cSld");
  return cSld ? insertAt(masterXml, cSld.end, THEME_BACKGROUND_XML) : masterXml;
}

/** Styles that say anything stay as they are. */
export function withThemeFonts(masterXml: string): string {
  if (!findElement(masterXml, "p:txStyles"))
    return rewriteElement(masterXml, "p:sldMaster", (master) =>
      insertChildBefore(master, ["p:extLst"], MASTER_TEXT_STYLES_XML),
    );
  return Object.entries(MASTER_STYLES).reduce(
    (xml, [name, content]) =>
      rewriteElement(xml, name, (style) => (findStartTag(style, "a:defRPr") ? style : xmlTag(name, {}, content))),
    masterXml,
  );
}

export function withDefaultTextStyle(presentationXml: string): string {
  if (findElement(presentationXml, "p:defaultTextStyle")) return presentationXml;
  return rewriteElement(presentationXml, "p:presentation", (presentation) =>
    insertChildBefore(presentation, ["p:modifyVerifier", "p:extLst"], DEFAULT_TEXT_STYLE_XML),
  );
}
