/**
 * Finds references that end directly before new records or sheets, and so don't include them. The agent is warned about
 * these.
 */
import { getOrCreate } from "../../../../shared/index.ts";
import { areaAddress, areaContains, type CellArea } from "../../../../shared/workbook/index.ts";
import { cornersOf, readFormulaReferences, sheetNameMatches } from "../../../../xlsx-runtime/formulas/index.ts";
import { shownVisuals } from "../../drawings/index.ts";
import { seenNames } from "../../features/index.ts";
import { type FormulaCell, formulaCellsOf, tablesOf } from "../../formulas/index.ts";
import { amountsAddedAbove, amountsAddedBeside, recordsAddedWithPlan } from "../../grid-extensions/index.ts";
import type { PlanTarget } from "../../plans/index.ts";
import { labelOf, told } from "./warnings.ts";

type IsMeant = (formula: string, place?: FormulaCell) => boolean;

/** The formulas, names and charts with such references, each with the text for the agent. */
function referring({ runtime, workbook, state }: PlanTarget, isMeant: IsMeant): string[] {
  const cells = formulaCellsOf(runtime, workbook, (formula) => formula.includes(":"));
  const names = seenNames(runtime, workbook).filter((name) => isMeant(name.getFormulaOrRefString()));
  const charts = workbook.getSheets().flatMap((sheet) =>
    shownVisuals(state, sheet.getSheetId()).flatMap(({ id, chart, name }) => {
      const isFound = chart?.series.some(({ valuesRef }) => valuesRef && isMeant(valuesRef));
      return isFound ? `the chart "${chart?.title || name || id}" on ${sheet.getSheetName()}` : [];
    }),
  );
  return [
    ...cells.filter((cell) => isMeant(cell.formula, cell)).map(labelOf),
    ...names.map((name) => `the name ${name.getName()}: ${name.getFormulaOrRefString()}`),
    ...charts,
  ];
}

/** Finds rows with totals that were overwritten by a record. The totals in other columns don't include it. */
function overTotals({ workbook, state }: PlanTarget): string[] {
  const records = recordsAddedWithPlan(workbook, state);
  return tablesOf(state).flatMap(({ name, sheetName, area, totalsRows }) => {
    const totals = { ...area, startRow: area.endRow - totalsRows + 1 };
    const isWritten = records.some(
      (record) => sheetNameMatches(record.sheetName, sheetName) && areaContains(totals, record.row, record.column),
    );
    return isWritten ? `${name} in ${sheetName}!${areaAddress(totals)}` : [];
  });
}

interface Reference {
  readonly qualifier: string;
  readonly area: CellArea;
  readonly body: string;
}

const referencesOf = (formula: string, place: FormulaCell | undefined): Reference[] =>
  readFormulaReferences(formula).map(({ qualifier = place?.sheetName ?? "", ...read }) => ({ qualifier, ...read }));

/**
 * Running totals and moving averages are meant to begin or end at their own record or column. A range that is fixed at
 * both ends is the same for all records, as in a rank or a share of the total.
 */
function isRunning(place: FormulaCell | undefined, { qualifier, area, body }: Reference, line: "row" | "column") {
  if (!place || !sheetNameMatches(qualifier, place.sheetName)) return false;
  const isFixed = cornersOf(body).every((corner) => (line === "row" ? corner.fixedRow : corner.fixedColumn));
  if (isFixed) return false;
  if (line === "row") return place.row >= area.startRow && place.row <= area.endRow;
  // A total of the columns before its own ends right before it.
  return place.column >= area.startColumn && place.column <= area.endColumn + 1;
}

function besideRecords(target: PlanTarget): string[] {
  const columns = new Map<number, { sheetName: string; column: number }[]>();
  for (const { row, ...cell } of recordsAddedWithPlan(target.workbook, target.state))
    getOrCreate(columns, row, () => []).push(cell);
  if (columns.size === 0) return [];
  return referring(target, (formula, place) => {
    const references = referencesOf(formula, place);
    return references.some((reference) => {
      const { qualifier, area } = reference;
      if (area.startRow === area.endRow) return false;
      const row = area.endRow + 1;
      return (
        !isRunning(place, reference, "row") &&
        columns.get(row)?.some(
          ({ sheetName, column }) =>
            column >= area.startColumn &&
            column <= area.endColumn &&
            sheetNameMatches(qualifier, sheetName) &&
            // The following cells may be included by another reference.
            !references.some((other) => other.qualifier === qualifier && areaContains(other.area, row, column)),
        )
      );
    });
  });
}

