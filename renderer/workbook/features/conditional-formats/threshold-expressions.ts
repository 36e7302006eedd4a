/** Computes thresholds that are given by a name, a cell or a table's sum, from values in the file. */
import { columnOfLabel, MAX_RANGE_CELLS, type SheetTable } from "../../../../shared/workbook/index.ts";
import { readNumericRange } from "../../reading/index.ts";
import type { LazyWorkbook } from "../../view/index.ts";

const TABLE_SUM = /^SUM\(([\p{L}_][\p{L}\p{N}_.]*)\[([^\]]*)\]\)$/iu;
const SINGLE_CELL = /^(?:'((?:[^']|'')+)'|([\p{L}\p{N}_.]+))!\$?([A-Z]{1,3})\$?(\d+)$/u;

/** The numbers of a column. Undefined if the file can't be read. */
async function columnNumbers(
  lazy: LazyWorkbook,
  sheetId: string,
  column: number,
  first: number,
  last: number,
): Promise<number[] | undefined> {
  const numbers: number[] = [];
  for (let startRow = first; startRow <= last; startRow += MAX_RANGE_CELLS) {
    const endRow = Math.min(last, startRow + MAX_RANGE_CELLS - 1);
    const read = await readNumericRange(lazy, sheetId, { startRow, endRow, startColumn: column, endColumn: column });
    if (!read) return undefined;
    for (const number of read) if (Number.isFinite(number)) numbers.push(number);
  }
  return numbers;
}

async function sumOfColumn(
  lazy: LazyWorkbook,
  sheetId: string,
  { range, headerRowCount, totalsRowCount = 0, columns = [] }: SheetTable,
  name: string,
): Promise<number | undefined> {
  const at = columns.indexOf(name);
  if (at < 0) return undefined;
  const [first, last] = [range.startRow + headerRowCount, range.endRow - totalsRowCount];
  const numbers = await columnNumbers(lazy, sheetId, range.startColumn + at, first, last);
  return numbers?.length ? numbers.reduce((sum, number) => sum + number, 0) : undefined;
}

export async function resolveThresholdExpression(lazy: LazyWorkbook, text: string): Promise<number | undefined> {
  const { definedNames, sheets } = lazy.file;
  const given = text.replace(/^\s*=/, "").trim();
  const expression = definedNames.find(({ name }) => name === given)?.formula.trim() ?? given;
  const [, tableName, columnName = ""] = TABLE_SUM.exec(expression) ?? [];
  if (tableName !== undefined) {
    for (const { id, tables } of sheets) {
      const table = tables.find(({ name }) => name === tableName);
      if (table) return sumOfColumn(lazy, id, table, columnName);
    }
    return undefined;
  }
  const [, quoted, plain, column, row] = SINGLE_CELL.exec(expression) ?? [];
  const sheetName = quoted?.replaceAll("''", "'") ?? plain;
  const sheet = sheets.find(({ name }) => name === sheetName);
  if (!sheet || column === undefined) return undefined;
  const rowIndex = Number(row) - 1;
  const numbers = await columnNumbers(lazy, sheet.id, columnOfLabel(column), rowIndex, rowIndex);
  return numbers?.[0];
}
