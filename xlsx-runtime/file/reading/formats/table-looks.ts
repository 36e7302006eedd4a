/**
 * Converts the styles of tables and pivot tables to colours. Files only contain the names of built-in styles. These are
 * families of one design in seven colours.
 */
import { compact } from "../../../../shared/index.ts";
import type { TableLook } from "../../../../shared/workbook/index.ts";
import { itemsOf } from "../attributes.ts";
import { DEFAULT_THEME, tinted } from "./colors.ts";
import { differentialStyle, edgeOf, type Formats } from "./styles.ts";

/** The colours of a style, from the darkest to the lightest, and those for its text, background and lines. */
type Shades = Record<"deep" | "dark" | "full" | "soft" | "light" | "pale" | "paper" | "ink" | "grey", string>;
type Family = (shades: Shades) => TableLook;
type Rule = "totalRow" | "wholeTable" | "innerHorizontal" | "innerVertical" | "headerBottom";

const rule = (name: Rule, color?: string, style = "thin"): TableLook => ({
  [`${name}BorderColor`]: color,
  [`${name}BorderStyle`]: style,
});
const header = (headerFill: string, headerFontColor: string) => ({ headerFill, headerFontColor });
const stripes = (fill: string) => ({ stripeFill: fill, columnStripeFill: fill });
const outerColumns = (fill: string, fontColor: string) => ({
  firstColumnFill: fill,
  firstColumnFontColor: fontColor,
  lastColumnFill: fill,
  lastColumnFontColor: fontColor,
});
const grid = (color: string) => ({ ...rule("innerHorizontal", color), ...rule("innerVertical", color) });

const TABLE_FAMILIES: Readonly<Record<string, readonly Family[]>> = {
  Light: [
    (c) => ({
      ...stripes(c.pale),
      headerFontColor: c.dark,
      bodyFontColor: c.dark,
      ...rule("headerBottom", c.full),
      ...rule("totalRow", c.full),
    }),
    (c) => ({
      ...header(c.full, c.paper),
      borderColor: c.full,
      ...rule("innerHorizontal", c.full),
      ...rule("totalRow", c.full, "double"),
    }),
    (c) => ({
      ...stripes(c.pale),
      borderColor: c.full,
      ...grid(c.full),
      ...rule("headerBottom", c.full, "medium"),
      ...rule("totalRow", c.full, "double"),
    }),
  ],
  Medium: [
    (c) => ({
      ...header(c.full, c.paper),
      ...stripes(c.pale),
      borderColor: c.soft,
      ...rule("innerHorizontal", c.soft),
      ...rule("totalRow", c.full, "double"),
    }),
    (c) => ({
      ...header(c.full, c.paper),
      wholeTableFill: c.pale,
      ...stripes(c.light),
      ...outerColumns(c.full, c.paper),
      ...grid(c.paper),
      totalRowFill: c.full,
      totalRowFontColor: c.paper,
      ...rule("headerBottom", c.paper, "thick"),
      ...rule("totalRow", c.paper, "thick"),
    }),
    (c) => ({
      ...header(c.full, c.paper),
      ...stripes(c.grey),
      ...outerColumns(c.full, c.paper),
      ...rule("headerBottom", c.ink, "medium"),
      ...rule("totalRow", c.ink, "double"),
    }),
    (c) => ({
      wholeTableFill: c.pale,
      ...stripes(c.light),
      borderColor: c.soft,
      ...grid(c.soft),
      ...rule("totalRow", c.full, "medium"),
    }),
  ],
  Dark: [
    (c) => ({
      ...header(c.ink, c.paper),
      wholeTableFill: c.full === c.ink ? c.soft : c.full,
      bodyFontColor: c.paper,
      ...stripes(c.dark),
      ...outerColumns(c.dark, c.paper),
      totalRowFill: c.deep,
      totalRowFontColor: c.paper,
      ...rule("headerBottom", c.paper, "medium"),
      ...rule("totalRow", c.paper, "medium"),
    }),
    (c) => ({
      ...header(c.full, c.paper),
      wholeTableFill: c.pale,
      ...stripes(c.light),
      ...rule("totalRow", c.ink, "double"),
    }),
  ],
};

const PIVOT_FAMILIES: Readonly<Record<string, readonly Family[]>> = {
  Light: [
    (c) => ({ stripeFill: c.pale }),
    (c) => ({ headerFontColor: c.dark }),
    (c) => ({ headerFill: c.pale, stripeFill: c.grey }),
    (c) => ({ headerFontColor: c.dark, stripeFill: c.pale }),
  ],
  Medium: [
    (c) => header(c.dark, c.paper),
    (c) => header(c.full, c.paper),
    (c) => ({ ...header(c.ink, c.paper), wholeTableFill: c.pale }),
    (c) => ({ headerFontColor: c.dark, wholeTableFill: c.pale, stripeFill: c.light }),
  ],
  Dark: [
    (c) => ({ ...header(c.deep, c.paper), wholeTableFill: c.light, stripeFill: c.soft }),
    (c) => ({ ...header(c.ink, c.paper), wholeTableFill: c.pale }),
    (c) => ({ ...header(c.ink, c.paper), wholeTableFill: c.full }),
    (c) => ({ ...header(c.deep, c.paper), wholeTableFill: c.full, stripeFill: c.soft }),
  ],
};

