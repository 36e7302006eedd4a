import { ICommandService, mergeWorksheetSnapshotWithDefault } from "@univerjs/core";
import { type IInsertSheetMutationParams, InsertSheetMutation } from "@univerjs/sheets";
import type { Disposer, GridRuntime } from "../grid/index.ts";
import { plainSheet } from "../loader/index.ts";
import type { LazyWorkbook, Ref } from "../view/index.ts";

/**
 * Gives new sheets the row heights and column widths of the file. The grid's defaults are larger, so a new sheet
 * would shrink when the saved file is opened.
 */
export function installNewSheetSizes({ univer }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const own = mergeWorksheetSnapshotWithDefault({});
  const listener = univer
    .__getInjector()
    .get(ICommandService)
    .beforeCommandExecuted(({ id, params }) => {
      const file = lazyWorkbookRef.current?.file;
      if (id !== InsertSheetMutation.id || !params || !file) return;
      const { sheet } = params as IInsertSheetMutationParams;
      const isNew = Object.keys(sheet.cellData ?? {}).length === 0 && !sheet.defaultStyle;
      const hasOwnSizes =
        sheet.defaultRowHeight !== own.defaultRowHeight || sheet.defaultColumnWidth !== own.defaultColumnWidth;
      if (isNew && !hasOwnSizes) Object.assign(sheet, plainSheet(file));
    });
  return () => listener.dispose();
}
