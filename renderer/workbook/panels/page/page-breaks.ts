/** Where a printed sheet starts a new page. A break is named by the row or column after it. */
import type { FWorksheet } from "@univerjs/sheets/facade";
import { type GridRuntime, paintOverSheet } from "../../grid/index.ts";
import { toCurrentIndex } from "../../journal/index.ts";
import { type LazyWorkbook, type PageBreaks, sheetExtent } from "../../view/index.ts";

/** Absent until the file's breaks have been read. */
export function effectivePageBreaks(state: LazyWorkbook, sheetId: string): PageBreaks | undefined {
  const { pageSetup, structuralOps, sheets } = state.editJournal;
  const edited = pageSetup.get(sheetId);
  const inFile = state.sheetPageBreaks.get(sheetId);
  if (!edited?.rowBreaks && !edited?.colBreaks && !inFile && !sheets.added.has(sheetId)) return undefined;
  const ops = structuralOps.get(sheetId) ?? [];
  const moved = (breaks: readonly number[], axis: "row" | "column") =>
    breaks.flatMap((index) => toCurrentIndex(ops, axis, index) || []);
  return {
    rowBreaks: edited?.rowBreaks ?? moved(inFile?.rowBreaks ?? [], "row"),
    colBreaks: edited?.colBreaks ?? moved(inFile?.colBreaks ?? [], "column"),
  };
}

const COLOR = "#1476ff";

/** Answers what takes the lines away again. They are read anew at each painting, so they follow every change. */
export function drawPageBreakOverlay(runtime: GridRuntime, sheet: FWorksheet, state: LazyWorkbook): () => void {
  const sheetId = sheet.getSheetId();
  return paintOverSheet(runtime, sheet, (context) => {
    const breaks = effectivePageBreaks(state, sheetId);
    const extent = sheetExtent(state, sheetId);
    if (!breaks) return;
    const lastRow = Math.min(extent?.rows ?? sheet.getMaxRows(), sheet.getMaxRows()) - 1;
    const lastColumn = Math.min(extent?.columns ?? sheet.getMaxColumns(), sheet.getMaxColumns()) - 1;
    const first = sheet.getRange(0, 0).getCellRect();
    const last = sheet.getRange(lastRow, lastColumn).getCellRect();
    context.strokeStyle = COLOR;
    context.lineWidth = 2;
    context.strokeRect(first.x, first.y, last.right - first.x, last.bottom - first.y);
    context.setLineDash([6, 4]);
    context.beginPath();
    for (const row of breaks.rowBreaks.filter((index) => index <= lastRow)) {
      const { y } = sheet.getRange(row, 0).getCellRect();
      context.moveTo(first.x, y);
      context.lineTo(last.right, y);
    }
    for (const column of breaks.colBreaks.filter((index) => index <= lastColumn)) {
      const { x } = sheet.getRange(0, column).getCellRect();
      context.moveTo(x, first.y);
      context.lineTo(x, last.bottom);
    }
    context.stroke();
  });
}
