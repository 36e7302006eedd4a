import { IRenderManagerService } from "@univerjs/engine-render";
import { SheetSkeletonManagerService } from "@univerjs/sheets-ui";
import { parseCell } from "../../../../shared/workbook/index.ts";
import { type GridRuntime, scrollCellIntoView } from "../../grid/index.ts";
import type { MessageSink } from "../../view/index.ts";
import { t } from "../messages.ts";

const INTERNAL_LOCATION = /^'?([^'!]+)'?!(\$?[A-Z]+\$?\d+)/;

/** Follows a link to a place in the same workbook, such as 'Q3 Data'!B7. */
export async function jumpToInternalLink(
  { api }: GridRuntime,
  location: string,
  showMessage: MessageSink,
): Promise<void> {
  const [, name, address] = INTERNAL_LOCATION.exec(location) ?? [];
  const workbook = api.getActiveWorkbook();
  const cell = parseCell(address);
  if (!name || !cell || !workbook) return showMessage(t.appLinkInternal({ location }));
  const sheet = workbook.getSheetByName(name);
  if (!sheet) return showMessage(t.appLinkSheetNotFound({ name }));
  try {
    workbook.setActiveSheet(sheet);
    await scrollCellIntoView(sheet, cell.row, cell.column);
  } catch {
    showMessage(t.appLinkJumpFailed({ location }));
  }
}

/** The id of the sheet that is drawn. Where the workbook takes another one for the active one, that is set right. */
export function resolveViewedSheet({ api, univer }: GridRuntime): string | undefined {
  const workbook = api.getActiveWorkbook();
  if (!workbook) return undefined;
  const active = workbook.getActiveSheet();
  try {
    const drawn = univer.__getInjector().get(IRenderManagerService).getRenderById(workbook.getId());
    const sheetId = drawn?.with(SheetSkeletonManagerService).getCurrentParam()?.sheetId;
    const sheet = sheetId && sheetId !== active.getSheetId() ? workbook.getSheetBySheetId(sheetId) : undefined;
    if (sheet) workbook.setActiveSheet(sheet);
    return sheetId ?? active.getSheetId();
  } catch {
    return active.getSheetId();
  }
}
