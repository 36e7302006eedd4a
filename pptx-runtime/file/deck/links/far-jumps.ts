/**
 * Changes the targets of links so that LibreOffice can open them. It takes the number in a relative target for the
 * position of a page, and crashes on a picture whose number is too high. It doesn't do that for absolute targets, which
 * mean the same.
 */
import { getAttr, relationshipType, relsPathFor, replaceElements, setAttr } from "../../../../ooxml/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { relatedParts } from "../part-relations.ts";

const NUMBER = /(\d+)\.xml$/;

export function spellFarJumps(archive: PackageArchive, slidePath: string, slideCount: number): void {
  const isFar = (path: string) => Number(NUMBER.exec(path)?.[1] ?? 0) > slideCount;
  const far = new Map(
    relatedParts(archive, slidePath, "slide").flatMap(({ id, path }) =>
      isFar(path) ? [[id, `/${path}`] as const] : [],
    ),
  );
  const relsPath = relsPathFor(slidePath);
  const xml = far.size > 0 ? archive.readText(relsPath) : undefined;
  if (!xml) return;
  const spelled = replaceElements(xml, "Relationship", (entry) => {
    const target = far.get(getAttr(entry, "Id") ?? "");
    return target && getAttr(entry, "Type") === relationshipType("slide") ? setAttr(entry, "Target", target) : entry;
  });
  if (spelled !== xml) archive.writeText(relsPath, spelled);
}
