/** Creates the grid, and starts everything that works with it. This is called once for the page. */
import type { WorkbookFile } from "../../../shared/workbook/index.ts";
import { connectAgents, followTyping } from "../agents/index.ts";
import {
  filterWholeLists,
  followLinkClicks,
  followMovedFeatures,
  installDateComparisons,
  installPastedLinks,
  keepLostFeatures,
  linkHint,
  showFoundRecords,
} from "../features/index.ts";
import { installFormulaEngine } from "../formulas/index.ts";
import { endEditingInPlace, showCellHints, whenSheetsStart } from "../grid/index.ts";
import {
  followFindMatches,
  installFindReplaceProvider,
  installGridExtensions,
  loadCopiedCells,
  replaceInFormulas,
  replaceUnsearched,
  searchOnEnter,
} from "../grid-extensions/index.ts";
import { countPendingEdits } from "../journal/index.ts";
import { followView, loadRangeIntoGrid, scheduleFormulaSync } from "../loader/index.ts";
import { installNumberDisplay } from "../numbers/index.ts";
import { installPivotData, markPivotFilters, pivotFilterHint } from "../pivots/index.ts";
import { keepLockedCells } from "../protection/index.ts";
import { connectRibbon, ribbonStore, runViewCommand } from "../ribbon/index.ts";
import { connectSaving, saveWorkbook } from "../saving/index.ts";
import { engine, showUntitledWorkbook } from "../untitled/index.ts";
import {
  commandContext,
  isWorkbookBusy,
  setMessage,
  setPendingEdits,
  untilFree,
  untilOpened,
  useWindow,
  view,
} from "../view/index.ts";
import { connectVisuals, refreshVisuals } from "../visuals/index.ts";
import { moveCaretByKeys } from "./caret-keys.ts";
import { openEarlyField } from "./early-field.ts";
import { followEditedCell } from "./edited-cell.ts";
import { moveBackwardsWithShift } from "./entering-backwards.ts";
import { keepKeysInForms } from "./form-focus.ts";
import { capitalizeTypedFormulas, keepFaultyFormulasAsTexts, keepTypingFaultyFormulas } from "./formula-entries.ts";
import { ignoreOutdatedSuggestions } from "./function-suggestions.ts";
import { startGrid } from "./grid/start-grid.ts";
import { focusGrid, followKeyboard } from "./grid-keyboard.ts";
import { jumpOverWholeLists } from "./jumps.ts";
import { bindWorkbook, openWorkbook } from "./open-workbook.ts";
import { takeBackRefusedEntries } from "./refused-entries.tsx";
import { forgetActionsAtEntries } from "./repeated-actions.ts";
import { followFigures } from "./selected-figures.ts";
import { completeSignedFormulas } from "./signed-entries.ts";
import { t } from "./texts.ts";
import { enterTypedAhead, holdInputForLater } from "./typed-ahead.ts";
import { keepUnchangedCells } from "./unchanged-entries.ts";

function publishEdits(): void {
  const journal = view.lazyWorkbookRef.current?.editJournal;
  if (journal) setPendingEdits(countPendingEdits(journal));
}

