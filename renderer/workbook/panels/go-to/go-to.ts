import { LifecycleService, LifecycleStages } from "@univerjs/core";
import { getPrimaryForRange, SetSelectionsOperation } from "@univerjs/sheets";
import type { FRange, FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import { errorMessage } from "../../../../shared/index.ts";
import { FORMULA_MAX_COLUMN, FORMULA_MAX_ROW, parseArea } from "../../../../shared/workbook/index.ts";
import { defineMessages, wordsFor } from "../../../ui-kit/index.ts";
import { resolveReference } from "../../dialogs/index.ts";
import { cellAt, type GridRuntime, isCellInSight, keepTyping, scrollCellIntoView, showUpTo } from "../../grid/index.ts";
import { loadVisibleWindow, runSheetLoadTask } from "../../loader/index.ts";
import type { ViewCommandContext } from "../../view/index.ts";

const t = defineMessages({
  appGoToNotReady: ["工作簿还没有准备好。", "The workbook isn't ready yet."],
  appGoToEmpty: ["请输入单元格、区域或名称。", "Enter a cell, a range or a name."],
  appGoToUnresolved: ["找不到“{ref}”。", '"{ref}" was not found.'],
  appGoToOutOfBounds: ["“{ref}”超出了工作表的范围。", '"{ref}" is outside the sheet.'],
  appGoToSheetNotFound: ["找不到“{ref}”所在的工作表。", 'The sheet of "{ref}" was not found.'],
  appGoToInvalidAddress: ["“{ref}”不是有效的地址。", '"{ref}" is not a valid address.'],
  appGoToFailed: ["无法定位到“{ref}”", 'Could not go to "{ref}"'],
});

/** A comma, unless it belongs to the name of a sheet. */
const BETWEEN_REFERENCES = /[,，](?=(?:[^']*'[^']*')*[^']*$)/;

/** Selects and shows a reference, or several of one sheet: "A1:A9,C1:C9". Returns what went wrong, or null. */
export async function goToReference(context: ViewCommandContext, text: string): Promise<string | null> {
  const runtime = context.gridRef.current;
  const workbook = runtime?.api.getActiveWorkbook();
  if (!runtime || !workbook?.getActiveSheet()) return t.appGoToNotReady();
  const ref = text.trim();
  if (!ref) return t.appGoToEmpty();
  const names = workbook.getDefinedNames().map((name) => ({ name: name.getName(), ref: name.getFormulaOrRefString() }));
  const found = ref.split(BETWEEN_REFERENCES).map((one) => resolveReference(one, names));
  if (!found.every((one) => one !== undefined)) return t.appGoToUnresolved({ ref });
  try {
    await keepTyping(workbook);
    const ranges = found.map((one) => rangeOf(runtime, workbook, one.sheet, one.address));
    const [range] = ranges;
    if (!range || ranges.some((one) => one.getSheetId() !== range.getSheetId())) return t.appGoToUnresolved({ ref });
    const sheet = workbook.getSheetBySheetId(range.getSheetId()) ?? workbook.getActiveSheet();
    const isOther = sheet.getSheetId() !== workbook.getActiveSheet().getSheetId();
    if (isOther) workbook.setActiveSheet(sheet);
    // This is done at once, since the next input belongs there.
    sheet.setActiveRange(range);
    if (ranges.length > 1) markAll(runtime, workbook, sheet, ranges);
    // The reference may have been entered before the sheet was first drawn, which can't be scrolled until then.
    await runtime.univer.__getInjector().get(LifecycleService).onStage(LifecycleStages.Rendered);
    // Until the next frame, the previous sheet is still shown.
    if (isOther) await nextFrame();
    const cell = { row: Math.max(range.getRow(), 0), column: Math.max(range.getColumn(), 0) };
    if (!isCellInSight(sheet, cell.row, cell.column)) await scrollCellIntoView(sheet, cell.row, cell.column);
    await runSheetLoadTask(runtime, context.lazyWorkbookRef, sheet, (task) => loadVisibleWindow(sheet, task, cell));
    return null;
  } catch (error) {
    return wordsFor(error, explain(ref, errorMessage(error)));
  }
}

function markAll({ api }: GridRuntime, workbook: FWorkbook, sheet: FWorksheet, ranges: readonly FRange[]): void {
  const [first, ...others] = ranges;
  // The next input goes into the range that was selected last, and people expect it in the first one that they have
  // named.
  const selections = [...others, ...(first ? [first] : [])].map((one) => {
    const range = one.getRange();
    return { range, primary: one === first ? getPrimaryForRange(range, sheet.getSheet()) : null, style: null };
  });
  const place = { unitId: workbook.getId(), subUnitId: sheet.getSheetId() };
  api.syncExecuteCommand(SetSelectionsOperation.id, { ...place, selections });
}

function nextFrame(): Promise<void> {
  return new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(() => resolve())));
}

function rangeOf(runtime: GridRuntime, workbook: FWorkbook, sheetName: string | undefined, address: string) {
  const sheet = sheetName === undefined ? workbook.getActiveSheet() : sheetByName(workbook, sheetName);
  const area = parseArea(address);
  if (!sheet || !area) throw new Error("Range not found");
  const { startRow, startColumn } = area;
  // Whole columns and rows reach as far as the sheet does, which grows for any other place.
  const isTall = area.endRow === FORMULA_MAX_ROW;
  const isWide = area.endColumn === FORMULA_MAX_COLUMN;
  showUpTo(runtime, sheet, isTall ? startRow : area.endRow, isWide ? startColumn : area.endColumn);
  const endRow = Math.min(area.endRow, sheet.getMaxRows() - 1);
  const endColumn = Math.min(area.endColumn, sheet.getMaxColumns() - 1);
  if (endRow < startRow || endColumn < startColumn) throw new Error("Range is out of bounds");
  if (startRow === endRow && startColumn === endColumn) return cellAt(sheet, startRow, startColumn);
  return sheet.getRange(startRow, startColumn, endRow - startRow + 1, endColumn - startColumn + 1);
}

function sheetByName(workbook: FWorkbook, name: string) {
  return workbook.getSheets().find((sheet) => sheet.getSheetName().toLowerCase() === name.toLowerCase());
}

function explain(ref: string, detail: string): string {
  if (detail.includes("out of bounds")) return t.appGoToOutOfBounds({ ref });
  if (detail.includes("Range not found")) return t.appGoToSheetNotFound({ ref });
  return detail ? t.appGoToFailed({ ref }) : t.appGoToInvalidAddress({ ref });
}
