/**
 * Updates formulas and names that read a span of sheets, such as SUM(Jan:Mar!B2), when people or agents move a sheet.
 */
import { type IMutationInfo, IUndoRedoService } from "@univerjs/core";
import { IDefinedNamesService, SetDefinedNameMutation } from "@univerjs/engine-formula";
import { type ISetWorksheetOrderMutationParams, SetWorksheetOrderMutation } from "@univerjs/sheets";
import { moveSheetInSpans } from "../../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, GridHistory, type GridRuntime, runMutation } from "../../../grid/index.ts";
import { followingFormulas } from "./following-formulas.ts";

export function followMovedSheets(runtime: GridRuntime): Disposer {
  const injector = runtime.univer.__getInjector();
  const history = injector.get(IUndoRedoService);
  if (!(history instanceof GridHistory)) return () => {};
  // By then, the sheet has moved.
  return history.joinEach((step) => {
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
    let done = work.next();
    while (!done.done) done = work.next();
    const redos: IMutationInfo[] = [...done.value.redos];
    const undos: IMutationInfo[] = [...done.value.undos];
    const names = injector.get(IDefinedNamesService).getDefinedNameMap(unitId) ?? {};
    for (const name of Object.values(names)) {
      const formulaOrRefString = follow(name.formulaOrRefString);
      if (formulaOrRefString === name.formulaOrRefString) continue;
      redos.push({ id: SetDefinedNameMutation.id, params: { unitId, ...name, formulaOrRefString } });
      undos.push({ id: SetDefinedNameMutation.id, params: { unitId, ...name } });
    }
    for (const mutation of redos) runMutation(runtime, mutation);
    step.redoMutations.push(...redos);
    step.undoMutations.unshift(...undos);
  });
}