export function startWindow(host: HTMLElement, opensWorkbook: Promise<boolean>): void {
  if (view.gridRef.current) return;
  const runtime = startGrid(host);
  view.gridRef.current = runtime;
  host.inert = true;
  whenSheetsStart(runtime, () => keepUnchangedCells(runtime));
  whenSheetsStart(runtime, () => takeBackRefusedEntries(runtime));
  whenSheetsStart(runtime, () => keepFaultyFormulasAsTexts(runtime));
  whenSheetsStart(runtime, () => capitalizeTypedFormulas(runtime));
  whenSheetsStart(runtime, () => endEditingInPlace(runtime));
  whenSheetsStart(runtime, () => keepTypingFaultyFormulas(runtime, host));
  whenSheetsStart(runtime, () => completeSignedFormulas(runtime));
  whenSheetsStart(runtime, () => jumpOverWholeLists(runtime));
  whenSheetsStart(runtime, () => forgetActionsAtEntries(runtime));
  whenSheetsStart(runtime, () => holdInputForLater(runtime, host));
  whenSheetsStart(runtime, () => followFigures(runtime));
  whenSheetsStart(runtime, () => followEditedCell(runtime));
  whenSheetsStart(runtime, () => ignoreOutdatedSuggestions(runtime));
  whenSheetsStart(runtime, () => moveCaretByKeys(runtime));
  whenSheetsStart(runtime, () => moveBackwardsWithShift(runtime));
  whenSheetsStart(runtime, () => keepKeysInForms(runtime));
  whenSheetsStart(runtime, () => followKeyboard(runtime, host));
  installFormulaEngine(runtime, view.lazyWorkbookRef);
  whenSheetsStart(runtime, () => installPivotData(runtime, view.lazyWorkbookRef));
  installGridExtensions(runtime, view.lazyWorkbookRef);
  keepLockedCells(runtime, view.lazyWorkbookRef, setMessage);
  loadCopiedCells(runtime, view.lazyWorkbookRef, setMessage);
  followView(runtime, view.lazyWorkbookRef);
  installDateComparisons(runtime, view.lazyWorkbookRef);
  filterWholeLists(runtime, view.lazyWorkbookRef, setMessage);
  whenSheetsStart(runtime, () => showFoundRecords(runtime, (message) => useWindow.setState({ message })));
  keepLostFeatures(runtime, view.lazyWorkbookRef);
  followMovedFeatures(runtime, view.lazyWorkbookRef);
  whenSheetsStart(runtime, () => installPastedLinks(runtime, view.lazyWorkbookRef, publishEdits));
  whenSheetsStart(runtime, () => markPivotFilters(runtime, view.lazyWorkbookRef, commandContext));
  whenSheetsStart(runtime, () =>
    showCellHints(runtime, [linkHint(runtime, view.lazyWorkbookRef), pivotFilterHint(view.lazyWorkbookRef)]),
  );
  whenSheetsStart(runtime, () => followLinkClicks(runtime, host, commandContext));
  whenSheetsStart(runtime, () => installFindReplaceProvider({ runtime, lazyWorkbookRef: view.lazyWorkbookRef }));
  whenSheetsStart(runtime, () => followFindMatches(runtime));
  whenSheetsStart(runtime, () => searchOnEnter(runtime));
  whenSheetsStart(runtime, () => replaceInFormulas(runtime));
  whenSheetsStart(runtime, () => replaceUnsearched(runtime));

  const savingHost = {
    view,
    setMessage,
    setPendingEdits(count: number) {
      setPendingEdits(count);
      scheduleFormulaSync(runtime, view.lazyWorkbookRef);
    },
    reopen: openWorkbook,
    onSaved({ name, restoredFromRecovery = false }: WorkbookFile) {
      useWindow.setState({ fileName: name, isRestored: restoredFromRecovery });
      refreshVisuals();
    },
  };
  connectSaving(savingHost);
  installNumberDisplay(runtime, view.lazyWorkbookRef);
  connectVisuals(runtime, view, {
    focusGrid: () => focusGrid(host),
    onSelected: (selectedVisual) => ribbonStore.setState({ selectedVisual }),
  });
  connectRibbon({
    commandContext,
    async openWorkbook(wanted) {
      await untilOpened();
      const mayOpen = wanted === undefined || (await window.workbookHost.queueWorkbook(wanted));
      if (!mayOpen) return focusGrid(host);
      try {
        await openWorkbook(undefined, () => {
          // Text typed from now on is meant for the workbook that is being opened.
          host.inert = true;
          openEarlyField();
        });
      } finally {
        // This isn't awaited, since entering the typed text may itself wait for this command.
        void enterTypedAhead(runtime, host).then(() => focusGrid(host));
      }
    },
    async save(mode) {
      await untilOpened();
      await untilFree(view);
      return saveWorkbook(savingHost, mode);
    },
    isBusy: () => isWorkbookBusy(view),
    gridElement: () => host,
    focusGrid: () => focusGrid(host),
  });
  // The title is only set if it has changed, since this always notifies the host, and the store changes with each edit.
  // Recovered work has a title of its own, because the file itself may be open in a conversation.
  useWindow.subscribe(({ fileName, isRestored }, before) => {
    if (!fileName || (fileName === before.fileName && isRestored === before.isRestored)) return;
    document.title = isRestored ? t.recovered({ name: fileName }) : fileName;
  });
  window.workbookHost.onMenuAction((action) => runViewCommand(action));
  window.workbookHost.onWorkbookRenamed((fileName) => useWindow.setState({ fileName }));

  const load = opensWorkbook.then((opens) => (opens ? openWorkbook() : showUntitledWorkbook()));
  connectAgents(
    {
      view,
      engine,
      bindWorkbook,
      loadRange: (sheet, area) => loadRangeIntoGrid(runtime, view.lazyWorkbookRef, sheet, area, setMessage),
      publishEdits,
      refreshVisuals,
      besideTyping: followTyping(runtime),
      isWatched: () => !document.hasFocus(),
      showEngineWorkbook: showUntitledWorkbook,
    },
    window.workbookHost,
  );
  void load.finally(() => enterTypedAhead(runtime, host));
}
