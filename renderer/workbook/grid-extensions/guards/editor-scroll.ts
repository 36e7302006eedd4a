import { IRenderManagerService } from "@univerjs/engine-render";
import { IEditorBridgeService, SheetCellEditorResizeService } from "@univerjs/sheets-ui";
import type { Disposer, GridRuntime } from "../../grid/index.ts";

/** What is being typed stays over its cell while the sheet scrolls below it. */
export function installEditorScrollFollow({ univer, api }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  let frame = 0;
  const subscription = api.addEvent(api.Event.Scroll, ({ worksheet }) => {
    const unitId = api.getActiveWorkbook()?.getId();
    const isEditing = () => {
      const editor = injector.get(IEditorBridgeService);
      const cell = editor.getEditLocation();
      return (
        unitId !== undefined &&
        api.getActiveWorkbook()?.getId() === unitId &&
        editor.isVisible().visible &&
        cell?.unitId === unitId &&
        cell.sheetId === worksheet.getSheetId()
      );
    };
    if (frame || !isEditing()) return;
    frame = requestAnimationFrame(() => {
      frame = 0;
      if (!unitId || !isEditing()) return;
      injector.get(IEditorBridgeService).refreshEditCellPosition(true);
      injector.get(IRenderManagerService).getRenderById(unitId)?.with(SheetCellEditorResizeService).fitTextSize();
    });
  });
  return () => {
    subscription.dispose();
    cancelAnimationFrame(frame);
  };
}
