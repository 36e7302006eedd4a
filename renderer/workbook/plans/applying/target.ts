import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import type {
  CellArea,
  WorkbookOperation,
  WorkbookOperationName,
  WorkbookOperationOf,
} from "../../../../shared/workbook/index.ts";
import { UserError } from "../../../ui-kit/index.ts";
import { type GridRuntime, keepCellOpen } from "../../grid/index.ts";
import {
  type EarlierArea,
  followMoves,
  type JournalChange,
  mapAreaToCurrent,
  pushUndoHook,
} from "../../journal/index.ts";
import type { AreaCells } from "../../reading/index.ts";
import type { LazyWorkbook } from "../../view/index.ts";

/** An object that a plan has created. Later plans refer to it by its id. */
export interface CreatedObject {
  readonly op: WorkbookOperation["op"];
  readonly id: string;
  readonly name?: string;
}

/** What operations have changed and found out, for the steps after them and for the agent. */
interface PlanRecords {
  readonly created: CreatedObject[];
  /** The cells that were given contents or formats. */
  readonly filled: EarlierArea[];
  /** The cells that were put into another order. */
  readonly sorted: EarlierArea[];
  /** What operations found out in the file that their requests don't say, for the agent. */
  readonly findings: string[];
}

export const noRecords = (): PlanRecords => ({ created: [], filled: [], sorted: [], findings: [] });

/** The opened file that a plan changes. */
export interface PlanTarget extends PlanRecords {
  readonly runtime: GridRuntime;
  readonly workbook: FWorkbook;
  readonly state: LazyWorkbook;
  /** Reads the present contents of cells, from the grid or from the file. */
  readCells(sheetId: string, area: CellArea): Promise<AreaCells>;
  /** Loads cells with their formats into the grid. */
  load(sheetId: string, area: CellArea): Promise<void>;
  /** Waits for the results of the formulas that the plan has changed so far. */
  settle(): Promise<void>;
  /** Throws if another workbook is shown by now. It has to be called after each wait. */
  assertCurrent(): void;
  /** Reports the number of unsaved edits to the window. */
  publishEdits(): void;
  /** Redraws charts, shapes and pictures. */
  refreshVisuals(): void;
}

export type OperationsByName = { readonly [Name in WorkbookOperationName]: WorkbookOperationOf<Name> };

type Executor<Name extends WorkbookOperationName> = (
  target: PlanTarget,
  op: OperationsByName[Name],
) => void | Promise<void>;

/** The functions that carry out operations, by the operations' names. */
export type Executors = { readonly [Name in WorkbookOperationName]: Executor<Name> };

export function sheetOf({ workbook }: PlanTarget, sheetId: string): FWorksheet {
  const sheet = workbook.getSheetBySheetId(sheetId);
  if (!sheet) throw new Error(`Unknown sheet: ${sheetId}`);
  return sheet;
}

/**
 * Throws if a change was refused since the plan or command began. The grid itself only leaves such a change out, and
 * the steps that build on it would go on.
 */
export function assertAccepted({ state }: Pick<PlanTarget, "state">): void {
  const { refusal } = state.flags;
  if (refusal) throw new UserError(refusal.forPeople, refusal.forAgents);
}

/**
 * Makes a change without moving the person's selection. The grid selects inserted or merged cells, and the person's
 * next entry would go there. So the previous selection is restored, and a cell that is being edited stays so, even if
 * it has moved.
 */
export function inPlace(target: PlanTarget, change: () => unknown): void {
  const { runtime, workbook, state } = target;
  const sheet = workbook.getActiveSheet();
  const selected = workbook.getActiveRange()?.getRange();
  const movesOn = followMoves(state.editJournal);
  const placeAfter = (id: string, area: CellArea) => mapAreaToCurrent(movesOn(id), area);
  const changeAndReturn = () => {
    change();
    if (workbook.getActiveSheet().getSheetId() !== sheet.getSheetId()) workbook.setActiveSheet(sheet);
    const area = selected && placeAfter(sheet.getSheetId(), selected);
    // The selected range may still have the id of another sheet, to which this would switch.
    if (area) workbook.setActiveRange(sheet.getRange({ ...area, sheetId: sheet.getSheetId() }));
  };
  keepCellOpen(runtime, changeAndReturn, placeAfter);
  assertAccepted(target);
}

/** Makes a change of the journal that the grid doesn't know, and adds it to the current undo step. */
export function changeJournal(target: PlanTarget, change: JournalChange): void {
  const published = (act: () => void) => () => {
    act();
    target.publishEdits();
  };
  const hook = { ...change, redo: published(change.redo), undo: published(change.undo) };
  hook.redo();
  pushUndoHook(target.runtime, hook);
}

/**
 * Sets an entry of one of the journal's maps, or removes it if `value` is undefined, as part of the current undo step.
 */
export function setJournalEntry<Key, Value>(
  target: PlanTarget,
  entries: Map<Key, Value>,
  key: Key,
  value: Value | undefined,
): void {
  const before = entries.get(key);
  const put = (entry: Value | undefined) => () => {
    if (entry === undefined) entries.delete(key);
    else entries.set(key, entry);
  };
  changeJournal(target, { redo: put(value), undo: put(before) });
}
