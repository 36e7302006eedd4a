/** The engine's index of the values in each column, into which every result goes. */
import { CELL_INVERTED_INDEX_CACHE as INDEX } from "@univerjs/engine-formula";
import { noticeResult } from "./columns/column-memory.ts";

/**
 * For every result, the engine goes through all values of its column to take the row's old one out. That makes a long
 * column of formulas slow for nothing: nearly always the row stands nowhere yet.
 */
export function hastenResultIndex(): void {
  if (Object.hasOwn(INDEX, "set")) return;
  const own = INDEX.set;
  const alwaysOpen: typeof INDEX = Object.create(INDEX, { shouldContinueBuildingCache: { value: () => true } });
  const rowsByColumn = new WeakMap<object, Set<number>>();
  INDEX.set = (unitId, sheetId, column, value, row, isResult = false) => {
    if (isResult) noticeResult(unitId, sheetId, column, row);
    const values = () => INDEX.getCellValuePositions(unitId, sheetId, column);
    const before = values();
    const isNew = !(before && rowsByColumn.get(before)?.has(row));
    own.call(isResult && isNew ? alwaysOpen : INDEX, unitId, sheetId, column, value, row, isResult && !isNew);
    const after = before ?? values();
    if (!after) return;
    const rows = rowsByColumn.get(after);
    if (rows) rows.add(row);
    else rowsByColumn.set(after, new Set([row]));
  };
}
