import { CellValueType } from "@univerjs/core";
import type { FWorksheet } from "@univerjs/sheets/facade";
import {
  areaAddress,
  boundedArea,
  type CellArea,
  type CellPosition,
  parseArea,
} from "../../../../shared/workbook/index.ts";
import { showsDays } from "../../../../xlsx-runtime/formulas/index.ts";
import { defineMessages } from "../../../ui-kit/index.ts";
import { formatFromInputs } from "../../formulas/index.ts";
import { contentsOf, endOf, keepTyping } from "../../grid/index.ts";
import { beginFunction } from "../../panels/index.ts";
import { activeCellOf } from "../../view/index.ts";
import { controlFor, defineAction } from "../command.ts";
import { onWholeSheet } from "./on-whole-sheet.ts";
import { inOneStep } from "./one-step.ts";

const t = defineMessages({
  autoSum: ["自动求和", "AutoSum"],
  sum: ["求和", "Sum"],
  average: ["平均值", "Average"],
  count: ["计数", "Count Numbers"],
  max: ["最大值", "Max"],
  min: ["最小值", "Min"],
});

const UP: CellPosition = { row: -1, column: 0 };
const LEFT: CellPosition = { row: 0, column: -1 };

const plus = (one: CellPosition, other: CellPosition): CellPosition => ({
  row: one.row + other.row,
  column: one.column + other.column,
});

const between = (one: CellPosition, other: CellPosition): CellArea => ({
  startRow: Math.min(one.row, other.row),
  startColumn: Math.min(one.column, other.column),
  endRow: Math.max(one.row, other.row),
  endColumn: Math.max(one.column, other.column),
});

/** Distinguishes dates from other numbers. A month in the heading of a column of amounts must not be added to them. */
function kindOf(sheet: FWorksheet, { row, column }: CellPosition): "number" | "date" | "other" | undefined {
  if (row < 0 || column < 0) return "other";
  const model = sheet.getSheet();
  const cell = contentsOf(sheet)(row, column);
  const isFormula = Boolean(cell?.f || cell?.si);
  const value = cell?.v ?? "";
  if (!cell || (value === "" && !isFormula && !cell.p)) return undefined;
  if (cell.t === CellValueType.STRING || cell.t === CellValueType.BOOLEAN) return "other";
  if (typeof value !== "number" && !(isFormula && value === "")) return "other";
  return showsDays(model.getComposedCellStyle(row, column).n?.pattern ?? "General") ? "date" : "number";
}

/** Whether a cell contains the sum of the cells directly before it in its row or column. */
function isSubtotal(sheet: FWorksheet, place: CellPosition, back: CellPosition): boolean {
  const formula = sheet.getRange(place.row, place.column).getFormula().replaceAll("$", "");
  const summed = parseArea(/^=(?:SUM|SUBTOTAL)\((?:9,|109,)?([A-Z]+\d+:[A-Z]+\d+)\)$/i.exec(formula)?.[1]);
  if (!summed) return false;
  const { startRow, startColumn, endRow, endColumn } = summed;
  const before = plus(place, back);
  const isLine = back === UP ? startColumn === endColumn : startRow === endRow;
  return isLine && endRow === before.row && endColumn === before.column;
}

/**
 * The probable arguments of a function on one side of its cell. A total of subtotals leaves out the numbers that these
 * include.
 */
function numbersBefore(sheet: FWorksheet, cell: CellPosition, back: CellPosition, name: string): CellArea[] {
  const nearest = plus(cell, back);
  let first = nearest;
  while (kindOf(sheet, first) === undefined) first = plus(first, back);
  const kind = kindOf(sheet, first);
  if (kind === "other") return [];
  const isTotal = (place: CellPosition) => name === "SUM" && isSubtotal(sheet, place, back);
  const totals: CellPosition[] = [];
  const addsTotals = isTotal(first);
  let last = first;
  for (let at = first; kindOf(sheet, at) === kind; at = plus(at, back)) {
    const isOne = isTotal(at);
    if (isOne && !addsTotals) break;
    if (isOne) totals.unshift(at);
    last = at;
  }
  return addsTotals ? totals.map((place) => between(place, place)) : [between(last, nearest)];
}

function likelyArguments(
  sheet: FWorksheet,
  cell: CellPosition,
  name: string,
  sides: readonly CellPosition[],
): CellArea[] {
  const [near, far] = sides.toSorted(
    (one, other) =>
      Number(kindOf(sheet, plus(cell, one)) === undefined) - Number(kindOf(sheet, plus(cell, other)) === undefined),
  );
  const found = near ? numbersBefore(sheet, cell, near, name) : [];
  return found.length > 0 || !far ? found : numbersBefore(sheet, cell, far, name);
}

function isEmpty(sheet: FWorksheet, { startRow, startColumn, endRow, endColumn }: CellArea): boolean {
  for (let row = startRow; row <= endRow; row++)
    for (let column = startColumn; column <= endColumn; column++)
      if (kindOf(sheet, { row, column }) !== undefined) return false;
  return true;
}

interface Entry {
  readonly cell: CellPosition;
  readonly areas: readonly CellArea[];
}

const moved = ({ startRow, startColumn, endRow, endColumn }: CellArea, { row, column }: CellPosition): CellArea => ({
  startRow: startRow + row,
  startColumn: startColumn + column,
  endRow: endRow + row,
  endColumn: endColumn + column,
});

/**
 * The formulas for selected empty cells. The arguments are determined for the first cell and shifted for the others.
 */
