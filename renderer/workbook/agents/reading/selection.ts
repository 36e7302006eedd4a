import { errorMessage } from "../../../../shared/index.ts";
import { type CellArea, cellAddress } from "../../../../shared/workbook/index.ts";
import { typedCell } from "../../grid/index.ts";
import type { SelectionResult } from "../tool-host.ts";
import { gridSheet, NO_WORKBOOK, openedFile, shownWorkbook, type WorkbookAccess } from "./access.ts";

/** Selects a range, unless the person is editing a cell. The rest of their input would go into another cell. */
export async function selectRange(
  access: WorkbookAccess,
  sheetId: string | undefined,
  area: CellArea,
): Promise<SelectionResult> {
  const workbook = shownWorkbook(access);
  if (!workbook) return { ok: false, error: NO_WORKBOOK };
  const sheet = gridSheet(access, sheetId);
  if (!sheet) return { ok: false, error: `Unknown sheet: ${sheetId}` };
  const runtime = access.view.gridRef.current;
  const typed = runtime && typedCell(runtime);
  if (typed && document.hasFocus())
    return { ok: false, error: `The person is typing in ${cellAddress(typed.row, typed.column)} at this moment` };
  try {
    if (workbook.getActiveSheet().getSheetId() !== sheet.getSheetId()) workbook.setActiveSheet(sheet);
    if (openedFile(access)) await access.loadRange(sheet, area);
    sheet.getRange(area).activate();
    sheet.scrollToCell(area.startRow, area.startColumn);
    return { ok: true, sheetName: sheet.getSheetName() };
  } catch (error) {
    return { ok: false, error: errorMessage(error) || "Selection failed" };
  }
}
