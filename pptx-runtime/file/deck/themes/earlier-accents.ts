/**
 * Remembers the accents that a theme has on light pages while the pages are dark, where some accents must be lighter. They
 * are stored as an additional colour scheme of the theme, which other programs keep.
 */
import { ACCENTS, parseTheme, type ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { findElement, innerXml, rewriteElement, setAttr, sliceSpan, xmlTag } from "../../../../ooxml/index.ts";
import { type PackageArchive, THEME_PART_RE } from "../../package/index.ts";
import { rewriteParts } from "./theme-parts.ts";
import { isSame, visibleOn } from "./turned-colors.ts";

const SCHEME_NAME = "Light pages";
const SCHEMES = "a:extraClrSchemeLst";
const OWN_SCHEME = new RegExp(`<a:extraClrScheme><a:clrScheme name="${SCHEME_NAME}">.*?</a:extraClrScheme>`, "s");

/** Stores the accents of all themes, before those are changed for dark pages. */
export function rememberAccents(archive: PackageArchive): void {
  rewriteParts(archive, archive.pathsMatching(THEME_PART_RE), (theme) => {
    const xml = withoutEarlierAccents(theme);
    const scheme = findElement(xml, "a:clrScheme");
    if (!scheme) return theme;
    const stored = xmlTag("a:extraClrScheme", {}, setAttr(sliceSpan(xml, scheme), "name", SCHEME_NAME));
    const list = findElement(xml, SCHEMES);
    if (list) return rewriteElement(xml, SCHEMES, () => xmlTag(SCHEMES, {}, innerXml(xml, list) + stored));
    const previous = findElement(xml, "a:objectDefaults") ? "a:objectDefaults" : "a:themeElements";
    return rewriteElement(xml, previous, (element) => element + xmlTag(SCHEMES, {}, stored));
  });
}

export function forgetAccents(archive: PackageArchive): void {
  rewriteParts(archive, archive.pathsMatching(THEME_PART_RE), withoutEarlierAccents);
}

/** The stored accents that the theme still has, but for what was changed to make them visible on the dark `page`. */
export function earlierAccents(archive: PackageArchive, theme: ThemeModel, page: string): ThemeModel["colors"] {
  const [stored] = archive
    .pathsMatching(THEME_PART_RE)
    .flatMap((path) => OWN_SCHEME.exec(archive.sharedText(path) ?? "")?.[0] ?? []);
  const scheme = stored && findElement(stored, "a:clrScheme");
  if (!scheme) return {};
  const { colors } = parseTheme(xmlTag("a:themeOverride", {}, sliceSpan(stored, scheme)));
  const accents = ACCENTS.flatMap((slot) => {
    const [color, shown] = [colors[slot], theme.colors[slot]];
    return color && shown && isSame(visibleOn(page, color), shown) ? [[slot, color] as const] : [];
  });
  return Object.fromEntries(accents);
}

function withoutEarlierAccents(theme: string): string {
  return theme.replace(OWN_SCHEME, "").replace(`<${SCHEMES}></${SCHEMES}>`, "");
}
