/** Opens a file: it is chosen and bound, its first window is shown, and the rest is loaded afterwards. */
import { errorMessage } from "../../../shared/index.ts";
import type { WorkbookFile } from "../../../shared/workbook/index.ts";
import { UserError, wordsFor } from "../../ui-kit/index.ts";
import { installFileNames, installFileNotes } from "../features/index.ts";
import { loadWorkbookFonts } from "../fonts/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import { countPendingEdits } from "../journal/index.ts";
import {
  adoptFirstWindow,
  createSkeletonWorkbook,
  fitsIntoGrid,
  loadRemainingContent,
  scheduleFormulaSync,
} from "../loader/index.ts";
import { fillPivotsOfFile } from "../pivots/index.ts";
import { readingTexts } from "../reading/index.ts";
import { notifyPendingEditCount, registerSaveBaseline } from "../saving/index.ts";
import {
  commandContext,
  createLazyWorkbook,
  type LazyWorkbook,
  rememberShownWorkbook,
  runWorkbookTask,
  setMessage,
  type Underway,
  useWindow,
  view,
} from "../view/index.ts";
import { firstWorkbook } from "./first-workbook.ts";
import { t } from "./texts.ts";

/** The number of the latest attempt to open a workbook. Earlier ones stop at their next step. */
let newestOpen = 0;
let cancelDeferredLoad: (() => void) | undefined;

/** Opens a workbook. `onChosen` is called when people have answered all questions, and the workbook is being loaded. */
export async function openWorkbook(reloadAfterSaveId?: string, onChosen?: () => void): Promise<void> {
  if (useWindow.getState().opening) return;
  useWindow.setState({ opening: true });
  let chosen: WorkbookFile | null = null;
  try {
    if (!("workbookHost" in window)) throw new UserError(t.appBridgeUnavailable());
    const shown = rememberShownWorkbook(view);
    const { message } = useWindow.getState();
    const first = firstWorkbook.current;
    firstWorkbook.current = undefined;
    const choice =
      reloadAfterSaveId === undefined
        ? (first ?? window.workbookHost.selectWorkbook())
        : window.workbookHost.selectWorkbook(reloadAfterSaveId);
    chosen = await choice.catch((error: unknown) => {
      const reason = errorMessage(error);
      // Messages of the host for people are in Chinese. Others are codes or errors of the system.
      throw /^[^ -~]/.test(reason) ? new UserError(reason) : error;
    });
    if (!chosen) {
      // If the previous workbook couldn't be saved, its message must not be replaced.
      if (useWindow.getState().message === message) setMessage(t.appOpenCanceled());
      return;
    }
    // Another workbook was opened, or the present one reloaded, while the user was choosing.
    if (!shown.isCurrent()) {
      await window.workbookHost.closeWorkbook(chosen.sessionId).catch(() => {});
      notifyPendingEditCount(view);
      return setMessage(t.appOpenFailed());
    }
    onChosen?.();
    const isBound = await bindWorkbook(chosen);
    if (!isBound || view.lazyWorkbookRef.current?.file.sessionId !== chosen.sessionId) return;
    await window.workbookHost.notifyWorkbookOpened(chosen.sessionId);
    // Success is only shown in the status bar, since people see the workbook itself.
    const isOld = chosen.needsSaveAs && /\.xls$/i.test(chosen.name);
    useWindow.setState({ message: isOld ? t.appOpenedOld() : t.appOpened() });
    if (reloadAfterSaveId === undefined) void fillPivotsOfFile(commandContext());
  } catch (error) {
    setMessage(wordsFor(error, t.appOpenFailed()));
  } finally {
    useWindow.setState({ opening: false });
  }
}

/**
 * Makes a file the workbook of this window. If it isn't loaded completely, cells are loaded when they become visible.
 */
export async function bindWorkbook(file: WorkbookFile, comesWhole = fitsIntoGrid(file)): Promise<boolean> {
  const runtime = view.gridRef.current;
  if (!runtime) return false;
  const token = ++newestOpen;
  const lazy = createLazyWorkbook(file, comesWhole);
  const previous = view.lazyWorkbookRef.current;
  if (previous) previous.disposed = true;
  view.lazyWorkbookRef.current = lazy;
  if (!(await adoptOpenedWorkbook(runtime, lazy, token))) return false;
  scheduleOpenedWorkbookLoad(runtime, lazy, token, () => view.lazyWorkbookRef.current === lazy);
  return true;
}

