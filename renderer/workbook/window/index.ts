/** The page's start, and the window around the grid. */
export { bootSpreadsheetView } from "./boot.ts";
