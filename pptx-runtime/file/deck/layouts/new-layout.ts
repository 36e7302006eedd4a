/** Adds a layout under an existing master. */
import { addContentTypeOverride, freePath, xmlTag } from "../../../../ooxml/index.ts";
import type { PackageArchive } from "../../package/index.ts";
import { withListEntry } from "../id-lists.ts";
import { nextMasterId } from "../master-list.ts";
import { LAYOUT_CONTENT_TYPE } from "../new-parts.ts";
import { relate } from "../part-relations.ts";

/** Stores a layout part that isn't in a master's list yet. Returns its path. */
export function writeLayout(archive: PackageArchive, xml: string, masterPath: string): string {
  const path = freePath(archive, "ppt/slideLayouts/slideLayout1.xml");
  archive.writeText(path, xml);
  relate(archive, path, "slideMaster", masterPath);
  addContentTypeOverride(archive, path, LAYOUT_CONTENT_TYPE);
  return path;
}

/**
 * Adds a layout as the master's last one. Returns its path, or undefined, without writing anything, if there is no
 * master or no free id.
 */
export function addLayout(archive: PackageArchive, xml: string, masterPath: string): string | undefined {
  const master = archive.readText(masterPath);
  const id = nextMasterId(archive, 0);
  if (!master || id === undefined) return undefined;
  const path = writeLayout(archive, xml, masterPath);
  const entry = xmlTag("p:sldLayoutId", { id, "r:id": relate(archive, masterPath, "slideLayout", path) });
  archive.writeText(masterPath, withListEntry(master, "p:sldLayoutIdLst", entry));
  return path;
}
