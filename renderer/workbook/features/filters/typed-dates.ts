import { ICommandService } from "@univerjs/core";
import {
  CustomFilterOperator,
  type ISetSheetsFilterCriteriaCommandParams,
  SetSheetsFilterCriteriaCommand,
} from "@univerjs/sheets-filter";
import { parseDate } from "numfmt";
import { DAYS_FROM_1900 } from "../../../../xlsx-runtime/formulas/index.ts";
import type { Disposer } from "../../formulas/engine/patches.ts";
import type { GridRuntime } from "../../grid/runtime.ts";
import type { LazyWorkbook } from "../../loader/lazy-workbook.ts";
import type { Ref } from "../../window/view-context.ts";

const COMPARISONS: ReadonlySet<unknown> = new Set(Object.values(CustomFilterOperator));

/** The number that cells have for a day, of a text such as "2026/3/1", "2026-03-01" or "2026年3月1日". */
function dayOf(text: string): number | undefined {
  const plain = text
    .trim()
    .replace(/日$/, "")
    .replace(/[年月.]/g, "/");
  return Number.isNaN(Number(text)) ? parseDate(plain)?.value : undefined;
}

/** Dates are numbers in the cells, so that one in a filter's comparison would leave no row in sight. */
export function installDateComparisons({ univer }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const commands = univer.__getInjector().get(ICommandService);
  const hook = commands.beforeCommandExecuted(({ id, params }) => {
    if (id !== SetSheetsFilterCriteriaCommand.id) return;
    const { criteria } = params as ISetSheetsFilterCriteriaCommandParams;
    for (const filter of criteria?.customFilters?.customFilters ?? []) {
      const day = filter && COMPARISONS.has(filter.operator) ? dayOf(String(filter.val)) : undefined;
      if (day !== undefined) filter.val = day - (lazyWorkbookRef.current?.file.date1904 ? DAYS_FROM_1900 : 0);
    }
  });
  return () => hook.dispose();
}
