import { InterceptorEffectEnum } from "@univerjs/core";
import { INTERCEPTOR_POINT, InterceptCellContentPriority, SheetInterceptorService } from "@univerjs/sheets";
import { areaContains } from "../../../../shared/workbook/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { type LazyWorkbook, pivotCells, type Ref } from "../../view/index.ts";

/**
 * Removes the grid's warnings about numbers stored as text from the headings of pivot tables, where months and years
 * are texts on purpose.
 */
export function removePivotHeadingWarnings({ univer }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const interceptor = univer
    .__getInjector()
    .get(SheetInterceptorService)
    .intercept(INTERCEPTOR_POINT.CELL_CONTENT, {
      id: "quorvel-pivot-headings",
      effect: InterceptorEffectEnum.Style,
      // This priority runs it after the warnings were added.
      priority: InterceptCellContentPriority.DATA_VALIDATION - 1,
      handler(cell, { subUnitId, row, col }, next) {
        const state = lazyWorkbookRef.current;
        if (!cell?.markers?.tl || !state) return next(cell);
        if (!pivotCells(state, subUnitId).some((area) => areaContains(area, row, col))) return next(cell);
        const { tl: _, ...markers } = cell.markers;
        return next({ ...cell, markers });
      },
    });
  return () => interceptor.dispose();
}
