import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";
import { type FollowDeletion, type MergeMutation, mergeControllerOf } from "./merge-controller.ts";

/**
 * When cells are deleted, merged cells behind them move up. The grid also moves merged cells within the deleted area,
 * onto the cells before it or out of the sheet, and then the workbook can't be saved.
 */
export function deleteMergesWithCells(runtime: GridRuntime): Disposer {
  const merges = mergeControllerOf(runtime);
  const leavingOut =
    (start: "startRow" | "startColumn") =>
    (follow: FollowDeletion): FollowDeletion =>
    (deletion, ...sheet) => {
      const { redos, preUndos = [], ...others } = follow(deletion, ...sheet);
      const closingUp = ({ params, ...mutation }: MergeMutation): MergeMutation => ({
        ...mutation,
        params: { ...params, ranges: params.ranges.filter((range) => range[start] >= deletion.range[start]) },
      });
      return { ...others, redos: redos.map(closingUp), preUndos: preUndos.map(closingUp) };
    };
  return inReverse([
    wrapMethod(merges, "_handleDeleteRangeMoveUpCommand", leavingOut("startRow")),
    wrapMethod(merges, "_handleDeleteRangeMoveLeftCommand", leavingOut("startColumn")),
  ]);
}
