/** Defined names keep their meaning when cells move. */
import type { IMutationInfo, Workbook } from "@univerjs/core";
import { IDefinedNamesService, SetDefinedNameMutation } from "@univerjs/engine-formula";
import { SheetInterceptorService } from "@univerjs/sheets";
import { UpdateDefinedNameController } from "@univerjs/sheets-formula";
import { followedName } from "../../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../../grid/index.ts";
import { type Change, type ChangeReader, movedLines, REMOVE_SHEET, RENAME_SHEET, withLines } from "./changes.ts";
import type { FollowerOf } from "./follower.ts";

interface NameUpdates {
  _getUpdateDefinedNameMutations(
    workbook: Workbook,
    change: Change,
  ): { redos: IMutationInfo[]; undos: IMutationInfo[] };
}

const NO_MUTATIONS = { redos: [], undos: [] };

/** The mutations that change the meanings of defined names, and those that undo this. */
export function changesOfNames({ univer }: GridRuntime, unitId: string, follow: (meaning: string) => string) {
  const names = univer.__getInjector().get(IDefinedNamesService).getDefinedNameMap(unitId) ?? {};
  const changed = Object.values(names).flatMap((name) => {
    const formulaOrRefString = follow(name.formulaOrRefString);
    return formulaOrRefString === name.formulaOrRefString ? [] : [{ name, formulaOrRefString }];
  });
  const mutation = (params: object) => ({ id: SetDefinedNameMutation.id, params: { unitId, ...params } });
  return {
    redos: changed.map(({ name, formulaOrRefString }) => mutation({ ...name, formulaOrRefString })),
    undos: changed.map(({ name }) => mutation(name)),
  };
}

export function followInNames(runtime: GridRuntime, changeOf: ChangeReader, followerOf: FollowerOf): Disposer {
  const { univer, api } = runtime;
  const injector = univer.__getInjector();
  const updates = injector.get(UpdateDefinedNameController) as unknown as NameUpdates;
  const updatesOf = updates._getUpdateDefinedNameMutations.bind(updates);
  const hook = injector.get(SheetInterceptorService).interceptCommand({
    getMutations(command) {
      const change = changeOf(command);
      const workbook = change && api.getWorkbook(change.unitId)?.getWorkbook();
      if (!workbook || change.type > REMOVE_SHEET) return NO_MUTATIONS;
      const follow = followerOf(change);
      if (!follow) return updatesOf(workbook, withLines(change, movedLines(runtime, change)));
      // A renamed or removed sheet changes all names on it, not only those whose cells have moved.
      const isOfSheet = change.type >= RENAME_SHEET;
      return changesOfNames(runtime, change.unitId, (meaning) =>
        isOfSheet ? follow(meaning) : followedName(meaning, follow),
      );
    },
  });
  return inReverse([
    () => hook.dispose(),
    // The grid doesn't know which rows a command inserts or removes in several pieces, or below a filter.
    wrapMethod(updates, "_getUpdateDefinedNameMutations", () => () => NO_MUTATIONS),
  ]);
}
