/** Changes the colour scheme and the fonts of theme parts. */

import { SCHEME_COLOR_NAMES, type SchemeColorName } from "../../../../ooxml/drawing/portable.ts";
import {
  addContentTypeOverride,
  freePath,
  relsPathFor,
  rewriteElement,
  setAttr,
  writeRels,
  xmlTag,
} from "../../../../ooxml/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import {
  MASTER_PART_RE,
  type PackageArchive,
  PRESENTATION_PATH,
  THEME_OVERRIDE_RE,
  THEME_PART_RE,
} from "../../package/index.ts";
import { srgbHex } from "../../patch/index.ts";
import { THEME_CONTENT_TYPE } from "../new-parts.ts";
import { hasBackground, withDefaultTextStyle, withThemeBackground, withThemeFonts } from "../theme-defaults.ts";
import { withFont } from "./theme-fonts.ts";

export interface ThemeSpec {
  /** The name of the colour scheme. */
  readonly name: string;
  /** The colours as six hexadecimal digits, with or without "#". */
  readonly colors: Readonly<Partial<Record<SchemeColorName, string>>>;
  /** The font for headings. */
  readonly majorFont?: string;
  readonly minorFont?: string;
}

/** Changes a theme. Throws for a colour that isn't six hexadecimal digits. */
export function patchThemeXml(themeXml: string, spec: ThemeSpec): string {
  const xml = rewriteElement(themeXml, "a:clrScheme", (scheme) =>
    withColors(setAttr(scheme, "name", spec.name), spec.colors),
  );
  return withFont(withFont(xml, "a:majorFont", spec.majorFont), "a:minorFont", spec.minorFont);
}

/** Changes colours of a colour scheme. */
export function withColors(scheme: string, colors: ThemeSpec["colors"]): string {
  return SCHEME_COLOR_NAMES.reduce((xml, key) => {
    const color = colors[key];
    const slot = color && xmlTag(`a:${key}`, {}, xmlTag("a:srgbClr", { val: srgbHex(color) }));
    return slot ? rewriteElement(xml, `a:${key}`, () => slot) : xml;
  }, scheme);
}

/** Changes all themes, including those of the notes and handout masters. Returns how many have changed. */
export function applyThemeToArchive({ archive }: OpenedPptx, spec: ThemeSpec): number {
  if (spec.majorFont || spec.minorFont) {
    rewriteParts(archive, archive.pathsMatching(MASTER_PART_RE), withThemeFonts);
    rewriteParts(archive, [PRESENTATION_PATH], withDefaultTextStyle);
  }
  const themes = [THEME_PART_RE, THEME_OVERRIDE_RE].flatMap((parts) => archive.pathsMatching(parts));
  return rewriteParts(archive, themes, (xml) => patchThemeXml(xml, spec));
}

/**
 * Shows the theme's background on slides without any, by changing their masters. Returns the number of these slides.
 */
export function showThemeBackground({ archive, deck }: OpenedPptx): number {
  const isBare = (path: string) => {
    const { layoutPath, masterPath } = archive.resolveSlideChain(path);
    return [path, layoutPath, masterPath].every((part) => !part || !hasBackground(archive.readText(part)));
  };
  const bare = deck.slides.filter(({ path }) => isBare(path));
  const masters = bare.flatMap(({ path }) => archive.resolveSlideChain(path).masterPath ?? []);
  rewriteParts(archive, [...new Set(masters)], withThemeBackground);
  return bare.length;
}

/** Rewrites parts, and stores those that have changed. Returns how many there were. */
export function rewriteParts(
  archive: PackageArchive,
  paths: readonly string[],
  rewrite: (xml: string) => string,
): number {
  let changed = 0;
  for (const path of paths) {
    // Several changes are made one after another, and most of them don't affect most parts.
    const xml = archive.sharedText(path);
    const rewritten = xml && rewrite(xml);
    if (!rewritten || rewritten === xml) continue;
    archive.writeText(path, rewritten);
    changed++;
  }
  return changed;
}

/** Copies a theme for a new master, next to `sourcePath`. Pictures in its fills are shared. */
export function copyTheme(archive: PackageArchive, sourcePath: string, spec?: ThemeSpec): string {
  const path = freePath(archive, sourcePath);
  const xml = archive.readText(sourcePath) ?? "";
  archive.writeText(path, spec ? patchThemeXml(xml, spec) : xml);
  const rels = archive.readBytes(relsPathFor(sourcePath));
  if (rels) writeRels(archive, path, rels);
  addContentTypeOverride(archive, path, THEME_CONTENT_TYPE);
  return path;
}
