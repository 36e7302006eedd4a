/** Replaces the embedded workbook of a chart part. */
import {
  appendChild,
  CONTENT_TYPES_PATH,
  findElement,
  freePath,
  insertAt,
  isExternal,
  lowestFreeRelId,
  PACKAGE_RELATIONSHIPS_NS,
  parseRelationships,
  relationshipType,
  relativeTarget,
  relsPathFor,
  removeContentTypeOverrides,
  replaceElements,
  resolveTarget,
  stripRelationships,
  writeRels,
  xmlTag,
} from "../../../../ooxml/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { chartsUsingWorkbook, isWorkbookRel, registerWorkbookExtension } from "../chart-parts.ts";
import { ChartError } from "../errors.ts";
import { settingsXml } from "./fragments.ts";
import type { NewChartData } from "./new-chart.ts";
import { workbookBytes } from "./workbook.ts";

const FIRST_OWN_WORKBOOK = "ppt/embeddings/quorvel-chart-data1.xlsx";
const OWN_WORKBOOK = /^ppt\/embeddings\/quorvel-chart-data\d+\.xlsx$/;
const AFTER_EXTERNAL_DATA = /<c:(?:printSettings|userShapes|extLst)[\s/>]/;

/**
 * Stores the workbook and the chart's relationships. Returns the text of the chart part with the link to the workbook,
 * which the caller stores. If it throws, the package is unchanged.
 */
export function attachChartWorkbook(
  archive: PackageArchive,
  chartPath: string,
  chartXml: string,
  data: NewChartData,
): string {
  const bytes = workbookBytes(data);
  if (!archive.has(CONTENT_TYPES_PATH)) {
    throw new ChartError("CHART_WORKBOOK_REFUSED", "chart workbook: the package has no [Content_Types].xml");
  }
  const previous = [...archive.readRels(chartPath).values()].filter(isWorkbookRel);
  const path = freePath(archive, FIRST_OWN_WORKBOOK);
  archive.entries.set(path, bytes);
  const id = relink(archive, chartPath, new Set(previous.map((rel) => rel.id)), path);
  registerWorkbookExtension(archive);
  for (const rel of previous) {
    if (!isExternal(rel)) deleteIfOwnAndUnused(archive, resolveTarget(chartPath, rel.target));
  }

  const unlinked = replaceElements(chartXml, "c:externalData", () => "");
  return insertExternalData(unlinked, xmlTag("c:externalData", { "r:id": id }, settingsXml({ autoUpdate: 0 })));
}

/** Replaces the chart's relationships to workbooks by a single one with the lowest free id. */
function relink(archive: PackageArchive, chartPath: string, oldIds: ReadonlySet<string>, workbookPath: string): string {
  const relsPath = relsPathFor(chartPath);
  const empty = xmlTag("Relationships", { xmlns: PACKAGE_RELATIONSHIPS_NS });
  const xml = stripRelationships(archive.readText(relsPath) || empty, oldIds);
  const id = lowestFreeRelId(parseRelationships(xml));
  const target = relativeTarget(chartPath, workbookPath);
  const entry = xmlTag("Relationship", { Id: id, Type: relationshipType("package"), Target: target });
  const root = findElement(xml, "Relationships");
  writeRels(archive, chartPath, root ? appendChild(xml, root, entry) : xml);
  return id;
}

/** Deletes a workbook that is no longer used, if this program has created it. Others are only unlinked. */
function deleteIfOwnAndUnused(archive: PackageArchive, path: string): void {
  if (!OWN_WORKBOOK.test(path) || chartsUsingWorkbook(archive, path).length > 0) return;
  archive.entries.delete(path);
  removeContentTypeOverrides(archive, new Set([path]));
}

/** Inserts a `c:externalData` at its place in the schema's order. */
function insertExternalData(chartXml: string, externalData: string): string {
  const tailStart = Math.max(0, chartXml.lastIndexOf("</c:chart>"));
  const inTail = chartXml.slice(tailStart).search(AFTER_EXTERNAL_DATA);
  const at = inTail >= 0 ? tailStart + inTail : chartXml.lastIndexOf("</c:chartSpace>");
  return at < 0 ? chartXml : insertAt(chartXml, at, externalData);
}
