/**
 * Finds formulas such as INDIRECT("Sales!B9") that give other results after a plan. Nothing adjusts an address in a text
 * when its cells move or its sheet is renamed. The agent is warned about these.
 */
import type { WorkbookOperation } from "../../../../shared/workbook/index.ts";
import { formulaCellsOf, tablesOf } from "../../formulas/index.ts";
import { namedSheets } from "../../grid/index.ts";
import { type CellPlace, MOVES_CELLS, type PlanTarget, placesAfter } from "../../plans/index.ts";
import { formulaLabels, warningsOf } from "./warnings.ts";

const READS_ADDRESS = /\bINDIRECT\(/i;

/** Sorted cells stay in the same places, and formulas that find them there are meant to. */
const leavesAddresses = ({ op }: WorkbookOperation) =>
  op !== "rename_sheet" && (op === "sort_range" || !MOVES_CELLS.test(op));

/** Called before the plan is carried out. The returned function gives the warnings afterwards. */
export async function watchWrittenAddresses(
  target: PlanTarget,
  operations: readonly WorkbookOperation[],
): Promise<() => Promise<string[]>> {
  const { runtime, workbook, state } = target;
  if (operations.every(leavesAddresses)) return async () => [];
  const resultAt = ({ sheetId, row, column }: CellPlace) =>
    workbook.getSheetBySheetId(sheetId)?.getSheet().getCellRaw(row, column)?.v ?? null;
  const cells = formulaCellsOf(runtime, workbook, (formula) => READS_ADDRESS.test(formula));
  if (cells.length === 0) return async () => [];
  await target.settle();
  const results = cells.map(resultAt);
  const places = placesAfter(operations, cells, { sheets: namedSheets(workbook), tables: tablesOf(state) });
  return async () => {
    await target.settle();
    const changed = cells.flatMap((cell, at) => {
      const place = places[at];
      const sheet = place && workbook.getSheetBySheetId(place.sheetId);
      if (!sheet || resultAt(place) === results[at]) return [];
      return { ...cell, ...place, sheetName: sheet.getSheetName() };
    });
    return warningsOf(
      formulaLabels(changed),
      "These find cells by an address in a text, which stays as it is when cells move or sheets are renamed. They give other results now. Check them, and mend the texts",
    );
  };
}
