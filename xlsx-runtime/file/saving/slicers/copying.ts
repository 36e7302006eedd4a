import { claimName } from "../../../formulas/index.ts";
import type { Draft, DraftSheet } from "../draft/draft.ts";
import { XmlNode } from "../draft/node.ts";
import { takenTableNames } from "../sheets/tables.ts";
import { framesOf, slicerCaches, slicersOf } from "./parts.ts";

type Cache = ReturnType<typeof slicerCaches>[number];

const cloneOf = (node: XmlNode) => XmlNode.parse(String(node));

/** Returns the name of the copy. */
function copyTableCache(draft: Draft, { link, root }: Cache, tableId: number): string {
  const { parts, book, bookPath } = draft;
  const taken = takenTableNames(draft);
  for (const cache of slicerCaches(draft)) taken.add(cache.root.attr("name")?.toLowerCase() ?? "");
  const name = claimName(root.attr("name") ?? "", taken);
  const path = parts.create(link.target, parts.contentType(link.target) ?? "", parts.bytes(link.target));
  parts.tree(path).set({ name, "xr10:uid": null }).find("tableSlicerCache")[0]?.set({ tableId });
  const id = parts.link(bookPath, link.kind, path);
  parts
    .links(bookPath)
    .find((own) => own.id === id)
    ?.node.set({ Type: link.node.attr("Type") });
  parts.declareLinks(book);
  for (const list of book.find("slicerCaches"))
    for (const entry of list.children.filter(({ linkIds }) => linkIds.includes(link.id)))
      list.add(cloneOf(entry).set({ "r:id": id }));
  return name;
}

/** The slicers of a copied sheet filter the copy's tables, and its pivots together with the originals. */
export function copySlicers(
  draft: Draft,
  source: DraftSheet,
  copy: DraftSheet,
  tableIds: ReadonlyMap<number | undefined, number>,
): void {
  const names = draft.sheets.flatMap((sheet) => slicersOf(draft, sheet)).map(({ node }) => node.attr("name") ?? "");
  const taken = new Set(names.map((name) => name.toLowerCase()));
  const slicers = slicersOf(draft, copy).map(({ node }) => node);
  for (const slicer of slicers) {
    const name = claimName(slicer.attr("name") ?? "", taken);
    for (const { mention } of framesOf(draft, copy, slicer)) mention.set({ name });
    slicer.set({ name, "xr10:uid": null });
  }
  for (const cache of slicerCaches(draft)) {
    const pivots = cache.root.child("pivotTables");
    for (const pivot of pivots?.all("pivotTable") ?? [])
      if (pivot.attr("tabId") === source.entry.attr("sheetId"))
        pivots?.add(cloneOf(pivot).set({ tabId: copy.entry.attr("sheetId") }));
    const tableId = tableIds.get(cache.root.find("tableSlicerCache")[0]?.int("tableId"));
    const users = slicers.filter((slicer) => slicer.attr("cache") === cache.root.attr("name"));
    if (tableId === undefined || users.length === 0) continue;
    const own = copyTableCache(draft, cache, tableId);
    for (const slicer of users) slicer.set({ cache: own });
  }
}
