import { mixColors, type ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import type { XmlElement } from "../../../../ooxml/index.ts";
import { compact, isOneOf } from "../../../../shared/index.ts";
import type { BorderEdge, CellStyle } from "../../../../shared/workbook/index.ts";
import { atLeast, finite, isOn, itemsOf, positive, valOf } from "../attributes.ts";
import { colorOf, type Palette, paletteOf, themeSourceOf } from "./colors.ts";
import { builtInNumberFormat } from "./number-formats.ts";

/** The theme, palette and fonts against which formats are resolved. */
export interface Formats {
  readonly styleSheet: XmlElement | undefined;
  readonly theme: ThemeModel | undefined;
  readonly palette: Palette;
}

export function formatsOf(styleSheet: XmlElement | undefined, theme: ThemeModel | undefined): Formats {
  return { styleSheet, theme, palette: paletteOf(theme, styleSheet) };
}

export function fontFlagsOf(font: XmlElement | undefined) {
  const underline = font?.child("u") !== undefined && valOf(font, "u") !== "none";
  return { bold: isOn(font, "b"), italic: isOn(font, "i"), underline, strikethrough: isOn(font, "strike") };
}

function fontOf(font: XmlElement | undefined, { palette, theme }: Formats) {
  const scheme = valOf(font, "scheme");
  const fontScheme = isOneOf(scheme, ["major", "minor"] as const) ? scheme : undefined;
  const { slot, tint } = themeSourceOf(font?.child("color"));
  return {
    fontFamily: (fontScheme && theme?.[`${fontScheme}Font`]) || valOf(font, "name"),
    fontSize: positive(finite(valOf(font, "sz"))),
    ...fontFlagsOf(font),
    fontColor: colorOf(font?.child("color"), palette),
    fontColorTheme: slot,
    fontColorTint: tint,
    fontScheme,
  };
}

/**
 * The share of the foreground colour in patterns. By default, it is a half. Patterns and gradients are converted to a
 * single colour.
 */
const INK: Readonly<Record<string, number>> = { gray0625: 0.0625, gray125: 0.125, darkGray: 0.75 };

function fillOf(fill: XmlElement | undefined, palette: Palette, differential: boolean) {
  const pattern = fill?.child("patternFill");
  const type = pattern?.attr("patternType") ?? (pattern && !differential ? "none" : "solid");
  if (type === "none") return {};
  const [front, back] = [pattern?.child("fgColor"), pattern?.child("bgColor")];
  if (type !== "solid") {
    const share = INK[type] ?? (type.startsWith("light") ? 0.25 : 0.5);
    return { fillColor: mixColors(colorOf(front, palette) ?? "#000000", share, colorOf(back, palette) ?? "#FFFFFF") };
  }
  const stops = fill?.child("gradientFill")?.all("stop") ?? [];
  const shades = stops.flatMap((stop) => colorOf(stop.child("color"), palette) ?? []);
  // The average of all colours is used, since the first one is white in most cases.
  if (shades.length > 0)
    return { fillColor: shades.reduce((mixed, shade, at) => mixColors(shade, 1 / (at + 1), mixed)) };
  // A differential format keeps its solid colour in the background.
  const color = differential && colorOf(back, palette) ? back : front;
  const { slot, tint } = themeSourceOf(color);
  return { fillColor: colorOf(color, palette), fillColorTheme: slot, fillColorTint: tint };
}

export function edgeOf(edge: XmlElement | undefined, palette: Palette): BorderEdge | undefined {
  const style = edge?.attr("style");
  return style && style !== "none" ? compact({ style, color: colorOf(edge?.child("color"), palette) }) : undefined;
}

interface StyleParts {
  readonly font?: XmlElement;
  readonly fill?: XmlElement;
  readonly border?: XmlElement;
  readonly numberFormat?: string;
}

function styleOf(format: XmlElement, { font, fill, border, numberFormat }: StyleParts, formats: Formats): CellStyle {
  const alignment = format.child("alignment");
  const rotation = alignment?.int("textRotation") ?? 0;
  const edge = (name: string) => edgeOf(border?.child(name), formats.palette);
  return compact({
    ...fontOf(font, formats),
    ...fillOf(fill, formats.palette, format.name === "dxf"),
    wrapText: alignment?.flag("wrapText") ?? false,
    shrinkToFit: alignment?.flag("shrinkToFit") || undefined,
    horizontalAlignment: alignment?.attr("horizontal"),
    verticalAlignment: alignment?.attr("vertical"),
    indent: atLeast(1, alignment?.int("indent")),
    textRotation: rotation >= 1 && rotation <= 255 ? rotation : undefined,
    numberFormat,
    borderTop: edge("top"),
    borderBottom: edge("bottom"),
    borderLeft: edge("left") ?? edge("start"),
    borderRight: edge("right") ?? edge("end"),
    borderDiagonal: edge("diagonal"),
    diagonalUp: border?.flag("diagonalUp") ?? false,
    diagonalDown: border?.flag("diagonalDown") ?? false,
    unlocked: format.child("protection")?.flag("locked") === false || undefined,
    hidesFormula: format.child("protection")?.flag("hidden") || undefined,
  });
}

/** Finds the code of a number format by the number that files have for it. */
export function numberFormatFinder({ styleSheet }: Formats, shortDate: string): (id: number) => string | undefined {
  const own = itemsOf(styleSheet, "numFmts").map(
    (format) => [format.int("numFmtId"), format.attr("formatCode")] as const,
  );
  const codes = new Map(own);
  return (id) => codes.get(id) ?? builtInNumberFormat(id, shortDate);
}

export function readCellStyles(formats: Formats, numberFormatOf: (id: number) => string | undefined): CellStyle[] {
  const list = (name: string) => itemsOf(formats.styleSheet, name);
  const [fonts, fills, borders] = [list("fonts"), list("fills"), list("borders")];
  return list("cellXfs").map((xf) => {
    const id = (name: string) => xf.int(name) ?? 0;
    const numberFormat = numberFormatOf(id("numFmtId"));
    return styleOf(
      xf,
      { font: fonts[id("fontId")], fill: fills[id("fillId")], border: borders[id("borderId")], numberFormat },
      formats,
    );
  });
}

export function differentialStyle(dxf: XmlElement, formats: Formats): CellStyle {
  const numberFormat = dxf.child("numFmt")?.attr("formatCode");
  return styleOf(
    dxf,
    { font: dxf.child("font"), fill: dxf.child("fill"), border: dxf.child("border"), numberFormat },
    formats,
  );
}

export function normalFontName({ styleSheet }: Formats): string | undefined {
  return valOf(itemsOf(styleSheet, "fonts")[itemsOf(styleSheet, "cellXfs")[0]?.int("fontId") ?? 0], "name");
}
