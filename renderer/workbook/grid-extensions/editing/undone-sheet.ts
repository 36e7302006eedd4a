import { ICommandService, IUndoRedoService, RedoCommand, UndoCommand } from "@univerjs/core";
import { isRecord } from "../../../../shared/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";

/** Shows the sheet on which something was undone or redone. Otherwise nothing seems to happen, and people undo more. */
export function showUndoneSheet({ univer, api }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const history = injector.get(IUndoRedoService);
  const listener = injector.get(ICommandService).onCommandExecuted(({ id }) => {
    if (id !== UndoCommand.id && id !== RedoCommand.id) return;
    const step = id === UndoCommand.id ? history.pitchTopRedoElement() : history.pitchTopUndoElement();
    const workbook = api.getActiveWorkbook();
    if (!step || step.unitID !== workbook?.getId()) return;
    // The first mutation is the change itself. Others follow from it, such as formulas on other sheets.
    const sheetId = step.redoMutations
      .map(({ params }) => (isRecord(params) ? params.subUnitId : undefined))
      .find((one) => typeof one === "string");
    const sheet = sheetId && workbook.getSheetBySheetId(sheetId);
    if (sheet && !sheet.isSheetHidden() && workbook.getActiveSheet().getSheetId() !== sheetId)
      workbook.setActiveSheet(sheet);
  });
  return () => listener.dispose();
}
