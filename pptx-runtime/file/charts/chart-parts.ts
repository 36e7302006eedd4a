/** Chart parts in the package, and the workbooks that they embed. */
import {
  addContentTypeOverride,
  ensureDefaultContentType,
  freePath,
  getAttr,
  isExternal,
  overrideContentType,
  type PackageRelationship,
  relativeTarget,
  relsLeadingTo,
  relsPathFor,
  replaceElements,
  resolveTarget,
  setAttr,
  writeRels,
} from "../../../ooxml/index.ts";
import type { PackageArchive } from "../package/index.ts";

export const CHART_CONTENT_TYPE = "application/vnd.openxmlformats-officedocument.drawingml.chart+xml";
const WORKBOOK_CONTENT_TYPE = "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet";
const IN_CHARTS_FOLDER = /^ppt\/charts\/[^/]+\.xml$/;

export function isWorkbookRel(rel: PackageRelationship | undefined): boolean {
  return rel?.type.endsWith("/package") ?? false;
}

export function chartsUsingWorkbook(archive: PackageArchive, workbookPath: string): string[] {
  return [...archive.entries.keys()].filter(
    (path) => IN_CHARTS_FOLDER.test(path) && relsLeadingTo(archive, path, workbookPath).length > 0,
  );
}

export function registerWorkbookExtension(archive: PackageArchive): void {
  ensureDefaultContentType(archive, "xlsx", WORKBOOK_CONTENT_TYPE);
}

/**
 * Copies a chart part and its embedded workbooks to free paths. Returns the copy's path, or undefined if there is no
 * part. Styles, colours and pictures stay shared, since no chart edit changes them.
 */
export function cloneChartPart(archive: PackageArchive, chartPath: string): string | undefined {
  const copyPath = clonePart(archive, chartPath);
  const relsXml = archive.readText(relsPathFor(chartPath));
  if (!copyPath || relsXml === undefined) return copyPath;

  const rels = archive.readRels(chartPath);
  const relinked = replaceElements(relsXml, "Relationship", (entry) => {
    const rel = rels.get(getAttr(entry, "Id") ?? "");
    const workbookCopy = rel && cloneWorkbook(archive, chartPath, rel);
    return workbookCopy ? setAttr(entry, "Target", relativeTarget(copyPath, workbookCopy)) : entry;
  });
  writeRels(archive, copyPath, relinked);
  return copyPath;
}

function cloneWorkbook(archive: PackageArchive, chartPath: string, rel: PackageRelationship): string | undefined {
  const path = resolveTarget(chartPath, rel.target);
  if (isExternal(rel) || !(isWorkbookRel(rel) || path.startsWith("ppt/embeddings/"))) return undefined;
  const copyPath = clonePart(archive, path);
  if (!copyPath) return undefined;
  const rels = archive.readBytes(relsPathFor(path));
  if (rels) writeRels(archive, copyPath, rels);
  if (!overrideContentType(archive, copyPath)) registerWorkbookExtension(archive);
  return copyPath;
}

function clonePart(archive: PackageArchive, path: string): string | undefined {
  const bytes = archive.readBytes(path);
  if (!bytes) return undefined;
  const copyPath = freePath(archive, path);
  archive.entries.set(copyPath, bytes);
  const contentType = overrideContentType(archive, path);
  if (contentType) addContentTypeOverride(archive, copyPath, contentType);
  return copyPath;
}

/** Tells whether a relationship leads to a classic or an extended chart. */
export function isChartRelType(type: string): boolean {
  return type.endsWith("/chart") || type.endsWith("/chartEx");
}
