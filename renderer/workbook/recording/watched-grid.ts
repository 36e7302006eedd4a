/** The grid whose changes are recorded, and the opened file that it shows. */
import {
  type ICommandInfo,
  type ICommandService,
  type IExecutionOptions,
  type IUniverInstanceService,
  UniverInstanceType,
  type Workbook,
} from "@univerjs/core";
import { SetRangeValuesMutation } from "@univerjs/sheets";
import type { GridRuntime } from "../grid/index.ts";
import { type LazyWorkbook, type Ref, unitIdOf } from "../view/index.ts";

export interface GridChangeOptions {
  /** The opened file that the grid shows, if any. */
  readonly lazyWorkbookRef: Ref<LazyWorkbook>;
  /** Called after each change of the journal, those of undo and redo included. */
  readonly onChange: (state: LazyWorkbook) => void;
  /** Called with a message for people when a change was refused. */
  readonly onRefused?: (reason: string) => void;
}

export interface WatchedGrid extends GridChangeOptions {
  readonly runtime: GridRuntime;
  readonly commands: ICommandService;
  readonly units: IUniverInstanceService;
  /** During an undo or redo: whether the journal restores its own entries, or records the mutations as new changes. */
  replay: "restore" | "record" | undefined;
}

/** The opened file, if the grid shows it as this workbook. */
export function shownFile({ lazyWorkbookRef }: WatchedGrid, unitId: unknown): LazyWorkbook | undefined {
  const state = lazyWorkbookRef.current;
  return state && !state.disposed && unitId === unitIdOf(state.file) ? state : undefined;
}

export function workbookOf({ units }: WatchedGrid, unitId: unknown): Workbook | undefined {
  return units.getUnit<Workbook>(String(unitId), UniverInstanceType.UNIVER_SHEET) ?? undefined;
}

/** Whether a mutation only writes results of formulas. */
export function isDerived({ id }: Readonly<ICommandInfo>, options?: IExecutionOptions): boolean {
  return id === SetRangeValuesMutation.id && options?.onlyLocal === true;
}
