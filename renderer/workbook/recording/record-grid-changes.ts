/** Listens to the grid's mutations, and records them in the journal of the opened file. */
import {
  CommandType,
  type ICommandInfo,
  ICommandService,
  type IDisposable,
  type IExecutionOptions,
  type IUndoRedoItem,
  IUndoRedoService,
  IUniverInstanceService,
  toDisposable,
  UniverInstanceType,
  type Workbook,
} from "@univerjs/core";
import {
  AddWorksheetMergeCommand,
  CopySheetCommand,
  DeleteRangeMoveLeftCommand,
  DeleteRangeMoveUpCommand,
  EffectRefRangId,
  type IAddMergeCommandParams,
  type IDeleteRangeMoveUpCommandParams,
  type IInsertSheetMutationParams,
  InsertColByRangeCommand,
  InsertRowByRangeCommand,
  InsertSheetMutation,
  MoveRangeMutation,
  RemoveSheetCommand,
  RemoveSheetMutation,
  SetDefinedNameCommand,
  SetRangeValuesMutation,
  SetWorksheetNameCommand,
  SetWorksheetNameMutation,
  SheetInterceptorService,
} from "@univerjs/sheets";
import { compact, isRecord } from "../../../shared/index.ts";
import {
  beforeAllOthers,
  type Disposer,
  GridHistory,
  type GridRuntime,
  isInLongStep,
  isWritingFile,
  refuseCommand,
  wrapMethod,
} from "../grid/index.ts";
import {
  captureCount,
  hooksFor,
  isUndoHook,
  isUndoneLast,
  type JournalChange,
  namesInFormulas,
  journalTexts as t,
} from "../journal/index.ts";
import {
  brokenArray,
  mergesInTable,
  pivotRefusalOf,
  type Refusal,
  refusalOf,
  refusalTexts,
} from "../protection/index.ts";
import { type LazyWorkbook, unitIdOf } from "../view/index.ts";
import { CELL_RECORDERS } from "./cells.ts";
import { nameCopiedTables, renameInCells } from "./copied-tables.ts";
import { FEATURE_RECORDERS } from "./features.ts";
import { takesMissingCells } from "./missing-cells.ts";
import { makesMixedIcons } from "./mixed-icons.ts";
import type { CopiedSheet, NamedSheet } from "./recorder.ts";
import { SHEET_RECORDERS } from "./sheets.ts";
import { STRUCTURE_RECORDERS } from "./structure.ts";
import { takeTurnsAfterSave } from "./turns-after-save.ts";

const RECORDERS = new Map(
  [...CELL_RECORDERS, ...STRUCTURE_RECORDERS, ...SHEET_RECORDERS, ...FEATURE_RECORDERS].map((recorder) => [
    recorder.id,
    recorder,
  ]),
);

interface GridChangeOptions {
  /** The opened file that the grid shows, if any. */
  readonly lazyWorkbookRef: { readonly current: LazyWorkbook | undefined };
  /** Called after each change of the journal, those of undo and redo included. */
  readonly onChange: (state: LazyWorkbook) => void;
  /** Called with a message for people when a change was refused. */
  readonly onRefused?: (reason: string) => void;
}

/** Commands after which references to moved cells are adjusted. */
const MOVING_REFERENCES: ReadonlySet<string> = new Set([
  ...Object.values(EffectRefRangId),
  ...[SetWorksheetNameCommand, RemoveSheetCommand, SetDefinedNameCommand].map(({ id }) => id),
]);

/** Whether a mutation only writes results of formulas. */
function isDerived({ id }: ICommandInfo, options?: IExecutionOptions): boolean {
  return id === SetRangeValuesMutation.id && options?.onlyLocal === true;
}

