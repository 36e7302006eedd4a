import type { FWorksheet } from "@univerjs/sheets/facade";
import { pause } from "../../../shared/index.ts";
import { visibleRange } from "./visible-range.ts";

const MAX_ROUNDS = 4;
/** The grid scrolls with its next frames. */
const ROUND_MS = 60;

/** Only the newest request goes on correcting. */
let newestScroll = 0;

/** Lines that are frozen are in sight wherever the sheet is scrolled to. */
function frozenAt(sheet: FWorksheet, row: number, column: number) {
  const { startRow, ySplit, startColumn, xSplit } = sheet.getFreeze();
  return {
    isRowFrozen: row < startRow && row >= startRow - ySplit,
    isColumnFrozen: column < startColumn && column >= startColumn - xSplit,
  };
}

export function isCellInSight(sheet: FWorksheet, row: number, column: number): boolean {
  const seen = visibleRange(sheet);
  const { isRowFrozen, isColumnFrozen } = frozenAt(sheet, row, column);
  return (
    seen !== undefined &&
    (isRowFrozen || (row >= seen.startRow && row <= seen.endRow)) &&
    (isColumnFrozen || (column >= seen.startColumn && column <= seen.endColumn))
  );
}

/** Brings the cell in sight, with one row above it. A row or column that is in sight stays where it is. */
export async function scrollCellIntoView(sheet: FWorksheet, row: number, column: number): Promise<void> {
  const scroll = ++newestScroll;
  const seen = visibleRange(sheet);
  const { isRowFrozen, isColumnFrozen } = frozenAt(sheet, row, column);
  const isRowSeen = seen && (isRowFrozen || (row >= seen.startRow && row < seen.endRow));
  const wantedTop = isRowSeen ? seen.startRow : Math.max(0, row - 1);
  const isColumnSeen = seen && (isColumnFrozen || (column >= seen.startColumn && column < seen.endColumn));
  let target = { row: wantedTop, column: isColumnSeen ? seen.startColumn : column };
  let before: { readonly row: number; readonly column: number } | undefined;
  sheet.scrollToCell(target.row, target.column);
  for (let round = 0; round < MAX_ROUNDS; round++) {
    await pause(ROUND_MS);
    const visible = newestScroll === scroll ? visibleRange(sheet) : undefined;
    if (!visible) return;
    const isStuck = before?.row === visible.startRow && before.column === visible.startColumn;
    const up = Math.max(0, visible.startRow - wantedTop);
    const down = isRowFrozen ? 0 : Math.max(0, row - visible.endRow);
    const left = isColumnFrozen ? 0 : Math.max(0, visible.startColumn - column);
    const right = isColumnFrozen ? 0 : Math.max(0, column - visible.endColumn);
    if (isStuck || up + down + left + right === 0) return;
    before = { row: visible.startRow, column: visible.startColumn };
    target = { row: Math.max(0, target.row - up + down), column: Math.max(0, target.column - left + right) };
    sheet.scrollToCell(target.row, target.column);
  }
}
