/** Finds out whether a mutation of the grid changes something that is protected. */
import type { IRange, Workbook, Worksheet } from "@univerjs/core";
import {
  AddDataValidationMutation,
  RemoveDataValidationMutation,
  UpdateDataValidationMutation,
} from "@univerjs/data-validation";
import {
  AddWorksheetMergeMutation,
  type IAddMergeCommandParams,
  type IMoveRangeMutationParams,
  InsertColMutation,
  InsertRowMutation,
  InsertSheetMutation,
  type IRemoveNumfmtMutationParams,
  type IReorderRangeMutationParams,
  type ISetNumfmtMutationParams,
  type ISetRangeValuesMutationParams,
  MoveColsMutation,
  MoveRangeMutation,
  MoveRowsMutation,
  RemoveColMutation,
  RemoveNumfmtMutation,
  RemoveRowMutation,
  RemoveSheetMutation,
  RemoveWorksheetMergeMutation,
  ReorderRangeMutation,
  SetColDataMutation,
  SetColHiddenMutation,
  SetColVisibleMutation,
  SetNumfmtMutation,
  SetRangeValuesMutation,
  SetRowDataMutation,
  SetRowHiddenMutation,
  SetRowVisibleMutation,
  SetWorksheetColWidthMutation,
  SetWorksheetHideMutation,
  SetWorksheetNameMutation,
  SetWorksheetOrderMutation,
  SetWorksheetRowHeightMutation,
  SetWorksheetRowIsAutoHeightMutation,
} from "@univerjs/sheets";
import {
  AddConditionalRuleMutation,
  DeleteConditionalRuleMutation,
  MoveConditionalRuleMutation,
  SetConditionalRuleMutation,
} from "@univerjs/sheets-conditional-formatting";
import {
  RemoveSheetsFilterMutation,
  SetSheetsFilterCriteriaMutation,
  SetSheetsFilterRangeMutation,
} from "@univerjs/sheets-filter";
import { UpdateNoteMutation } from "@univerjs/sheets-note";
import {
  areaContains,
  areasTouch,
  boundedArea,
  type CellArea,
  cellArea,
  type ProtectedAction,
} from "../../../shared/workbook/index.ts";
import { tablesOf } from "../formulas/index.ts";
import { cellsOfMatrix } from "../journal/index.ts";
import type { LazyWorkbook } from "../view/index.ts";
import { isCellLocked, openAreas } from "./cell-locks.ts";
import { breaksPivot, pivotObjection, writesIntoPivot } from "./pivot-cells.ts";
import { isSheetProtected, isStructureProtected, isWithoutCells } from "./protection.ts";
import { t } from "./texts.ts";

/** The reasons for refusing a change, with the texts for people. */
const REFUSALS = {
  cell: t.cellIsLocked,
  sheet: t.sheetIsProtected,
  structure: t.structureIsProtected,
  pivot: t.pivotIsKept,
  "part of a pivot": t.pivotIsWhole,
  "order of a pivot": t.pivotKeepsOrder,
  "part of an array": t.arrayIsWhole,
  "part of a what-if table": t.whatIfIsWhole,
  "merged in a table": t.tableHasSingleCells,
  "no cells": t.noCells,
};

export type Refusal = keyof typeof REFUSALS;

const PART_OF_ARRAY =
  "One array formula or what-if table fills these cells together, so a part of them can't be changed, and no rows or columns can come, go or move within them. Write or clear all of them at once.";

const IN_A_TABLE = "Cells of a table can't be merged. Use cells outside it.";

/** The texts for people and for agents. Agents' plans are only refused for tables, pivot tables and array formulas. */
export function refusalTexts(
  state: LazyWorkbook,
  refusal: Refusal,
  { subUnitId }: { readonly subUnitId?: unknown },
): NonNullable<LazyWorkbook["flags"]["refusal"]> {
  const ofCells = refusal === "merged in a table" ? IN_A_TABLE : PART_OF_ARRAY;
  const forAgents = refusal.endsWith("pivot") ? pivotObjection(state, String(subUnitId)) : ofCells;
  return { forPeople: REFUSALS[refusal](), forAgents };
}

const idsOf = (...mutations: readonly { readonly id: string }[]) => mutations.map(({ id }) => id);

const OF_THE_STRUCTURE = new Set(
  idsOf(
    InsertSheetMutation,
    RemoveSheetMutation,
    SetWorksheetNameMutation,
    SetWorksheetHideMutation,
    SetWorksheetOrderMutation,
  ),
);

/**
 * Mutations of a sheet, with the action that a file can allow in spite of the protection. "never" if it has no such
 * setting.
 */
const OF_A_SHEET = new Map<string, ProtectedAction | "never">([
  ...idsOf(
    SetWorksheetRowHeightMutation,
    SetWorksheetRowIsAutoHeightMutation,
    SetRowHiddenMutation,
    SetRowVisibleMutation,
    SetRowDataMutation,
  ).map((id) => [id, "formatRows"] as const),
  ...idsOf(SetWorksheetColWidthMutation, SetColHiddenMutation, SetColVisibleMutation, SetColDataMutation).map(
    (id) => [id, "formatColumns"] as const,
  ),
  ...idsOf(
    AddConditionalRuleMutation,
    DeleteConditionalRuleMutation,
    MoveConditionalRuleMutation,
    SetConditionalRuleMutation,
  ).map((id) => [id, "formatCells"] as const),
  ...idsOf(
    MoveRowsMutation,
    MoveColsMutation,
    AddWorksheetMergeMutation,
    RemoveWorksheetMergeMutation,
    AddDataValidationMutation,
    UpdateDataValidationMutation,
    RemoveDataValidationMutation,
    SetSheetsFilterRangeMutation,
    RemoveSheetsFilterMutation,
  ).map((id) => [id, "never"] as const),
  [InsertRowMutation.id, "insertRows"],
  [InsertColMutation.id, "insertColumns"],
  [RemoveRowMutation.id, "deleteRows"],
  [RemoveColMutation.id, "deleteColumns"],
  [SetSheetsFilterCriteriaMutation.id, "autoFilter"],
]);

