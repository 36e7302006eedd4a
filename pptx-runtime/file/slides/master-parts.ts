/** Lists the masters and layouts of a deck, and parses them like slides. */

import { parseClrMap } from "../../../ooxml/drawing/portable.ts";
import { attrOfFirst, resolveTarget } from "../../../ooxml/index.ts";
import type { SlideModel, SlideParseContext } from "../model/index.ts";
import { MASTER_PART_RE, type PackageArchive } from "../package/index.ts";
import { parseDecorations } from "./decorations.ts";
import { readMasterStyles } from "./inheritance.ts";
import { hidesMasterShapes, parseSlide } from "./parse-slide.ts";
import { partMediaRels, readTheme, TABLE_STYLES_PATH } from "./part-readings.ts";
import { readVmlPreviews } from "./related-parts.ts";
import { readTemplate } from "./template.ts";

export interface MasterPartInfo {
  partPath: string;
  kind: "master" | "layout";
  name: string;
}

/** Lists each master followed by its layouts, all in the order of the numbers in their file names. */
export function listMasterParts(archive: PackageArchive): MasterPartInfo[] {
  const describe = (partPath: string, kind: MasterPartInfo["kind"]): MasterPartInfo => ({
    partPath,
    kind,
    name: partDisplayName(archive, partPath),
  });
  const masters = archive.pathsMatching(MASTER_PART_RE);
  return byPartNumber(masters).flatMap((master) => [
    describe(master, "master"),
    ...byPartNumber(layoutsOf(archive, master)).map((layout) => describe(layout, "layout")),
  ]);
}

function layoutsOf(archive: PackageArchive, masterPath: string): string[] {
  return [...archive.readRels(masterPath).values()]
    .filter(({ type }) => type.endsWith("/slideLayout"))
    .map(({ target }) => resolveTarget(masterPath, target));
}

export function byPartNumber(paths: readonly string[]): string[] {
  const partNum = (path: string) => Number(/(\d+)\.xml$/.exec(path)?.[1] ?? 0);
  return paths.toSorted((a, b) => partNum(a) - partNum(b));
}

/** The name of a master or layout. If it has none, this is its file name. */
export function partDisplayName(archive: PackageArchive, partPath: string): string {
  return archive.derive(partPath, cSldName) || baseName(partPath);
}

/** The name of a master for people, which is that of its theme. */
export function designName(archive: PackageArchive, masterPath: string): string {
  const themePath = archive.relatedPath(masterPath, "/theme");
  return (themePath && archive.derive(themePath, themeName)) || partDisplayName(archive, masterPath);
}

function themeName(xml: string): string | undefined {
  return attrOfFirst(xml, "a:theme", "name");
}

export function cSldName(xml: string): string | undefined {
  return attrOfFirst(xml, "p:cSld", "name");
}

function baseName(path: string): string {
  return path.slice(path.lastIndexOf("/") + 1, -".xml".length);
}

/** The theme of a master or a layout, and the part from which it comes. */
export function templateThemeCtx(archive: PackageArchive, partPath: string) {
  const isMaster = partPath.includes("/slideMasters/");
  const masterPath = isMaster ? partPath : archive.relatedPath(partPath, "/slideMaster");
  const masterXml = archive.sharedText(masterPath);
  const themePath = masterPath && archive.relatedPath(masterPath, "/theme");
  const layoutXml = isMaster ? undefined : archive.sharedText(partPath);
  return { isMaster, masterPath, masterXml, theme: readTheme(archive, themePath, parseClrMap(masterXml, layoutXml)) };
}

/** Reads a master or a layout. Undefined if the part is missing or empty. */
export function parseMasterPart(archive: PackageArchive, partPath: string): SlideModel | undefined {
  const xml = archive.sharedText(partPath);
  if (!xml) return undefined;
  const { isMaster, masterPath, masterXml, theme } = templateThemeCtx(archive, partPath);
  const { masterPlaceholders, masterTextStyles } = readMasterStyles(archive, masterPath, theme) ?? {};
  const ctx: SlideParseContext = {
    theme,
    mediaRels: partMediaRels(archive, partPath),
    vmlPreviews: readVmlPreviews(archive, partPath),
    tableStyles: archive.sharedText(TABLE_STYLES_PATH),
    masterTextStyles,
  };
  if (isMaster || !masterPath) return parseSlide({ slideXml: xml, path: partPath, masterPath, ctx });

  const masterMediaRels = partMediaRels(archive, masterPath);
  const layoutCtx = { ...ctx, masterPlaceholders, masterBg: masterXml, masterMediaRels };
  const layout = parseSlide({ slideXml: xml, path: partPath, masterPath, ctx: layoutCtx });
  const master = hidesMasterShapes(xml, "p:sldLayout") ? undefined : readTemplate(archive, masterPath);
  const vmlPreviews = readVmlPreviews(archive, masterPath);
  const decorations = parseDecorations(master, { theme, mediaRels: masterMediaRels, vmlPreviews });
  if (decorations.length > 0) layout.decorations = decorations;
  return layout;
}
