/**
 * The parts of a master that apply its theme: the background colour, and the theme's fonts. Without them, other
 * programs show white slides in a default font.
 */
import {
  findElement,
  findStartTag,
  insertAt,
  insertChildBefore,
  rewriteElement,
  sliceSpan,
  xmlTag,
} from "../../../ooxml/index.ts";

export const THEME_BACKGROUND_XML =
  '<p:bg><p:bgPr><a:solidFill><a:schemeClr val="bg1"/></a:solidFill><a:effectLst/></p:bgPr></p:bg>';

const TEXT_COLOR = '<a:solidFill><a:schemeClr val="tx1"/></a:solidFill>';
const OTHER_TEXT_SIZE = 1800;

const runOf = (font: "mj" | "mn") =>
  `${TEXT_COLOR}<a:latin typeface="+${font}-lt"/><a:ea typeface="+${font}-ea"/><a:cs typeface="+${font}-cs"/>`;

function levels(count: number, font: "mj" | "mn", sz?: number): string {
  const run = xmlTag("a:defRPr", { sz }, runOf(font));
  return Array.from({ length: count }, (_, level) => xmlTag(`a:lvl${level + 1}pPr`, {}, run)).join("");
}

export const TITLE_SIZE = 4400;
/** The text sizes of a list's levels; deeper levels use the last. */
const LIST_SIZES = [2800, 2400, 2000, 1800, 1800, 1800, 1800, 1800, 1800];
const LIST_STEP_EMU = 457200;
const BULLET_HANG_EMU = 342900;

/** The levels of a list style. `run` is added to the text properties of each. */
export function listLevels(run = ""): string {
  return LIST_SIZES.map((sz, level) =>
    xmlTag(
      `a:lvl${level + 1}pPr`,
      { marL: BULLET_HANG_EMU + level * LIST_STEP_EMU, indent: -BULLET_HANG_EMU },
      `<a:spcBef><a:spcPts val="${level === 0 ? 1000 : 500}"/></a:spcBef>` +
        `<a:buFont typeface="Arial"/><a:buChar char="•"/>${xmlTag("a:defRPr", { sz }, run)}`,
    ),
  ).join("");
}

/** The simple text styles. The sizes for titles and lists are only in the layouts. */
const PLAIN_STYLES = {
  "p:titleStyle": levels(1, "mj"),
  "p:bodyStyle": levels(9, "mn"),
  "p:otherStyle": levels(9, "mn", OTHER_TEXT_SIZE),
};

const OWN_TITLE_STYLE = levels(1, "mj", TITLE_SIZE);

const textStylesXml = (styles: Readonly<Record<string, string>>) =>
  xmlTag(
    "p:txStyles",
    {},
    Object.entries(styles)
      .map(([name, content]) => xmlTag(name, {}, content))
      .join(""),
  );

export const PLAIN_TEXT_STYLES_XML = textStylesXml(PLAIN_STYLES);

/**
 * The complete text styles. With these, titles and lists keep their size and bullets even on a page whose layout has no
 * placeholder for them.
 */
export const FULL_TEXT_STYLES_XML = textStylesXml({
  ...PLAIN_STYLES,
  "p:titleStyle": OWN_TITLE_STYLE,
  "p:bodyStyle": listLevels(runOf("mn")),
});

/**
 * Whether a master defines the looks of all titles and lists. Those of other programs do, whereas the masters of this
 * program leave special ones to the layouts.
 */
export function statesAllTitles(masterXml: string): boolean {
  const style = findElement(masterXml, "p:titleStyle");
  const titles = style ? sliceSpan(masterXml, style) : "";
  return /<a:defRPr[^>]* sz=/.test(titles) && !titles.includes(OWN_TITLE_STYLE);
}

/** The default style of text boxes. */
export const DEFAULT_TEXT_STYLE_XML = xmlTag("p:defaultTextStyle", {}, levels(9, "mn", OTHER_TEXT_SIZE));

export function hasBackground(partXml: string | undefined): boolean {
  return partXml !== undefined && findStartTag(partXml, "p:bg") !== undefined;
}

export function withThemeBackground(masterXml: string): string {
  const cSld = hasBackground(masterXml) ? undefined : findStartTag(masterXml, "p:cSld");
  return cSld ? insertAt(masterXml, cSld.end, THEME_BACKGROUND_XML) : masterXml;
}

/** Uses the theme's fonts in a master's text styles. Styles that have any settings stay unchanged. */
export function withThemeFonts(masterXml: string): string {
  if (!findElement(masterXml, "p:txStyles"))
    return rewriteElement(masterXml, "p:sldMaster", (master) =>
      insertChildBefore(master, ["p:extLst"], PLAIN_TEXT_STYLES_XML),
    );
  return Object.entries(PLAIN_STYLES).reduce(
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
