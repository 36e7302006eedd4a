import type { FWorksheet } from "@univerjs/sheets/facade";

const LATE_SWITCH_MS = 60;

/** A write must not bring its sheet in front: where the grid does so, now or a little later, the one before comes back. */
export function keepActiveSheet<Result>(sheet: FWorksheet, action: () => Result): Result {
  const workbook = sheet.getWorkbook();
  const before = workbook.getActiveSheet(true)?.getSheetId();
  const written = sheet.getSheetId();
  try {
    return action();
  } finally {
    if (before !== undefined && before !== written) {
      const restore = () => {
        const shown = workbook.getSheetBySheetId(before);
        if (shown && workbook.getActiveSheet(true)?.getSheetId() === written) workbook.setActiveSheet(shown);
      };
      restore();
      queueMicrotask(restore);
      setTimeout(restore, 0);
      setTimeout(restore, LATE_SWITCH_MS);
    }
  }
}
