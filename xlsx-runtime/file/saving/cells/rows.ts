/** Writes a sheet. Unchanged rows are copied as bytes. */
import { getAttr, intOr, patchAttrs, XML_DECLARATION, xmlBoolean } from "../../../../ooxml/index.ts";
import { getOrCreate } from "../../../../shared/index.ts";
import { areaAddress, cellAddress } from "../../../../shared/workbook/index.ts";
import { indexAfter } from "../../../formulas/index.ts";
import { type RowSpan, TagCursor, type XmlBytes } from "../../package/index.ts";
import { cellsPlaceholder, type Draft, type DraftSheet } from "../draft/draft.ts";
import { withPrefix } from "../draft/node.ts";
import { columnStyles } from "../sheets/columns.ts";
import { ByteSink } from "./byte-sink.ts";
import { type CellMarkup, changedCellXml, storedConstant, styleAfter } from "./cell.ts";
import { elementWithFunctionPrefixes, rewrittenFormulas } from "./formulas.ts";
import type { CellChange, CellContent } from "./row-changes.ts";
import { type CellSpan, scanCells } from "./stored-cells.ts";

interface Writing {
  readonly draft: Draft;
  readonly sheet: DraftSheet;
  readonly out: ByteSink;
  readonly formulas: ReadonlyMap<number, string>;
  readonly columnStyle: readonly (number | undefined)[];
  /** Whether columns have changed places, so that cells have to be sorted. */
  readonly columnsTrade: boolean;
  lastColumn: number;
  /** The formats of cell tags, by the tag without its address. */
  readonly tagStyles: Map<string, number>;
}

interface ConstantCell {
  readonly address: string;
  readonly inherited: number;
  readonly content: CellContent;
  readonly change: CellChange | undefined;
}

const isFilled = ({ fills }: DraftSheet, row: number) => fills.covering(row).length > 0;

/** The rows of the saved sheet in order, each with the stored row that it comes from. */
function finalRows(sheet: DraftSheet): { row: number; span?: RowSpan }[] {
  const rows: { row: number; span?: RowSpan }[] = [];
  const added = new Set([...sheet.cells.keys(), ...sheet.rows.keys()]);
  for (const { startRow, endRow, value } of sheet.fills)
    for (let row = startRow; value !== null && row <= endRow; row++) added.add(row);
  for (const span of sheet.xml.rows) {
    const row = indexAfter(sheet.shifts, "row", span.row);
    if (row === undefined) continue;
    rows.push({ row, span });
    added.delete(row);
  }
  for (const row of added) rows.push({ row });
  return rows.sort((a, b) => a.row - b.row);
}

function copyCell({ sheet, out, formulas }: Writing, cell: CellSpan, address: string): void {
  const { bytes } = sheet.xml;
  const formula = cell.formula && formulas.get(cell.formula.start);
  if (cell.address) out.copy(bytes, cell.start, cell.address.start).text(address);
  else out.text(patchAttrs(bytes.toString("utf8", cell.start, cell.tagEnd), { r: address }));
  const from = cell.address?.end ?? cell.tagEnd;
  if (cell.formula && formula)
    out.copy(bytes, from, cell.formula.start).text(formula).copy(bytes, cell.formula.end, cell.end);
  else out.copy(bytes, from, cell.end);
}

function markupOf(
  { draft, sheet, formulas }: Writing,
  { start, tagEnd, address: stated, formula, end }: CellSpan,
  address: string,
): CellMarkup {
  const text = (from: number, to: number) => sheet.xml.bytes.toString("utf8", from, to);
  return {
    tag: stated
      ? text(start, stated.start) + address + text(stated.end, tagEnd)
      : patchAttrs(text(start, tagEnd), { r: address }),
    formula: formula
      ? (formulas.get(formula.start) ?? elementWithFunctionPrefixes(draft, text(formula.start, formula.end)))
      : "",
    readRest: () => text(formula?.end ?? tagEnd, end).replace(/<[^<]*$/, ""),
  };
}

/** Matches a cell's tag, without its address, that only has a format and a type. */
const PLAIN_TAG = /^<(?:\w+:)?c(?: (?:r=""|s="\d+"|t="\w+"))*\s*\/?>$/;
const OTHER_TAG = -1;

/**
 * The XML of a cell with just a constant. This is a fast path for sorted lists, which have millions of such cells.
 * Undefined if the cell needs more than that.
 */
function constantXml(
  { draft, sheet, tagStyles }: Writing,
  cell: CellSpan | undefined,
  { address, inherited, content, change }: ConstantCell,
): string | undefined {
  if (content.formula || change?.array || cell?.formula || (cell && !cell.address)) return undefined;
  const { bytes } = sheet.xml;
  const tag =
    cell?.address &&
    bytes.toString("latin1", cell.start, cell.address.start) + bytes.toString("latin1", cell.address.end, cell.tagEnd);
  const stored = tag
    ? getOrCreate(tagStyles, tag, () => (PLAIN_TAG.test(tag) ? intOr(getAttr(tag, "s"), 0) : OTHER_TAG))
    : inherited;
  if (stored === OTHER_TAG) return undefined;
  const style = styleAfter(draft, stored, change?.styles);
  const { t, xml } = storedConstant(draft, content);
  const { prefix } = sheet.xml;
  const opening = `<${prefix}c r="${address}"${style ? ` s="${style}"` : ""}`;
  if (xml) return `${opening}${t ? ` t="${t}"` : ""}>${withPrefix(xml, prefix)}</${prefix}c>`;
  return style || inherited ? `${opening}/>` : "";
}

