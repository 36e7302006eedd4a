/** Rows that come in right below some records get their rules, as they get their formats. */
import type { IRange } from "@univerjs/core";
import { type IInsertRowCommandParams, InsertRowCommand, SheetInterceptorService } from "@univerjs/sheets";
import { shiftArea } from "../../../../xlsx-runtime/formulas/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { rulesGrown } from "./grown-rules.ts";

export function carryRules(runtime: GridRuntime): Disposer {
  /** The ranges of a rule before the rows came and with them, and nothing where none ends right above. */
  function grown(ranges: readonly IRange[], { startRow, endRow }: IRange) {
    // The rule of a single cell is its own.
    const isAbove = (range: IRange) => range.endRow === startRow - 1 && range.startRow < range.endRow;
    if (!ranges.some(isAbove)) return undefined;
    const rows = { axis: "row", start: startRow, delta: startRow - endRow - 1 } as const;
    return {
      before: ranges.flatMap((range) => shiftArea(range, rows) ?? []),
      after: ranges.map((range) => (isAbove(range) ? { ...range, endRow } : range)),
    };
  }

  const hook = runtime.univer
    .__getInjector()
    .get(SheetInterceptorService)
    .interceptAfterCommand({
      getMutations({ id, params }) {
        if (id !== InsertRowCommand.id || !params) return { redos: [], undos: [] };
        const { unitId, subUnitId, range } = params as IInsertRowCommandParams;
        return rulesGrown(runtime, { unitId, subUnitId }, { ranges: (ranges) => grown(ranges, range) });
      },
    });
  return () => hook.dispose();
}
