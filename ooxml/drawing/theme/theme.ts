import { compact, deepCopy, unlessEmpty } from "../../../shared/index.ts";
import { type PartSource, partTop } from "../../package/portable.ts";
import { XmlElement } from "../../xml/index.ts";
import { readColorNode } from "./color.ts";
import {
  type FontScriptHint,
  SCHEME_COLOR_NAMES,
  type ScriptFonts,
  type ThemeFonts,
  type ThemeModel,
} from "./theme-model.ts";

/** Reads a theme part or a theme override, without a colour map. Throws when its XML is malformed. */
export function parseTheme(source: PartSource): ThemeModel {
  const top = partTop(source);
  const elements =
    (top.child("a:theme") ?? top.child("theme"))?.child("a:themeElements") ?? top.child("a:themeOverride");
  const typeface = (font: string, script: string) =>
    elements?.at("a:fontScheme", font, script)?.attr("typeface") || undefined;
  const formats = elements?.child("a:fmtScheme") ?? findFormatScheme(top);
  return compact({
    colors: schemeColors(elements?.child("a:clrScheme")),
    majorFont: typeface("a:majorFont", "a:latin"),
    minorFont: typeface("a:minorFont", "a:latin"),
    majorEaFont: typeface("a:majorFont", "a:ea"),
    minorEaFont: typeface("a:minorFont", "a:ea"),
    majorScriptFonts: scriptFonts(elements?.at("a:fontScheme", "a:majorFont")),
    minorScriptFonts: scriptFonts(elements?.at("a:fontScheme", "a:minorFont")),
    majorCsFont: typeface("a:majorFont", "a:cs"),
    minorCsFont: typeface("a:minorFont", "a:cs"),
    fillStyles: styleEntries(formats?.child("a:fillStyleLst")),
    lnStyles: styleEntries(formats?.child("a:lnStyleLst")),
    effectStyles: styleEntries(formats?.child("a:effectStyleLst")),
    bgFillStyles: styleEntries(formats?.child("a:bgFillStyleLst")),
  });
}

/** A copy of a theme's fonts alone, for a record that has texts whose letters it doesn't know yet. */
export function fontsOf(theme: ThemeModel | undefined): ThemeFonts | undefined {
  if (!theme) return undefined;
  const { majorFont, minorFont, majorEaFont, minorEaFont, majorScriptFonts, minorScriptFonts } = theme;
  return deepCopy(unlessEmpty({ majorFont, minorFont, majorEaFont, minorEaFont, majorScriptFonts, minorScriptFonts }));
}

/** The family that a `typeface` attribute names: itself, or the theme's font for a reference such as "+mn-lt". */
export function resolveFontRef(typeface: string | undefined, theme: ThemeFonts | undefined): string | undefined {
  if (!typeface) return undefined;
  if (!typeface.startsWith("+")) return typeface;
  switch (typeface) {
    case "+mj-lt":
      return theme?.majorFont;
    case "+mj-ea":
      return theme?.majorEaFont ?? theme?.majorFont;
    case "+mj-cs":
      return theme?.majorCsFont ?? theme?.majorFont;
    case "+mn-ea":
      return theme?.minorEaFont ?? theme?.minorFont;
    case "+mn-cs":
      return theme?.minorCsFont ?? theme?.minorFont;
    default:
      return theme?.minorFont;
  }
}

/** The family that draws East Asian text of a script. */
export function resolveEaFontRef(
  typeface: string | undefined,
  theme: ThemeFonts | undefined,
  script: FontScriptHint,
): string | undefined {
  const fonts = typeface === "+mj-ea" ? theme?.majorScriptFonts : theme?.minorScriptFonts;
  return (typeface?.endsWith("-ea") ? fonts?.[script] : undefined) ?? resolveFontRef(typeface, theme);
}

const SCRIPTS: ReadonlyMap<string | undefined, FontScriptHint> = new Map([
  ["Hans", "sc"],
  ["Hant", "tc"],
  ["Jpan", "ja"],
  ["Hang", "ko"],
]);

function scriptFonts(font: XmlElement | undefined): ScriptFonts | undefined {
  if (!font || font.child("a:ea")?.attr("typeface")) return undefined;
  const fonts: Partial<Record<FontScriptHint, string>> = {};
  for (const entry of font.all("a:font")) {
    const [script, typeface] = [SCRIPTS.get(entry.attr("script")), entry.attr("typeface")];
    if (script && typeface) fonts[script] = typeface;
  }
  return unlessEmpty(fonts);
}

function schemeColors(scheme: XmlElement | undefined): Record<string, string> {
  const colors: Record<string, string> = {};
  for (const name of SCHEME_COLOR_NAMES) {
    const color = readColorNode(scheme?.child(`a:${name}`));
    if (color) colors[name] = color;
  }
  return colors;
}

/** Finds the style lists at any depth, since the root can have another name. */
function findFormatScheme(element: XmlElement): XmlElement | undefined {
  for (const child of element.children) {
    const found = child.name === "a:fmtScheme" ? child : findFormatScheme(child);
    if (found) return found;
  }
  return undefined;
}

function styleEntries(list: XmlElement | undefined): XmlElement[] | undefined {
  if (!list?.children.length) return undefined;
  return list.children.map((entry) => new XmlElement("", [], [entry], "", entry.start, entry.end));
}
