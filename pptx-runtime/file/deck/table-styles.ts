/** The table styles of a deck, which are in a single part for all slides. Tables refer to them by id. */
import {
  addContentTypeOverride,
  findElements,
  getAttr,
  innerXml,
  relsPathFor,
  sliceSpan,
} from "../../../ooxml/index.ts";
import { resolveTableStyle } from "../model/index.ts";
import { type PackageArchive, PRESENTATION_PATH } from "../package/index.ts";
import { ensureTableStyleXml } from "../patch/index.ts";
import { TABLE_STYLES_PATH } from "../slides/index.ts";
import { presentationContentType } from "./new-parts.ts";
import { relate } from "./part-relations.ts";

/** The `a:tblStyle` elements by the styles' ids. */
export type TableStyleDefinitions = Readonly<Record<string, string>>;

/** Adds a definition that the deck doesn't have yet. The part is created if it is missing. */
export function ensureTableStylePart(
  { archive }: { archive: PackageArchive },
  styleId: string,
  styleDefXml: string,
): void {
  const stored = archive.readText(TABLE_STYLES_PATH);
  const xml = ensureTableStyleXml(stored, styleId, styleDefXml);
  if (xml === stored) return;
  archive.writeText(TABLE_STYLES_PATH, xml);
  if (stored) return;
  addContentTypeOverride(archive, TABLE_STYLES_PATH, presentationContentType("tableStyles"));
  if (!archive.has(relsPathFor(PRESENTATION_PATH)) || archive.relatedPath(PRESENTATION_PATH, "/tableStyles")) return;
  relate(archive, PRESENTATION_PATH, "tableStyles", TABLE_STYLES_PATH);
}

/**
 * The definitions for the tables in some XML. One with a picture fill can't be used in another package, and is left
 * out.
 */
export function tableStylesUsedBy(archive: PackageArchive, xml: string): TableStyleDefinitions | undefined {
  const used = new Set(findElements(xml, "a:tableStyleId").map((span) => innerXml(xml, span).trim()));
  const list = (used.size > 0 && archive.readText(TABLE_STYLES_PATH)) || "";
  const definitions = findElements(list, "a:tblStyle")
    .map((span) => [getAttr(list, "styleId", span.start) ?? "", sliceSpan(list, span)] as const)
    .filter(([id, definition]) => used.has(id) && !definition.includes("<a:blip"));
  return definitions.length > 0 ? Object.fromEntries(definitions) : undefined;
}

/** Adds the definitions of another deck's styles, except for those that this deck has itself or that are built in. */
export function adoptTableStyles(archive: PackageArchive, definitions: TableStyleDefinitions = {}): void {
  for (const [id, definition] of Object.entries(definitions)) {
    if (!resolveTableStyle(id, archive.readText(TABLE_STYLES_PATH), undefined))
      ensureTableStylePart({ archive }, id, definition);
  }
}
