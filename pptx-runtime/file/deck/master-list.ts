/** The presentation's master list. Masters and layouts draw their ids from one range, and no two may share one. */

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

/** The id of a new master, whose layouts take the ones after it; absent when the range can't hold them all. */
export function nextMasterId(archive: PackageArchive, layoutCount: number): number | undefined {
  const id = [PRESENTATION_PATH, ...archive.pathsMatching(MASTER_PART_RE)]
    .flatMap((path) => archive.derive(path, listedIds) ?? [])
    .reduce((next, used) => Math.max(next, used + 1), FIRST_MASTER_ID);
  return id + layoutCount <= LAST_MASTER_ID ? id : undefined;
}

/** Lists a master to which the presentation has the relationship `rId`. */
export function listMaster(archive: PackageArchive, id: number, rId: string): void {
  const xml = archive.readText(PRESENTATION_PATH) ?? "";
  const entry = xmlTag("p:sldMasterId", { id, "r:id": rId });
  archive.writeText(PRESENTATION_PATH, withListEntry(xml, "p:sldMasterIdLst", entry));
}
