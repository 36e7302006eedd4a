/** Tells how the grid's mutations shift whole rows and columns. */
import type { IRange } from "@univerjs/core";
import {
  type IMoveRowsMutationParams,
  InsertColMutation,
  InsertRowMutation,
  MoveColsMutation,
  MoveRowsMutation,
  RemoveColMutation,
  RemoveRowMutation,
} from "@univerjs/sheets";
import { type BlockMove, type Shift, type Splice, spliceOf } from "../../../xlsx-runtime/formulas/index.ts";
import { type RowsChange, rowsShift } from "./rows-in-pieces.ts";

export function columnsShift({ startColumn, endColumn }: IRange, kind: "insert" | "remove"): Splice {
  return spliceOf("column", [[startColumn, endColumn]], kind);
}

export function blockMove(axis: Shift["axis"], from: IRange, to: IRange): BlockMove {
  return axis === "row"
    ? { axis, index: from.startRow, count: from.endRow - from.startRow + 1, before: to.startRow }
    : { axis, index: from.startColumn, count: from.endColumn - from.startColumn + 1, before: to.startColumn };
}

type MovedLines = RowsChange & IMoveRowsMutationParams;

const SHIFTS: ReadonlyMap<string, (lines: MovedLines) => Shift> = new Map([
  [InsertRowMutation.id, (lines: MovedLines): Shift => rowsShift(lines, "insert")],
  [RemoveRowMutation.id, (lines) => rowsShift(lines, "remove")],
  [MoveRowsMutation.id, ({ sourceRange, targetRange }) => blockMove("row", sourceRange, targetRange)],
  [InsertColMutation.id, ({ range }) => columnsShift(range, "insert")],
  [RemoveColMutation.id, ({ range }) => columnsShift(range, "remove")],
  [MoveColsMutation.id, ({ sourceRange, targetRange }) => blockMove("column", sourceRange, targetRange)],
]);

/** Mutations that insert, remove or move whole rows or columns. */
export const LINE_MOVES: readonly string[] = [...SHIFTS.keys()];

/** The shift that a mutation of the grid makes. Undefined if it isn't one of `LINE_MOVES`. */
export function lineShiftOf(id: string, params: unknown): Shift | undefined {
  return SHIFTS.get(id)?.(params as MovedLines);
}
