import { SetSheetFilterRangeCommand } from "@univerjs/sheets-filter";
import { SortRangeCommand } from "@univerjs/sheets-sort";
import type { CellArea } from "../../../../shared/workbook/index.ts";
import { withoutTotals } from "../../formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";

/** Excludes the totals right below a list when it is sorted or filtered. */
export function leaveTotalsBelow({ api }: Pick<GridRuntime, "api">): Disposer {
  function withRecordsOnly<Params>(params: Params): Params {
    const { unitId, subUnitId, range } = params as { unitId: string; subUnitId: string; range: CellArea };
    const sheet = api.getWorkbook(unitId)?.getSheetBySheetId(subUnitId);
    return sheet ? { ...params, range: { ...range, ...withoutTotals(sheet, range) } } : params;
  }
  return inReverse(
    [SortRangeCommand, SetSheetFilterRangeCommand].map((command) =>
      wrapMethod(command, "handler", (own) => (accessor, params) => own(accessor, withRecordsOnly(params))),
    ),
  );
}
