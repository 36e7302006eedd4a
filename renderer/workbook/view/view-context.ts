import type { FWorkbook } from "@univerjs/sheets/facade";
import type { GridRuntime } from "../grid/index.ts";
import type { LazyWorkbook } from "./lazy-workbook.ts";

/** Holds what may be replaced while something waits. */
export interface Ref<Value> {
  current: Value | undefined;
}

/** Every operation on the shown workbook takes it. */
export interface ViewContext {
  readonly gridRef: Ref<GridRuntime>;
  /** Empty while the workbook in the page, and no file, is shown. */
  readonly lazyWorkbookRef: Ref<LazyWorkbook>;
}

/** Shows people one message; a new one takes the place of the one before. */
export type MessageSink = (text: string) => void;

/** What a workbook task is given. After each wait it asks `isCurrent`, and ends quietly when that is no longer so. */
export interface WorkbookTask {
  /** The workbook that it was started for. */
  readonly state: LazyWorkbook | undefined;
  readonly runtime: GridRuntime;
  readonly workbook: FWorkbook | undefined;
  isCurrent(): boolean;
}
