/** A slicer that names a table, column or pivot which is gone would make the file unreadable, so it goes too. */
import { addName } from "../book/names.ts";
import type { Draft, DraftSheet } from "../draft/draft.ts";
import type { XmlNode } from "../draft/node.ts";
import { tablesOf } from "../sheets/tables.ts";
import { framesOf, slicerCaches, slicersOf } from "./parts.ts";

const keptSheets = ({ sheets }: Draft) => sheets.filter(({ removed }) => !removed);

/** The definitions of the pivots and the table columns that there are, each by the key that a cache knows it by. */
function targetsOf(draft: Draft): Map<string, XmlNode> {
  const targets = new Map<string, XmlNode>();
  for (const sheet of keptSheets(draft)) {
    for (const root of draft.parts.linked(sheet.path, "pivotTable").map((path) => draft.parts.tree(path)))
      targets.set(`pivot ${sheet.entry.attr("sheetId")} ${root.attr("name")}`, root);
    for (const { root } of tablesOf(draft, sheet))
      for (const column of root.find("tableColumn"))
        targets.set(`table ${root.attr("id")} ${column.attr("id")}`, column);
  }
  return targets;
}

const keyOf = (tie: XmlNode) =>
  tie.name === "pivotTable"
    ? `pivot ${tie.attr("tabId")} ${tie.attr("name")}`
    : `table ${tie.attr("tableId")} ${tie.attr("column")}`;

/** From the elements of the caches that name something to what they name. Taken before anything is removed. */
type SlicerTies = ReadonlyMap<XmlNode, XmlNode | undefined>;

export function slicerTies(draft: Draft): SlicerTies {
  const ties = slicerCaches(draft).flatMap(({ root }) => root.find("pivotTable", "tableSlicerCache"));
  const targets = ties.length > 0 ? targetsOf(draft) : undefined;
  return new Map(ties.map((tie) => [tie, targets?.get(keyOf(tie))]));
}

function unlist({ parts }: Draft, owner: XmlNode, path: string, id: string): void {
  for (const entry of owner.child("extLst")?.find() ?? []) if (entry.linkIds.includes(id)) entry.prune();
  parts.unlink(path, (link) => link.id === id);
}

function dropSlicer(draft: Draft, sheet: DraftSheet, slicer: ReturnType<typeof slicersOf>[number]): void {
  const { link, root, node } = slicer;
  for (const { object } of framesOf(draft, sheet, node)) object.remove();
  node.remove();
  if (!root.child(node.name)) unlist(draft, sheet.frame, sheet.path, link.id);
}

/** Of a sheet whose slicers have no caches any more. */
export function dropSlicers(draft: Draft, sheet: DraftSheet): void {
  for (const slicer of slicersOf(draft, sheet)) dropSlicer(draft, sheet, slicer);
}

/** A pivot that is laid out anew counts as gone: its cache no longer has the items that the slicer lists. */
export function settleSlicers(draft: Draft, ties: SlicerTies): void {
  if (ties.size === 0) return;
  const alive = new Set(targetsOf(draft).values());
  const slicers = draft.sheets.flatMap((sheet) => slicersOf(draft, sheet).map((slicer) => ({ ...slicer, sheet })));
  for (const { link, root } of slicerCaches(draft)) {
    const name = root.attr("name") ?? "";
    const own = root.find("pivotTable", "tableSlicerCache");
    for (const tie of own) {
      const target = ties.get(tie);
      if (target && !alive.has(target)) tie.prune();
      else if (target?.name === "tableColumn" && target.changed) root.set({ sourceName: target.attr("name") });
    }
    const users = slicers.filter(({ node }) => node.attr("cache") === name);
    const isCutOff = own.length > 0 && root.find("pivotTable", "tableSlicerCache").length === 0;
    const isUnseen = users.length > 0 && users.every(({ sheet }) => sheet.removed);
    const definedName = draft.book.find("definedName").find((node) => node.attr("name") === name);
    if (!isCutOff && !isUnseen) {
      if (!definedName) addName(draft, name, undefined, "#N/A");
      continue;
    }
    definedName?.prune();
    unlist(draft, draft.book, draft.bookPath, link.id);
    for (const slicer of users) dropSlicer(draft, slicer.sheet, slicer);
  }
}
