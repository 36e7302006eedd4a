import { XmlElement } from "../../../../ooxml/portable.ts";
import { compact } from "../../../../shared/index.ts";
import { type PartSource, partTop } from "../part-source.ts";
import { SCHEME_COLOR_NAMES, type ThemeModel } from "../records/theme.ts";
import { readColorNode } from "./color.ts";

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
    majorCsFont: typeface("a:majorFont", "a:cs"),
    minorCsFont: typeface("a:minorFont", "a:cs"),
    fillStyles: styleEntries(formats?.child("a:fillStyleLst")),
    lnStyles: styleEntries(formats?.child("a:lnStyleLst")),
    effectStyles: styleEntries(formats?.child("a:effectStyleLst")),
    bgFillStyles: styleEntries(formats?.child("a:bgFillStyleLst")),
  });
}

/** The family that a `typeface` attribute names: itself, or the theme's font for a reference such as "+mn-lt". */
export function resolveFontRef(typeface: string | undefined, theme: ThemeModel | undefined): string | undefined {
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

function schemeColors(scheme: XmlElement | undefined): Record<string, string> {
  const colors: Record<string, string> = {};
  for (const name of SCHEME_COLOR_NAMES) {
    const color = readColorNode(scheme?.child(`a:${name}`));
    if (color) colors[name] = color;
  }
  return colors;
}

/** The style lists count wherever they stand, even under a root of another name. */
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
