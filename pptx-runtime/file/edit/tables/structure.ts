/** Inserts and deletes rows and columns. A new one is a copy of a neighbour without the text. */

import {
  findElements,
  findStartTag,
  getAttr,
  insertChildBefore,
  intOr,
  ownChildXml,
  removeChildren,
  replaceElements,
  rewriteChildren,
  rewriteElement,
  setAttr,
  sliceSpan,
} from "../../../../ooxml/index.ts";
import { sumOf } from "../../../../shared/index.ts";
import type { RereadElement } from "../../document/index.ts";
import { type OpenedPptx, tableById } from "../../model/index.ts";
import { FILL_TAGS } from "../../patch/index.ts";
import { emptiedLook, withEmptiedCells } from "../emptied-texts.ts";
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
/** The children that follow a fill in a cell's properties. */
const AFTER_FILL = ["a:headers", "a:extLst"];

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

/**
 * Shares a table's height among its rows if only the last one has any. Some programs store the height of the whole table
 * there, and a copy of that row would be as high as all others together.
 */
function withSharedHeight(tableXml: string): string {
  const heights = findElements(tableXml, ROWS.element).map(({ start }) =>
    intOr(getAttr(tableXml, ROWS.size, start), 0),
  );
  const height = Math.round(sumOf(heights) / heights.length);
  const isShared = heights.length > 1 && height > 0 && heights.slice(0, -1).every((each) => each === 0);
  return isShared ? replaceElements(tableXml, ROWS.element, (row) => setAttr(row, ROWS.size, height)) : tableXml;
}

function editGrid(tableXml: string, { kind, index, before }: TableStructureEdit): string | null {
  const axis = kind.endsWith("-row") ? ROWS : COLUMNS;
  const xml = axis === ROWS ? withSharedHeight(tableXml) : tableXml;
  const inserts = kind.startsWith("insert-");
  const tracks = findElements(xml, axis.element);
  const copied = inserts && axis === ROWS ? usualRow(xml, index, before ? index - 1 : index + 1) : index;
  const reference = tracks[copied];
  if (!reference || (!inserts && tracks.length === 1)) return null;
  if (!findStartTag(xml, ROWS.element) || !findStartTag(xml, COLUMNS.element)) return null;
  if (axis === COLUMNS && cellXmls(xml).some((row) => row[index] === undefined)) return null;

  const copyOrDrop = (original: string) => {
    if (!inserts) return "";
    const source = copied === index ? original : sliceSpan(xml, reference);
    const copy = withNewIdentity(withEmptiedCells(source), axis.identity, xml);
    return before ? copy + original : original + copy;
  };
  const size = intOr(getAttr(xml, axis.size, reference.start), 0);
  const framed = withFrameExt(xml, axis.extent, (extent) => Math.max(1, extent + (inserts ? size : -size)));
  const cells =
    axis === ROWS ? framed : rewriteCells(framed, (cell, _, col) => (col === index ? copyOrDrop(cell) : cell));
  const edited = rewriteNth(cells, axis.element, index, copyOrDrop);
  return edited && axis === ROWS ? withStripes(edited, stripesOf(xml), index) : edited;
}

/**
 * The row whose format is copied for a new row between two others. A header or a total isn't copied: it is the row
 * whose cells are more similar to those below the header, or else the one at `index`.
 */
function usualRow(tableXml: string, index: number, other: number): number {
  const rows = cellXmls(tableXml);
  if (!rows[index] || !rows[other]) return index;
  const moreUsual = (lookOf: (cell: string) => string) => {
    const looks = rows.map((cells) => cells.map(lookOf));
    const peersOf = (row: number) =>
      sumOf((looks[row] ?? []).map((look, col) => looks.slice(1).filter((cells) => cells[col] === look).length));
    return peersOf(other) - peersOf(index);
  };
  const difference = moreUsual(emptiedLook) || moreUsual((cell) => ownChildXml(cell, ["a:tcPr"]) ?? "");
  return difference > 0 ? other : index;
}

/**
 * The fills of the first two rows below the header, if the others repeat them in turn. The last row may show totals in
 * another colour.
 */
function stripesOf(tableXml: string): string[][] {
  const rows = findElements(tableXml, ROWS.element).map(({ start, end }) => fillsOf(tableXml.slice(start, end)));
  const [first = [], second = []] = rows.slice(1);
  const isStriped = rows.slice(1, -1).every((fills, at) => isSame(fills, at % 2 ? second : first));
  return rows.length > 3 && isStriped && !isSame(first, second) ? [first, second] : [];
}

/**
 * Goes on with the stripes from the row at `index`. Otherwise, a row in the midst would have the same colour as the one
 * beside it.
 */
function withStripes(tableXml: string, stripes: readonly string[][], index: number): string {
  return replaceElements(tableXml, ROWS.element, (row, at) => {
    const isStripe = at > 0 && at >= index && stripes.some((fills) => isSame(fills, fillsOf(row)));
    const fills = stripes[(at - 1) % 2];
    return isStripe && fills && !isSame(fills, fillsOf(row)) ? withFills(row, fills) : row;
  });
}

/** The fill of each cell in a row, or "" where it has none of its own. */
function fillsOf(row: string): string[] {
  return findElements(row, "a:tc").map(({ start, end }) => {
    const properties = ownChildXml(row.slice(start, end), ["a:tcPr"]);
    return (properties && ownChildXml(properties, FILL_TAGS)) ?? "";
  });
}

function withFills(row: string, fills: readonly string[]): string {
  return replaceElements(row, "a:tc", (cell, col) =>
    rewriteChildren(cell, ["a:tcPr"], (properties) =>
      insertChildBefore(removeChildren(properties, FILL_TAGS), AFTER_FILL, fills[col] ?? ""),
    ),
  );
}

function isSame(fills: readonly string[], others: readonly string[]): boolean {
  return fills.join() === others.join();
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
