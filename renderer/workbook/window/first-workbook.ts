import type { WorkbookFile } from "../../../shared/workbook/index.ts";

/** The workbook for which the page was opened, asked for before the grid is there. */
export const firstWorkbook: { current?: Promise<WorkbookFile | null> | undefined } = {};
