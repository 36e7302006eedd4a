/**
 * Updates formulas and names that read a span of sheets, such as SUM(Jan:Mar!B2), when people or agents move a sheet.
 */
import { IUndoRedoService } from "@univerjs/core";
import { type ISetWorksheetOrderMutationParams, SetWorksheetOrderMutation } from "@univerjs/sheets";
import { moveSheetInSpans } from "../../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, GridHistory, type GridRuntime, runMutation } from "../../../grid/index.ts";
import { runWithoutPauses } from "../../../view/index.ts";
import { followingFormulas } from "./following-formulas.ts";
import { changesOfNames } from "./names.ts";

export function followMovedSheets(runtime: GridRuntime): Disposer {
  const history = runtime.univer.__getInjector().get(IUndoRedoService);
  if (!(history instanceof GridHistory)) return () => {};
  // A step is added to the history when its sheet has moved already.
  return history.extendEachStep((step) => {
    const move = step.redoMutations.find(({ id }) => id === SetWorksheetOrderMutation.id);
    if (!move) return;
    const { unitId, fromOrder: from, toOrder: to } = move.params as ISetWorksheetOrderMutationParams;
    const workbook = runtime.api.getWorkbook(unitId)?.getWorkbook();
    if (!workbook) return;
    const sheets = workbook.getSheets();
    const sheetNames = sheets.map((sheet) => sheet.getName());
    sheetNames.splice(from, 0, ...sheetNames.splice(to, 1));
    const follow = (formula: string) => moveSheetInSpans(formula, { sheetNames, from, to });
    const work = followingFormulas(runtime, { workbook, sheets, sheetId: "", shifts: [], follows: "sheets", follow });
    const [formulas, names] = [runWithoutPauses(work), changesOfNames(runtime, unitId, follow)];
    const redos = [...formulas.redos, ...names.redos];
    for (const mutation of redos) runMutation(runtime, mutation);
    step.redoMutations.push(...redos);
    step.undoMutations.unshift(...formulas.undos, ...names.undos);
  });
}
