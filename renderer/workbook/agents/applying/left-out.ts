/**
 * Finds references that end directly before new records, columns or sheets, and so don't include them. The agent is
 * warned about these.
 */
import { getOrCreate } from "../../../../shared/index.ts";
import { areaAddress, areaContains, areaHolds, type CellArea, cellCountOf } from "../../../../shared/workbook/index.ts";
import { cornersOf, readFormulaReferences, sheetNameMatches } from "../../../../xlsx-runtime/formulas/index.ts";
import { shownVisuals } from "../../drawings/index.ts";
import { seenNames } from "../../features/index.ts";
import { type FormulaCell, formulaCellsOf, tablesOf } from "../../formulas/index.ts";
import { type AddedCell, cellsAddedWithPlan } from "../../grid-extensions/index.ts";
import type { PlanTarget } from "../../plans/index.ts";
import { chartLabel, formulaLabels, warningsOf } from "./warnings.ts";

interface Reference {
  /** The name of the sheet, or of the first and the last one, as in "Jan:Mar". */
  readonly qualifier: string;
  readonly area: CellArea;
  readonly body: string;
}

const referencesOf = (formula: string, sheetName = ""): Reference[] =>
  readFormulaReferences(formula).map(({ qualifier = sheetName, ...read }) => ({ qualifier, ...read }));

/** A formula in a cell, a name or a chart. */
interface Reader {
  readonly references: readonly Reference[];
  readonly cell?: FormulaCell;
  /** The text for the agent about a name or a chart. */
  readonly label?: string;
}

function readersIn({ runtime, workbook, state }: PlanTarget): Reader[] {
  const cells = formulaCellsOf(runtime, workbook, (formula) => formula.includes(":"));
  const names = seenNames(runtime, workbook).map((name) => [name.getName(), name.getFormulaOrRefString()] as const);
  const charts = workbook.getSheets().flatMap((sheet) =>
    shownVisuals(state, sheet.getSheetId()).map((visual) => ({
      references: visual.chart?.series.flatMap(({ valuesRef = "" }) => referencesOf(valuesRef)) ?? [],
      label: chartLabel(visual, sheet.getSheetName()),
    })),
  );
  return [
    ...cells.map((cell) => ({ references: referencesOf(cell.formula, cell.sheetName), cell })),
    ...names.map(([name, text]) => ({ references: referencesOf(text), label: `the name ${name}: ${text}` })),
    ...charts,
  ];
}

const warningsAbout = (readers: readonly Reader[], problem: string) =>
  warningsOf(
    [...formulaLabels(readers.flatMap(({ cell }) => cell ?? [])), ...readers.flatMap(({ label }) => label ?? [])],
    problem,
  );

const isRow = ({ startRow, endRow }: CellArea) => startRow === endRow;

/**
 * Running totals and moving averages are meant to begin or end at their own record or column. A range that is fixed at
 * both ends is the same for all records, as in a rank or a share of the total.
 */
function isRunning(cell: FormulaCell | undefined, { qualifier, area, body }: Reference): boolean {
  if (!cell || !sheetNameMatches(qualifier, cell.sheetName)) return false;
  if (cornersOf(body).every(({ fixedRow, fixedColumn }) => (isRow(area) ? fixedColumn : fixedRow))) return false;
  if (!isRow(area)) return cell.row >= area.startRow && cell.row <= area.endRow;
  // A total of the columns before its own ends right before it.
  return cell.column >= area.startColumn && cell.column <= area.endColumn + 1;
}

/**
 * The sides on which cells are added to a list, the distance from there to the list's own cells, and how references end
 * that leave them out.
 */
const SIDES = [
  { side: "below", rows: -1, columns: 0, ending: "These end right above the records" },
  { side: "above", rows: 1, columns: 0, ending: "These begin right below the records" },
  { side: "right", rows: 0, columns: -1, ending: "These end right before the columns" },
] as const;

