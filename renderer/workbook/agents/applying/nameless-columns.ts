import type { WorkbookOperation } from "../../../../shared/workbook/index.ts";
import { namedSheets } from "../../grid/index.ts";
import { missingHeadings } from "../../pivots/index.ts";
import { type PlanTarget, sheetIdOf } from "../../plans/index.ts";
import { warningsOf } from "./warnings.ts";

/** Called after a plan. Warns the agent about new columns in the source of a pivot table that have no heading yet. */
export async function namelessColumns(target: PlanTarget, operations: readonly WorkbookOperation[]): Promise<string[]> {
  const sheets = namedSheets(target.workbook);
  const widened = new Set(operations.flatMap((op) => (op.op === "insert_cols" ? sheetIdOf(sheets, op.sheetId) : [])));
  const missing: string[] = [];
  for (const sheetId of widened) missing.push(...(await missingHeadings(target, sheetId)));
  return warningsOf(
    missing,
    "A pivot table reads these columns, which have no heading. Other programs refuse to refresh it until each has one. Write them",
  );
}
