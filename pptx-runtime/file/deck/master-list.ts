/** The presentation's list of masters. Masters and layouts use the same range of ids, and each id must be unique. */

import { findElements, getAttr, intOr, xmlTag } from "../../../ooxml/index.ts";
import { MASTER_PART_RE, type PackageArchive, PRESENTATION_PATH } from "../package/index.ts";
import { withListEntry } from "./id-lists.ts";

export const FIRST_MASTER_ID = 0x80000000;
const LAST_MASTER_ID = 0xffffffff;

function listedIds(xml: string): number[] {
  return ["p:sldMasterId", "p:sldLayoutId"]
    .flatMap((name) => findElements(xml, name))
    .map(({ start }) => intOr(getAttr(xml, "id", start), 0));
}

/**
 * The id for a new master, which is followed by those of its layouts. Undefined if the range has no room for all of
 * them.
 */
export function nextMasterId(archive: PackageArchive, layoutCount: number): number | undefined {
  const id = [PRESENTATION_PATH, ...archive.pathsMatching(MASTER_PART_RE)]
    .flatMap((path) => archive.derive(path, listedIds) ?? [])
    .reduce((next, used) => Math.max(next, used + 1), FIRST_MASTER_ID);
  return id + layoutCount <= LAST_MASTER_ID ? id : undefined;
}

/** Adds a master to the list. The presentation already has the relationship `rId` to it. */
export function listMaster(archive: PackageArchive, id: number, rId: string): void {
  const xml = archive.readText(PRESENTATION_PATH) ?? "";
  const entry = xmlTag("p:sldMasterId", { id, "r:id": rId });
  archive.writeText(PRESENTATION_PATH, withListEntry(xml, "p:sldMasterIdLst", entry));
}
