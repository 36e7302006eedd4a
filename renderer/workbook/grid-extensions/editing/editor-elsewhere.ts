import { IRenderManagerService } from "@univerjs/engine-render";
import { ICellEditorManagerService, IEditorBridgeService, SheetCellEditorResizeService } from "@univerjs/sheets-ui";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";

/**
 * Hides the cell editor while people select cells on another sheet for a formula. It would cover these cells and
 * interrupt a drag. The formula bar still shows the text.
 */
export function hideEditorElsewhere({ univer, api }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const place = injector.get(ICellEditorManagerService);
  const editor = injector.get(IEditorBridgeService);
  const isElsewhere = () => {
    const cell = editor.getEditLocation();
    return Boolean(cell) && api.getActiveWorkbook()?.getActiveSheet()?.getSheetId() !== cell?.sheetId;
  };
  const restore = wrapMethod(place, "setState", (setState) => (state) => {
    setState(state.show && isElsewhere() ? { ...state, show: false } : state);
  });
  const switches = api.addEvent(api.Event.ActiveSheetChanged, ({ workbook }) => {
    if (!editor.isVisible().visible) return;
    if (isElsewhere()) place.setState({ show: false });
    else
      injector
        .get(IRenderManagerService)
        .getRenderById(workbook.getId())
        ?.with(SheetCellEditorResizeService)
        .fitTextSize();
  });
  return inReverse([restore, () => switches.dispose()]);
}
