/**
 * Extends tables and totals by the cells that agents write next to them, as for people, and reports this to the agents.
 */
import type { ICellData, ObjectMatrix } from "@univerjs/core";
import { type ISetRangeValuesMutationParams, SetRangeValuesMutation } from "@univerjs/sheets";
import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import { areaAddress, areaContains, cellAddress, cellArea, isSameArea } from "../../../../shared/workbook/index.ts";
import { areLikeRecords, cellsInRow, kindAt, namesTotals, tablesOf } from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, hasContent, historyOf, targetOf } from "../../grid/index.ts";
import { mapAreaToCurrent } from "../../journal/index.ts";
import type { LazyWorkbook, PlanCell, Ref } from "../../view/index.ts";
import { contentAt, followAllWriting, type WritingStep, writeAlong, writtenLines } from "./writing-steps.ts";

export function noteGrownTable({ flags, grownWithPlan }: LazyWorkbook, table: string): void {
  if (flags.appliesPlan) grownWithPlan.push({ table });
}

/** The current positions of the cells that the plan has written. */
const currentCells = ({ editJournal }: LazyWorkbook, cells: readonly PlanCell[]) =>
  cells.flatMap(({ sheetId, area: before, moves }) => {
    const area = mapAreaToCurrent((editJournal.structuralOps.get(sheetId) ?? []).slice(moves), before);
    return area ? { sheetId, area } : [];
  });

const grownTotals = (state: LazyWorkbook) =>
  currentCells(
    state,
    state.grownWithPlan.flatMap((grown) => ("table" in grown ? [] : grown)),
  );

const movesOn = ({ editJournal }: LazyWorkbook, sheetId: string) => editJournal.structuralOps.get(sheetId)?.length ?? 0;

/**
 * Records where plans add records to lists, since references that end right above these don't include them. Writing
 * over a table's totals counts as adding a record, too.
 */
export function noteAddedCells(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  return followAllWriting(runtime, lazyWorkbookRef, ({ step, sheet, state }) => {
    if (!state?.flags.appliesPlan) return;
    const sheetId = sheet.getSheetId();
    const moves = movesOn(state, sheetId);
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
          state.addedWithPlan.push({ sheetId, area: { ...cellArea(row, column), endRow }, moves });
        }
  });
}

/** The records that the plan has added to lists, by the cells of their first row. */
export function recordsAddedWithPlan(workbook: FWorkbook, state: LazyWorkbook) {
  return currentCells(state, state.addedWithPlan).flatMap(
    ({ sheetId, area: { startRow: row, startColumn: column } }) => {
      const sheet = workbook.getSheetBySheetId(sheetId);
      const isRecord =
        sheet && areLikeRecords(sheet, cellArea(row, column)) && !namesTotals(Object.values(cellsInRow(sheet, row)));
      return isRecord ? { sheetName: sheet.getSheetName(), row, column } : [];
    },
  );
}

/** The amounts that the plan has added right beside others, as those of a further month, by their cells. */
export function amountsAddedBeside(workbook: FWorkbook, state: LazyWorkbook) {
  const known = new Set<string>();
  return currentCells(state, state.addedWithPlan).flatMap(({ sheetId, area: { startRow, startColumn: column } }) => {
    const sheet = workbook.getSheetBySheetId(sheetId);
    const found: { sheet: FWorksheet; row: number; column: number }[] = [];
    if (!sheet || column === 0) return found;
    for (let row = startRow; hasContent(sheet.getSheet().getCellRaw(row, column)); row++) {
      const place = `${sheetId}!${row},${column}`;
      if (known.has(place)) break;
      known.add(place);
      const kind = kindAt(sheet, row, column);
      if (kind !== "text" && kind === kindAt(sheet, row, column - 1)) found.push({ sheet, row, column });
    }
    return found;
  });
}

/**
 * The amounts that the plan has added right above earlier ones, by their cells. A year above amounts that are new, too,
 * is the heading of these.
 */
export function amountsAddedAbove(workbook: FWorkbook, state: LazyWorkbook) {
  const added = currentCells(state, state.addedWithPlan);
  const keyOf = (sheetId: string, row: number, column: number) => `${sheetId}!${cellAddress(row, column)}`;
  const firsts = new Set(added.map(({ sheetId, area }) => keyOf(sheetId, area.startRow, area.startColumn)));
  return added.flatMap(({ sheetId, area: { endRow: row, startColumn: column } }) => {
    const sheet = workbook.getSheetBySheetId(sheetId);
    const isAmount = (at: number) => typeof sheet?.getSheet().getCellRaw(at, column)?.v === "number";
    const isAbove = !firsts.has(keyOf(sheetId, row + 1, column)) && isAmount(row) && isAmount(row + 1);
    return sheet && isAbove ? { sheetName: sheet.getSheetName(), row, column } : [];
  });
}

/** Whether the plan that is being applied has written this formula itself. Then it means the cells that it names. */
export function isOfPlan(runtime: GridRuntime, { sheet, state }: WritingStep, row: number, column: number): boolean {
  if (!state?.flags.appliesPlan) return false;
  const { unitId, subUnitId: sheetId } = targetOf(sheet);
  const cell = cellArea(row, column);
  if (grownTotals(state).some((total) => total.sheetId === sheetId && isSameArea(total.area, cell))) return false;
  const mutations = historyOf(runtime)
    .gathered(unitId)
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
  const sheetId = sheet.getSheetId();
  const moves = movesOn(state, sheetId);
  totals.forValue((row, column) => {
    state.grownWithPlan.push({ sheetId, area: cellArea(row, column), moves });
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
