/** Converts structured references, such as Sales[Net], into plain areas. */
import { areaContains, type CellArea, columnLabel } from "../../shared/workbook/index.ts";
import { splitFormulaText } from "./segments.ts";
import { BROKEN_REFERENCE, isColumn, sheetPrefix } from "./tokens.ts";

export interface FormulaTable {
  readonly name: string;
  readonly sheetName: string;
  readonly area: CellArea;
  readonly headerRows: number;
  readonly totalsRows: number;
  readonly columns: readonly string[];
}

/** The position of a formula, which structured references such as [@Net] depend on. */
interface FormulaPlace {
  readonly sheetName?: string | undefined;
  readonly row?: number | undefined;
}

const NAME_AT_END = /[\p{L}\p{N}_.\\]*$/u;
const NAME = /(?<![\p{L}\p{N}_.$!'\\])[\p{L}_\\][\p{L}\p{N}_.\\]*(?![\p{L}\p{N}_.\\$]|\s*[(!'])/gu;
const INNERMOST = /\[((?:'.|[^[\]'])*)\]/g;

/**
 * Replaces structured references by the cells of their tables. Formulas within a table can omit its name, which is then
 * determined by the column. Other brackets stay unchanged.
 */
export function resolveTableReferences(formula: string, tables: readonly FormulaTable[], place?: FormulaPlace): string {
  if (tables.length === 0) return formula;
  const named = (name: string) => tables.find((table) => table.name.toLowerCase() === name.toLowerCase());
  return splitFormulaText(formula).reduce((resolved, segment, at, segments) => {
    if (at % 2 === 0)
      return (
        resolved +
        segment.replace(NAME, (name, offset: number) => {
          const isBeforeBrackets = offset + name.length === segment.length && segments[at + 1]?.startsWith("[");
          const isOther = isBeforeBrackets || isColumn(name, segment, offset, offset + name.length);
          const table = isOther ? undefined : named(name);
          return table ? areaText(table, ["#Data"], [], place) : name;
        })
      );
    if (!segment.startsWith("[")) return resolved + segment;
    const name = NAME_AT_END.exec(resolved)?.[0] ?? "";
    const { sections, columns } = partsOf(segment);
    const table = name ? named(name) : tables.find((one) => columns.every((column) => indexOf(one, column) >= 0));
    return table
      ? resolved.slice(0, resolved.length - name.length) + areaText(table, sections, columns, place)
      : resolved + segment;
  }, "");
}