function writeRow(writing: Writing, row: number, span: RowSpan | undefined): void {
  const { draft, sheet, out } = writing;
  const { bytes, prefix } = sheet.xml;
  const stored = span && scanCells(bytes, span);
  const storedTag = span && stored ? bytes.toString("utf8", span.start, stored.tagEnd) : `<${prefix}row>`;
  const tag = patchAttrs(storedTag, {
    r: row + 1,
    spans: null,
    ...sheet.rows.get(row),
  });
  out.text(tag.replace(/\s*\/>$/, ">"));
  const changes = sheet.cells.get(row);
  const isEdited = changes !== undefined || isFilled(sheet, row);
  const cells = new Map<number, CellSpan | undefined>();
  for (const cell of stored?.cells ?? []) {
    const column = indexAfter(sheet.shifts, "column", cell.column);
    if (column === undefined) continue;
    if (isEdited || writing.columnsTrade) cells.set(column, cell);
    else copyCell(writing, cell, cellAddress(row, column));
    writing.lastColumn = Math.max(writing.lastColumn, column);
  }
  for (const column of changes?.keys() ?? []) cells.set(column, cells.get(column));
  for (const { value, startColumn, endColumn } of sheet.fills.covering(row))
    for (let column = startColumn; value !== null && column <= endColumn; column++)
      cells.set(column, cells.get(column));
  const styleIn = (rowTag: string) =>
    isEdited && xmlBoolean(getAttr(rowTag, "customFormat")) ? intOr(getAttr(rowTag, "s"), 0) : 0;
  const [rowStyle, storedStyle] = [styleIn(tag), styleIn(storedTag)];
  for (const [column, cell] of [...cells].sort((a, b) => a[0] - b[0])) {
    const [address, change] = [cellAddress(row, column), changes?.get(column)];
    const content = change?.content ?? sheet.fills.at(row, column);
    // A cell with an explicit format starts from the row's format, or from the column's if the row has none.
    const inherited = (change?.styles ? storedStyle : rowStyle) || (writing.columnStyle[column] ?? 0);
    const constant = content && constantXml(writing, cell, { address, inherited, content, change });
    if (constant !== undefined) out.text(constant);
    else if (cell && !content && !change) copyCell(writing, cell, address);
    else {
      const blank = {
        tag: `<${prefix}c r="${address}"${inherited ? ` s="${inherited}"` : ""}>`,
        formula: "",
        readRest: () => "",
      };
      out.text(
        changedCellXml(draft, prefix, cell ? markupOf(writing, cell, address) : blank, inherited, content, change),
      );
    }
    writing.lastColumn = Math.max(writing.lastColumn, column);
  }
  out.text(`</${prefix}row>`);
}

function statesItsNumber(bytes: XmlBytes, span: RowSpan): boolean {
  const tag = new TagCursor(bytes, span.start, span.end);
  return tag.next() && tag.find("r");
}

/** The XML of all rows. Undefined if none changes. */
function rowsXml(draft: Draft, sheet: DraftSheet): ByteSink | undefined {
  const { bytes, prefix, extent } = sheet.xml;
  const changesCells = sheet.cells.size + sheet.fills.size > 0;
  const mayLoseMaster = ({ row, hasFormula, start, end }: RowSpan) =>
    hasFormula && (sheet.cells.has(row) || isFilled(sheet, row)) && bytes.subarray(start, end).includes("shared");
  const formulas =
    sheet.rewrites.length > 0 || sheet.xml.rows.some(mayLoseMaster)
      ? rewrittenFormulas(draft, sheet)
      : new Map<number, string>();
  if (!changesCells && formulas.size + sheet.shifts.length + sheet.rows.size === 0) return undefined;
  const columnsMove = sheet.shifts.some(({ axis }) => axis === "column");
  const out = new ByteSink(bytes.length).text(`<${prefix}sheetData>`);
  const writing = {
    draft,
    sheet,
    out,
    formulas,
    columnStyle: columnStyles(sheet),
    columnsTrade: sheet.shifts.some((shift) => shift.axis === "column" && "before" in shift),
    lastColumn: columnsMove ? 0 : Math.max(0, extent.lastColumn),
    tagStyles: new Map<string, number>(),
  };
  const hasNewFormula = (span: RowSpan) =>
    span.hasFormula &&
    formulas.size > 0 &&
    scanCells(bytes, span).cells.some(({ formula }) => formula && formulas.has(formula.start));
  let previous = -1;
  for (const { row, span } of finalRows(sheet)) {
    const isUntouched =
      span?.row === row &&
      !columnsMove &&
      !sheet.cells.has(row) &&
      !sheet.rows.has(row) &&
      !isFilled(sheet, row) &&
      !hasNewFormula(span);
    if (isUntouched && (row === previous + 1 || statesItsNumber(bytes, span))) out.copy(bytes, span.start, span.end);
    else writeRow(writing, row, span);
    previous = row;
  }
  sheet.frame.child("dimension")?.set({
    ref: areaAddress({ startRow: 0, startColumn: 0, endRow: Math.max(0, previous), endColumn: writing.lastColumn }),
  });
  return out.text(`</${prefix}sheetData>`);
}

export function writeSheet(draft: Draft, sheet: DraftSheet): void {
  const { xml, frame } = sheet;
  const placeholder = cellsPlaceholder(xml);
  const rows = placeholder ? rowsXml(draft, sheet) : undefined;
  if (!rows && !frame.changed) return;
  const text = XML_DECLARATION + frame;
  const at = text.indexOf(placeholder);
  const cells = rows ?? new ByteSink(xml.bytes.length).copy(xml.bytes, xml.dataStart, xml.dataEnd);
  draft.parts.write(sheet.path, cells.prepend(text.slice(0, at)).text(text.slice(at + placeholder.length)).bytes);
}
