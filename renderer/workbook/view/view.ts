/** The page's one view. What works on a workbook takes it as an argument, so that tests can bring their own. */
import type { ViewContext } from "./view-context.ts";

export const view: ViewContext = { gridRef: { current: undefined }, lazyWorkbookRef: { current: undefined } };