/** What the built-in styles of tables have in common. */
const BOLD_PARTS: TableLook = { headerBold: true, totalRowBold: true, firstColumnBold: true, lastColumnBold: true };

const FAMILY_SIZE = 7;

/** The first style of a family is grey, and the others have the accent colours. */
function shadesOf(member: number, theme: readonly string[]): Shades {
  const [paper = "#FFFFFF", ink = "#000000"] = theme;
  const base = { paper, ink, grey: tinted(paper, -0.15) };
  const full = member > 0 ? theme[3 + member] : undefined;
  if (!full)
    return {
      ...base,
      deep: tinted(ink, 0.15),
      dark: tinted(ink, 0.25),
      full: ink,
      soft: tinted(ink, 0.45),
      light: tinted(paper, -0.35),
      pale: base.grey,
    };
  return {
    ...base,
    deep: tinted(full, -0.5),
    dark: tinted(full, -0.25),
    full,
    soft: tinted(full, 0.4),
    light: tinted(full, 0.6),
    pale: tinted(full, 0.8),
  };
}

/** `theme` begins with the background and the text colour. Workbooks without a theme have the default colours. */
export function builtInLook(name: string, theme: readonly string[] = DEFAULT_THEME): TableLook {
  const [, kind, weight = "", number] = /^(Table|Pivot)Style(Light|Medium|Dark)(\d+)$/.exec(name) ?? [];
  const position = Number(number) - 1;
  const isTable = kind === "Table";
  const family = (isTable ? TABLE_FAMILIES : PIVOT_FAMILIES)[weight]?.[Math.floor(position / FAMILY_SIZE)];
  const member = position % FAMILY_SIZE;
  if (!family) return {};
  // The last dark styles combine two accent colours: one for the body, and the next one for the header.
  const paired = isTable && weight === "Dark" && position > FAMILY_SIZE;
  const colors = paired
    ? { ...family(shadesOf(2 * member - 1, theme)), headerFill: shadesOf(2 * member, theme).full }
    : family(shadesOf(member, theme));
  return isTable ? { ...BOLD_PARTS, ...colors } : colors;
}

/** The look of a table that may show its first or last column in the style's special format. */
export function withOuterColumns(look: TableLook, showsFirst = false, showsLast = false): TableLook {
  const { firstColumnFill, firstColumnFontColor, firstColumnBold, ...others } = look;
  const { lastColumnFill, lastColumnFontColor, lastColumnBold, ...rest } = others;
  return {
    ...rest,
    ...(showsFirst && { firstColumnFill, firstColumnFontColor, firstColumnBold }),
    ...(showsLast && { lastColumnFill, lastColumnFontColor, lastColumnBold }),
  };
}

export function tableLook(name: string | undefined, formats: Formats): TableLook {
  if (!name) return {};
  const custom = itemsOf(formats.styleSheet, "tableStyles").find((style) => style.attr("name") === name);
  if (!custom) return builtInLook(name, formats.palette.theme);
  const dxfs = itemsOf(formats.styleSheet, "dxfs");
  const dxfOf = (type: string) =>
    dxfs[custom.children.find((element) => element.attr("type") === type)?.int("dxfId") ?? -1];
  const styleOf = (type: string) => {
    const dxf = dxfOf(type);
    return dxf && differentialStyle(dxf, formats);
  };
  const ruleOf = (name: Rule, type: string, side: string) => {
    const edge = edgeOf(dxfOf(type)?.at("border", side), formats.palette);
    return edge && rule(name, edge.color ?? formats.palette.theme[1], edge.style);
  };
  return compact({
    headerFill: styleOf("headerRow")?.fillColor,
    headerFontColor: styleOf("headerRow")?.fontColor,
    headerBold: styleOf("headerRow")?.bold,
    stripeFill: styleOf("firstRowStripe")?.fillColor,
    secondRowStripeFill: styleOf("secondRowStripe")?.fillColor,
    columnStripeFill: styleOf("firstColumnStripe")?.fillColor,
    secondColumnStripeFill: styleOf("secondColumnStripe")?.fillColor,
    wholeTableFill: styleOf("wholeTable")?.fillColor,
    bodyFontColor: styleOf("wholeTable")?.fontColor,
    firstColumnFill: styleOf("firstColumn")?.fillColor,
    firstColumnFontColor: styleOf("firstColumn")?.fontColor,
    firstColumnBold: styleOf("firstColumn")?.bold,
    lastColumnFill: styleOf("lastColumn")?.fillColor,
    lastColumnFontColor: styleOf("lastColumn")?.fontColor,
    lastColumnBold: styleOf("lastColumn")?.bold,
    totalRowFill: styleOf("totalRow")?.fillColor,
    totalRowFontColor: styleOf("totalRow")?.fontColor,
    totalRowBold: styleOf("totalRow")?.bold,
    firstHeaderCellFontColor: styleOf("firstHeaderCell")?.fontColor,
    ...ruleOf("totalRow", "totalRow", "top"),
    ...ruleOf("wholeTable", "wholeTable", "top"),
    ...ruleOf("innerHorizontal", "wholeTable", "horizontal"),
    ...ruleOf("innerVertical", "wholeTable", "vertical"),
    ...ruleOf("headerBottom", "headerRow", "bottom"),
  });
}
