import type { IMutationInfo } from "@univerjs/core";
import { RemoveWorksheetMergeMutation } from "@univerjs/sheets";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";
import { type Follow, mergeControllerOf } from "./merge-controller.ts";

/**
 * Merged cells grow when rows or columns are inserted within them. To undo this, the grid would remove the new rows
 * first, and then unmerge the area of the grown cells, which by then contains other merged cells. Here the merged cells
 * shrink first.
 */
export function shrinkMergesFirst(runtime: GridRuntime): Disposer {
  const merges = mergeControllerOf(runtime);
  const inOrder =
    <Change>(follow: Follow<Change>): Follow<Change> =>
    (...insertion) => {
      const { preUndos = [], undos, ...following } = follow(...insertion);
      const isRemoval = ({ id }: IMutationInfo) => id === RemoveWorksheetMergeMutation.id;
      return {
        ...following,
        preUndos: [...preUndos, ...undos.filter(isRemoval)],
        undos: undos.filter((one) => !isRemoval(one)),
      };
    };
  return inReverse([
    wrapMethod(merges, "_handleInsertRowCommand", inOrder),
    wrapMethod(merges, "_handleInsertColCommand", inOrder),
  ]);
}
