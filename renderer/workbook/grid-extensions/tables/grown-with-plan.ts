/**
 * Extends tables and totals by the cells that agents write next to them, as for people, and reports this to the agents.
 */
import type { ICellData, ObjectMatrix } from "@univerjs/core";
import { type ISetRangeValuesMutationParams, SetRangeValuesMutation } from "@univerjs/sheets";
import type { FWorkbook } from "@univerjs/sheets/facade";
import { areaAddress, areaContains, cellAddress, cellArea, isSameArea } from "../../../../shared/workbook/index.ts";
import { areLikeRecords, cellsInRow, kindAt, namesTotals, tablesOf } from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, historyOf, targetOf } from "../../grid/index.ts";
import { currentArea, type EarlierArea, keepArea } from "../../journal/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { contentAt, followAllWriting, type WritingStep, writeAlong, writtenLines } from "./writing-steps.ts";

export function noteGrownTable({ flags, grownWithPlan }: LazyWorkbook, table: string): void {
  if (flags.appliesPlan) grownWithPlan.push({ table });
}

/** The current positions of the cells that the plan has written. */
const currentCells = ({ editJournal }: LazyWorkbook, cells: readonly EarlierArea[]) =>
  cells.flatMap((earlier) => {
    const area = currentArea(editJournal, earlier);
    return area ? { sheetId: earlier.sheetId, area } : [];
  });

const grownTotals = (state: LazyWorkbook) =>
  currentCells(
    state,
    state.grownWithPlan.flatMap((grown) => ("table" in grown ? [] : grown)),
  );

/**
 * Records where plans add records to lists, since references that end right above these don't include them. Writing
 * over a table's totals counts as adding a record, too.
 */
export function noteAddedCells(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  return followAllWriting(runtime, lazyWorkbookRef, ({ step, sheet, state }) => {
    if (!state?.flags.appliesPlan) return;
    const sheetId = sheet.getSheetId();
    const written = writtenLines(step.redoMutations, sheetId);
    const before = writtenLines(step.undoMutations, sheetId);
    const tables = tablesOf(state).filter(({ sheetName }) => sheetName === sheet.getSheetName());
    const isTotal = (row: number, column: number) =>
      tables.some(({ area, totalsRows }) => row > area.endRow - totalsRows && areaContains(area, row, column));
    const isAdded = (row: number, column: number) =>
      contentAt(written, row, column) !== undefined && (!contentAt(before, row, column) || isTotal(row, column));
    for (const [row, lines] of written)
      for (const column of new Set(lines.flatMap((line) => Object.keys(line).map(Number))))
        if (isAdded(row, column) && !isAdded(row - 1, column)) {
          let endRow = row;
          while (isAdded(endRow + 1, column)) endRow++;
          state.addedWithPlan.push(keepArea(state.editJournal, sheetId, { ...cellArea(row, column), endRow }));
        }
  });
}

/** A cell that a plan has added to a list: a record below or above the others, or an amount to the right of others. */
export interface AddedCell {
  readonly sheetName: string;
  readonly row: number;
  readonly column: number;
  readonly side: "below" | "above" | "right";
}

/** The cells that the plan has added next to others. Of several records, only the one that is next to them. */
export function cellsAddedWithPlan(workbook: FWorkbook, state: LazyWorkbook): AddedCell[] {
  const added = currentCells(state, state.addedWithPlan);
  const keyOf = (sheetId: string, row: number, column: number) => `${sheetId}!${cellAddress(row, column)}`;
  const firsts = new Set(added.map(({ sheetId, area }) => keyOf(sheetId, area.startRow, area.startColumn)));
  return added.flatMap(({ sheetId, area: { startRow, endRow, startColumn: column } }) => {
    const sheet = workbook.getSheetBySheetId(sheetId);
    if (!sheet) return [];
    const found: AddedCell[] = [];
    const add = (row: number, side: AddedCell["side"]) =>
      found.push({ sheetName: sheet.getSheetName(), row, column, side });
    if (areLikeRecords(sheet, cellArea(startRow, column)) && !namesTotals(Object.values(cellsInRow(sheet, startRow))))
      add(startRow, "below");
    // A year above amounts that are new, too, is the heading of these.
    const isAmount = (row: number) => typeof sheet.getSheet().getCellRaw(row, column)?.v === "number";
    if (!firsts.has(keyOf(sheetId, endRow + 1, column)) && isAmount(endRow) && isAmount(endRow + 1))
      add(endRow, "above");
    for (let row = startRow; row <= endRow; row++) {
      const kind = kindAt(sheet, row, column);
      if (kind !== "text" && kind === kindAt(sheet, row, column - 1)) add(row, "right");
    }
    return found;
  });
}

/** Whether the plan that is being applied has written this formula itself. Then it means the cells that it names. */
export function isOfPlan(runtime: GridRuntime, { sheet, state }: WritingStep, row: number, column: number): boolean {
  if (!state?.flags.appliesPlan) return false;
  const { unitId, subUnitId: sheetId } = targetOf(sheet);
  const cell = cellArea(row, column);
  if (grownTotals(state).some((total) => total.sheetId === sheetId && isSameArea(total.area, cell))) return false;
  const mutations = historyOf(runtime)
    .stepsBeingJoined(unitId)
    .flatMap(({ redoMutations }) => redoMutations);
  return mutations.some(({ id, params }) => {
    if (id !== SetRangeValuesMutation.id) return false;
    const { subUnitId, cellValue } = params as ISetRangeValuesMutationParams;
    return subUnitId === sheetId && Boolean(cellValue?.[row]?.[column]?.f);
  });
}

/** Writes totals that were extended by new records or columns. */
export function writeTotals(runtime: GridRuntime, writing: WritingStep, totals: ObjectMatrix<ICellData>): void {
  const { sheet, state } = writing;
  writeAlong(runtime, writing, totals);
  if (!state?.flags.appliesPlan) return;
  totals.forValue((row, column) => {
    state.grownWithPlan.push(keepArea(state.editJournal, sheet.getSheetId(), cellArea(row, column)));
  });
}

/** The text for the agent about tables and totals that were extended by its plan. */
export function describeGrownWithPlan(workbook: FWorkbook, state: LazyWorkbook): string[] {
  const names = new Set(state.grownWithPlan.flatMap((grown) => ("table" in grown ? grown.table : [])));
  const tables = tablesOf(state).flatMap(({ name, sheetName, area }) =>
    names.has(name) ? `${name} is ${sheetName}!${areaAddress(area)}` : [],
  );
  const totals = grownTotals(state).flatMap(({ sheetId, area: { startRow, startColumn } }) => {
    const sheet = workbook.getSheetBySheetId(sheetId);
    const formula = sheet?.getRange(startRow, startColumn).getFormula();
    return formula ? `${sheet?.getSheetName()}!${cellAddress(startRow, startColumn)} is ${formula}` : [];
  });
  const grown = [...tables, ...new Set(totals)];
  return grown.length > 0 ? [`These took in the cells that were written next to them: ${grown.join("; ")}`] : [];
}
