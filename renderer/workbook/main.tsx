/** The workbook page. The grid is a file of its own, which the browser fetches and compiles while the host answers. */
import { restoreTheme } from "../ui-kit/index.ts";
import { bootSpreadsheetView } from "./window/index.ts";

restoreTheme();
void bootSpreadsheetView();
