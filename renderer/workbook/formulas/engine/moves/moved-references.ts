/**
 * Formulas, names and rules are adjusted when rows, columns, cells or sheets are inserted, removed or moved. The
 * grid adjusts references in other ways than a save does, so that the saved file would give other results than the
 * page. Here both use the same functions.
 */
import { RANGE_TYPE } from "@univerjs/core";
import { LexerTreeBuilder } from "@univerjs/engine-formula";
import { LAST_INDEX, offsetFormula } from "../../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, type NewRows, wrapMethod } from "../../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../../view/index.ts";
import { notifyCellFollowers } from "./cell-followers.ts";
import { allShiftsOf, type Change, changeReader, MOVE_CELLS, movedLines, REMOVE_SHEET } from "./changes.ts";
import { moveAreas, referenceFollower } from "./follower.ts";
import { followInFormulas } from "./formulas.ts";
import { type CellMove, followRules } from "./moved-rules.ts";
import { installMovedValidations } from "./moved-validations.ts";
import { followInNames } from "./names.ts";

export function installMovedReferences(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const { univer, api } = runtime;
  const injector = univer.__getInjector();
  const changeOf = changeReader(runtime);
  const followerOf = referenceFollower(runtime, lazyWorkbookRef);

  return inReverse([
    // The engine's own method splits a text that contains quotes.
    wrapMethod(
      injector.get(LexerTreeBuilder),
      "moveFormulaRefOffset",
      (own) => (formula, columns, rows, ignoresFixed) =>
        ignoresFixed ? own(formula, columns, rows, ignoresFixed) : offsetFormula(formula, rows, columns),
    ),
    followInNames(runtime, changeOf, followerOf),
    followInFormulas(runtime, changeOf, followerOf),
    installMovedValidations(runtime),
    followRules(runtime, (command) => {
      const change = changeOf(command);
      if (change?.type === MOVE_CELLS) {
        const moved = moveAreas(runtime, change);
        const nameOf = (id = "") => api.getWorkbook(change.unitId)?.getSheetBySheetId(id)?.getSheetName();
        return {
          sheetId: change.sheetId,
          cut: cutCells(runtime, change),
          shifts: [],
          follow: (formula, own, to) => moved(formula, nameOf(own), nameOf(to)),
        };
      }
      const follow = change && followerOf(change);
      if (!follow) return undefined;
      const { startsList } = (command.params as { readonly range?: NewRows } | undefined)?.range ?? {};
      const isRemoved = change.type === REMOVE_SHEET;
      return { sheetId: change.sheetId, isRemoved, ...allShiftsOf(change), startsList, follow };
    }),
    notifyCellFollowers(runtime, changeOf, followerOf),
  ]);
}

/** Rules for whole columns and rows reach to the end of every sheet, also where the grid has fewer. */
function cutCells(runtime: GridRuntime, change: Change): CellMove["cut"] {
  const { from, to, sheetId, targetSheetId = sheetId } = change;
  if (!from || !to) return undefined;
  const lines = movedLines(runtime, change);
  const whole = {
    ...(lines === RANGE_TYPE.COLUMN && { endRow: LAST_INDEX.row }),
    ...(lines === RANGE_TYPE.ROW && { endColumn: LAST_INDEX.column }),
  };
  return { from: { ...from, ...whole }, to: { ...to, ...whole }, targetSheetId };
}
