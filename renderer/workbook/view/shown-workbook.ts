import type { FWorkbook } from "@univerjs/sheets/facade";
import type { GridRuntime } from "../grid/index.ts";
import type { ViewContext } from "./view-context.ts";

/** The workbook that was shown at some moment. `isCurrent` tells whether it still is. */
interface ShownWorkbook {
  readonly editor: GridRuntime | undefined;
  isCurrent(): boolean;
}

export function rememberShownWorkbook({ gridRef, lazyWorkbookRef }: ViewContext): ShownWorkbook {
  try {
    const runtime = gridRef.current;
    const lazy = lazyWorkbookRef.current;
    const workbook = runtime?.api.getActiveWorkbook() ?? undefined;
    return {
      editor: runtime,
      isCurrent: () =>
        gridRef.current === runtime &&
        lazyWorkbookRef.current === lazy &&
        isSameWorkbook(workbook, runtime?.api.getActiveWorkbook() ?? undefined),
    };
  } catch {
    return { editor: undefined, isCurrent: () => false };
  }
}

/**
 * Whether both are the same workbook. A reloaded workbook has the same id but a new model, so the models are compared.
 */
export function isSameWorkbook(before: FWorkbook | undefined, now: FWorkbook | undefined): boolean {
  try {
    return before === undefined || now === undefined
      ? before === now
      : before.getId() === now.getId() && before.getWorkbook() === now.getWorkbook();
  } catch {
    return false;
  }
}
