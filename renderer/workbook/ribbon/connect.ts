import { IUndoRedoService } from "@univerjs/core";
import { SetFormulaCalculationNotificationMutation } from "@univerjs/engine-formula";
import { FormatPainterStatus, IFormatPainterService } from "@univerjs/sheets-ui";
import { followTypedNumbers } from "../numbers/index.ts";
import { readSelectionState, watchList } from "../panels/index.ts";
import { forgetPageBreakPreviews } from "./commands/page-breaks.ts";
import { sortAsPeopleDo } from "./commands/sort-filter.ts";
import { followContextMenu } from "./context-menu.tsx";
import { installGridKeys } from "./keys/grid-keys.ts";
import { followTabs } from "./sheet-tabs.ts";
import { type RibbonHost, ribbonStore } from "./state.ts";

/** Updates the ribbon when the grid changes, and listens for the view's keys. Returns a function that ends both. */
export function connectRibbon(host: RibbonHost): () => void {
  ribbonStore.setState({ host });
  const { gridRef, lazyWorkbookRef, refreshSelectionFormatRef } = host.commandContext();
  const runtime = gridRef.current;
  if (!runtime) return () => {};
  const injector = runtime.univer.__getInjector();
  let frame = 0;
  let shownUnit: string | undefined;
  /** Resets the settings for single sheets when another workbook is opened, since its sheets may have the same ids. */
  function followWorkbook(): void {
    const workbook = runtime?.api.getActiveWorkbook();
    if (!workbook || workbook.getId() === shownUnit) return;
    if (shownUnit !== undefined) {
      forgetPageBreakPreviews();
      watchList.setState([], true);
      ribbonStore.setState({ formulaSheets: new Set() });
      workbook.getActiveSheet().refreshCanvas();
    }
    shownUnit = workbook.getId();
  }
  /** A single change often consists of many commands of the grid, but needs only one update. */
  function refreshSoon(): void {
    frame ||= requestAnimationFrame(refresh);
  }
  function refresh(): void {
    frame = 0;
    try {
      followWorkbook();
      if (runtime) sortAsPeopleDo(runtime, lazyWorkbookRef);
      ribbonStore.setState({
        ...readSelectionState(host.commandContext(), ribbonStore.getState()),
        painting: injector.get(IFormatPainterService).getStatus() !== FormatPainterStatus.OFF,
      });
    } catch {
      // The workbook is being replaced. There will be another update when the new one is open.
    }
  }
  refreshSelectionFormatRef.current = refreshSoon;
  const commands = runtime.api.onCommandExecuted(({ id }) => {
    // A long calculation reports its progress many times a second.
    if (id !== SetFormulaCalculationNotificationMutation.id) refreshSoon();
  });
  const history = injector
    .get(IUndoRedoService)
    .undoRedoStatus$.subscribe(({ undos, redos }) => ribbonStore.setState({ canUndo: undos > 0, canRedo: redos > 0 }));
  const grid = host.gridElement();
  const contextMenu = followContextMenu(runtime, grid);
  const typedNumbers = followTypedNumbers(runtime, host.commandContext());
  const keys = installGridKeys(host);
  const tabs = grid && followTabs(runtime, grid);
  refreshSoon();
  return () => {
    cancelAnimationFrame(frame);
    commands.dispose();
    history.unsubscribe();
    contextMenu.dispose();
    typedNumbers.dispose();
    keys();
    tabs?.();
    ribbonStore.setState({ host: null });
  };
}