/** Reloads a file without loading it completely. It must not have any changes yet. */
async function stopLoading({ file, editJournal }: LazyWorkbook): Promise<void> {
  const isEditing = view.gridRef.current?.api.getActiveWorkbook()?.isCellEditing() === true;
  if (isEditing || countPendingEdits(editJournal) > 0) return setMessage(t.appLoadNeeded());
  if (await bindWorkbook(file, false)) setMessage(t.appLoadStopped());
}

/**
 * Shows an opened workbook, and returns whether that was successful. With `relay`, the previous one stays if it can't
 * be replaced.
 */
async function adoptOpenedWorkbook(
  runtime: GridRuntime,
  lazy: LazyWorkbook,
  token: number,
  relay = false,
): Promise<boolean> {
  const { file } = lazy;
  // If a font can't be loaded, texts are drawn with a fallback.
  await loadWorkbookFonts(fontsOf(file)).catch(() => {});
  const previous = runtime.api.getActiveWorkbook() ?? undefined;
  const result = await adoptFirstWindow(view, lazy, async () => {
    if (relay && previous) lazy.relayUnitId = previous.getId();
    try {
      if (previous?.isCellEditing() && !(await previous.endEditingAsync(true))) throw new Error("EDITOR_COMMIT_FAILED");
    } finally {
      delete lazy.relayUnitId;
    }
    if (token !== newestOpen) throw new Error("OPEN_SUPERSEDED");
  }).catch((error: unknown) => {
    console.warn("[xlsx] first window failed", error);
    return { adopted: false, releasedPrevious: false } as const;
  });
  if (token !== newestOpen) return false;
  if (!result.adopted && relay && !result.releasedPrevious && previous) return false;
  if (!result.adopted) createSkeletonWorkbook(runtime, file);
  registerSaveBaseline(runtime, lazy);
  installFileNames(runtime, lazy);
  installFileNotes(runtime, lazy);
  useWindow.setState({ fileName: file.name, pendingEdits: 0, isRestored: file.restoredFromRecovery === true });
  notifyPendingEditCount(view);
  performance.mark("workbook shown");
  return true;
}

function fontsOf({ styles, normalFontName }: WorkbookFile): string[] {
  return [...new Set([normalFontName, ...styles.map(({ fontFamily }) => fontFamily)])].filter(
    (name) => name !== undefined,
  );
}

/** The delay before the progress of loading is shown. Most workbooks are loaded by then. */
const ANNOUNCE_AFTER_MS = 1000;

async function withLoadingShown(
  lazy: LazyWorkbook,
  load: (report: (done: number) => void) => Promise<void>,
): Promise<void> {
  const cancel = () => void stopLoading(lazy);
  let loading: Underway = { done: 0, cancel };
  let isAnnounced = false;
  const show = () => {
    isAnnounced = true;
    useWindow.setState({ loading });
  };
  const timer = setTimeout(show, ANNOUNCE_AFTER_MS);
  try {
    await load((done) => {
      loading = { done, cancel };
      if (isAnnounced) show();
    });
  } finally {
    clearTimeout(timer);
    // The progress shown may belong to the next workbook by now.
    if (useWindow.getState().loading === loading) useWindow.setState({ loading: undefined });
  }
}

/** Loads the rest of the workbook after the first window was drawn. */
function scheduleOpenedWorkbookLoad(
  runtime: GridRuntime,
  lazy: LazyWorkbook,
  token: number,
  isWanted: () => boolean,
): void {
  cancelDeferredLoad?.();
  let cancelled = false;
  const cancel = () => {
    cancelled = true;
  };
  cancelDeferredLoad = cancel;
  runWorkbookTask(
    view,
    async (task) => {
      if (task.state !== lazy || task.runtime !== runtime) return;
      // The timer is needed, since code directly after the callback would still run before the frame is painted.
      const untilDrawn = new Promise<void>((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      const goesOn = () => !cancelled && task.isCurrent() && token === newestOpen && isWanted();
      if (goesOn())
        await withLoadingShown(lazy, (report) =>
          loadRemainingContent({ ...task, state: lazy, isCurrent: goesOn }, report, untilDrawn),
        );
      scheduleFormulaSync(runtime, view.lazyWorkbookRef);
    },
    "load",
  )
    .catch((error: unknown) => {
      console.warn("[xlsx] opened workbook load failed", error);
      lazy.flags.preloadFailed = true;
      const isPartial = lazy.formulaMode && !lazy.flags.preloadComplete;
      if (isPartial && view.lazyWorkbookRef.current === lazy) setMessage(readingTexts.appRestUnread());
    })
    .finally(() => {
      if (cancelDeferredLoad === cancel) cancelDeferredLoad = undefined;
    });
}
