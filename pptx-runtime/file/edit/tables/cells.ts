/**
 * Finds and changes cells in a table's XML. Rows and columns count `a:tr` and `a:tc` elements, including the covered
 * cells of a merge.
 */

import { findElements, findStartTag, insertChildAfter, replaceElements, sliceSpan } from "../../../../ooxml/index.ts";
import type { SlideModel, TableElement, TextBodyModel } from "../../model/index.ts";
import { type Rewrite, rewriteNth } from "../rewrite.ts";

const EMPTY_TEXT_BODY = "<a:txBody><a:bodyPr/><a:lstStyle/><a:p/></a:txBody>";

/** The XML of all cells by row. */
export function cellXmls(tableXml: string): string[][] {
  return findElements(tableXml, "a:tr").map(({ start, end }) => {
    const row = tableXml.slice(start, end);
    return findElements(row, "a:tc").map((cell) => sliceSpan(row, cell));
  });
}

/** Rewrites a cell. Null if there is no such cell, or `rewrite` returns null. */
export function rewriteCell(tableXml: string, row: number, col: number, rewrite: Rewrite): string | null {
  return rewriteNth(tableXml, "a:tr", row, (rowXml) => rewriteNth(rowXml, "a:tc", col, rewrite));
}

export function rewriteCells(tableXml: string, rewrite: (cell: string, row: number, col: number) => string): string {
  return replaceElements(tableXml, "a:tr", (rowXml, row) =>
    replaceElements(rowXml, "a:tc", (cell, col) => rewrite(cell, row, col)),
  );
}

/** Removes the texts of a cell or a row, including their formats. */
export function clearTcText(xml: string): string {
  return replaceElements(xml, "a:txBody", () => EMPTY_TEXT_BODY);
}

/** Adds an empty text body to a cell without any. */
export function withTextBody(cell: string): string {
  return findStartTag(cell, "a:txBody") ? cell : insertChildAfter(cell, [], EMPTY_TEXT_BODY);
}

export interface CellPlace {
  readonly row: number;
  readonly col: number;
}

/**
 * Calls `edit` for each cell with paragraphs, or for those in `cells`. It changes the text model and returns the cell's
 * new XML, or null to keep it. Returns whether any cell has changed.
 */
export function editCellTexts(
  slide: SlideModel,
  table: TableElement,
  edit: (text: TextBodyModel, cell: string) => string | null,
  cells?: readonly CellPlace[],
): boolean {
  const chosen = cells && new Set(cells.map(({ row, col }) => `${row}/${col}`));
  let rewritten = false;
  const xml = rewriteCells(table.anchor.originalXml, (cell, row, col) => {
    const { text, merged } = table.rows[row]?.[col] ?? {};
    const isMeant = chosen?.has(`${row}/${col}`) ?? true;
    const edited = isMeant && text?.paragraphs.length && !merged ? edit(text, cell) : null;
    rewritten ||= edited !== null;
    return edited ?? cell;
  });
  if (rewritten) storeTableXml(slide, table, xml);
  return rewritten;
}

/** Stores a table's XML. Unlike `foldElement`, this doesn't write the table's pending edits. */
export function storeTableXml(slide: SlideModel, table: TableElement, xml: string): void {
  table.anchor.originalXml = xml;
  slide.structureDirty = true;
}
