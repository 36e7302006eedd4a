/**
 * A mutation that rewrites formulas whose references have moved. The grid would write each of them as if it were typed,
 * which takes half a minute when a row is inserted into a long list. Here only the texts change. Results and formats
 * stay, and the formulas aren't processed as edits.
 */
import {
  CommandType,
  type IAccessor,
  ICommandService,
  type IMutation,
  type IRange,
  type IUnitRange,
  IUniverInstanceService,
  type Nullable,
  type Workbook,
} from "@univerjs/core";
import { FormulaDataModel, SetArrayFormulaDataMutation } from "@univerjs/engine-formula";
import { followingArea } from "./shifted-lines.ts";

export interface FormulaPlace {
  readonly row: number;
  readonly column: number;
}

export interface RewrittenFormula {
  readonly from: FormulaPlace;
  /** The formula's place after the change. Undefined if the formula is removed. */
  readonly to: FormulaPlace | undefined;
  readonly before: string | undefined;
  /** The id of the shared formula that the cell had before. After the change, it has a formula of its own. */
  readonly shared: string | undefined;
  readonly after: string;
}

export interface RewrittenFormulas {
  readonly unitId: string;
  readonly subUnitId: string;
  readonly formulas: readonly RewrittenFormula[];
  /** Whether the change is being undone, so that the cells get their former formulas back. */
  readonly isUndone: boolean;
  /**
   * The places, before and after the change, of formulas that spill or give pictures. The engine has to compute these
   * again.
   */
  readonly withOuterResults: readonly FormulaPlace[];
  /**
   * What the formulas follow: inserted or removed rows and columns, moved cells, moved sheets, or other changes such as
   * renamed sheets.
   */
  readonly follows: "lines" | "cells" | "sheets" | "others";
}

/** The cells that the change writes. */
export function rewrittenCells({ formulas, isUndone }: RewrittenFormulas): FormulaPlace[] {
  return formulas.flatMap(({ from, to }) => (isUndone ? from : to) ?? []);
}

/** The areas of the written cells. Cells below one another form one area. */
export function rewrittenAreas(rewritten: RewrittenFormulas): IUnitRange[] {
  const { unitId, subUnitId: sheetId, withOuterResults, follows } = rewritten;
  const areas: IRange[] = [];
  const lowest = new Map<number, IRange>();
  for (const { row, column } of rewrittenCells(rewritten)) {
    const above = lowest.get(column);
    if (above?.endRow === row - 1) above.endRow = row;
    else {
      const area = { startRow: row, endRow: row, startColumn: column, endColumn: column };
      areas.push(area);
      lowest.set(column, area);
    }
  }
  const written = areas.map((range) => ({ unitId, sheetId, range }));
  if (follows !== "lines") return written;
  const recomputed = withOuterResults.map(({ row, column }) => ({
    unitId,
    sheetId,
    range: { startRow: row, endRow: row, startColumn: column, endColumn: column },
  }));
  return [...written.map(followingArea), ...recomputed];
}

export function forgetOuterResults(
  accessor: IAccessor,
  { unitId, subUnitId, withOuterResults }: Pick<RewrittenFormulas, "unitId" | "subUnitId" | "withOuterResults">,
): void {
  const model = accessor.get(FormulaDataModel);
  for (const { row, column } of withOuterResults) {
    const cell = { [row]: { [column]: {} } };
    model.updateArrayFormulaCellData(unitId, subUnitId, cell);
    model.updateArrayFormulaRange(unitId, subUnitId, cell);
    model.updateImageFormulaData(unitId, subUnitId, cell);
  }
  const [arrayFormulaRange, arrayFormulaCellData] = [model.getArrayFormulaRange(), model.getArrayFormulaCellData()];
  accessor
    .get(ICommandService)
    .syncExecuteCommand(
      SetArrayFormulaDataMutation.id,
      { arrayFormulaRange, arrayFormulaCellData },
      { onlyLocal: true, remove: true },
    );
}

export const RewriteFormulasMutation: IMutation<RewrittenFormulas> = {
  id: "workbook.mutation.rewrite-formulas",
  type: CommandType.MUTATION,
  handler(accessor, params) {
    const { unitId, subUnitId, formulas, isUndone, withOuterResults } = params;
    const sheet = accessor.get(IUniverInstanceService).getUnit<Workbook>(unitId)?.getSheetBySheetId(subUnitId);
    if (!sheet) return false;
    if (withOuterResults.length > 0) forgetOuterResults(accessor, params);
    const matrix = sheet.getCellMatrix();
    const write = ({ row, column }: FormulaPlace, f: Nullable<string>, si: Nullable<string>) => {
      const known = matrix.getValue(row, column);
      const cell = known ?? {};
      if (f) cell.f = f;
      else if (cell.f) delete cell.f;
      if (si) cell.si = si;
      else if (cell.si) delete cell.si;
      if (!known) matrix.setValue(row, column, cell);
    };
    for (const { from, to, before, shared, after } of formulas) {
      if (isUndone) write(from, before, shared);
      else if (to) write(to, after, undefined);
    }
    return true;
  },
};
