import { ICommandService, type IDisposable } from "@univerjs/core";
import {
  type IInsertColMutationParams,
  type IMoveRowsMutationParams,
  InsertColMutation,
  InsertRowMutation,
  MoveColsMutation,
  MoveRangeMutation,
  MoveRowsMutation,
  RemoveColMutation,
  RemoveRowMutation,
  ReorderRangeMutation,
} from "@univerjs/sheets";
import type { Shift } from "../../../../xlsx-runtime/formulas/index.ts";
import { type GridRuntime, rowsShift } from "../../grid/index.ts";

type LinesMoved = (params: never) => Shift;

const columnsShift =
  (sign: 1 | -1) =>
  ({ range: { startColumn, endColumn } }: Pick<IInsertColMutationParams, "range">): Shift => ({
    axis: "column",
    start: startColumn,
    delta: sign * (endColumn - startColumn + 1),
  });

const moved =
  (axis: Shift["axis"]) =>
  ({ sourceRange: from, targetRange: to }: IMoveRowsMutationParams): Shift =>
    axis === "row"
      ? { axis, index: from.startRow, count: from.endRow - from.startRow + 1, before: to.startRow }
      : { axis, index: from.startColumn, count: from.endColumn - from.startColumn + 1, before: to.startColumn };

const SHIFTS: ReadonlyMap<string, LinesMoved> = new Map<string, LinesMoved>([
  [InsertRowMutation.id, (rows) => rowsShift(rows, "insert")],
  [RemoveRowMutation.id, (rows) => rowsShift(rows, "remove")],
  [MoveRowsMutation.id, moved("row")],
  [InsertColMutation.id, columnsShift(1)],
  [RemoveColMutation.id, columnsShift(-1)],
  [MoveColsMutation.id, moved("column")],
]);

/** The shift of whole rows or columns that a mutation of the grid makes, if it makes one. */
export function lineShiftOf(id: string, params: unknown): Shift | undefined {
  return SHIFTS.get(id)?.(params as never);
}

const MOVES: ReadonlySet<string> = new Set([...SHIFTS.keys(), MoveRangeMutation.id, ReorderRangeMutation.id]);

/** Calls back when cells change their addresses, whether the person or an agent has moved them. */
export function onCellsMoved({ univer }: GridRuntime, callback: () => void): IDisposable {
  const commands = univer.__getInjector().get(ICommandService);
  return commands.onCommandExecuted(({ id }) => {
    if (MOVES.has(id)) callback();
  });
}
