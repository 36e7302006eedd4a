/** Restyling one table: only its `a:tblPr`, its cells' `a:tcPr` and their run properties are rewritten. */
import {
  appendAttr,
  findElement,
  findStartTag,
  insertChildAfter,
  insertChildBefore,
  ownChild,
  parseXml,
  removeAttr,
  removeChildren,
  replaceElements,
  rewriteChildren,
  rewriteElement,
  sliceSpan,
  withEndTag,
  type XmlElement,
} from "../../../../ooxml/index.ts";
import { parseCellSpans, tableRowGridCols } from "../../model/index.ts";
import { FILL_TAGS, opaqueFillXml } from "../paint/fill.ts";
import { applyTcPrEdit, type CellEdge } from "./cell-properties.ts";
import { withoutOwnTextFormats } from "./own-text-formats.ts";
import type { CellAddress, TableStyleEdit } from "./style-edit.ts";

const EMPTY_TC_PR = "<a:tcPr></a:tcPr>";
const TABLE_FLAGS = ["firstRow", "bandRow"] as const;
const CELL_FIELDS = ["shadingColor", "textColor", "bold", "borderPreset", "borderColor", "borderWidthEmu"] as const;

/** The XML of a table element with the edit applied. Throws for a bad colour; cells that don't exist are skipped. */
export function patchTableStyleXml(xml: string, edit: TableStyleEdit): string {
  const styled = edit.tblPrXml === undefined ? patchTableFlags(xml, edit) : replaceTblPr(xml, edit.tblPrXml);
  const table = edit.clearOwnTextFormats ? withoutOwnTextFormats(styled) : styled;
  const concernsCells = edit.clearDirectFormatting || CELL_FIELDS.some((field) => edit[field] !== undefined);
  return concernsCells ? patchCells(table, edit) : table;
}

/** Replaces a table's properties. The order of its columns, which may run from the right, stays. */
function replaceTblPr(xml: string, tblPrXml: string): string {
  if (findStartTag(xml, "a:tblPr"))
    return rewriteElement(xml, "a:tblPr", (old) =>
      parseXml(old).child("a:tblPr")?.flag("rtl") ? appendAttr(tblPrXml, "rtl", 1) : tblPrXml,
    );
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
  const isSelected = selectionOf(edit.cells);
  const outerEdges = edit.borderPreset === "outer" ? outlineEdges(xml, isSelected) : [];
  return replaceElements(xml, "a:tr", (rowXml, row) =>
    replaceElements(rowXml, "a:tc", (cell, col) =>
      isSelected({ row, col })
        ? patchCellProperties(patchCellText(cell, edit), edit, outerEdges[row]?.[col] ?? [])
        : cell,
    ),
  );
}

function selectionOf(cells: readonly CellAddress[] | undefined): (cell: CellAddress) => boolean {
  const listed = cells && new Set(cells.map(({ row, col }) => `${row},${col}`));
  return ({ row, col }) => listed?.has(`${row},${col}`) ?? true;
}

function patchCellProperties(cell: string, edit: TableStyleEdit, outerEdges: readonly CellEdge[]): string {
  if (ownChild(cell, ["a:tcPr"]))
    return rewriteChildren(cell, ["a:tcPr"], (tcPr) => applyTcPrEdit(tcPr, edit, outerEdges));
  const added = applyTcPrEdit(EMPTY_TC_PR, edit, outerEdges);
  return added === EMPTY_TC_PR ? cell : insertChildBefore(cell, ["a:extLst"], added);
}

/**
 * The colour and weight of the text that is in a cell. Restyles every run, field and paragraph end; line breaks stay as
 * they are.
 */
function patchCellText(xml: string, { textColor, bold }: TableStyleEdit): string {
  if (textColor === undefined && bold === undefined) return xml;
  const fill = textColor === undefined ? undefined : opaqueFillXml(textColor);
  const restyle = (properties: string) => patchRunProperties(withEndTag(properties), bold, fill);
  const restyleRun = (run: string) =>
    ownChild(run, ["a:rPr"])
      ? rewriteChildren(run, ["a:rPr"], restyle)
      : insertChildAfter(run, [], restyle("<a:rPr/>"));
  const withRuns = replaceElements(xml, "a:r", restyleRun);
  const withFields = replaceElements(withRuns, "a:fld", restyleRun);
  return replaceElements(withFields, "a:endParaRPr", restyle);
}

function patchRunProperties(properties: string, bold: boolean | undefined, fill: string | undefined): string {
  // "Not bold" is spelled out, since the table style may say bold.
  const weighted = bold === undefined ? properties : appendAttr(properties, "b", bold ? 1 : 0);
  return fill ? insertChildAfter(removeChildren(weighted, FILL_TAGS), ["a:ln"], fill) : weighted;
}

/** The grid rows and columns that a cell covers; `bottom` and `right` lie just outside it. */
interface CellArea {
  readonly address: CellAddress;
  readonly top: number;
  readonly left: number;
  readonly bottom: number;
  readonly right: number;
}

/**
 * The outline of a set of cells: for each cell of each row, the edges beyond which there is no selected cell. A merged
 * cell is drawn with the lines of its top left `a:tc`.
 */
function outlineEdges(xml: string, isSelected: (cell: CellAddress) => boolean): CellEdge[][][] {
  const span = findElement(xml, "a:tbl");
  const table = span && parseXml(sliceSpan(xml, span)).child("a:tbl");
  const areas = table ? cellAreas(table) : [];
  const inside = areas.map(() => new Set<number>());
  for (const { top, left, bottom, right } of areas.flat().filter(({ address }) => isSelected(address))) {
    for (const columns of inside.slice(top, bottom)) for (let col = left; col < right; col++) columns.add(col);
  }
  const edge = (name: CellEdge, row: number, col: number) => (inside[row]?.has(col) ? [] : [name]);
  return areas.map((cells) =>
    cells.map(({ top, left, bottom, right }) => [
      ...edge("a:lnL", top, left - 1),
      ...edge("a:lnR", top, right),
      ...edge("a:lnT", top - 1, left),
      ...edge("a:lnB", bottom, left),
    ]),
  );
}

function cellAreas(table: XmlElement): CellArea[][] {
  const columnCount = table.child("a:tblGrid")?.all("a:gridCol").length || 1;
  return table.all("a:tr").map((tr, row) => {
    const cells = tr.all("a:tc").map(parseCellSpans);
    const lefts = tableRowGridCols(cells);
    return cells.map(({ gridSpan = 1, rowSpan = 1 }, col) => {
      const left = lefts[col] ?? col;
      const right = left + Math.min(gridSpan, columnCount);
      return { address: { row, col }, top: row, left, bottom: row + rowSpan, right };
    });
  });
}
