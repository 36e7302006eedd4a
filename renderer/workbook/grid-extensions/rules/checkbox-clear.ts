import { DataValidationType, type IMutationInfo, type IRange } from "@univerjs/core";
import { ClearSelectionContentCommand, SheetInterceptorService, SheetsSelectionsService } from "@univerjs/sheets";
import { getDataValidationDiffMutations, SheetDataValidationModel } from "@univerjs/sheets-data-validation";
import type { Disposer, GridRuntime } from "../../grid/index.ts";

/** Removes the checkboxes of cells that are cleared. An undo restores them. */
export function installCheckboxClearInterceptor({ univer, api }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const interception = injector.get(SheetInterceptorService).interceptCommand({
    getMutations({ id, params = {} }) {
      const nothing = { redos: [], undos: [] };
      if (id !== ClearSelectionContentCommand.id) return nothing;
      const given: { unitId?: string; subUnitId?: string; ranges?: IRange[] } = params;
      const workbook = api.getActiveWorkbook();
      const unitId = given.unitId ?? workbook?.getId();
      const sheetId = given.subUnitId ?? workbook?.getActiveSheet()?.getSheetId();
      if (!unitId || !sheetId) return nothing;
      const selections = injector.get(SheetsSelectionsService).getCurrentSelections();
      const cleared = given.ranges ?? selections.map(({ range }) => range);
      const model = injector.get(SheetDataValidationModel);
      const rules = model.getRules(unitId, sheetId);
      const boxes = rules
        .filter(({ type }) => type === DataValidationType.CHECKBOX)
        .flatMap(({ ranges }) => ranges)
        .flatMap((range) => cleared.flatMap((other) => intersection(range, other) ?? []));
      if (boxes.length === 0) return nothing;
      const matrix = model.getRuleObjectMatrix(unitId, sheetId).clone();
      matrix.removeRange(boxes);
      const { redoMutations, undoMutations } = injector.invoke((accessor) =>
        getDataValidationDiffMutations(unitId, sheetId, matrix.diff(rules), accessor, "patched", false),
      );
      return { redos: redoMutations as IMutationInfo[], undos: undoMutations as IMutationInfo[] };
    },
  });
  return () => interception.dispose();
}

function intersection(one: IRange, other: IRange): IRange | undefined {
  // Ranges of whole rows and columns may lack some of their ends.
  const later = (a: number, b: number) => Math.max(a || 0, b || 0);
  const sooner = (a: number, b: number) => (Number.isNaN(a) ? b : Number.isNaN(b) ? a : Math.min(a, b));
  const both = {
    startRow: later(one.startRow, other.startRow),
    startColumn: later(one.startColumn, other.startColumn),
    endRow: sooner(one.endRow, other.endRow),
    endColumn: sooner(one.endColumn, other.endColumn),
  };
  return both.startRow > both.endRow || both.startColumn > both.endColumn ? undefined : both;
}