/** Finds ranges that include the cell next to a new one, but not the new one. */
function besideAdded(
  { workbook }: PlanTarget,
  added: readonly AddedCell[],
  readers: readonly Reader[],
  { side, rows, columns }: (typeof SIDES)[number],
): Reader[] {
  const byRowBeside = new Map<number, AddedCell[]>();
  for (const cell of added) if (cell.side === side) getOrCreate(byRowBeside, cell.row + rows, () => []).push(cell);
  // The new cell may itself be a total of the others.
  const isTotal = ({ sheetName, row, column }: AddedCell, area: CellArea) =>
    readFormulaReferences(workbook.getSheetByName(sheetName)?.getRange(row, column).getFormula() ?? "").some((read) =>
      areaHolds(read.area, area),
    );
  const leavesOut = ({ cell, references }: Reader, reference: Reference) => {
    const { qualifier, area } = reference;
    if (isRow(area) !== (side === "right") || cellCountOf(area) === 1) return false;
    const isRead = ({ row, column }: AddedCell) =>
      references.some((other) => other.qualifier === qualifier && areaContains(other.area, row, column));
    return [area.startRow, area.endRow]
      .flatMap((row) => byRowBeside.get(row) ?? [])
      .some(
        (one) =>
          areaContains(area, one.row + rows, one.column + columns) &&
          sheetNameMatches(qualifier, one.sheetName) &&
          !isRunning(cell, reference) &&
          !isRead(one) &&
          !isTotal(one, area),
      );
  };
  return readers.filter((reader) => reader.references.some((reference) => leavesOut(reader, reference)));
}

/** Finds references to several sheets, such as all months, that a new sheet is adjacent to. */
function besideSheets({ workbook }: PlanTarget, added: readonly string[], readers: readonly Reader[]): Reader[] {
  const sheets = workbook.getSheets();
  const isNew = (at: number) => added.includes(sheets[at]?.getSheetId() ?? "");
  const isBeside = (name: string, step: 1 | -1) =>
    sheets.some((sheet, at) => sheetNameMatches(name, sheet.getSheetName()) && !isNew(at) && isNew(at + step));
  return readers.filter(({ references }) =>
    references.some(({ qualifier }) => {
      const [first = "", last] = qualifier.split(":");
      return last !== undefined && (isBeside(first, -1) || isBeside(last, 1));
    }),
  );
}

/** Finds rows with totals that were overwritten by a record. The totals in other columns don't include it. */
function overTotals({ state }: PlanTarget, added: readonly AddedCell[]): string[] {
  const records = added.filter(({ side }) => side === "below");
  return tablesOf(state).flatMap(({ name, sheetName, area, totalsRows }) => {
    const totals = { ...area, startRow: area.endRow - totalsRows + 1 };
    const isWritten = records.some(
      (record) => sheetNameMatches(record.sheetName, sheetName) && areaContains(totals, record.row, record.column),
    );
    return isWritten ? `${name} in ${sheetName}!${areaAddress(totals)}` : [];
  });
}

/** Called after the plan has been carried out. */
export function leftOutWarnings(target: PlanTarget): string[] {
  const added = cellsAddedWithPlan(target.workbook, target.state);
  const sheets = target.created.flatMap(({ op, id }) => (/^(add|duplicate)_sheet$/.test(op) ? id : []));
  if (added.length + sheets.length === 0) return [];
  const readers = readersIn(target);
  return [
    ...warningsOf(
      overTotals(target, added),
      "You wrote a record into the totals row of a table, which doesn't count it there. Put the totals back, insert a row above them, and write the record into that",
    ),
    ...SIDES.flatMap((side) =>
      warningsAbout(
        besideAdded(target, added, readers, side),
        `${side.ending} that you added, and leave them out. Extend those that should cover them`,
      ),
    ),
    ...warningsAbout(
      besideSheets(target, sheets, readers),
      "These cover several sheets, but not the new one beside them. Extend those that should cover it",
    ),
  ];
}