function besideNumbers(sheet: FWorksheet, area: CellArea, name: string): Entry[] {
  const start = { row: area.startRow, column: area.startColumn };
  const isColumn = area.startColumn === area.endColumn;
  const areas = likelyArguments(sheet, start, name, isColumn ? [LEFT, UP] : [UP, LEFT]);
  const entries: Entry[] = [];
  for (let row = area.startRow; row <= area.endRow; row++)
    for (let column = area.startColumn; column <= area.endColumn; column++) {
      const by = { row: row - start.row, column: column - start.column };
      entries.push({ cell: { row, column }, areas: areas.map((one) => moved(one, by)) });
    }
  return areas.length > 0 ? entries : [];
}

/**
 * The formulas for selected numbers. They go into the last selected row and column if these are empty, and otherwise
 * below the numbers or, for a single row, after them.
 */
function aroundNumbers(sheet: FWorksheet, area: CellArea): Entry[] {
  const { startRow, startColumn, endRow, endColumn } = area;
  const row = { ...area, startRow: endRow };
  const column = { ...area, startColumn: endColumn };
  const isOneRow = startRow === endRow;
  const hasRow = !isOneRow && isEmpty(sheet, row);
  const hasColumn = startColumn !== endColumn && isEmpty(sheet, column);
  let [totalRow, totalColumn] = [endRow, endColumn];
  if (!hasRow && !hasColumn) {
    if (isOneRow) while (!isEmpty(sheet, { ...area, startColumn: totalColumn, endColumn: totalColumn })) totalColumn++;
    else while (!isEmpty(sheet, { ...area, startRow: totalRow, endRow: totalRow })) totalRow++;
  }
  const lastRow = hasRow ? endRow - 1 : endRow;
  const lastColumn = hasColumn ? endColumn - 1 : endColumn;
  const entries: Entry[] = [];
  if (hasRow || (!hasColumn && !isOneRow))
    for (let at = startColumn; at <= lastColumn; at++)
      entries.push({
        cell: { row: totalRow, column: at },
        areas: [{ startRow, endRow: lastRow, startColumn: at, endColumn: at }],
      });
  if (hasColumn || isOneRow)
    for (let at = startRow; at <= endRow; at++)
      entries.push({
        cell: { row: at, column: totalColumn },
        areas: [{ startRow: at, endRow: at, startColumn, endColumn: lastColumn }],
      });
  return entries;
}

/** The numbers by which SUBTOTAL names other functions. */
const OF_RECORDS_IN_SIGHT: Readonly<Record<string, number>> = { AVERAGE: 1, COUNT: 2, MAX: 4, MIN: 5, SUM: 9 };

/**
 * Returns the name and the arguments of the call. If a filter hides some of the records, SUBTOTAL only includes the
 * visible ones.
 */
function callOver(sheet: FWorksheet, name: string, areas: readonly CellArea[]) {
  const hidden = sheet.getFilter()?.getFilteredOutRows() ?? [];
  const isFiltered = areas.some(
    ({ startRow, endRow }) => startRow !== endRow && hidden.some((row) => row >= startRow && row <= endRow),
  );
  const kind = isFiltered && OF_RECORDS_IN_SIGHT[name];
  const text = areas.map(areaAddress).join(",");
  return kind ? { name: "SUBTOTAL", text: `${kind},${text}` } : { name, text };
}

/**
 * Enters a function over the cells beside the selection. If only one cell is selected, the cell stays open for editing.
 */
const enterFunction = onWholeSheet(async (target, name) => {
  const { runtime, workbook, sheet, ranges } = target;
  await keepTyping(workbook);
  const active = activeCellOf(target);
  const cell = { row: active.getRow(), column: active.getColumn() };
  const isOneCell = (one: CellArea) => one.startRow === one.endRow && one.startColumn === one.endColumn;
  const merged = sheet.getSheet().getMergedCell(cell.row, cell.column);
  const [first] = ranges;
  if (ranges.length === 1 && first && (isOneCell(first) || merged?.endRow === first.endRow)) {
    const call = callOver(sheet, name, likelyArguments(sheet, cell, name, [UP, LEFT]));
    return beginFunction(runtime, call.name, call.text);
  }
  const [rows, columns, end] = [sheet.getMaxRows(), sheet.getMaxColumns(), endOf(sheet)];
  const entries = ranges.flatMap((range) => {
    const area = boundedArea(range, rows, columns);
    // Whole rows and columns only count up to the first cell after the last filled one.
    if (area.endRow === rows - 1) area.endRow = Math.min(end.row + 1, rows - 1);
    if (area.endColumn === columns - 1) area.endColumn = Math.min(end.column + 1, columns - 1);
    return isEmpty(sheet, area) ? besideNumbers(sheet, area, name) : aroundNumbers(sheet, area);
  });
  inOneStep(target, () => {
    for (const { cell: at, areas } of entries) {
      const call = callOver(sheet, name, areas);
      if (at.row >= rows || at.column >= columns) continue;
      const f = `=${call.name}(${call.text})`;
      const pattern = formatFromInputs(workbook.getWorkbook(), sheet.getSheet(), at, f);
      sheet.getRange(at.row, at.column).setValue({ f, ...(pattern && { s: { n: { pattern } } }) });
    }
  });
});

const enter = defineAction("autofn", enterFunction, { "Mod+Shift+KeyT": "SUM", "Alt+Equal": "SUM" });
export const autoSum = controlFor(enter, { choice: "SUM", label: t.autoSum, icon: "equation", keys: ["Mod+Shift+T"] });
export const AUTO_FUNCTIONS = [
  { ...autoSum, label: t.sum },
  controlFor(enter, { choice: "AVERAGE", label: t.average }),
  controlFor(enter, { choice: "COUNT", label: t.count }),
  controlFor(enter, { choice: "MAX", label: t.max }),
  controlFor(enter, { choice: "MIN", label: t.min }),
];
