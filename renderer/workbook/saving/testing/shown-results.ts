/** Compares the results of formulas in the grid with those that other programs compute from the saved file. */
import { FormulaDataModel } from "@univerjs/engine-formula";
import type { FWorkbook } from "@univerjs/sheets/facade";
import { FormulaCalculationSessionService } from "@univerjs/sheets-formula";
import { areaAddress, areaContains, cellAddress } from "../../../../shared/workbook/index.ts";
import { isWhatIfFormula, readFormulaReferences, rewriteReferences } from "../../../../xlsx-runtime/formulas/index.ts";
import type { GridRuntime } from "../../grid/runtime.ts";

export interface Result {
  readonly sheetName: string;
  readonly row: number;
  readonly column: number;
  readonly formula: string;
  readonly value: unknown;
}

/** The results by the name of the sheet and the address of the cell. */
export type Results = ReadonlyMap<string, Result>;

export const resultNamed = (result: Result): readonly [name: string, Result] => [
  `${result.sheetName}!${cellAddress(result.row, result.column)}`,
  result,
];

/** The engine starts a calculation after a pause in changes. */
const QUIET_MS = 150;

export interface Calculation {
  /** Resolves when all formulas have been computed. */
  settled(): Promise<void>;
}

export function followCalculation({ univer }: Pick<GridRuntime, "univer">): Calculation {
  const calculations = univer.__getInjector().get(FormulaCalculationSessionService);
  return { settled: () => calculations.waitForLatestApplied(undefined, QUIET_MS) };
}

export function resultsOf(workbook: FWorkbook): Results {
  const results = new Map<string, Result>();
  for (const sheet of workbook.getSheets())
    sheet
      .getSheet()
      .getCellMatrix()
      .forValue((row, column, cell) => {
        if (!cell?.f && !cell?.si) return;
        const formula = sheet.getRange(row, column).getFormula();
        const sheetName = sheet.getSheetName();
        const value = cell.v ?? null;
        results.set(...resultNamed({ sheetName, row, column, formula, value }));
      });
  return results;
}

/** The contents of all cells by sheet and address, including the spilled results of formulas. */
export type Shown = ReadonlyMap<string, unknown>;

/** The maximum number of rows and columns that results can spill beyond the last filled cell. */
const FILLED_BESIDE = 20;

export function cellsShown({ univer }: Pick<GridRuntime, "univer">, workbook: FWorkbook): Shown {
  const cells = new Map<string, unknown>();
  const filled = univer.__getInjector().get(FormulaDataModel).getArrayFormulaCellData()[workbook.getId()];
  for (const sheet of workbook.getSheets()) {
    const { endRow, endColumn } = sheet.getDataRange().getRange();
    const height = Math.min(endRow + FILLED_BESIDE, sheet.getMaxRows());
    const width = Math.min(endColumn + FILLED_BESIDE, sheet.getMaxColumns());
    const all = sheet.getRange(0, 0, height, width);
    const beside = filled?.[sheet.getSheetId()];
    // The displayed values are always texts, so the stored ones are preferred.
    const written = all.getRawValues();
    for (const [row, line] of all.getValues().entries())
      for (const [column, seen] of line.entries()) {
        const value = written[row]?.[column] ?? beside?.[row]?.[column]?.v ?? seen;
        if (value !== null && value !== undefined && value !== "")
          cells.set(`${sheet.getSheetName()}!${cellAddress(row, column)}`, value);
      }
  }
  return cells;
}

/** If a formula has several errors, programs differ in which one they return. */
const isError = (value: unknown) => typeof value === "string" && /^#[A-Z/0]+[!?]?$/.test(value);

const plain = (value: unknown) =>
  typeof value === "string" ? value.replace(/\r\n?/g, "\n").trimEnd() : String(value ?? "");

export const isSame = (one: unknown, other: unknown) =>
  (isError(one) && isError(other)) ||
  (typeof one === "number" && typeof other === "number"
    ? Math.abs(one - other) <= 1e-9 * Math.max(1, Math.abs(one))
    : plain(one) === plain(other));

