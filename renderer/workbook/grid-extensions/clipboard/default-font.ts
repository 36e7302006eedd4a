import { DEFAULT_STYLES, type Workbook } from "@univerjs/core";

/** Text from elsewhere often names no font, and gets the workbook's. The grid would give it one of its own. */
export function adoptDefaultFont(workbook: Workbook): void {
  const { ff, fs } = workbook.getSheets()[0]?.getDefaultCellStyleInternal() ?? {};
  if (ff) DEFAULT_STYLES.ff = ff;
  if (fs) DEFAULT_STYLES.fs = fs;
}