/** Finds references that begin right below new records, as where the newest is put in below the headings. */
function belowRecords(target: PlanTarget): string[] {
  const added = amountsAddedAbove(target.workbook, target.state);
  if (added.length === 0) return [];
  return referring(target, (formula, place) => {
    const references = referencesOf(formula, place);
    return references.some((reference) => {
      const { qualifier, area } = reference;
      return added.some(
        ({ sheetName, row, column }) =>
          row === area.startRow - 1 &&
          area.endRow > area.startRow &&
          column >= area.startColumn &&
          column <= area.endColumn &&
          sheetNameMatches(qualifier, sheetName) &&
          !isRunning(place, reference, "row"),
      );
    });
  });
}

/** Finds references to a part of a row that end right before new amounts, as where a month comes after the others. */
function besideColumns(target: PlanTarget): string[] {
  const cellAt = (sheetName: string, row: number, column: number) => `${sheetName.toLowerCase()}!${row},${column}`;
  const added = new Map(
    amountsAddedBeside(target.workbook, target.state).map(({ sheet, row, column }) => [
      cellAt(sheet.getSheetName(), row, column),
      () => sheet.getRange(row, column).getFormula(),
    ]),
  );
  if (added.size === 0) return [];
  return referring(target, (formula, place) => {
    const references = referencesOf(formula, place);
    return references.some((reference) => {
      const { qualifier, area } = reference;
      const { startRow: row, startColumn, endColumn } = area;
      const next = endColumn + 1;
      const formulaOf = added.get(cellAt(qualifier, row, next));
      if (!formulaOf || area.endRow > row || startColumn === endColumn) return false;
      if (isRunning(place, reference, "column")) return false;
      const isRead = references.some((other) => other.qualifier === qualifier && areaContains(other.area, row, next));
      // The new cell may itself be a total of the others.
      const isTotal = readFormulaReferences(formulaOf()).some(
        ({ area: read }) => areaContains(read, row, startColumn) && areaContains(read, row, endColumn),
      );
      return !isRead && !isTotal;
    });
  });
}

/** Finds references to several sheets, such as all months, that a new sheet is adjacent to. */
function besideSheets(target: PlanTarget): string[] {
  const added = new Set(target.created.flatMap(({ op, id }) => (/^(add|duplicate)_sheet$/.test(op) ? id : [])));
  const sheets = target.workbook.getSheets();
  const isNew = (at: number) => added.has(sheets[at]?.getSheetId() ?? "");
  const nameAt = (at: number) => sheets[at]?.getSheetName() ?? "";
  const lasts = sheets.flatMap((_, at) => (!isNew(at) && isNew(at + 1) ? nameAt(at) : []));
  const firsts = sheets.flatMap((_, at) => (!isNew(at) && isNew(at - 1) ? nameAt(at) : []));
  if (lasts.length + firsts.length === 0) return [];
  return referring(target, (formula) =>
    readFormulaReferences(formula).some(({ qualifier }) => {
      const [first = "", last] = qualifier?.split(":") ?? [];
      return (
        last !== undefined &&
        (lasts.some((name) => sheetNameMatches(last, name)) || firsts.some((name) => sheetNameMatches(first, name)))
      );
    }),
  );
}

/** Called after the plan has been carried out. */
export const leftOut = (target: PlanTarget): string[] => [
  ...told(
    overTotals(target),
    "You wrote a record into the totals row of a table, which doesn't count it there. Put the totals back, insert a row above them, and write the record into that",
  ),
  ...told(
    besideRecords(target),
    "These end right above the records that you added, and leave them out. Extend those that should cover them",
  ),
  ...told(
    belowRecords(target),
    "These begin right below the records that you added, and leave them out. Extend those that should cover them",
  ),
  ...told(
    besideColumns(target),
    "These end right before the columns that you added, and leave them out. Extend those that should cover them",
  ),
  ...told(
    besideSheets(target),
    "These cover several sheets, but not the new one beside them. Extend those that should cover it",
  ),
];
