/** Protects the cells of an array formula from being changed one by one, as in other programs. */
import type { ICellData, Nullable, Workbook } from "@univerjs/core";
import {
  AddWorksheetMergeMutation,
  type IMoveRangeMutationParams,
  type ISetRangeValuesMutationParams,
  MoveRangeMutation,
  ReorderRangeMutation,
  SetRangeValuesMutation,
} from "@univerjs/sheets";
import { areaHolds, areasTouch, type CellArea, cellCountOf } from "../../../shared/workbook/index.ts";
import { isWhatIfFormula } from "../../../xlsx-runtime/formulas/index.ts";
import { type FixedArray, fixedArraysOf, isContent } from "../formulas/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import { isBroken, RESHAPING } from "./pivot-cells.ts";

/**
 * Whether a change writes some cells of an array, but not all. Replacing the formula by another array formula is
 * allowed.
 */
function isWrittenInto(
  { filled: array, isWhatIf }: FixedArray,
  written: ISetRangeValuesMutationParams["cellValue"] = {},
): boolean {
  const cells: Nullable<ICellData>[] = [];
  for (let row = array.startRow; row <= array.endRow; row++)
    for (const [column, data] of Object.entries(written[row] ?? {}))
      if (Number(column) >= array.startColumn && Number(column) <= array.endColumn && isContent(data)) cells.push(data);
  if (cells.length === 0 || cells.length === cellCountOf(array)) return false;
  const first = written[array.startRow]?.[array.startColumn];
  return cells.length > 1 || cells[0] !== first || !first?.f || (isWhatIf && !isWhatIfFormula(first.f));
}

const takesAll = ({ whole }: FixedArray, area: CellArea) => areaHolds(area, whole);
const takesPart = (array: FixedArray, area: CellArea) => areasTouch(array.whole, area) && !takesAll(array, area);

/** The array that a change would break, by moving a part of its cells, or the input values of a what-if table. */
export function brokenArray(
  runtime: GridRuntime,
  workbook: Workbook,
  id: string,
  params: object,
): FixedArray | undefined {
  if (id === MoveRangeMutation.id) {
    const { from, to, fromRange, toRange } = params as IMoveRangeMutationParams;
    const movesAway = (array: FixedArray) => from.subUnitId === to.subUnitId && takesAll(array, fromRange);
    return (
      arraysIn(runtime, workbook, from.subUnitId).find((array) => takesPart(array, fromRange)) ??
      arraysIn(runtime, workbook, to.subUnitId).find((array) => takesPart(array, toRange) && !movesAway(array))
    );
  }
  const isWritten = id === SetRangeValuesMutation.id;
  if (!isWritten && !RESHAPING.has(id)) return undefined;
  const { subUnitId, cellValue } = params as ISetRangeValuesMutationParams;
  // The input values of a what-if table are ordinary cells, which may be sorted and merged.
  const part = id === ReorderRangeMutation.id || id === AddWorksheetMergeMutation.id ? "filled" : "whole";
  return arraysIn(runtime, workbook, subUnitId).find((array) =>
    isWritten ? isWrittenInto(array, cellValue) : isBroken(array[part], id, params),
  );
}

function arraysIn(runtime: GridRuntime, workbook: Workbook, sheetId: string): FixedArray[] {
  const sheet = workbook.getSheetBySheetId(sheetId);
  return sheet ? fixedArraysOf(runtime, sheet) : [];
}
