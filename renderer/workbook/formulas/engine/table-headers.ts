/**
 * Keeps a text in each heading of a table, since headings name its columns. Files allow no formulas or empty cells
 * there.
 */
import { type ICommandInfo, ICommandService, type IMutationInfo } from "@univerjs/core";
import {
  ERROR_TYPE_SET,
  FormulaExecutedStateType,
  SetFormulaCalculationNotificationMutation,
} from "@univerjs/engine-formula";
import {
  type IInsertColCommandParams,
  type IMoveColsCommandParams,
  InsertColCommand,
  MoveColsCommand,
  SetRangeValuesMutation,
  SheetInterceptorService,
} from "@univerjs/sheets";
import { claimName, invertShift, type Shift, shiftIndex, shiftTable } from "../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, type GridRuntime, gridValue, targetOf } from "../../grid/index.ts";
import { cellKey } from "../../journal/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { tablesOf } from "./workbook-tables.ts";

const ERRORS: ReadonlySet<string> = ERROR_TYPE_SET;

function writeText(sheet: object, row: number, column: number, text: string | null): IMutationInfo {
  const cell = { v: null, t: null, ...gridValue(text), f: null, si: null };
  return { id: SetRangeValuesMutation.id, params: { ...sheet, cellValue: { [row]: { [column]: cell } } } };
}

function shiftOf({ id, params }: ICommandInfo): Shift | undefined {
  if (id === InsertColCommand.id) {
    const { startColumn, endColumn } = (params as IInsertColCommandParams).range;
    return { axis: "column", start: startColumn, delta: endColumn - startColumn + 1 };
  }
  if (id !== MoveColsCommand.id) return undefined;
  const { fromRange, toRange } = params as IMoveColsCommandParams;
  const count = fromRange.endColumn - fromRange.startColumn + 1;
  return { axis: "column", index: fromRange.startColumn, count, before: toRange.startColumn };
}

export function installTableHeaders({ univer, api }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = univer.__getInjector();
  const commands = injector.get(ICommandService);

  /** Names the columns that an insertion or move brings into a table, as part of the same undo step. */
  function namesOfNew(command: ICommandInfo): { redos: IMutationInfo[]; undos: IMutationInfo[] } {
    const state = lazyWorkbookRef.current;
    const sheet = api.getActiveWorkbook()?.getActiveSheet();
    const shift = shiftOf(command);
    const [redos, undos]: [IMutationInfo[], IMutationInfo[]] = [[], []];
    if (!state || !sheet || !shift) return { redos, undos };
    for (const table of tablesOf(state)) {
      const after = table.sheetName === sheet.getSheetName() && table.headerRows > 0 && shiftTable(table, shift);
      if (!after) continue;
      const { startRow, startColumn } = after.area;
      for (const [at, name] of after.columns.entries()) {
        const from = shiftIndex(startColumn + at, invertShift(shift));
        const isNew = !table.columns.includes(name);
        if (!isNew || (from !== undefined && sheet.getRange(startRow, from).getRawValue() !== null)) continue;
        redos.push(writeText(targetOf(sheet), startRow, startColumn + at, name));
        if (from !== undefined) undos.push(writeText(targetOf(sheet), startRow, from, null));
      }
    }
    return { redos, undos };
  }

  /**
   * Replaces formulas and numbers in headings by the text that they show, once it has been computed. If that is an
   * error, the column keeps its name.
   */
  function settleHeadings(state: LazyWorkbook): void {
    for (const { sheetName, area, headerRows, columns } of tablesOf(state)) {
      const sheet = headerRows > 0 ? api.getActiveWorkbook()?.getSheetByName(sheetName) : undefined;
      const edits = sheet && state.editJournal.cells.get(sheet.getSheetId());
      if (!edits) continue;
      const taken = new Set(columns.map((name) => name.toLowerCase()));
      for (const [at, name] of columns.entries()) {
        const column = area.startColumn + at;
        const edit = edits.get(cellKey(area.startRow, column));
        if (!edit?.hasValue || (edit.value === name && !edit.formula)) continue;
        const shown = sheet.getRange(area.startRow, column).getDisplayValue();
        const keepsName = typeof edit.value === "string" || ERRORS.has(shown) || shown === name;
        const { id, params } = writeText(
          targetOf(sheet),
          area.startRow,
          column,
          keepsName ? name : claimName(shown.slice(0, 255), taken),
        );
        // Agents may also change headings of protected sheets, which are settled all the same.
        const { appliesPlan } = state.flags;
        state.flags.appliesPlan = true;
        commands.syncExecuteCommand(id, params);
        state.flags.appliesPlan = appliesPlan;
      }
    }
  }

  const hooks = [
    injector.get(SheetInterceptorService).interceptCommand({ getMutations: namesOfNew }),
    commands.onCommandExecuted(({ id, params }) => {
      if (id !== SetFormulaCalculationNotificationMutation.id || !params) return;
      const outcome = Reflect.get(params, "functionsExecutedState");
      const isDone = outcome === FormulaExecutedStateType.SUCCESS || outcome === FormulaExecutedStateType.NOT_EXECUTED;
      if (isDone && lazyWorkbookRef.current) settleHeadings(lazyWorkbookRef.current);
    }),
  ];
  return () => {
    for (const hook of hooks) hook.dispose();
  };
}
