/** Tells charts and sparklines of changed cells. */
import { CommandType } from "@univerjs/core";
import {
  type ISetArrayFormulaDataMutationParams,
  SetArrayFormulaDataMutation,
  SetFormulaCalculationResultMutation,
} from "@univerjs/engine-formula";
import {
  type IInsertSheetMutationParams,
  type IMoveRangeMutationParams,
  InsertSheetMutation,
  type IRemoveNumfmtMutationParams,
  type IReorderRangeMutationParams,
  type ISetNumfmtMutationParams,
  type ISetRangeValuesMutationParams,
  MoveRangeMutation,
  RemoveNumfmtMutation,
  ReorderRangeMutation,
  SetColDataMutation,
  SetColHiddenMutation,
  SetColVisibleMutation,
  SetNumfmtMutation,
  SetRangeValuesMutation,
  SetRowDataMutation,
  SetRowHiddenMutation,
  SetRowVisibleMutation,
} from "@univerjs/sheets";
import { FILTER_MUTATIONS } from "@univerjs/sheets-filter";
import { type CellArea, FORMULA_MAX_COLUMN, FORMULA_MAX_ROW } from "../../../../shared/workbook/index.ts";
import { type GridRuntime, isWritingFile, LINE_MOVES } from "../../grid/index.ts";
import type { ViewContext } from "../../view/index.ts";
import { refreshVisuals } from "../layer/visual-store.ts";
import { scheduleChartSync } from "./chart-sync.ts";

type Matrix = Readonly<Record<number, Readonly<Record<number, unknown>> | null | undefined>>;

/** The smallest area with all cells of the matrix. */
function matrixArea(matrix: Matrix): CellArea | undefined {
  const rows = Object.keys(matrix).map(Number);
  let area: CellArea | undefined;
  for (const row of rows) {
    // Numeric keys of an object are always in ascending order.
    const columns = Object.keys(matrix[row] ?? {}).map(Number);
    const [first, last] = [columns[0], columns.at(-1)];
    if (first === undefined || last === undefined) continue;
    area = {
      startRow: Math.min(area?.startRow ?? row, row),
      endRow: Math.max(area?.endRow ?? row, row),
      startColumn: Math.min(area?.startColumn ?? first, first),
      endColumn: Math.max(area?.endColumn ?? last, last),
    };
  }
  return area;
}

/** Mutations after which a chart may have more or fewer cells, or other visible ones: hidden cells aren't drawn. */
const SHAPING: ReadonlySet<string> = new Set([
  ...FILTER_MUTATIONS,
  ...LINE_MOVES,
  ...[SetColDataMutation, SetColHiddenMutation, SetColVisibleMutation].map(({ id }) => id),
  ...[SetRowDataMutation, SetRowHiddenMutation, SetRowVisibleMutation].map(({ id }) => id),
]);
const WHOLE_SHEET = { startRow: 0, startColumn: 0, endRow: FORMULA_MAX_ROW, endColumn: FORMULA_MAX_COLUMN };

interface Results {
  readonly unitData?: Readonly<Record<string, Readonly<Record<string, Matrix | null>> | null | undefined>>;
}

export function followCells({ api }: GridRuntime, view: ViewContext): void {
  let frame = 0;
  const refreshSoon = () => {
    if (frame !== 0) return;
    frame = requestAnimationFrame(() => {
      frame = 0;
      refreshVisuals();
    });
  };
  const changedArea = (sheetId: string, area: CellArea | undefined) => {
    if (area && view.lazyWorkbookRef.current) scheduleChartSync(view, sheetId, area);
  };
  const changed = (sheetId: string, matrix: Matrix | null | undefined) =>
    changedArea(sheetId, matrix ? matrixArea(matrix) : undefined);
  /** The areas into which array formulas spill, by sheet. */
  let beside = new Map<string, CellArea>();
  /** Finds the spilled results that have changed: each calculation reports all of them. */
  function followBeside(results: Readonly<Record<string, Matrix | null>>): void {
    const before = beside;
    beside = new Map(
      Object.entries(results).flatMap(([sheetId, matrix]) => {
        const area = matrix ? matrixArea(matrix) : undefined;
        return area ? [[sheetId, area] as const] : [];
      }),
    );
    for (const [sheetId, area] of [...before, ...beside]) changedArea(sheetId, area);
  }
  api.onCommandExecuted(({ id, type, params }) => {
    if (type !== CommandType.MUTATION) return;
    refreshSoon();
    // Loading cells of the file is no change, because the charts already show their values.
    if (isWritingFile() || !params) return;
    const unitId = api.getActiveWorkbook()?.getId() ?? "";
    if (id === SetRangeValuesMutation.id) {
      const { subUnitId, cellValue } = params as ISetRangeValuesMutationParams;
      changed(subUnitId, cellValue);
    } else if (id === MoveRangeMutation.id) {
      const { from, to } = params as IMoveRangeMutationParams;
      for (const { subUnitId, value } of [from, to]) changed(subUnitId, value);
    } else if (id === SetNumfmtMutation.id) {
      const { subUnitId, values } = params as ISetNumfmtMutationParams;
      for (const { ranges } of Object.values(values)) for (const range of ranges) changedArea(subUnitId, range);
    } else if (id === RemoveNumfmtMutation.id) {
      const { subUnitId, ranges } = params as IRemoveNumfmtMutationParams;
      for (const range of ranges) changedArea(subUnitId, range);
    } else if (id === InsertSheetMutation.id) {
      const { sheet } = params as IInsertSheetMutationParams;
      if (sheet.id) changed(sheet.id, sheet.cellData);
    } else if (SHAPING.has(id)) {
      changedArea((params as { readonly subUnitId: string }).subUnitId, WHOLE_SHEET);
    } else if (id === ReorderRangeMutation.id) {
      const { subUnitId, range } = params as IReorderRangeMutationParams;
      changedArea(subUnitId, range);
    } else if (id === SetArrayFormulaDataMutation.id) {
      const { arrayFormulaCellData } = params as ISetArrayFormulaDataMutationParams;
      followBeside(arrayFormulaCellData[unitId] ?? {});
    } else if (id === SetFormulaCalculationResultMutation.id) {
      for (const [sheetId, matrix] of Object.entries((params as Results).unitData?.[unitId] ?? {}))
        changed(sheetId, matrix);
    }
  });
}
