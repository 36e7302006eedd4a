/** Listens to the grid, and brings all that people and commands change in it into the journal of the opened file. */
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
  CopySheetCommand,
  DeleteRangeMoveLeftCommand,
  DeleteRangeMoveUpCommand,
  EffectRefRangId,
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
import { refusalOf, refusalText, tornArray } from "../protection/index.ts";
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
  /** Called with what to tell people when a change was not let through. */
  readonly onRefused?: (reason: string) => void;
}

/** After these, what refers to the cells follows them, wherever it stands. */
const MOVING_REFERENCES: ReadonlySet<string> = new Set([
  ...Object.values(EffectRefRangId),
  ...[SetWorksheetNameCommand, RemoveSheetCommand, SetDefinedNameCommand].map(({ id }) => id),
]);

/** Results of formulas come so. */
function isDerived({ id }: ICommandInfo, options?: IExecutionOptions): boolean {
  return id === SetRangeValuesMutation.id && options?.onlyLocal === true;
}

export function recordGridChanges(runtime: GridRuntime, options: GridChangeOptions): IDisposable {
  const { lazyWorkbookRef, onChange } = options;
  const injector = runtime.univer.__getInjector();
  const commands = injector.get(ICommandService);
  const units = injector.get(IUniverInstanceService);
  const history = injector.get(IUndoRedoService);
  /** By the parameters of the grid's own change, which its history holds too. */
  const changes = new WeakMap<object, JournalChange>();
  /** By the latest command that copied one. */
  let copied: CopiedSheet | undefined;
  let formerSheets: readonly NamedSheet[] = [];
  /** By their parameters or cells, the changes that belong to rows and columns that come, go or move, and to new names. */
  const following = new WeakSet<object>();
  let stopMarking: Disposer | undefined;
  /** By their parameters, the hooks that begin and end each step. */
  const framing = new WeakSet<object>();
  /** While the history takes back or repeats a step: whether the journal does so by itself, or records it as a new change. */
  let replay: "restore" | "record" | undefined;
  /** How many steps were taken back as new changes. What the journal held when the steps after them were made is gone. */
  let takenBackAnew = 0;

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

  /** What the grid's step did to the journal is taken back and repeated with it. */
  function joinStep(item: IUndoRedoItem): void {
    const { unitID, undoMutations, redoMutations } = item;
    const state = shownFile(unitID);
    if (!state) return;
    const age = () => captureCount(state.editJournal) + takenBackAnew;
    let recordedAt = age();
    const own = redoMutations.flatMap(({ params }) => (isRecord(params) ? [params] : []));
    const ownChanges = () => own.flatMap((params) => changes.get(params) ?? []);
    const begin = (direction: "undo" | "redo") => () => {
      // A step from before the last save can't go back to what the file held then.
      replay = age() === recordedAt && own.length > 0 ? "restore" : "record";
      if (replay === "record" && own.length > 0) {
        if (direction === "undo") takenBackAnew += 1;
        else recordedAt = age();
      }
      // The grid goes through a step at one go, and one that fails half-way never closes.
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
    // Some commands put their step into the history first, and then carry out the very list that they gave it.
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

  /** The grid gives the copy the formulas of its source. */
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

  /** Protection keeps people from writing. A locked formula whose cells have moved would be wrong if it didn't follow. */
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
    const torn = tornArray(runtime, workbook, id, params);
    const protects = () => (state.flags.appliesPlan ? undefined : refusalOf(state, workbook, id, params));
    const refusal = torn ? (torn.isWhatIf ? "part of a what-if table" : "part of an array") : protects();
    if (!refusal) return;
    state.flags.refusal = refusalText(refusal);
    // An agent hears of it by itself.
    if (!state.flags.appliesPlan) options.onRefused?.(state.flags.refusal);
    refuseCommand(commands, command, "the sheet or the workbook is protected");
  }

  /** The grid empties the cells that others are to replace before it moves these, and would leave it at that. */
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
      // What belongs to sheets is there once a workbook is.
      if (!stopMarking && runtime.api.getActiveWorkbook()) stopMarking = markFollowing();
      refuseIcons(command);
      // Rows that a protected sheet lets in come with the formats of their neighbours.
      const insertsLines = id === InsertRowByRangeCommand.id || id === InsertColByRangeCommand.id;
      if (insertsLines && isRecord(params) && isRecord(params.cellValue)) following.add(params.cellValue);
      if (id === CopySheetCommand.id) beginCopy(params);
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
