/** Adds the relationships and parts of copied elements to the slide where they are pasted. */

import {
  appendRel,
  extensionOf,
  getAttr,
  isExternal,
  relativeTarget,
  resolveTarget,
  rewriteElement,
  setAttr,
} from "../../../../ooxml/index.ts";
import { getOrCreate } from "../../../../shared/index.ts";
import { cloneChartPart, isChartRelType } from "../../charts/index.ts";
import { isSlideLink, presentSlide, writeParts } from "../../deck/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { findReusableMediaPart } from "../../patch/index.ts";
import { type CopiedElement, type CopiedRelationship, DIAGRAM_DRAWING_LINK } from "./copy.ts";

const DIAGRAM_REL_TYPE = /\/diagram(?:Data|Layout|QuickStyle|Colors|Drawing)$/;

/** Adds the relationships. Returns their new ids by the old ones for each item. */
export function pasteRelationships(
  archive: PackageArchive,
  slidePath: string,
  items: readonly CopiedElement[],
): ReadonlyMap<string, string>[] {
  const idsByTarget = new Map<string, string>();
  for (const rel of archive.readRels(slidePath).values()) {
    idsByTarget.set(`${rel.type} ${isExternal(rel) ? rel.target : resolveTarget(slidePath, rel.target)}`, rel.id);
  }
  const landed = new Map<string, string>();
  const idFor = (rel: CopiedRelationship): string => {
    const { type, external } = rel;
    const target = external ? rel.target : getOrCreate(landed, rel.target, () => landPart(archive, slidePath, rel));
    return getOrCreate(idsByTarget, `${type} ${target}`, () =>
      appendRel(archive, slidePath, { type, external, target: external ? target : relativeTarget(slidePath, target) }),
    );
  };

  const linkedData = new Set<string>();
  return items.map(({ rels }) => {
    const newIds = new Map(rels.map((rel) => [rel.rid, idFor(rel)]));
    for (const { type, target, carried } of rels) {
      const path = carried && type.endsWith("/diagramData") ? landed.get(target) : undefined;
      if (path === undefined || linkedData.has(path)) continue;
      linkedData.add(path);
      relinkDrawing(archive, path, newIds);
    }
    return newIds;
  });
}

/** The path that the pasted element refers to. Charts and diagrams get parts of their own; all else is shared if it can be. */
function landPart(archive: PackageArchive, slidePath: string, copied: CopiedRelationship): string {
  const { type, target, carried, openingId } = copied;
  // As with a pasted slide, a link to a slide that this deck lacks leads to the slide on which it is.
  if (isSlideLink(type)) return presentSlide(archive, target, openingId) ?? slidePath;
  const base64 = carried?.parts[target];
  if (carried && base64 !== undefined) {
    const bytes = Buffer.from(base64, "base64");
    const present = archive.readBytes(target);
    if (!present || !bytes.equals(present) || DIAGRAM_REL_TYPE.test(type)) {
      const sameMedia = findReusableMediaPart(archive, bytes, extensionOf(target));
      return sameMedia ?? writeParts(archive, carried).get(target) ?? target;
    }
  }
  return (isChartRelType(type) && cloneChartPart(archive, target)) || target;
}

function relinkDrawing(archive: PackageArchive, dataPath: string, newIds: ReadonlyMap<string, string>): void {
  const xml = archive.readText(dataPath);
  if (!xml) return;
  const relinked = rewriteElement(xml, DIAGRAM_DRAWING_LINK, (link) => {
    const id = newIds.get(getAttr(link, "relId") ?? "");
    return id ? setAttr(link, "relId", id) : link;
  });
  archive.writeText(dataPath, relinked);
}
