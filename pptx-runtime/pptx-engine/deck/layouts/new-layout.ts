/** One more layout under a master that the deck has. */
import { addContentTypeOverride, freePath, type PackageArchive } from "../../package/index.ts";
import { appendChild, findElement, insertChildAfter, rewriteElement, xmlTag } from "../../xml/index.ts";
import { nextMasterId } from "../master-list.ts";
import { LAYOUT_CONTENT_TYPE } from "../new-parts.ts";
import { relate } from "../part-relations.ts";

const LAYOUT_LIST = "p:sldLayoutIdLst";

/** Stores a layout part that no master lists yet, and gives its path. */
export function writeLayout(archive: PackageArchive, xml: string, masterPath: string): string {
  const path = freePath(archive, "ppt/slideLayouts/slideLayout1.xml");
  archive.writeText(path, xml);
  relate(archive, path, "slideMaster", masterPath);
  addContentTypeOverride(archive, path, LAYOUT_CONTENT_TYPE);
  return path;
}

/** The path of the master's new last layout; absent, with nothing written, without the master or a free id. */
export function addLayout(archive: PackageArchive, xml: string, masterPath: string): string | undefined {
  const master = archive.readText(masterPath);
  const id = nextMasterId(archive, 0);
  if (!master || id === undefined) return undefined;
  const path = writeLayout(archive, xml, masterPath);
  const entry = xmlTag("p:sldLayoutId", { id, "r:id": relate(archive, masterPath, "slideLayout", path) });
  archive.writeText(masterPath, withLayoutEntry(master, entry));
  return path;
}

function withLayoutEntry(master: string, entry: string): string {
  const list = findElement(master, LAYOUT_LIST);
  if (list) return appendChild(master, list, entry);
  return rewriteElement(master, "p:sldMaster", (root) =>
    insertChildAfter(root, ["p:cSld", "p:clrMap"], xmlTag(LAYOUT_LIST, {}, entry)),
  );
}
