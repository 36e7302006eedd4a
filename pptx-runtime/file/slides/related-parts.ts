/** Resolves the relationships of a slide: images, links, charts, media, previews and diagrams, by relationship id. */

import {
  findElements,
  findStartTags,
  getAttr,
  innerXml,
  type PackageRelationship,
  resolveTarget,
} from "../../../ooxml/index.ts";
import type { AvTarget } from "../model/index.ts";
import type { PackageArchive } from "../package/index.ts";
import { partMediaRels, slidePosition } from "./part-readings.ts";

type RelatedParts = ReturnType<typeof noRelatedParts>;

function noRelatedParts() {
  return {
    mediaRels: new Map<string, string>(),
    hlinkRels: new Map<string, string>(),
    avRels: new Map<string, AvTarget>(),
    chartXmls: new Map<string, string>(),
    chartMediaRels: new Map<string, Map<string, string>>(),
    chartUserShapes: new Map<string, { xml: string; mediaRels: Map<string, string> }>(),
    chartStyleRels: new Set<string>(),
    chartThemeOverrides: new Map<string, string>(),
    diagramDatas: new Map<string, string>(),
    diagramDrawings: new Map<string, string>(),
    diagramMediaRels: new Map<string, Map<string, string>>(),
    diagramLayouts: new Map<string, string>(),
    diagramColors: new Map<string, string>(),
    diagramStyles: new Map<string, string>(),
    vmlPreviews: new Map<string, string>(),
  };
}

/** One relationship of a slide, with its target as a package path. */
interface Link extends PackageRelationship {
  readonly archive: PackageArchive;
  readonly slidePath: string;
  readonly path: string;
}

/** The functions for relationships by the end of their type. */
const READERS: ReadonlyMap<string, (parts: RelatedParts, link: Link) => void> = new Map([
  ["/hyperlink", (parts, { id, target }) => void parts.hlinkRels.set(id, target)],
  ["/slide", addSlideLink],
  ["/image", (parts, { id, path }) => void parts.mediaRels.set(id, path)],
  ["/chart", addChartParts],
  ["/chartEx", addChartParts],
  ["/video", addAvTarget],
  ["/audio", addAvTarget],
  ["/media", addAvTarget],
  ["/vmlDrawing", addVmlPreviews],
  ["/diagramData", addDiagram],
  ["/diagramLayout", (parts, link) => void addText(parts.diagramLayouts, link)],
  ["/diagramColors", (parts, link) => void addText(parts.diagramColors, link)],
  ["/diagramQuickStyle", (parts, link) => void addText(parts.diagramStyles, link)],
]);

export function readRelatedParts(archive: PackageArchive, slidePath: string): RelatedParts {
  const parts = noRelatedParts();
  for (const rel of archive.readRels(slidePath).values()) {
    const read = READERS.get(rel.type.slice(rel.type.lastIndexOf("/")));
    read?.(parts, { ...rel, archive, slidePath, path: resolveTarget(slidePath, rel.target) });
  }
  return parts;
}

/** The pictures of embedded objects on a master or a layout in older files. */
export function readVmlPreviews(
  archive: PackageArchive,
  partPath: string | undefined,
): Map<string, string> | undefined {
  return partPath && archive.relatedPath(partPath, "/vmlDrawing")
    ? readRelatedParts(archive, partPath).vmlPreviews
    : undefined;
}

/** Stores the XML of the link's part, if there is any, and returns it. */
function addText(texts: Map<string, string>, { archive, id, path }: Link): string | undefined {
  const text = archive.readText(path);
  if (text) texts.set(id, text);
  return text;
}

function addSlideLink(parts: RelatedParts, { archive, id, path }: Link): void {
  const position = slidePosition(archive, path);
  if (position !== undefined) parts.hlinkRels.set(id, `slide:${position}`);
}

function addAvTarget(parts: RelatedParts, { id, target, targetMode, path }: Link): void {
  parts.avRels.set(id, targetMode === "External" ? { target, external: true } : { target: path });
}

function addChartParts(parts: RelatedParts, link: Link): void {
  const { archive, id, path } = link;
  if (!addText(parts.chartXmls, link)) return;
  parts.chartMediaRels.set(id, partMediaRels(archive, path));
  for (const { type, target } of archive.readRels(path).values()) {
    if (type.endsWith("/chartStyle")) parts.chartStyleRels.add(id);
    const related = { ...link, path: resolveTarget(path, target) };
    const drawing = type.endsWith("/chartUserShapes") && archive.readText(related.path);
    if (drawing) parts.chartUserShapes.set(id, { xml: drawing, mediaRels: partMediaRels(archive, related.path) });
    if (type.endsWith("/themeOverride")) addText(parts.chartThemeOverrides, related);
  }
}

/** Finds the images in VML parts. These are often not well-formed, so they are searched as text. */
function addVmlPreviews(parts: RelatedParts, { archive, path }: Link): void {
  const vml = archive.readText(path);
  if (!vml) return;
  const rels = archive.readRels(path);
  for (const shape of findElements(vml, "v:shape")) {
    const relId = firstStatedAttr(innerXml(vml, shape), "v:imagedata", "o:relid");
    const image = relId ? rels.get(relId) : undefined;
    if (!image) continue;
    for (const name of ["id", "o:spid"]) {
      const shapeId = getAttr(vml, name, shape.start);
      if (shapeId) parts.vmlPreviews.set(shapeId, resolveTarget(path, image.target));
    }
  }
}

function addDiagram(parts: RelatedParts, link: Link): void {
  const data = addText(parts.diagramDatas, link);
  const path = data && diagramDrawingPath(data, link);
  if (path && addText(parts.diagramDrawings, { ...link, path })) {
    parts.diagramMediaRels.set(link.id, partMediaRels(link.archive, path));
  }
}

/**
 * The path of a diagram's drawing. The data part refers to it by a relationship of the slide or, in files of some
 * programs, of its own.
 */
function diagramDrawingPath(dataXml: string, { archive, slidePath, path }: Link): string | undefined {
  const relId = firstStatedAttr(dataXml, "dsp:dataModelExt", "relId");
  if (!relId) return undefined;
  for (const owner of [slidePath, path]) {
    const drawing = archive.readRels(owner).get(relId);
    if (drawing) return resolveTarget(owner, drawing.target);
  }
  return undefined;
}

/** The first value of an attribute that isn't empty, in all tags with this name. */
function firstStatedAttr(xml: string, tagName: string, attribute: string): string | undefined {
  for (const tag of findStartTags(xml, tagName)) {
    const value = getAttr(xml, attribute, tag.start);
    if (value) return value;
  }
  return undefined;
}
