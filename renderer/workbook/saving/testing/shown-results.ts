/** What the formulas of a workbook give in the grid, and what a saved file gives when it is computed from the beginning. */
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

/** By sheet and cell. */
export type Results = ReadonlyMap<string, Result>;

export const resultNamed = (result: Result): readonly [name: string, Result] => [
  `${result.sheetName}!${cellAddress(result.row, result.column)}`,
  result,
];

/** The engine begins a moment after a change, and not after each. */
const QUIET_MS = 150;

export interface Calculation {
  /** Resolves once nothing is left to compute. */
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

/** All that stands in cells, by sheet and cell, with what formulas fill beside them. */
export type Shown = ReadonlyMap<string, unknown>;

/** How far formulas reach beyond the last cell that was written. */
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
    // As people see them, numbers are texts.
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

/** Which of several errors is told differs between programs. */
const isError = (value: unknown) => typeof value === "string" && /^#[A-Z/0]+[!?]?$/.test(value);

const plain = (value: unknown) =>
  typeof value === "string" ? value.replace(/\r\n?/g, "\n").trimEnd() : String(value ?? "");

export const isSame = (one: unknown, other: unknown) =>
  (isError(one) && isError(other)) ||
  (typeof one === "number" && typeof other === "number"
    ? Math.abs(one - other) <= 1e-9 * Math.max(1, Math.abs(one))
    : plain(one) === plain(other));

/** What a formula computes, whatever cells it reads. */
const kindOf = (formula: string) => rewriteReferences(formula.toUpperCase(), { reference: () => "" });

const differing = (shown: Results, other: Results) =>
  new Map([...shown].filter(([cell, { value }]) => !other.has(cell) || !isSame(value, other.get(cell)?.value)));

/** LibreOffice writes an error that a cell holds without any formula as one. */
const missing = (shown: Results, other: Results) =>
  [...other].filter(([cell, { formula }]) => !shown.has(cell) && !isError(formula.slice(1)));

/** What another program computes otherwise from the start, or writes as a formula of its own: it isn't the edits. */
export const kindsThatDiffer = (shown: Results, other: Results): ReadonlySet<string> =>
  new Set(
    [...differing(shown, other).values(), ...missing(shown, other).map(([, result]) => result)].map(({ formula }) =>
      kindOf(formula),
    ),
  );

/** `COUNT(#REF!)` and `COUNTIF(A1:A9,#REF!)` count in the programs that files mostly come from, and are errors in others. */
const looksForError = ({ formula }: Result, found: Result | undefined) =>
  isError(found?.value) && /(COUNT|(COUNT|SUM|AVERAGE|MAX|MIN)IFS?)\(.*#REF!/i.test(formula);

/** In the programs that files mostly come from, a what-if table gives 0 where its head is empty. In LibreOffice, nothing. */
const hasEmptyHead = ({ formula, value, sheetName }: Result, found: Result | undefined, other: Results) => {
  if (!found || !isWhatIfFormula(formula) || value !== 0 || found.value !== "") return false;
  const [head] = readFormulaReferences(found.formula);
  return head !== undefined && !other.has(`${sheetName}!${areaAddress(head.area)}`);
};

/** LibreOffice leaves a head that reads an input of its own what-if table with the last value that was tried there. */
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

/** Undefined where all are the same, but for formulas of these kinds, and what reads them. */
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
    // A what-if table that has lost its heads or inputs is saved as what it shows.
    if (!found && isWhatIfFormula(formula)) continue;
    if (found && (excused.has(kindOf(formula)) || looksForError(result, found) || readsAnother(result))) continue;
    if (hasEmptyHead(result, found, other) || isTriedHead(result, shown)) continue;
    return `${cell} ${formula}: ${JSON.stringify(value)} is shown, and ${found?.formula ?? "no formula"} gives ${JSON.stringify(found?.value)}`;
  }
  for (const [cell, { formula }] of missing(shown, other))
    if (!excused.has(kindOf(formula))) return `${cell} ${formula} is only in the file`;
  return undefined;
}
