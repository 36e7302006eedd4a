/** The window around the grid: what it shows, and the tasks that work on the workbook in it. */
export type { ViewCommandContext } from "./command-context.ts";
export { captureWorkbookCurrency, type WorkbookCurrency } from "./currency.ts";
export { isWorkbookBusy, runGridMutation, runWorkbookTask, type TaskKind } from "./tasks.ts";
export { view } from "./view.ts";
export type { MessageSink, Ref, ViewContext, WorkbookTask } from "./view-context.ts";
export { setMessage, setPendingEdits, useWindow, type WindowState } from "./window-store.ts";
