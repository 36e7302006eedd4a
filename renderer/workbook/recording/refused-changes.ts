/**
 * Refuses changes of the grid that would lose cells of the file, that no file can hold, or that the protection of a
 * sheet or workbook forbids.
 */
import { CommandType, type ICommandInfo } from "@univerjs/core";
import {
  AddWorksheetMergeCommand,
  DeleteRangeMoveLeftCommand,
  DeleteRangeMoveUpCommand,
  EffectRefRangId,
  type IAddMergeCommandParams,
  type IDeleteRangeMoveUpCommandParams,
  InsertColByRangeCommand,
  InsertRowByRangeCommand,
  MoveRangeMutation,
  RemoveSheetCommand,
  SetDefinedNameCommand,
  SetWorksheetNameCommand,
  SheetInterceptorService,
} from "@univerjs/sheets";
import { isRecord } from "../../../shared/index.ts";
import { type Disposer, isWritingFile, listenFirst, refuseCommand, wrapMethod } from "../grid/index.ts";
import { journalTexts as t } from "../journal/index.ts";
import {
  brokenArray,
  mergesInTable,
  pivotRefusalOf,
  type Refusal,
  refusalOf,
  refusalTexts,
} from "../protection/index.ts";
import type { LazyWorkbook } from "../view/index.ts";
import { takesMissingCells } from "./missing-cells.ts";
import { combinesIconSets } from "./mixed-icons.ts";
import { isDerived, shownFile, type WatchedGrid, workbookOf } from "./watched-grid.ts";

type Command = Readonly<ICommandInfo>;

/**
 * The mutations that only follow other changes, such as moved rows or renamed sheets. They are identified by their
 * parameters or cells.
 */
type Following = WeakSet<object>;

/** Commands after which references to moved cells are adjusted. */
const MOVING_REFERENCES: ReadonlySet<string> = new Set([
  ...Object.values(EffectRefRangId),
  ...[SetWorksheetNameCommand, RemoveSheetCommand, SetDefinedNameCommand].map(({ id }) => id),
]);

export function refuseChanges(grid: WatchedGrid): Disposer {
  const { runtime, commands } = grid;
  const following: Following = new WeakSet();
  let stopMarking: Disposer | undefined;
  const guard = listenFirst(commands, (command, execution) => {
    const { id, type, params } = command;
    if (type === CommandType.MUTATION) {
      refuseLoss(grid, command);
      if (!isDerived(command, execution)) refuseProtected(grid, following, command);
    }
    if (type !== CommandType.COMMAND) return;
    // The services for sheets exist only after a workbook was created.
    if (!stopMarking && runtime.api.getActiveWorkbook()) stopMarking = markFollowing(grid, following);
    refuseIcons(grid, command);
    // If a protected sheet allows inserting rows, their formats are allowed, too.
    const insertsLines = id === InsertRowByRangeCommand.id || id === InsertColByRangeCommand.id;
    if (insertsLines && isRecord(params) && isRecord(params.cellValue)) following.add(params.cellValue);
    if (id === AddWorksheetMergeCommand.id) refuseMergeInTable(grid, command);
    if (id === DeleteRangeMoveUpCommand.id || id === DeleteRangeMoveLeftCommand.id)
      refuseShift(grid, following, command);
  });
  return () => {
    stopMarking?.();
    guard.dispose();
  };
}

function markFollowing({ runtime }: WatchedGrid, following: Following): Disposer {
  const interceptors = runtime.univer.__getInjector().get(SheetInterceptorService);
  return wrapMethod(interceptors, "onCommandExecute", (own) => (command) => {
    const mutations = own(command);
    if (MOVING_REFERENCES.has(command.id))
      for (const { params } of mutations.redos) if (isRecord(params)) following.add(params);
    return mutations;
  });
}

function refuseLoss(grid: WatchedGrid, command: Command): void {
  const { id, params } = command;
  if (grid.replay === "restore" || isWritingFile() || !isRecord(params)) return;
  const state = shownFile(grid, params.unitId);
  if (!state || !takesMissingCells(state, id, params)) return;
  grid.onRefused?.(t.appCellsNotLoaded());
  refuseCommand(grid.commands, command, "cells of the file are not in the grid");
}

function refuseIcons({ commands, onRefused }: WatchedGrid, command: Command): void {
  if (!combinesIconSets(command)) return;
  onRefused?.(t.appMixedIcons());
  refuseCommand(commands, command, "no file can hold such icons");
}

/**
 * Refuses a command if its change concerns protected cells. Changes that only follow others are allowed: locked
 * formulas must be adjusted when cells move.
 */
function refuseProtected(
  grid: WatchedGrid,
  following: Following,
  command: Command,
  { id, params }: Command = command,
): void {
  if (grid.replay || isWritingFile() || !isRecord(params)) return;
  if (following.has(params) || (isRecord(params.cellValue) && following.has(params.cellValue))) return;
  const state = shownFile(grid, params.unitId);
  const workbook = state && workbookOf(grid, params.unitId);
  if (!workbook) return;
  const torn = brokenArray(grid.runtime, workbook, id, params);
  const protects = () =>
    state.flags.appliesPlan ? pivotRefusalOf(state, id, params) : refusalOf(state, workbook, id, params);
  const refusal = torn ? (torn.isWhatIf ? "part of a what-if table" : "part of an array") : protects();
  if (refusal) refuse(grid, command, state, refusal, params);
}

function refuse(grid: WatchedGrid, command: Command, state: LazyWorkbook, refusal: Refusal, params: object): never {
  state.flags.refusal = refusalTexts(state, refusal, params);
  // For an agent's plan, the refusal is part of its answer.
  if (!state.flags.appliesPlan) grid.onRefused?.(state.flags.refusal.forPeople);
  refuseCommand(grid.commands, command, "the sheet or the workbook is protected");
}

function refuseMergeInTable(grid: WatchedGrid, command: Command): void {
  const params = command.params as IAddMergeCommandParams;
  const state = shownFile(grid, params.unitId);
  if (state && mergesInTable(state, params)) refuse(grid, command, state, "merged in a table", params);
}

/** Refuses a move of cells as a whole. The grid empties the target first, and a later refusal would leave it empty. */
function refuseShift(grid: WatchedGrid, following: Following, command: Command): void {
  const workbook = grid.runtime.api.getActiveWorkbook();
  const sheet = workbook?.getActiveSheet();
  const { range = sheet?.getActiveRange()?.getRange() } = (command.params ??
    {}) as Partial<IDeleteRangeMoveUpCommandParams>;
  if (!workbook || !sheet || !range) return;
  const place = { unitId: workbook.getId(), subUnitId: sheet.getSheetId() };
  const [height, width] = [range.endRow - range.startRow + 1, range.endColumn - range.startColumn + 1];
  const { endRow, endColumn } = sheet.getSheet().getCellMatrix().getDataRange();
  const isUp = command.id === DeleteRangeMoveUpCommand.id;
  const fromRange = isUp
    ? { ...range, startRow: range.endRow + 1, endRow }
    : { ...range, startColumn: range.endColumn + 1, endColumn };
  if (fromRange.startRow > fromRange.endRow || fromRange.startColumn > fromRange.endColumn) return;
  const toRange = isUp ? { ...range, endRow: endRow - height } : { ...range, endColumn: endColumn - width };
  const params = { unitId: place.unitId, from: place, to: place, fromRange, toRange };
  refuseProtected(grid, following, command, { id: MoveRangeMutation.id, params });
}
