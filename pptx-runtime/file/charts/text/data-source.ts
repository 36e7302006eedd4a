/** Finds the cells behind a chart's cached texts. */
import { type PackageRelationship, xmlTag } from "../../../../ooxml/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import type { SpanPatch } from "./span-patches.ts";
import type { XmlSpanNode } from "./span-tree.ts";

export const CACHED_TEXT_ONLY =
  "Cached text only: the linked external workbook is not modified; a later external refresh may restore its source text.";

export interface ExternalData {
  readonly element: XmlSpanNode;
  /** The relationship to the workbook. Undefined if the chart part has none with the id that it uses. */
  readonly rel: PackageRelationship | undefined;
  /** Whether the application refreshes the cached values from the source, which would undo an edit of them. */
  readonly autoUpdates: boolean;
}

export function externalDataOf(
  archive: PackageArchive,
  chartPath: string,
  root: XmlSpanNode,
): ExternalData | undefined {
  const [element] = root.descendants("c:externalData");
  if (!element) return undefined;
  return {
    element,
    rel: archive.readRels(chartPath).get(element.attr("r:id") ?? ""),
    autoUpdates: element.child("c:autoUpdate")?.attr("val") !== "0",
  };
}

export function refreshEndingPatch({ element }: ExternalData): SpanPatch {
  const { xml, prefix, start, openEnd, end } = element;
  const startTag = xml.slice(start, openEnd).replace(/\/?>$/, ">");
  return { start, end, text: `${startTag}${xmlTag(`${prefix}autoUpdate`, { val: 0 })}</${prefix}externalData>` };
}
