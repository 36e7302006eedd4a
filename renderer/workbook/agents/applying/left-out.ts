/**
 * Finds references that end directly before new records or sheets, and so don't include them. The agent is warned about
 * these.
 */
import { getOrCreate } from "../../../../shared/index.ts";
import { areaAddress, areaContains, type CellArea } from "../../../../shared/workbook/index.ts";
import { readFormulaReferences, sheetNameMatches } from "../../../../xlsx-runtime/formulas/index.ts";
import { shownVisuals } from "../../drawings/index.ts";
import { seenNames } from "../../features/index.ts";
import { type FormulaCell, formulaCellsOf, tablesOf } from "../../formulas/index.ts";
import { amountsAddedAbove, recordsAddedWithPlan } from "../../grid-extensions/index.ts";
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

const referencesOf = (formula: string, place: FormulaCell | undefined) =>
  readFormulaReferences(formula).map(({ qualifier = place?.sheetName ?? "", area }) => ({ qualifier, area }));

/** Running totals and moving averages are meant to begin or end at their own record. */
const isOfRecord = (place: FormulaCell | undefined, qualifier: string, { startRow, endRow }: CellArea) =>
  place !== undefined && sheetNameMatches(qualifier, place.sheetName) && place.row >= startRow && place.row <= endRow;

function besideRecords(target: PlanTarget): string[] {
  const columns = new Map<number, { sheetName: string; column: number }[]>();
  for (const { row, ...cell } of recordsAddedWithPlan(target.workbook, target.state))
    getOrCreate(columns, row, () => []).push(cell);
  if (columns.size === 0) return [];
  return referring(target, (formula, place) => {
    const references = referencesOf(formula, place);
    return references.some(({ qualifier, area }) => {
      if (area.startRow === area.endRow) return false;
      const row = area.endRow + 1;
      return (
        !isOfRecord(place, qualifier, area) &&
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
    return references.some(({ qualifier, area }) =>
      added.some(
        ({ sheetName, row, column }) =>
          row === area.startRow - 1 &&
          area.endRow > area.startRow &&
          column >= area.startColumn &&
          column <= area.endColumn &&
          sheetNameMatches(qualifier, sheetName) &&
          !isOfRecord(place, qualifier, area),
      ),
    );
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
    besideSheets(target),
    "These cover several sheets, but not the new one beside them. Extend those that should cover it",
  ),
];