export function recordGridChanges(runtime: GridRuntime, options: GridChangeOptions): IDisposable {
  const { lazyWorkbookRef, onChange } = options;
  const injector = runtime.univer.__getInjector();
  const commands = injector.get(ICommandService);
  const units = injector.get(IUniverInstanceService);
  const history = injector.get(IUndoRedoService);
  /** The journal changes, by the parameters of the grid's mutation. The undo history has the same objects. */
  const changes = new WeakMap<object, JournalChange>();
  /** The sheet that the latest command has copied. */
  let copied: CopiedSheet | undefined;
  let formerSheets: readonly NamedSheet[] = [];
  /**
   * The mutations that only follow other changes, such as moved rows or renamed sheets. They are identified by their
   * parameters or cells.
   */
  const following = new WeakSet<object>();
  let stopMarking: Disposer | undefined;
  /** The hooks at the beginning and end of each undo step, by their parameters. */
  const framing = new WeakSet<object>();
  /** During an undo or redo: whether the journal restores its own entries, or records the mutations as new changes. */
  let replay: "restore" | "record" | undefined;
  /**
   * How many steps were undone as new changes. The journal's entries from the time of later steps can't be restored
   * after that.
   */
  let undoneAfterSaves = 0;

  function shownFile(unitId: unknown): LazyWorkbook | undefined {
    const state = lazyWorkbookRef.current;
    return state && !state.disposed && unitId === unitIdOf(state.file) ? state : undefined;
  }

  function sheetsOf(params: unknown): NamedSheet[] {
    const workbook =
      isRecord(params) && units.getUnit<Workbook>(String(params.unitId), UniverInstanceType.UNIVER_SHEET);
    return (workbook ? workbook.getSheets() : []).map((sheet) => ({ id: sheet.getSheetId(), name: sheet.getName() }));
  }

  function record(info: ICommandInfo, options?: IExecutionOptions): void {
    const recorder = RECORDERS.get(info.id);
    const { params } = info;
    if (!recorder || !isRecord(params) || replay === "restore" || isWritingFile() || isDerived(info, options)) return;
    const state = shownFile(params.unitId);
    const workbook = state && units.getUnit<Workbook>(unitIdOf(state.file), UniverInstanceType.UNIVER_SHEET);
    if (!state || !workbook) return;
    const trigger = typeof params.trigger === "string" ? params.trigger : undefined;
    const change = recorder.record(params, {
      state,
      workbook,
      trigger,
      copied: trigger === CopySheetCommand.id ? copied : undefined,
      formerSheets,
      takesOver: replay === "record",
    });
    if (!change) return;
    changes.set(params, change);
    onChange(state);
  }

  /** Adds the journal's changes to an undo step of the grid. */
  function joinStep(item: IUndoRedoItem): void {
    const { unitID, undoMutations, redoMutations } = item;
    const state = shownFile(unitID);
    if (!state) return;
    const age = () => captureCount(state.editJournal) + undoneAfterSaves;
    let recordedAt = age();
    const own = redoMutations.flatMap(({ params }) => (isRecord(params) ? [params] : []));
    const ownChanges = () => own.flatMap((params) => changes.get(params) ?? []);
    const begin = (direction: "undo" | "redo") => () => {
      // For a step from before the last save, the old entries can't be restored, since the file has changed.
      replay = age() === recordedAt && own.length > 0 ? "restore" : "record";
      if (replay === "record" && own.length > 0) {
        if (direction === "undo") undoneAfterSaves += 1;
        else recordedAt = age();
      }
      // The grid runs a step synchronously. If it fails, the closing hook isn't called, so the state is reset here.
      queueMicrotask(() => {
        if (!isInLongStep()) replay = undefined;
      });
    };
    const end = (act: () => void) => () => {
      if (replay === "restore") act();
      replay = undefined;
      onChange(state);
    };
    const opening = hooksFor(runtime, { undo: begin("undo"), redo: begin("redo"), outlivesSaves: true });
    const closing = hooksFor(runtime, {
      outlivesSaves: true,
      undo: end(() => {
        for (const change of ownChanges().reverse()) change.undo();
      }),
      redo: end(() => {
        for (const change of ownChanges()) change.redo();
      }),
    });
    for (const { undo, redo } of [opening, closing]) for (const { params } of [undo, redo]) framing.add(params);
    // Some commands add their step to the history first, and then run the same list of mutations, so the list isn't
    // replaced.
    const last = undoMutations.filter(isUndoneLast);
    const others = undoMutations.filter((one) => !last.includes(one));
    item.undoMutations = [opening.undo, ...others, closing.undo, ...last];
    if (redoMutations.length > 0) item.redoMutations = [opening.redo, ...redoMutations, closing.redo];
  }

  function beginCopy(given: unknown): void {
    const workbook = runtime.api.getActiveWorkbook();
    const active = { unitId: workbook?.getId(), subUnitId: workbook?.getActiveSheet().getSheetId() };
    const { unitId, subUnitId: sheetId } = { ...active, ...(isRecord(given) && compact(given)) };
    const state = shownFile(unitId);
    const names = workbook?.getDefinedNames().map((name) => name.getName()) ?? [];
    copied =
      state && typeof sheetId === "string"
        ? { sheetId, tableNames: nameCopiedTables(state, sheetId, names) }
        : undefined;
  }

  /** Renames the tables in the formulas of a copied sheet, which the grid copies unchanged. */
  function nameTablesOfCopy({ id, params }: Readonly<ICommandInfo>): void {
    const state = lazyWorkbookRef.current;
    if (!copied || !state || id !== InsertSheetMutation.id || !isRecord(params) || replay) return;
    if (params.trigger !== CopySheetCommand.id) return;
    const names = namesInFormulas(state.editJournal, copied.sheetId, copied.tableNames);
    renameInCells((params as unknown as IInsertSheetMutationParams).sheet.cellData, names);
  }

  function refuseLoss(command: Readonly<ICommandInfo>): void {
    const { id, params } = command;
    if (replay === "restore" || isWritingFile() || !isRecord(params)) return;
    const state = shownFile(params.unitId);
    if (!state || !takesMissingCells(state, id, params)) return;
    options.onRefused?.(t.appCellsNotLoaded());
    refuseCommand(commands, command, "cells of the file are not in the grid");
  }

  function markFollowing(): Disposer {
    return wrapMethod(injector.get(SheetInterceptorService), "onCommandExecute", (own) => (command) => {
      const mutations = own(command);
      if (MOVING_REFERENCES.has(command.id))
        for (const { params } of mutations.redos) if (isRecord(params)) following.add(params);
      return mutations;
    });
  }

  function refuseIcons(command: Readonly<ICommandInfo>): void {
    if (!makesMixedIcons(command)) return;
    options.onRefused?.(t.appMixedIcons());
    refuseCommand(commands, command, "no file can hold such icons");
  }

  /**
   * Refuses changes of protected cells. Changes that only follow others are allowed: locked formulas must be adjusted
   * when cells move.
   */
  function refuseProtected(
    command: Readonly<ICommandInfo>,
    execution?: IExecutionOptions,
    { id, params }: Readonly<ICommandInfo> = command,
  ): void {
    if (replay || isWritingFile() || !isRecord(params) || isDerived(command, execution)) return;
    if (following.has(params) || (isRecord(params.cellValue) && following.has(params.cellValue))) return;
    const state = shownFile(params.unitId);
    const workbook = state && units.getUnit<Workbook>(unitIdOf(state.file), UniverInstanceType.UNIVER_SHEET);
    if (!workbook) return;
    const torn = brokenArray(runtime, workbook, id, params);
    const protects = () =>
      state.flags.appliesPlan ? pivotRefusalOf(state, id, params) : refusalOf(state, workbook, id, params);
    const refusal = torn ? (torn.isWhatIf ? "part of a what-if table" : "part of an array") : protects();
    if (refusal) refuse(command, state, refusal, params);
  }

  function refuse(command: Readonly<ICommandInfo>, state: LazyWorkbook, refusal: Refusal, params: object): never {
    state.flags.refusal = refusalTexts(state, refusal, params);
    // For an agent's plan, the refusal is part of its answer.
    if (!state.flags.appliesPlan) options.onRefused?.(state.flags.refusal.forPeople);
    refuseCommand(commands, command, "the sheet or the workbook is protected");
  }

  function refuseMergeInTable(command: Readonly<ICommandInfo>): void {
    const params = command.params as IAddMergeCommandParams;
    const state = shownFile(params.unitId);
    if (state && mergesInTable(state, params)) refuse(command, state, "merged in a table", params);
  }

  /**
   * Refuses a move of cells as a whole. The grid empties the target first, and a later refusal would leave it empty.
   */
  function refuseShift(command: Readonly<ICommandInfo>): void {
    const workbook = runtime.api.getActiveWorkbook();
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
    refuseProtected(command, undefined, { id: MoveRangeMutation.id, params });
  }

  const listeners = [
    beforeAllOthers(commands, (command, execution) => {
      const { id, type, params } = command;
      if (type === CommandType.MUTATION) {
        refuseLoss(command);
        refuseProtected(command, execution);
        nameTablesOfCopy(command);
        if (id === RemoveSheetMutation.id || id === SetWorksheetNameMutation.id) formerSheets = sheetsOf(params);
      }
      if (type !== CommandType.COMMAND) return;
      // The services for sheets exist only after a workbook was created.
      if (!stopMarking && runtime.api.getActiveWorkbook()) stopMarking = markFollowing();
      refuseIcons(command);
      // If a protected sheet allows inserting rows, their formats are allowed, too.
      const insertsLines = id === InsertRowByRangeCommand.id || id === InsertColByRangeCommand.id;
      if (insertsLines && isRecord(params) && isRecord(params.cellValue)) following.add(params.cellValue);
      if (id === CopySheetCommand.id) beginCopy(params);
      if (id === AddWorksheetMergeCommand.id) refuseMergeInTable(command);
      if (id === DeleteRangeMoveUpCommand.id || id === DeleteRangeMoveLeftCommand.id) refuseShift(command);
    }),
    commands.onCommandExecuted((info, options) => {
      if (info.type === CommandType.MUTATION) record(info, options);
    }),
  ];
  const steps = history instanceof GridHistory ? history.joined : undefined;
  steps?.add(joinStep);
  const release =
    steps && takeTurnsAfterSave(runtime, lazyWorkbookRef, (one) => isUndoHook(one) && !framing.has(one.params ?? one));
  return toDisposable(() => {
    release?.();
    steps?.delete(joinStep);
    stopMarking?.();
    for (const listener of listeners) listener.dispose();
  });
}