export const readsThisRow = (formula: string): boolean => /\[@|\[#this row\]/i.test(formula);

interface PastedCell {
  readonly sheetName: string;
  readonly row: number;
  readonly column: number;
}

/**
 * Adjusts structured references to "this row" in a pasted formula. If they would now refer to another record, they are
 * replaced by the cells that were copied together with the formula. Undefined if these weren't copied, in which case
 * only the value can be pasted. `copied` is undefined if a filter hides rows of the copied area.
 */
export function outOfTable(
  formula: string,
  tables: readonly FormulaTable[],
  from: PastedCell,
  to: PastedCell,
  copied: CellArea | undefined,
): string | undefined {
  const across = to.column - from.column;
  let isLost = false;
  const text = splitFormulaText(formula).reduce((result, segment) => {
    if (!segment.startsWith("[") || !readsThisRow(segment)) return result + segment;
    const name = NAME_AT_END.exec(result)?.[0] ?? "";
    const table = tables.find((one) =>
      name
        ? one.name.toLowerCase() === name.toLowerCase()
        : one.sheetName === from.sheetName && areaContains(one.area, from.row, from.column),
    );
    if (!table) return result + segment;
    const { area, headerRows, totalsRows } = table;
    const records = { ...area, startRow: area.startRow + headerRows, endRow: area.endRow - totalsRows };
    const isOnSheet = to.sheetName === table.sheetName;
    const staysInColumns = across === 0 && from.sheetName === to.sheetName;
    if (isOnSheet && areaContains(records, to.row, staysInColumns ? records.startColumn : to.column))
      return result + segment;
    const columns = partsOf(segment).columns.map((column) => indexOf(table, column));
    const [first = 0, last = area.endColumn - area.startColumn] = [columns[0], columns.at(-1)];
    const [start, end] = [area.startColumn + first, area.startColumn + last];
    const isCopied = (column: number) => copied !== undefined && areaContains(copied, from.row, column);
    if (from.sheetName === table.sheetName && first >= 0 && last >= 0 && isCopied(start) && isCopied(end)) {
      const [left, right] = [start, end].map((column) => `${columnLabel(column + across)}${to.row + 1}`);
      return result.slice(0, result.length - name.length) + (left === right ? left : `${left}:${right}`);
    }
    const isOwn = from.sheetName === table.sheetName && areaContains(area, from.row, from.column);
    // A formula beside the table refers to the record in its own row.
    const staysBeside = isOnSheet && from.sheetName === to.sheetName && (from.row === to.row || !isOwn);
    isLost ||= !staysBeside || copied === undefined;
    return result + segment;
  }, "");
  return isLost ? undefined : text;
}

/**
 * Parses a structured reference. "[[#Headers],[Net]:[Tax]]" has a section and two columns, and "[@Net]" a column of the
 * formula's row.
 */
function partsOf(segment: string): { sections: string[]; columns: string[] } {
  const inner = segment.slice(1, -1).replace(/^@/, "").trim();
  const names = inner.startsWith("[")
    ? [...inner.matchAll(INNERMOST)].map(([, name = ""]) => name)
    : inner
      ? [inner]
      : [];
  return {
    sections: [...(segment.startsWith("[@") ? ["#This Row"] : []), ...names.filter((name) => name.startsWith("#"))],
    columns: names.filter((name) => !name.startsWith("#")).map((name) => name.replace(/'(.)/g, "$1")),
  };
}

function indexOf({ columns }: FormulaTable, column: string): number {
  return columns.findIndex((own) => own.toLowerCase() === column.toLowerCase());
}

function areaText(
  table: FormulaTable,
  sections: readonly string[],
  columns: readonly string[],
  { sheetName, row }: FormulaPlace = {},
): string {
  const { area, headerRows, totalsRows } = table;
  const [first, last] = [columns[0], columns.at(-1)].map((column) =>
    column === undefined ? undefined : indexOf(table, column),
  );
  if (first === -1 || last === -1) return BROKEN_REFERENCE;
  const dataStart = area.startRow + headerRows;
  const dataEnd = area.endRow - totalsRows;
  const rowsOf = (section: string): readonly [first: number, last: number] => {
    if (section === "#all") return [area.startRow, area.endRow];
    if (section === "#headers") return [area.startRow, dataStart - 1];
    return section === "#totals" ? [dataEnd + 1, area.endRow] : [dataStart, dataEnd];
  };
  const wanted = sections.length > 0 ? sections.map((section) => section.toLowerCase()) : ["#data"];
  const rows = wanted.map(rowsOf);
  const [startRow, endRow] = [Math.min(...rows.map(([from]) => from)), Math.max(...rows.map(([, to]) => to))];
  if (endRow < startRow) return BROKEN_REFERENCE;
  const startColumn = area.startColumn + (first ?? 0);
  const endColumn = last === undefined ? area.endColumn : area.startColumn + last;
  const corner = (row: number, column: number) => `$${columnLabel(column)}$${row + 1}`;
  const prefix = table.sheetName === sheetName ? "" : sheetPrefix(table.sheetName);
  const text = `${prefix}${corner(startRow, startColumn)}:${corner(endRow, endColumn)}`;
  if (!wanted.includes("#this row")) return text;
  if (row !== undefined) {
    const [from, to] = [startColumn, endColumn].map((column) => `$${columnLabel(column)}${row + 1}`);
    return prefix + (from === to ? from : `${from}:${to}`);
  }
  return startColumn === endColumn ? `SINGLE(${text})` : `INDEX(${text},ROW()-${startRow},0)`;
}
