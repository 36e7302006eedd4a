/**
 * A typed formula takes over the number format of its inputs: a sum of times is a time, and a sum of amounts an amount.
 */
import type { Workbook, Worksheet } from "@univerjs/core";
import { AFTER_CELL_EDIT, SheetInterceptorService } from "@univerjs/sheets";
import { getFormatInfo } from "numfmt";
import { type CellArea, type CellPosition, cellKey, parseArea } from "../../../../shared/workbook/index.ts";
import {
  qualifierOf,
  resolveTableReferences,
  rewriteReferences,
  sheetNameMatches,
  showsDays,
} from "../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, formatAt, type GridRuntime } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { tablesOf } from "./workbook-tables.ts";

/** Functions whose result has the unit of their arguments. */
const SAME_UNIT = /\b(?:(?:SUM|AVERAGE|MEDIAN|MAX|MIN|ABS|ROUND|ROUNDUP|ROUNDDOWN)\(|SUBTOTAL\((?:10)?[1459],)/gi;
/** Matches plain arithmetic in a formula whose references were replaced by "@". */
const ARITHMETIC = /^=[\s\d.,%()+*/@-]+$/;

/**
 * Matches currencies, and amounts without one, as in #,##0.00. "$-" is excluded because it begins a language code, as in
 * [$-804].
 */
const MONEY = /(?!\$-)\p{Sc}|元|,[#0]+\.0/u;

type Kind = "plain" | "number" | "money" | "share" | "time" | "day" | "text";

function kindOf(format: string): Kind {
  if (format === "General") return "plain";
  const { type, isDate, isPercent } = getFormatInfo(format);
  if (type === "text") return "text";
  if (isDate) return showsDays(format) ? "day" : "time";
  if (isPercent) return "share";
  return MONEY.test(format) ? "money" : "number";
}

/**
 * The format that a formula takes over, given the formats of its inputs in the order of its references. Undefined if
 * the result may be of another kind, such as an amount divided by an amount.
 */
export function takenFormat(formula: string, formats: readonly string[]): string | undefined {
  const sum = formula.replace(SAME_UNIT, "(");
  const [first] = formats;
  if (first === undefined || !ARITHMETIC.test(sum)) return undefined;
  const isScaled = /[*/]/.test(sum);
  const isOne = formats.length === 1;
  const money = formats.filter((format) => kindOf(format) === "money");
  if (money[0] !== undefined) {
    const undivided = (sum.split("/", 1)[0] ?? "").split("@").length - 1;
    const isAmount = !isScaled || (money.length === 1 && formats.indexOf(money[0]) < undivided);
    return isAmount ? money[0] : undefined;
  }
  const kind = kindOf(first);
  if (formats.some((format) => kindOf(format) !== kind)) return undefined;
  if (kind === "share") return isScaled && !isOne ? undefined : first;
  if (isScaled) return undefined;
  // A sum of hours may exceed a day.
  if (kind === "time") return /\bSUM\(/i.test(formula) ? first.replace(/^h+(?=:)/, "[h]") : first;
  // The difference of two dates is a number of days.
  if (kind === "day") return isOne && !/\bSUM\(/i.test(formula) ? first : undefined;
  // The result of these functions may have decimals that the format of the inputs hides.
  return kind === "number" && !/\.\d|AVERAGE|MEDIAN|SUBTOTAL/i.test(formula) ? first : undefined;
}

/** How many rows of an input area are searched for a number: the first may be a heading, or empty. */
const MAX_ROWS = 100;

/** Formats that are about to be written, by cell. */
type FormatsToCome = ReadonlyMap<number, string>;

function formatOfArea(
  sheet: Worksheet,
  { startRow, endRow, startColumn }: CellArea,
  toCome: FormatsToCome | undefined,
): string {
  const last = Math.min(endRow, startRow + MAX_ROWS);
  let row = startRow;
  while (row < last && typeof sheet.getCellRaw(row, startColumn)?.v !== "number") row++;
  const isFound = typeof sheet.getCellRaw(row, startColumn)?.v === "number";
  const at = isFound ? row : startRow;
  return toCome?.get(cellKey(at, startColumn)) ?? formatAt(sheet, at, startColumn) ?? "General";
}

/** The format that a formula brings into its cell. Undefined if it takes none over, or if the cell already has one. */
export function formatFromInputs(
  workbook: Workbook,
  sheet: Worksheet,
  { row, column }: CellPosition,
  formula: string,
  lazy?: LazyWorkbook,
  toCome?: FormatsToCome,
): string | undefined {
  if ((sheet.getComposedCellStyle(row, column).n?.pattern ?? "General") !== "General") return undefined;
  const formats: string[] = [];
  const place = { sheetName: sheet.getName(), row };
  const text = rewriteReferences(lazy ? resolveTableReferences(formula, tablesOf(lazy), place) : formula, {
    reference(prefix, body) {
      const name = prefix && qualifierOf(prefix);
      const source = name ? workbook.getSheets().find((one) => sheetNameMatches(name, one.getName())) : sheet;
      const area = parseArea(body);
      if (!source || !area) return "?";
      formats.push(formatOfArea(source, area, source === sheet ? toCome : undefined));
      return "@";
    },
  });
  return takenFormat(text, formats);
}

export function installTakenFormats({ univer }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const { writeCellInterceptor } = univer.__getInjector().get(SheetInterceptorService);
  return writeCellInterceptor.intercept(AFTER_CELL_EDIT, {
    // This priority runs it after the typed text has been parsed.
    priority: 0.5,
    handler(cell, { workbook, worksheet, row, col: column }, next) {
      const pattern =
        cell?.f && formatFromInputs(workbook, worksheet, { row, column }, cell.f, lazyWorkbookRef.current);
      if (!pattern) return next(cell);
      return next({ ...cell, s: { ...workbook.getStyles().getStyleByCell(cell), n: { pattern } } });
    },
  });
}
