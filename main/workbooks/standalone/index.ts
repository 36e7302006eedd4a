/** The workbook editor by itself: one workbook in a window, which agents on this machine can work on. */
export { runStandaloneSheets } from "./standalone-sheets.ts";
