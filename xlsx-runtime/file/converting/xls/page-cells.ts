/** Corrects the cells of web pages. The parser interprets too many texts as numbers or dates. */
import type { CellObject, ColInfo, WorkSheet } from "@e965/xlsx";
import { cellAddress, parseArea } from "../../../../shared/workbook/index.ts";
import { type FieldNumber, GENERAL, numberOf, SHORT_DATE } from "../field-numbers.ts";
import { FittedColumns, type SeenField } from "../fitted-columns.ts";

/** The parser's code for the short date. */
const PARSED_SHORT_DATE = "m/d/yy";
const MAX_DIGITS = 15;

/**
 * Whether a text is a code. As numbers, product codes and account numbers would lose leading zeros or their last
 * digits, and "3-4" would become a date.
 */
function isCode(text: string, isDate: boolean): boolean {
  return /^\W*0\d/.test(text) || text.replace(/\D/g, "").length > MAX_DIGITS || (isDate && !/\d{4}/.test(text));
}

/** Corrects a cell, and returns its number. */
function readNumber(cell: CellObject, text: string): FieldNumber | undefined {
  if (typeof cell.v !== "number") return undefined;
  const number = numberOf(text);
  if (number) {
    cell.v = Number(number.value);
    if (number.pattern !== GENERAL) cell.z = number.pattern === SHORT_DATE ? PARSED_SHORT_DATE : number.pattern;
    return number;
  }
  if (!isCode(text, cell.z !== undefined))
    return { value: cell.v, pattern: cell.z === undefined ? GENERAL : SHORT_DATE };
  Object.assign(cell, { t: "s", v: text });
  delete cell.z;
  return undefined;
}

/** Reads the cells of a web page, and computes the column widths, which the page leaves to the browser. */
export function readPageCells(sheet: WorkSheet): void {
  const area = parseArea(sheet["!ref"] ?? "");
  if (!area) return;
  const merged = new Set(sheet["!merges"]?.map(({ s }) => cellAddress(s.r, s.c)));
  const fitted = new FittedColumns();
  for (let row = area.startRow; row <= area.endRow; row++) {
    const seen: SeenField[] = [];
    for (let column = 0; column <= area.endColumn; column++) {
      const address = cellAddress(row, column);
      const cell: CellObject | undefined = sheet[address];
      const text = (cell?.w ?? "").trim();
      const number = cell && readNumber(cell, text);
      seen.push({ text: merged.has(address) ? "" : text, number });
    }
    if (!fitted.isDone) fitted.addRow(seen);
  }
  const columns: ColInfo[] = [];
  for (const [column, width] of fitted.widths()) columns[column] = { width };
  sheet["!cols"] = columns;
}
