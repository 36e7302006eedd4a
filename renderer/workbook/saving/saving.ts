/** Saves on request, before the window closes, and before another workbook is opened. */
import { AsyncMutex, ended, withDeadline } from "../../../shared/index.ts";
import type { WorkbookBridge, WorkbookFile } from "../../../shared/workbook/index.ts";
import { wordsFor } from "../../ui-kit/index.ts";
import { type GridRuntime, keepOpenTexts, keepTyping } from "../grid/index.ts";
import { countPendingEdits } from "../journal/index.ts";
import { settleLastEntry } from "../reading/index.ts";
import {
  afterLongWork,
  type LazyWorkbook,
  type MessageSink,
  untilChangesArrived,
  untilIdle,
  type ViewContext,
  whileWriting,
  windowTexts,
} from "../view/index.ts";
import { boundGridWorkbook } from "./baseline.ts";
import { takeWishForCopy } from "./recovery-prompt.tsx";
import { isEditingCell, notifyPendingEditCount } from "./save-state.ts";
import { acceptSaved, type DecidingBridge, SaveCancelled, type SaveMode, sendSave } from "./save-workbook.ts";
import { t } from "./texts.ts";

export interface SavingHost {
  readonly view: ViewContext;
  readonly setMessage: MessageSink;
  readonly setPendingEdits: (count: number) => void;
  /** Reopens the written file if the host requires that. */
  readonly reopen: (saveId: string) => Promise<void>;
  /** Called after each save, as the file may have a new name. */
  readonly onSaved: (file: WorkbookFile) => void;
}

/** Ends the editing of a cell, so that its text is included in the save. */
export async function endCellEditing(runtime: GridRuntime, state: LazyWorkbook): Promise<boolean> {
  if (!isEditingCell(runtime, state)) return true;
  const workbook = boundGridWorkbook(runtime, state);
  if (workbook) await keepTyping(workbook);
  return workbook !== undefined;
}

/** The messages for reasons why a file couldn't be written. */
const OBSTACLES: Readonly<Record<string, () => string>> = {
  PERMISSION_DENIED: t.appSaveRefused,
  NO_SPACE: t.appSaveNoSpace,
  PATH_UNAVAILABLE: t.appSaveNoFolder,
  XLSX_CONDITIONAL_FORMAT: t.appSaveNoFormat,
};

async function saveOnce(
  host: SavingHost,
  runtime: GridRuntime,
  state: LazyWorkbook,
  mode: SaveMode,
  bridge: DecidingBridge,
  typed: Promise<boolean>,
): Promise<boolean> {
  const { setMessage, setPendingEdits, reopen, onSaved } = host;
  keepOpenTexts();
  if (!(await typed)) {
    setMessage(t.appSaveNeedsEditing());
    return false;
  }
  const save = await sendSave(bridge, runtime, state, mode);
  if (!save) {
    setMessage(windowTexts.appNothingToSave());
    return true;
  }
  const { result, capture } = save;
  switch (result.status) {
    case "dialog-canceled":
      if (takeWishForCopy()) return saveOnce(host, runtime, state, "save-as", bridge, typed);
      setMessage(t.appSaveCanceled());
      return false;
    case "reload-requested":
      await reopen(capture.saveId);
      return false;
    case "precommit-failed":
      setMessage((OBSTACLES[result.code] ?? t.appSaveFailed)());
      return false;
    case "commit-unknown":
      setMessage(t.appSaveUnknown());
      return false;
  }
  if (!(await acceptSaved(bridge, runtime, state, save))) await reopen(capture.saveId);
  setPendingEdits(Math.max(countPendingEdits(state.editJournal), state.flags.lacksResults ? 1 : 0));
  if (state.flags.lacksResults) void saveResults(host, runtime, state, bridge);
  onSaved(state.file);
  setMessage(mode === "save-as" ? windowTexts.appSavedAs({ name: state.file.name }) : windowTexts.appSaved());
  return true;
}

/**
 * Saves again with the missing results, if a save couldn't wait for them. This is skipped if there are new changes by
 * then.
 */
async function saveResults(
  host: SavingHost,
  runtime: GridRuntime,
  state: LazyWorkbook,
  bridge: DecidingBridge,
): Promise<void> {
  const isComputed = await settleLastEntry(runtime, state, undefined, Number.POSITIVE_INFINITY);
  const isShown = host.view.lazyWorkbookRef.current === state && !state.disposed;
  if (isComputed && isShown && state.flags.lacksResults && countPendingEdits(state.editJournal) === 0)
    await saveWorkbook(host, "save", bridge, async () => true);
}

const saves = new AsyncMutex();

/**
 * Saves the workbook, and returns whether everything was saved. A second save waits for the first, and then saves later
 * changes. A save also waits for earlier commands that take a moment, such as sorting a long list.
 */
export function saveWorkbook(
  host: SavingHost,
  mode: SaveMode = "save",
  bridge: DecidingBridge = window.workbookHost,
  keepTyped = endCellEditing,
): Promise<boolean> {
  const { gridRef, lazyWorkbookRef } = host.view;
  // Editing is ended now and not when the save runs, since people may be typing in the next cell by then.
  const typed = afterLongWork().then(() => {
    const [runtime, state] = [gridRef.current, lazyWorkbookRef.current];
    return !runtime || !state || keepTyped(runtime, state);
  });
  // An error is reported when the save runs.
  typed.catch(() => {});
  return saves.run(async () => {
    await ended(typed);
    await untilChangesArrived();
    const [runtime, state] = [gridRef.current, lazyWorkbookRef.current];
    if (!runtime || !state) {
      host.setMessage(t.appSaveNeedsFile());
      return false;
    }
    try {
      return await whileWriting(state, () => saveOnce(host, runtime, state, mode, bridge, typed));
    } catch (error) {
      if (error instanceof SaveCancelled) {
        host.setMessage(t.appSaveCanceled());
        return false;
      }
      host.setMessage(wordsFor(error, t.appSaveFailed()));
      return false;
    } finally {
      notifyPendingEditCount(host.view, bridge);
    }
  });
}

/** Reports all unsaved changes to the host, which decides by them whether a workbook can be closed. */
export async function reportChanges(
  view: ViewContext,
  bridge: Pick<WorkbookBridge, "notifyPendingEdits" | "reportChangesTold">,
): Promise<void> {
  const [runtime, state] = [view.gridRef.current, view.lazyWorkbookRef.current];
  try {
    // A workbook that isn't in the grid yet has no changes.
    if (!runtime || !state || !boundGridWorkbook(runtime, state)) return;
    // Text that is being typed isn't in the journal yet, and would be lost without warning. If it can't be entered, it
    // counts as a change.
    await endCellEditing(runtime, state).catch(() => false);
    // Running tasks count as changes. Most end soon, so this waits a little.
    if (state.lease.users > 0) await withDeadline(untilIdle([state.lease]), 1000, () => undefined);
    notifyPendingEditCount(view, bridge);
  } finally {
    bridge.reportChangesTold();
  }
}