/** The formula without its references. */
const kindOf = (formula: string) => rewriteReferences(formula.toUpperCase(), { reference: () => "" });

const differing = (shown: Results, other: Results) =>
  new Map([...shown].filter(([cell, { value }]) => !other.has(cell) || !isSame(value, other.get(cell)?.value)));

/** LibreOffice stores a cell with an error value as a formula. */
const missing = (shown: Results, other: Results) =>
  [...other].filter(([cell, { formula }]) => !shown.has(cell) && !isError(formula.slice(1)));

/**
 * The kinds of formulas that differ between the programs in the original file. Their later differences aren't caused by
 * edits.
 */
export const kindsThatDiffer = (shown: Results, other: Results): ReadonlySet<string> =>
  new Set(
    [...differing(shown, other).values(), ...missing(shown, other).map(([, result]) => result)].map(({ formula }) =>
      kindOf(formula),
    ),
  );

/**
 * Whether a function gets a reference that was deleted. `COUNT(#REF!)` and `COUNTIF(A1:A9,#REF!)` return a number in
 * most spreadsheets, but an error in others.
 */
const looksForError = ({ formula }: Result, found: Result | undefined) =>
  isError(found?.value) && /(COUNT|(COUNT|SUM|AVERAGE|MAX|MIN)IFS?)\(.*#REF!/i.test(formula);

/** Whether the formula of a what-if table is an empty cell. Most spreadsheets then show 0, and LibreOffice nothing. */
const hasEmptyHead = ({ formula, value, sheetName }: Result, found: Result | undefined, other: Results) => {
  if (!found || !isWhatIfFormula(formula) || value !== 0 || found.value !== "") return false;
  const [head] = readFormulaReferences(found.formula);
  return head !== undefined && !other.has(`${sheetName}!${areaAddress(head.area)}`);
};

/**
 * Whether a cell is the formula of a what-if table that reads the table's input. LibreOffice leaves it with the last
 * value from the table.
 */
const isTriedHead = ({ formula, sheetName, row, column }: Result, shown: Results) =>
  [...shown.values()].some((table) => {
    if (table.sheetName !== sheetName || !isWhatIfFormula(table.formula)) return false;
    const areas = readFormulaReferences(table.formula).map(({ area }) => area);
    const [inputs, heads] = [areas.slice(0, -2), areas.slice(-2)];
    const readsInput = readFormulaReferences(formula).some(({ area }) =>
      inputs.some((input) => areaContains(area, input.startRow, input.startColumn)),
    );
    return readsInput && heads.some((head) => areaContains(head, row, column));
  });

/**
 * Describes the first difference. Formulas of the excused kinds are ignored, and so are those that depend on them.
 * Undefined if there is none.
 */
export function firstDifference(
  shown: Results,
  other: Results,
  excused: ReadonlySet<string> = new Set(),
): string | undefined {
  const differences = differing(shown, other);
  const readsAnother = ({ formula, sheetName, row, column }: Result) =>
    readFormulaReferences(formula).some(({ qualifier = sheetName, area }) =>
      Array.from(differences.values()).some(
        (one) =>
          one.sheetName.toLowerCase() === qualifier.toLowerCase() &&
          areaContains(area, one.row, one.column) &&
          !(one.sheetName === sheetName && one.row === row && one.column === column),
      ),
    );
  for (const [cell, result] of differences) {
    const { formula, value } = result;
    const found = other.get(cell);
    // A what-if table whose formula or inputs were deleted is saved as plain values.
    if (!found && isWhatIfFormula(formula)) continue;
    if (found && (excused.has(kindOf(formula)) || looksForError(result, found) || readsAnother(result))) continue;
    if (hasEmptyHead(result, found, other) || isTriedHead(result, shown)) continue;
    return `${cell} ${formula}: ${JSON.stringify(value)} is shown, and ${found?.formula ?? "no formula"} gives ${JSON.stringify(found?.value)}`;
  }
  for (const [cell, { formula }] of missing(shown, other))
    if (!excused.has(kindOf(formula))) return `${cell} ${formula} is only in the file`;
  return undefined;
}
