/** Listens to the grid's mutations, and records them in the journal of the opened file. */
import {
  CommandType,
  type ICommandInfo,
  ICommandService,
  type IDisposable,
  type IExecutionOptions,
  IUniverInstanceService,
  toDisposable,
} from "@univerjs/core";
import {
  CopySheetCommand,
  type IInsertSheetMutationParams,
  InsertSheetMutation,
  RemoveSheetMutation,
  SetWorksheetNameMutation,
} from "@univerjs/sheets";
import { compact, isRecord } from "../../../shared/index.ts";
import { type GridRuntime, isWritingFile, listenFirst } from "../grid/index.ts";
import { type JournalChange, namesInFormulas } from "../journal/index.ts";
import { CELL_RECORDERS } from "./cells.ts";
import { nameCopiedTables, renameInCells } from "./copied-tables.ts";
import { FEATURE_RECORDERS } from "./features.ts";
import type { CopiedSheet, NamedSheet } from "./recorder.ts";
import { refuseChanges } from "./refused-changes.ts";
import { SHEET_RECORDERS } from "./sheets.ts";
import { STRUCTURE_RECORDERS } from "./structure.ts";
import { joinUndoSteps } from "./undo-steps.ts";
import { type GridChangeOptions, isDerived, shownFile, type WatchedGrid, workbookOf } from "./watched-grid.ts";

const RECORDERS = new Map(
  [...CELL_RECORDERS, ...STRUCTURE_RECORDERS, ...SHEET_RECORDERS, ...FEATURE_RECORDERS].map((recorder) => [
    recorder.id,
    recorder,
  ]),
);

export function recordGridChanges(runtime: GridRuntime, options: GridChangeOptions): IDisposable {
  const injector = runtime.univer.__getInjector();
  const commands = injector.get(ICommandService);
  const units = injector.get(IUniverInstanceService);
  const grid: WatchedGrid = { ...options, runtime, commands, units, replay: undefined };
  /** The journal changes, by the parameters of the grid's mutation. The undo history has the same objects. */
  const changes = new WeakMap<object, JournalChange>();
  /** The sheet that the latest command has copied. */
  let copied: CopiedSheet | undefined;
  let formerSheets: readonly NamedSheet[] = [];

  function record(info: ICommandInfo, execution?: IExecutionOptions): void {
    const recorder = RECORDERS.get(info.id);
    const { params } = info;
    const isEdit = grid.replay !== "restore" && !isWritingFile() && !isDerived(info, execution);
    if (!recorder || !isRecord(params) || !isEdit) return;
    const state = shownFile(grid, params.unitId);
    const workbook = state && workbookOf(grid, params.unitId);
    if (!workbook) return;
    const trigger = typeof params.trigger === "string" ? params.trigger : undefined;
    const change = recorder.record(params, {
      state,
      workbook,
      trigger,
      copied: trigger === CopySheetCommand.id ? copied : undefined,
      formerSheets,
      takesOver: grid.replay === "record",
    });
    if (!change) return;
    changes.set(params, change);
    options.onChange(state);
  }

  function beginCopy(given: unknown): void {
    const workbook = runtime.api.getActiveWorkbook();
    const active = { unitId: workbook?.getId(), subUnitId: workbook?.getActiveSheet().getSheetId() };
    const { unitId, subUnitId: sheetId } = { ...active, ...(isRecord(given) && compact(given)) };
    const state = shownFile(grid, unitId);
    const names = workbook?.getDefinedNames().map((name) => name.getName()) ?? [];
    copied =
      state && typeof sheetId === "string"
        ? { sheetId, tableNames: nameCopiedTables(state, sheetId, names) }
        : undefined;
  }

  /** Renames the tables in the formulas of a copied sheet, which the grid copies unchanged. */
  function nameTablesOfCopy(params: object): void {
    const state = options.lazyWorkbookRef.current;
    const { trigger, sheet } = params as IInsertSheetMutationParams & { readonly trigger?: string };
    if (!copied || !state || grid.replay || trigger !== CopySheetCommand.id) return;
    renameInCells(sheet.cellData, namesInFormulas(state.editJournal, copied.sheetId, copied.tableNames));
  }

  const before = listenFirst(commands, ({ id, params }) => {
    if (id === CopySheetCommand.id) beginCopy(params);
    if (!isRecord(params)) return;
    if (id === InsertSheetMutation.id) nameTablesOfCopy(params);
    if (id === RemoveSheetMutation.id || id === SetWorksheetNameMutation.id) {
      const sheets = workbookOf(grid, params.unitId)?.getSheets() ?? [];
      formerSheets = sheets.map((sheet) => ({ id: sheet.getSheetId(), name: sheet.getName() }));
    }
  });
  // The listener that was added last is called first, so what is refused doesn't reach the one above.
  const stopRefusing = refuseChanges(grid);
  const after = commands.onCommandExecuted((info, execution) => {
    if (info.type === CommandType.MUTATION) record(info, execution);
  });
  const leaveSteps = joinUndoSteps(grid, changes);
  return toDisposable(() => {
    leaveSteps();
    after.dispose();
    stopRefusing();
    before.dispose();
  });
}
