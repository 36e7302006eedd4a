import { areaAddress } from "../../../../shared/workbook/index.ts";
import { buildPivot, refreshSheetPivots } from "../../pivots/index.ts";
import type { Executors } from "../../plans/index.ts";

export const PIVOT_EXECUTORS: Executors<"add_pivot" | "refresh_pivot"> = {
  async add_pivot(target, op) {
    const { location, name } = await buildPivot(target, op);
    target.created.push({ op: op.op, id: areaAddress(location), name });
  },

  async refresh_pivot(target, { sheetId }) {
    if ((await refreshSheetPivots(target, sheetId)) === 0) throw new Error("This sheet has no pivot table to refresh.");
  },
};
