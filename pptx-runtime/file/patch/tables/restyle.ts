/** Restyling one table: only its `a:tblPr`, its cells' `a:tcPr` and their run properties are rewritten. */
import {
  appendAttr,
  findStartTag,
  insertChildAfter,
  insertChildBefore,
  ownChild,
  removeAttr,
  replaceElements,
  rewriteChildren,
  rewriteElement,
  withEndTag,
} from "../../../../ooxml/index.ts";
import { applyTcPrEdit, type CellEdge } from "./cell-properties.ts";
import { patchCellText } from "./cell-text.ts";
import { outlineEdges } from "./outline.ts";
import type { CellAddress, TableStyleEdit } from "./style-edit.ts";

const EMPTY_TC_PR = "<a:tcPr></a:tcPr>";
const TABLE_FLAGS = ["firstRow", "bandRow"] as const;
const CELL_FIELDS = ["shadingColor", "textColor", "bold", "borderPreset", "borderColor", "borderWidthEmu"] as const;

/** The XML of a table element with the edit applied. Throws for a bad colour; cells that don't exist are skipped. */
export function patchTableStyleXml(xml: string, edit: TableStyleEdit): string {
  const table = edit.tblPrXml === undefined ? patchTableFlags(xml, edit) : replaceTblPr(xml, edit.tblPrXml);
  const concernsCells = edit.clearDirectFormatting || CELL_FIELDS.some((field) => edit[field] !== undefined);
  return concernsCells ? patchCells(table, edit) : table;
}

function replaceTblPr(xml: string, tblPrXml: string): string {
  if (findStartTag(xml, "a:tblPr")) return rewriteElement(xml, "a:tblPr", () => tblPrXml);
  return rewriteElement(xml, "a:tbl", (table) => insertChildAfter(table, [], tblPrXml));
}

function patchTableFlags(xml: string, edit: TableStyleEdit): string {
  const flags = TABLE_FLAGS.filter((flag) => edit[flag] !== undefined);
  if (flags.length === 0) return xml;
  const setFlag = (tblPr: string, flag: (typeof flags)[number]) =>
    edit[flag] ? appendAttr(tblPr, flag, 1) : removeAttr(tblPr, flag);
  return rewriteElement(xml, "a:tblPr", (tblPr) => flags.reduce(setFlag, withEndTag(tblPr)));
}

function patchCells(xml: string, edit: TableStyleEdit): string {
  const isReached = selectionOf(edit.cells);
  const rims = edit.borderPreset === "outer" ? outlineEdges(xml, isReached) : [];
  return replaceElements(xml, "a:tr", (rowXml, row) =>
    replaceElements(rowXml, "a:tc", (cell, col) =>
      isReached({ row, col }) ? patchCellProperties(patchCellText(cell, edit), edit, rims[row]?.[col] ?? []) : cell,
    ),
  );
}

function selectionOf(cells: readonly CellAddress[] | undefined): (cell: CellAddress) => boolean {
  const listed = cells && new Set(cells.map(({ row, col }) => `${row},${col}`));
  return ({ row, col }) => listed?.has(`${row},${col}`) ?? true;
}

function patchCellProperties(cell: string, edit: TableStyleEdit, rim: readonly CellEdge[]): string {
  if (ownChild(cell, ["a:tcPr"])) return rewriteChildren(cell, ["a:tcPr"], (tcPr) => applyTcPrEdit(tcPr, edit, rim));
  const added = applyTcPrEdit(EMPTY_TC_PR, edit, rim);
  return added === EMPTY_TC_PR ? cell : insertChildBefore(cell, ["a:extLst"], added);
}
