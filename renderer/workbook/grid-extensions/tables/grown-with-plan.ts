/** Tables and totals take in what agents write next to them, as they do with people, and the agents hear of it. */
import type { ICellData, ObjectMatrix } from "@univerjs/core";
import { type ISetRangeValuesMutationParams, SetRangeValuesMutation } from "@univerjs/sheets";
import type { FWorkbook } from "@univerjs/sheets/facade";
import { areaAddress, cellAddress, cellArea, isSameArea } from "../../../../shared/workbook/index.ts";
import { tablesOf } from "../../formulas/index.ts";
import { type GridRuntime, historyOf, targetOf } from "../../grid/index.ts";
import { mapAreaToCurrent } from "../../journal/index.ts";
import type { LazyWorkbook } from "../../view/index.ts";
import { type WritingStep, writeAlong } from "./writing-steps.ts";

export function noteGrownTable({ flags, grownWithPlan }: LazyWorkbook, table: string): void {
  if (flags.appliesPlan) grownWithPlan.push({ table });
}

/** The cells of the totals that have grown with the plan, where they are now. */
const grownTotals = ({ grownWithPlan, editJournal }: LazyWorkbook) =>
  grownWithPlan.flatMap((grown) => {
    if ("table" in grown) return [];
    const later = (editJournal.structuralOps.get(grown.sheetId) ?? []).slice(grown.moves);
    const area = mapAreaToCurrent(later, grown.area);
    return area ? { sheetId: grown.sheetId, area } : [];
  });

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

/** Writes totals that have taken in new records or columns. */
export function writeTotals(runtime: GridRuntime, writing: WritingStep, totals: ObjectMatrix<ICellData>): void {
  const { sheet, state } = writing;
  writeAlong(runtime, writing, totals);
  if (!state?.flags.appliesPlan) return;
  const sheetId = sheet.getSheetId();
  const moves = state.editJournal.structuralOps.get(sheetId)?.length ?? 0;
  totals.forValue((row, column) => {
    state.grownWithPlan.push({ sheetId, area: cellArea(row, column), moves });
  });
}

/** What the agent is told of the tables and totals that have grown with its plan. */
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
