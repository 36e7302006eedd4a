import { DOCS_NORMAL_EDITOR_UNIT_ID_KEY } from "@univerjs/core";
import { IEditorService } from "@univerjs/docs-ui";
import { IRenderManagerService, SHEET_VIEWPORT_KEY } from "@univerjs/engine-render";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { ICellEditorManagerService, IEditorBridgeService, SheetCellEditorResizeService } from "@univerjs/sheets-ui";
import { type Disposer, type GridRuntime, inReverse } from "../../grid/index.ts";

/** Whether a cell is frozen, so that neither it nor its editor moves when the sheet is scrolled. */
function isFrozen(sheet: FWorksheet | undefined, { row, column }: { readonly row: number; readonly column: number }) {
  const { startRow = 0, ySplit = 0, startColumn = 0, xSplit = 0 } = sheet?.getFreeze() ?? {};
  return (ySplit > 0 && row < startRow) || (xSplit > 0 && column < startColumn);
}

/** Keeps the cell editor over its cell while the sheet is scrolled. */
export function installEditorScrollFollow(runtime: GridRuntime): Disposer {
  const { univer, api } = runtime;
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
        cell.sheetId === worksheet.getSheetId() &&
        !isFrozen(worksheet, cell)
      );
    };
    if (frame || !isEditing()) return;
    frame = requestAnimationFrame(() => {
      frame = 0;
      if (!unitId || !isEditing()) return;
      // With true, only the editor's size would be updated.
      injector.get(IEditorBridgeService).refreshEditCellPosition(false);
      injector.get(IRenderManagerService).getRenderById(unitId)?.with(SheetCellEditorResizeService).fitTextSize();
    });
  });
  return inReverse([
    () => subscription.dispose(),
    () => cancelAnimationFrame(frame),
    hideBehindHeadings(runtime),
    passWheel(runtime),
  ]);
}

const canvasOfEditor = ({ univer }: GridRuntime) =>
  univer
    .__getInjector()
    .get(IEditorService)
    .getEditor(DOCS_NORMAL_EDITOR_UNIT_ID_KEY)
    ?.render.engine.getCanvasElement();

/** Scrolls the sheet also while the pointer is over the editor, unless its own text scrolls. */
function passWheel(runtime: GridRuntime): Disposer {
  const listening = new AbortController();
  const pass = (event: WheelEvent) => {
    const unitId = runtime.api.getActiveWorkbook()?.getId();
    if (event.defaultPrevented || unitId === undefined || event.target !== canvasOfEditor(runtime)) return;
    const render = runtime.univer.__getInjector().get(IRenderManagerService).getRenderById(unitId);
    render?.engine.getCanvasElement().dispatchEvent(new WheelEvent("wheel", event));
  };
  document.addEventListener("wheel", pass, { signal: listening.signal });
  return () => listening.abort();
}

/** Hides the editor as far as its cell is scrolled behind the headings or frozen cells. */
function hideBehindHeadings(runtime: GridRuntime): Disposer {
  const { univer, api } = runtime;
  const injector = univer.__getInjector();
  const subscription = injector.get(ICellEditorManagerService).state$.subscribe((state) => {
    const field = canvasOfEditor(runtime)?.closest<HTMLElement>(".univer-z-10");
    const workbook = api.getActiveWorkbook();
    const sheet = workbook?.getActiveSheet();
    const render = workbook && injector.get(IRenderManagerService).getRenderById(workbook.getId());
    const cells = render?.scene.getViewport(SHEET_VIEWPORT_KEY.VIEW_MAIN);
    const cell = injector.get(IEditorBridgeService).getEditLocation();
    const canvas = render?.engine.getCanvasElement().getBoundingClientRect();
    const around = field?.offsetParent?.getBoundingClientRect();
    if (!field || !cells || !canvas || !around || !state?.show) return;
    const { startX = 0, startY = 0, endX = 0 } = state;
    const [left, top] = [canvas.left - around.left, canvas.top - around.top];
    const isMirrored = Boolean(sheet?.getSheet().isRightToLeft());
    const above = Math.max(0, top + cells.top - startY);
    const before = Math.max(0, isMirrored ? endX - (left + canvas.width - cells.left) : left + cells.left - startX);
    // The editor's frame is drawn outside its cell.
    const sides = isMirrored ? [above, before, -2, -2] : [above, -2, -2, before];
    const isHidden = (above > 2 || before > 2) && cell && !isFrozen(sheet, cell);
    field.style.clipPath = isHidden ? `inset(${sides.map((side) => `${side}px`).join(" ")})` : "";
  });
  return () => subscription.unsubscribe();
}