/** The cells that a mutation changes, and whether it changes their contents. */
function changedCells(
  state: LazyWorkbook,
  id: string,
  params: object,
): [sheetId: string, areas: IRange[], isContent: boolean][] {
  if (id === SetRangeValuesMutation.id) {
    const { subUnitId, cellValue } = params as ISetRangeValuesMutationParams;
    // Cells are listed only if the sheet is protected, since a long list has too many.
    if (!isSheetProtected(state, subUnitId)) return [[subUnitId, [], true]];
    const cells = [...cellsOfMatrix(cellValue)];
    const isFormat = (data: unknown) =>
      typeof data === "object" && data !== null && Object.keys(data).every((key) => key === "s");
    return [
      [subUnitId, cells.map(([row, column]) => cellArea(row, column)), !cells.every(([, , data]) => isFormat(data))],
    ];
  }
  if (id === MoveRangeMutation.id) {
    const { from, to, fromRange, toRange } = params as IMoveRangeMutationParams;
    return [
      [from.subUnitId, [fromRange], true],
      [to.subUnitId, [toRange], true],
    ];
  }
  if (id === ReorderRangeMutation.id) {
    const { subUnitId, range } = params as IReorderRangeMutationParams;
    return [[subUnitId, [range], true]];
  }
  if (id === SetNumfmtMutation.id) {
    const { subUnitId, values } = params as ISetNumfmtMutationParams;
    // The number format of a typed date counts as a change of contents.
    return [[subUnitId, Object.values(values).flatMap(({ ranges }) => ranges), true]];
  }
  if (id === RemoveNumfmtMutation.id) {
    const { subUnitId, ranges } = params as IRemoveNumfmtMutationParams;
    return [[subUnitId, ranges, true]];
  }
  return [];
}

/** Whether a mutation changes what a pivot table has computed. */
export function pivotRefusalOf(state: LazyWorkbook, id: string, params: object): Refusal | undefined {
  if (breaksPivot(state, id, params)) return id === ReorderRangeMutation.id ? "order of a pivot" : "part of a pivot";
  return writesIntoPivot(state, id, params) ? "pivot" : undefined;
}

/** Whether a command would merge cells of a table, which no file can hold. */
export function mergesInTable(state: LazyWorkbook, { subUnitId, selections }: IAddMergeCommandParams): boolean {
  const tables = tablesOf(state).filter(({ sheetId }) => sheetId === subUnitId);
  return tables.some(({ area }) => selections.some((merged) => areasTouch(area, merged)));
}

export function refusalOf(
  state: LazyWorkbook,
  workbook: Workbook,
  id: string,
  params: Readonly<Record<string, unknown>>,
): Refusal | undefined {
  if (OF_THE_STRUCTURE.has(id)) return isStructureProtected(state) ? "structure" : undefined;
  const allowed = (sheetId: string, action: ProtectedAction) =>
    state.sheetProtections.get(sheetId)?.allows?.includes(action) === true;
  const ofPivot = pivotRefusalOf(state, id, params);
  if (ofPivot) return ofPivot;
  const action = OF_A_SHEET.get(id);
  const { subUnitId, sheetId: notedSheetId } = params;
  if ((action || id === UpdateNoteMutation.id) && isWithoutCells(state, String(subUnitId ?? notedSheetId)))
    return "no cells";
  if (action) {
    const isKept = typeof subUnitId === "string" && isSheetProtected(state, subUnitId);
    return isKept && (action === "never" || !allowed(subUnitId, action)) ? "sheet" : undefined;
  }
  for (const [sheetId, areas, isContent] of changedCells(state, id, params)) {
    if (isWithoutCells(state, sheetId)) return "no cells";
    const sheet = isSheetProtected(state, sheetId) ? workbook.getSheetBySheetId(sheetId) : undefined;
    if (!sheet) continue;
    if (!isContent && !allowed(sheetId, "formatCells")) return "sheet";
    if (id === ReorderRangeMutation.id && !allowed(sheetId, "sort")) return "sheet";
    if (isContent && hasLockedCell(state, workbook, sheet, areas)) return "cell";
  }
  return undefined;
}

export function hasLockedCell(
  state: LazyWorkbook,
  workbook: Workbook,
  sheet: Worksheet,
  areas: readonly CellArea[],
): boolean {
  const open = openAreas(state, sheet.getSheetId());
  return areas.some((area) => {
    const { startRow, endRow, startColumn, endColumn } = boundedArea(area, sheet.getRowCount(), sheet.getColumnCount());
    for (let row = startRow; row <= endRow; row++)
      for (let column = startColumn; column <= endColumn; column++)
        if (!open.some((area) => areaContains(area, row, column)) && isCellLocked(workbook, sheet, row, column))
          return true;
    return false;
  });
}
