/** The lists of masters and slides in a presentation, and of layouts in a master. */
import { appendChild, findElement, insertChildAfter, rewriteElement, xmlTag } from "../../../ooxml/index.ts";

/** The place of each list: its root, and the children that precede it in the schema. */
const ID_LISTS = {
  "p:sldMasterIdLst": { root: "p:presentation", earlier: [] },
  "p:notesMasterIdLst": { root: "p:presentation", earlier: ["p:sldMasterIdLst"] },
  "p:sldIdLst": { root: "p:presentation", earlier: ["p:sldMasterIdLst", "p:notesMasterIdLst", "p:handoutMasterIdLst"] },
  "p:sldLayoutIdLst": { root: "p:sldMaster", earlier: ["p:cSld", "p:clrMap"] },
} as const;

/** Adds an entry to one of a part's lists. The list is created if it is missing. */
export function withListEntry(xml: string, listName: keyof typeof ID_LISTS, entry: string): string {
  const list = findElement(xml, listName);
  if (list) return appendChild(xml, list, entry);
  const { root, earlier } = ID_LISTS[listName];
  return rewriteElement(xml, root, (element) => insertChildAfter(element, earlier, xmlTag(listName, {}, entry)));
}
