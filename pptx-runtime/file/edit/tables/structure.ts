/** Inserting and deleting rows and columns. A new one is a copy of its neighbour without the text. */

import {
  findElements,
  findStartTag,
  getAttr,
  intOr,
  replaceElements,
  rewriteChildren,
  rewriteElement,
  setAttr,
} from "../../../../ooxml/index.ts";
import type { RereadElement } from "../../document/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import { withEmptiedCells } from "../emptied-texts.ts";
import { rewriteNth } from "../rewrite.ts";
import { cellXmls, rewriteCells } from "./cells.ts";
import { tableHasMerges } from "./merging.ts";
import { restructureTable } from "./restructure.ts";

export interface TableStructureEdit {
  readonly kind: "insert-row" | "delete-row" | "insert-col" | "delete-col";
  readonly index: number;
  /** Inserts before the row or column at the index rather than after it. */
  readonly before?: boolean;
}

const ROWS = { element: "a:tr", size: "h", extent: "cy", identity: "a16:rowId" } as const;
const COLUMNS = { element: "a:gridCol", size: "w", extent: "cx", identity: "a16:colId" } as const;

/** Refuses a table with merged cells anywhere, and the deletion of the only row or column. The frame follows. */
export function editTableStructure(
  opened: OpenedPptx,
  slideIndex: number,
  tableId: string,
  edit: TableStructureEdit,
): RereadElement | null {
  return restructureTable(opened, slideIndex, tableId, (xml) => (tableHasMerges(xml) ? null : editGrid(xml, edit)));
}

function editGrid(xml: string, { kind, index, before }: TableStructureEdit): string | null {
  const axis = kind.endsWith("-row") ? ROWS : COLUMNS;
  const inserts = kind.startsWith("insert-");
  const tracks = findElements(xml, axis.element);
  const reference = tracks[index];
  if (!reference || (!inserts && tracks.length === 1)) return null;
  if (!findStartTag(xml, ROWS.element) || !findStartTag(xml, COLUMNS.element)) return null;
  if (axis === COLUMNS && cellXmls(xml).some((row) => row[index] === undefined)) return null;

  const copyOrDrop = (original: string) => {
    if (!inserts) return "";
    const copy = withNewIdentity(withEmptiedCells(original), axis.identity, xml);
    return before ? copy + original : original + copy;
  };
  const size = intOr(getAttr(xml, axis.size, reference.start), 0);
  const framed = bumpFrameExt(xml, axis.extent, inserts ? size : -size);
  const cells =
    axis === ROWS ? framed : rewriteCells(framed, (cell, _, col) => (col === index ? copyOrDrop(cell) : cell));
  return rewriteNth(cells, axis.element, index, copyOrDrop);
}

/** Applications tell rows and columns apart by an id in their extensions, so a copy can't keep its original's. */
function withNewIdentity(copy: string, name: string, tableXml: string): string {
  return replaceElements(copy, name, (identity) => {
    const taken = new Set(findElements(tableXml, name).map(({ start }) => getAttr(tableXml, "val", start)));
    let id = 1;
    while (taken.has(String(id))) id++;
    return setAttr(identity, "val", id);
  });
}

function bumpFrameExt(xml: string, extent: "cx" | "cy", change: number): string {
  return rewriteElement(xml, "p:xfrm", (xfrm) =>
    rewriteChildren(xfrm, ["a:ext"], (ext) =>
      setAttr(ext, extent, Math.max(1, intOr(getAttr(ext, extent), 0) + change)),
    ),
  );
}
