/** For dialogs that are filled by selecting cells while they are open. */
import type { IDisposable } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import type { CellArea } from "../../../shared/workbook/index.ts";
import type { ViewContext } from "../view/index.ts";

const NOTHING: IDisposable = { dispose() {} };

/** Tells of each new selection, on whichever sheet it is. */
export function followSelection(
  { gridRef }: ViewContext,
  onRange: (sheet: FWorksheet, area: CellArea) => void,
): IDisposable {
  const api = gridRef.current?.api;
  if (!api) return NOTHING;
  function report(): void {
    try {
      const sheet = api?.getActiveWorkbook()?.getActiveSheet();
      const range = sheet?.getActiveRange()?.getRange();
      if (sheet && range) onRange(sheet, range);
    } catch {
      // The workbook is just being replaced; the dialog ends with it.
    }
  }
  const subscriptions = [
    api.addEvent(api.Event.SelectionChanged, report),
    api.addEvent(api.Event.ActiveSheetChanged, report),
  ];
  return {
    dispose() {
      for (const subscription of subscriptions) subscription.dispose();
    },
  };
}
