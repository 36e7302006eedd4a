import type { DisposableCollection, IMutationInfo, IRange } from "@univerjs/core";
import type { IMoveColsCommandParams, IMoveRangeCommandParams, IMoveRowsCommandParams } from "@univerjs/sheets";
import { ReCalcSheetsFilterMutation, SheetsFilterSyncController } from "@univerjs/sheets-filter";
import type { GridRuntime, RowsChange } from "../../grid/index.ts";

export interface FilterChanges {
  redos: IMutationInfo[];
  undos: IMutationInfo[];
}

interface FilterController {
  _handleMoveRowsCommand(move: IMoveRowsCommandParams, unitId: string, subUnitId: string): FilterChanges;
  handleMoveColsCommand(move: IMoveColsCommandParams, unitId: string, subUnitId: string): FilterChanges;
  handleInsertColCommand(columns: IRange, unitId: string, subUnitId: string): FilterChanges;
  handleRemoveColCommand(columns: IRange, unitId: string, subUnitId: string): FilterChanges;
  _handleMoveRangeCommand(move: IMoveRangeCommandParams, unitId: string, subUnitId: string): FilterChanges;
  _handleRemoveRowCommand(rows: RowsChange, unitId: string, subUnitId: string): FilterChanges;
  _handleInsertRowCommand(rows: RowsChange, unitId: string, subUnitId: string): FilterChanges;
  _handleRemoveSheetCommand(removal: object, unitId: string, subUnitId: string): FilterChanges;
  _handleCopySheetCommand(unitId: string, subUnitId: string, targetSubUnitId: string): FilterChanges;
  /** The row below a filter, which joins it when something is typed there. */
  _getExtendRegion(unitId: string, subUnitId: string): IRange | null;
  /** The listeners that adjust a sheet's filter when rows and columns move. */
  _disposableCollection: DisposableCollection;
  _registerRefRange(unitId: string, subUnitId: string): void;
}

/** The grid's filter controller, which it doesn't export. */
export const filterControllerOf = ({ univer }: GridRuntime) =>
  Reflect.get(univer.__getInjector().get(SheetsFilterSyncController), "_sheetsFilterController") as FilterController;

export interface HiddenRecords {
  readonly unitId: string;
  readonly subUnitId: string;
  readonly hidden: Set<number>;
}

/**
 * The change that makes the filter of a sheet hide exactly these rows, without asking its criteria. The rows aren't
 * copied, as a long list would then lie in each step of the history.
 */
export const hideRecords = (
  { unitId, subUnitId }: Omit<HiddenRecords, "hidden">,
  hidden: Set<number>,
): IMutationInfo<HiddenRecords> => ({ id: ReCalcSheetsFilterMutation.id, params: { unitId, subUnitId, hidden } });
