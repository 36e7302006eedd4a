/** Merges a cell with its right or lower neighbour, and splits it again. */

import {
  findElements,
  getAttr,
  innerXml,
  insertChildBefore,
  intOr,
  prependAttr,
  removeAttr,
  rewriteElement,
  sliceSpan,
} from "../../../../ooxml/index.ts";
import type { RereadElement } from "../../document/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import { cellXmls, clearTcText, rewriteCells, withTextBody } from "./cells.ts";
import { restructureTable } from "./restructure.ts";

export interface TableMergeEdit {
  readonly kind: "merge-right" | "merge-down" | "split";
  readonly row: number;
  readonly col: number;
}

const COVERED_ATTRIBUTES = ["hMerge", "vMerge"];
const MERGE_ATTRIBUTES = ["gridSpan", "rowSpan", ...COVERED_ATTRIBUTES];
const MERGE_DIRECTIONS = {
  "merge-right": { span: "gridSpan", crossSpan: "rowSpan", covered: "hMerge", rows: 0, cols: 1 },
  "merge-down": { span: "rowSpan", crossSpan: "gridSpan", covered: "vMerge", rows: 1, cols: 0 },
} as const;

/**
 * Merges or splits a cell. A merge extends it in a single direction and adds the neighbour's text. A split leaves all
 * text in the first cell.
 */
export function mergeTableCells(
  opened: OpenedPptx,
  slideIndex: number,
  tableId: string,
  { kind, row, col }: TableMergeEdit,
): RereadElement | null {
  return restructureTable(opened, slideIndex, tableId, (xml) => {
    const cells = cellXmls(xml);
    const anchor = cells[row]?.[col];
    if (anchor === undefined || hasAny(anchor, COVERED_ATTRIBUTES)) return null;
    const changed = kind === "split" ? split(cells, anchor, row, col) : merge(cells, anchor, row, col, kind);
    return changed && rewriteCells(xml, (cell, r, c) => changed(cell, r - row, c - col));
  });
}

export function tableHasMerges(tableXml: string): boolean {
  return cellXmls(tableXml).some((row) => row.some((cell) => hasAny(cell, MERGE_ATTRIBUTES)));
}

/** Changes a cell. Its position is relative to the first cell of the merge. */
type CellChange = (cell: string, rows: number, cols: number) => string;

function merge(
  cells: readonly string[][],
  anchor: string,
  row: number,
  col: number,
  kind: keyof typeof MERGE_DIRECTIONS,
): CellChange | null {
  const direction = MERGE_DIRECTIONS[kind];
  const span = spanOf(anchor, direction.span);
  const [down, right] = [direction.rows * span, direction.cols * span];
  const target = cells[row + down]?.[col + right];
  if (spanOf(anchor, direction.crossSpan) !== 1 || target === undefined || hasAny(target, MERGE_ATTRIBUTES))
    return null;
  return (cell, rows, cols) => {
    if (rows === 0 && cols === 0) return prependAttr(withTextOf(target, cell), direction.span, span + 1);
    return rows === down && cols === right ? prependAttr(clearTcText(cell), direction.covered, 1) : cell;
  };
}

/** Splits a merge. If it has several rows and columns, the covered cells have spans as well, which must be removed. */
function split(cells: readonly string[][], anchor: string, row: number, col: number): CellChange | null {
  const [height, width] = [spanOf(anchor, "rowSpan"), spanOf(anchor, "gridSpan")];
  const block = cells.slice(row, row + height).flatMap((rowCells) => rowCells.slice(col, col + width));
  if (block.length === 1 || block.length < height * width) return null;
  return (cell, rows, cols) => {
    const inBlock = rows >= 0 && rows < height && cols >= 0 && cols < width;
    return inBlock ? MERGE_ATTRIBUTES.reduce((xml, name) => removeAttr(xml, name), cell) : cell;
  };
}

function hasAny(cell: string, attributes: readonly string[]): boolean {
  return attributes.some((name) => getAttr(cell, name) !== undefined);
}

function spanOf(cell: string, attribute: string): number {
  return Math.max(1, intOr(getAttr(cell, attribute), 1));
}

/** Appends the paragraphs of `source` to a cell, except for blank ones. */
function withTextOf(source: string, cell: string): string {
  const paragraphs = findElements(source, "a:p")
    .map((span) => sliceSpan(source, span))
    .filter((paragraph) => findElements(paragraph, "a:t").some((text) => innerXml(paragraph, text).trim() !== ""));
  return rewriteElement(withTextBody(cell), "a:txBody", (body) => insertChildBefore(body, [], paragraphs.join("")));
}
