/** Inserts and deletes rows and columns. A new one is a copy of its neighbour without the text. */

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
import { sumOf } from "../../../../shared/index.ts";
import type { RereadElement } from "../../document/index.ts";
import { type OpenedPptx, tableById } from "../../model/index.ts";
import { withEmptiedCells } from "../emptied-texts.ts";
import { rewriteNth } from "../rewrite.ts";
import { cellXmls, rewriteCells } from "./cells.ts";
import { tableHasMerges } from "./merging.ts";
import { restructureTable } from "./restructure.ts";

export interface TableStructureEdit {
  readonly kind: "insert-row" | "delete-row" | "insert-col" | "delete-col";
  readonly index: number;
  /** Whether to insert in front of the row or column at the index instead of after it. */
  readonly before?: boolean;
}

const ROWS = { element: "a:tr", size: "h", extent: "cy", identity: "a16:rowId" } as const;
const COLUMNS = { element: "a:gridCol", size: "w", extent: "cx", identity: "a16:colId" } as const;

/**
 * Inserts or deletes. This isn't possible in tables with merged cells, or for the only row or column. The frame is
 * resized, but a new column doesn't extend the table beyond the page: all columns become narrower instead.
 */
export function editTableStructure(
  opened: OpenedPptx,
  slideIndex: number,
  tableId: string,
  edit: TableStructureEdit,
): RereadElement | null {
  const slide = opened.deck.slides[slideIndex];
  const place = slide && tableById(slide, tableId)?.transform.offset;
  const room = place ? opened.deck.size.cx - place.x : 0;
  return restructureTable(opened, slideIndex, tableId, (xml) => {
    const edited = tableHasMerges(xml) ? null : editGrid(xml, edit);
    return edited && place && edit.kind === "insert-col" && place.cx <= room
      ? keptWithin(edited, place.cx, room)
      : edited;
  });
}

/** Limits the width of a table to the available space, unless it was already wider. */
function keptWithin(xml: string, width: number, room: number): string {
  const widthOf = (column: string) => intOr(getAttr(column, COLUMNS.size), 0);
  const total = sumOf(findElements(xml, COLUMNS.element).map(({ start, end }) => widthOf(xml.slice(start, end))));
  if (total <= room) return xml;
  const narrowed = replaceElements(xml, COLUMNS.element, (column) =>
    setAttr(column, COLUMNS.size, Math.round((width / total) * widthOf(column))),
  );
  return withFrameExt(narrowed, COLUMNS.extent, () => width);
}

function editGrid(xml: string, { kind, index, before }: TableStructureEdit): string | null {
  const axis = kind.endsWith("-row") ? ROWS : COLUMNS;
  const inserts = kind.startsWith("insert-");
  const tracks = findElements(xml, axis.element);
  const reference = tracks[index];
  if (!reference || (!inserts && tracks.length === 1)) return null;
  if (!findStartTag(xml, ROWS.element) || !findStartTag(xml, COLUMNS.element)) return null;
  if (axis === COLUMNS && cellXmls(xml).some((row) => row[index] === undefined)) return null;

  const model = kind === "insert-row" && !before ? nextStripe(xml, tracks.length - 1, index) : undefined;
  const copyOrDrop = (original: string) => {
    if (!inserts) return "";
    const copy = withNewIdentity(withEmptiedCells(model ?? original), axis.identity, xml);
    return before ? copy + original : original + copy;
  };
  const size = intOr(model ? getAttr(model, axis.size) : getAttr(xml, axis.size, reference.start), 0);
  const framed = withFrameExt(xml, axis.extent, (extent) => Math.max(1, extent + (inserts ? size : -size)));
  const cells =
    axis === ROWS ? framed : rewriteCells(framed, (cell, _, col) => (col === index ? copyOrDrop(cell) : cell));
  return rewriteNth(cells, axis.element, index, copyOrDrop);
}

/**
 * The row whose format a new last row takes, if the table's rows have two alternating colours. Undefined for other
 * tables, and for a row elsewhere.
 */
function nextStripe(xml: string, last: number, index: number): string | undefined {
  if (index !== last) return undefined;
  const rows = findElements(xml, ROWS.element).map(({ start, end }) => xml.slice(start, end));
  const [before = "", above = "", below = ""] = rows.slice(-3);
  return rows.length > 3 && fillsOf(before) === fillsOf(below) && fillsOf(above) !== fillsOf(below) ? above : undefined;
}

/** The fills of a row's cells, without those of their borders. */
function fillsOf(row: string): string {
  const fills = findElements(row, "a:tcPr").map(({ start, end }) =>
    row
      .slice(start, end)
      .replace(/<a:ln\w+[\s>].*?<\/a:ln\w+>/gs, "")
      .match(/<a:\w+Fill\b.*/s),
  );
  return fills.join();
}

/** Gives a copied row or column a new id. Applications use the ids to distinguish them. */
function withNewIdentity(copy: string, name: string, tableXml: string): string {
  return replaceElements(copy, name, (identity) => {
    const taken = new Set(findElements(tableXml, name).map(({ start }) => getAttr(tableXml, "val", start)));
    let id = 1;
    while (taken.has(String(id))) id++;
    return setAttr(identity, "val", id);
  });
}

function withFrameExt(xml: string, name: "cx" | "cy", change: (extent: number) => number): string {
  return rewriteElement(xml, "p:xfrm", (xfrm) =>
    rewriteChildren(xfrm, ["a:ext"], (ext) => setAttr(ext, name, change(intOr(getAttr(ext, name), 0)))),
  );
}
