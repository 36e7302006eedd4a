/** Collects what a slide inherits from its layout, its master, the theme and the presentation. */
import { parseClrMap, type ThemeModel } from "../../../ooxml/drawing/portable.ts";
import { readablePartTop } from "../../../ooxml/index.ts";
import { compact } from "../../../shared/index.ts";
import {
  parseDefaultTextStyle,
  parseMasterTextStyles,
  parsePlaceholderMap,
  type SlideParseContext,
} from "../model/index.ts";
import type { PackageArchive } from "../package/index.ts";
import { partMediaRels, readTheme, themedReading } from "./part-readings.ts";

/** What a slide inherits. This is shared between slides, so it must not be changed. */
export interface SlideInheritance
  extends Pick<
    SlideParseContext,
    | "theme"
    | "themeMediaRels"
    | "layoutPlaceholders"
    | "layoutMediaRels"
    | "masterPlaceholders"
    | "masterTextStyles"
    | "masterMediaRels"
  > {
  readonly layoutPath?: string;
  readonly masterPath?: string;
  readonly layoutXml?: string;
  readonly masterXml?: string;
}

const readLayoutPlaceholders = themedReading(parsePlaceholderMap);
export const readMasterStyles = themedReading((xml, theme, mediaRels) => {
  const top = readablePartTop(xml);
  return {
    masterPlaceholders: parsePlaceholderMap(top, theme, mediaRels),
    masterTextStyles: parseMasterTextStyles(top, theme, mediaRels),
  };
});
export const readDefaultTextStyle = themedReading(parseDefaultTextStyle);

/**
 * Collects what a slide inherits. Its XML is only needed for the colour map, and is read from the archive by default.
 */
export function slideInheritanceCtx(archive: PackageArchive, slidePath: string, slideXml?: string): SlideInheritance {
  const { layoutPath, masterPath, themePath } = archive.resolveSlideChain(slidePath);
  const layoutXml = archive.sharedText(layoutPath);
  const masterXml = archive.sharedText(masterPath);
  const ownMap = slideXml === undefined ? archive.derive(slidePath, slideClrMap) : slideClrMap(slideXml);
  const theme = readTheme(archive, themePath, ownMap ?? parseClrMap(masterXml, layoutXml));
  return compact({
    layoutPath,
    masterPath,
    layoutXml,
    masterXml,
    theme,
    themeMediaRels: theme && themePath ? partMediaRels(archive, themePath) : undefined,
    layoutPlaceholders: readLayoutPlaceholders(archive, layoutPath, theme),
    layoutMediaRels: layoutXml && layoutPath ? partMediaRels(archive, layoutPath) : undefined,
    ...readMasterStyles(archive, masterPath, theme),
    masterMediaRels: masterXml && masterPath ? partMediaRels(archive, masterPath) : undefined,
  });
}

function slideClrMap(slideXml: string): ThemeModel["clrMap"] {
  return parseClrMap(undefined, undefined, slideXml);
}
