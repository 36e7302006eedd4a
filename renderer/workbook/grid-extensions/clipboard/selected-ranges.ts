import { ICommandService, type IRange } from "@univerjs/core";
import { getPrimaryForRange, SetSelectionsOperation, SheetsSelectionsService } from "@univerjs/sheets";
import { ISheetClipboardService } from "@univerjs/sheets-ui";
import { type Disposer, type GridRuntime, historyOf, wrapMethod } from "../../grid/index.ts";
import { isCut } from "./copied-area.ts";

/** Pastes into each of several selected ranges, or into none. The grid fills only the last one. */
export function pasteIntoEachRange(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const clipboard = injector.get(ISheetClipboardService);
  const commands = injector.get(ICommandService);
  const selections = injector.get(SheetsSelectionsService);

  /** Whether the copied cells were cut. These can go to one place only. */
  function areCut(): boolean {
    const copies = clipboard.copyContentCache();
    const last = copies.get(copies.getLastCopyId() ?? "");
    return isCut(last) && last?.matrix !== null;
  }

  return wrapMethod(clipboard, "paste", (own) => async (item, pasteType) => {
    const workbook = runtime.api.getActiveWorkbook();
    const selected = selections.getCurrentSelections().map(({ range }) => range);
    const isPicture = !item.types.includes("text/plain") && !item.types.includes("text/html");
    if (!workbook || selected.length < 2 || isPicture || areCut()) return own(item, pasteType);
    const sheet = workbook.getActiveSheet();
    const [unitId, subUnitId] = [workbook.getId(), sheet.getSheetId()];
    const select = (ranges: readonly IRange[]) =>
      commands.syncExecuteCommand(SetSelectionsOperation.id, {
        unitId,
        subUnitId,
        selections: ranges.map((range, at) => ({
          range,
          primary: at === ranges.length - 1 ? getPrimaryForRange(range, sheet.getSheet()) : null,
        })),
      });
    const history = historyOf(runtime);
    const join = history.joinSteps(unitId);
    const filled: IRange[] = [];
    let isDone = true;
    try {
      for (const range of selected) {
        select([range]);
        isDone = await own(item, pasteType);
        if (!isDone) break;
        filled.push(...selections.getCurrentSelections().map((one) => one.range));
      }
    } finally {
      const step = join();
      if (!isDone && step) history.undoStep(step);
      select(isDone ? filled : selected);
    }
    return isDone;
  });
}
