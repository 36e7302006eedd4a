/** Tells things outside the grid, such as charts, how their references change when cells move. */
import type { IUndoRedoCommandInfosByInterceptor } from "@univerjs/core";
import { SheetInterceptorService } from "@univerjs/sheets";
import { getOrCreate } from "../../../../../shared/index.ts";
import type { Disposer, GridRuntime } from "../../../grid/index.ts";
import {
  type ChangeReader,
  cellShiftOf,
  MOVE_CELLS,
  MOVE_COLUMNS,
  MOVE_ROWS,
  REMOVE_COLUMNS,
  REMOVE_ROWS,
  REMOVE_SHEET,
} from "./changes.ts";
import { type FollowerOf, moveAreas } from "./follower.ts";

/** Changes that can destroy a reference. Undoing them brings back the cells, but not the reference. */
const DESTROYS_REFERENCES: ReadonlySet<number> = new Set([
  MOVE_ROWS,
  MOVE_COLUMNS,
  REMOVE_ROWS,
  REMOVE_COLUMNS,
  REMOVE_SHEET,
]);

/**
 * Called when cells move. `follow` gives a reference, with its sheet's name, as it reads after the change. The returned
 * mutations become part of the undo step. Moves of whole rows, columns and sheets are already followed by the journal,
 * so only those that may destroy references are reported. `losingSheetId` is then the sheet that loses cells.
 */
type CellFollower = (
  follow: (reference: string) => string,
  losingSheetId?: string,
) => Pick<IUndoRedoCommandInfosByInterceptor, "redos" | "undos">;

const cellFollowers = new WeakMap<GridRuntime["univer"], Set<CellFollower>>();

/** Lets things outside the grid, such as charts, keep their references up to date. */
export function followMovedCells({ univer }: GridRuntime, follower: CellFollower): Disposer {
  const all = getOrCreate(cellFollowers, univer, () => new Set());
  all.add(follower);
  return () => void all.delete(follower);
}

export function notifyCellFollowers(runtime: GridRuntime, changeOf: ChangeReader, followerOf: FollowerOf): Disposer {
  const { univer } = runtime;
  const hook = univer
    .__getInjector()
    .get(SheetInterceptorService)
    .interceptCommand({
      getMutations(command) {
        const followers = [...(cellFollowers.get(univer) ?? [])];
        const change = followers.length > 0 ? changeOf(command) : undefined;
        const losesCells = change !== undefined && DESTROYS_REFERENCES.has(change.type);
        const isFollowed = change && (change.type === MOVE_CELLS || losesCells || cellShiftOf(change));
        const follow = isFollowed && (change.type === MOVE_CELLS ? moveAreas(runtime, change) : followerOf(change));
        const changes = follow
          ? followers.map((follower) => follower(follow, losesCells ? change.sheetId : undefined))
          : [];
        return { redos: changes.flatMap(({ redos }) => redos), undos: changes.flatMap(({ undos }) => undos) };
      },
    });
  return () => hook.dispose();
}
