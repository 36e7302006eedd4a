import {
  type ICellData,
  type IObjectMatrixPrimitiveType,
  type IRange,
  type Nullable,
  ObjectMatrix,
} from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import {
  type IInsertRowCommandParams,
  InsertRowCommand,
  SetRangeValuesMutation,
  SheetInterceptorService,
} from "@univerjs/sheets";
import { areaContains } from "../../../../shared/workbook/index.ts";
import { copiesBelow, offsetFormula } from "../../../../xlsx-runtime/formulas/index.ts";
import { addsUpTable, recordsOf, tablesOf } from "../../formulas/index.ts";
import { type Disposer, emptyStep, type GridRuntime, hasContent, historyOf, targetOf } from "../../grid/index.ts";
import { isSheetWhole } from "../../reading/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { worksheetAt } from "../worksheet-at.ts";
import { followWriting, type WritingStep, writeAlong, writtenLines } from "./writing-steps.ts";

type Rows = Pick<IRange, "startRow" | "endRow">;

interface NewRows extends Pick<IInsertRowCommandParams, "unitId" | "subUnitId"> {
  readonly range: Rows;
  readonly ranges?: readonly Rows[];
  /**
   * The table in which the rows are new. If absent, they are new in all tables. A table beside it may already have
   * these rows.
   */
  readonly table?: string;
}

/** The formulas that new rows of a table take from the rows beside them. */
export function calculatedCells(
  runtime: GridRuntime,
  state: LazyWorkbook | null | undefined,
  { unitId, subUnitId, range, ranges = [range], table }: NewRows,
): IObjectMatrixPrimitiveType<ICellData> {
  const sheet = worksheetAt(runtime, unitId, subUnitId);
  const filled: IObjectMatrixPrimitiveType<ICellData> = {};
  if (!state || !sheet) return filled;
  const isNew = (row: number) => ranges.some(({ startRow, endRow }) => row >= startRow && row <= endRow);
  const oldRowFrom = (start: number, by: 1 | -1): number => {
    let row = start + by;
    while (isNew(row)) row += by;
    return row;
  };
  const formulas = runtime.univer.__getInjector().get(FormulaDataModel);
  for (const one of tablesOf(state)) {
    const { name, sheetName, area } = one;
    if (sheetName !== sheet.getName() || (table !== undefined && table !== name)) continue;
    const records = recordsOf(one);
    const isRecord = (row: number) => areaContains(records, row, area.startColumn);
    for (const { startRow, endRow } of ranges) {
      if (!isRecord(startRow) || !isRecord(endRow)) continue;
      // Two neighbouring rows are compared, one on each side or two at the edge of the table. A formula in only one
      // isn't copied.
      const [above, below] = [oldRowFrom(startRow, -1), oldRowFrom(endRow, 1)];
      const nearest = [above, below, oldRowFrom(above, -1), oldRowFrom(below, 1)].filter(isRecord).slice(0, 2);
      for (let column = area.startColumn; column <= area.endColumn; column++) {
        const [formula, ...others] = nearest.map((row) => {
          const own = sheet.getCellRaw(row, column)?.ref
            ? undefined
            : formulas.getFormulaStringByCell(row, column, subUnitId, unitId);
          return own ? offsetFormula(own, startRow - row, 0) : undefined;
        });
        if (!formula || others.some((other) => other !== formula)) continue;
        for (let row = startRow; row <= endRow; row++)
          filled[row] = { ...filled[row], [column]: { f: offsetFormula(formula, row - startRow, 0), v: null } };
      }
    }
  }
  return filled;
}

/**
 * Fills calculated columns in rows that are inserted into a table. Without these formulas, totals would miss the new
 * amounts.
 */
export function fillCalculatedColumns(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = runtime.univer.__getInjector();
  const hook = injector.get(SheetInterceptorService).interceptAfterCommand({
    getMutations({ id, params }) {
      if (id !== InsertRowCommand.id || !params) return { redos: [], undos: [] };
      const { unitId, subUnitId } = params as IInsertRowCommandParams;
      const cellValue = calculatedCells(runtime, lazyWorkbookRef.current, params as IInsertRowCommandParams);
      const fill = { id: SetRangeValuesMutation.id, params: { unitId, subUnitId, cellValue } };
      // An undo removes the rows together with these cells.
      return { redos: Object.keys(cellValue).length > 0 ? [fill] : [], undos: [] };
    },
  });
  return () => hook.dispose();
}

/** The cell of a formula, if people wrote nothing else in this step. The grid may have added a heading itself. */
function formulaWritten({ step, sheet }: WritingStep): { readonly row: number; readonly column: number } | undefined {
  const own = step.redoMutations.find(({ id }) => id === SetRangeValuesMutation.id);
  const [first, ...others] = writtenLines(own ? [own] : [], sheet.getSheetId());
  const cells = first?.[1].flatMap((line) => Object.entries(line).filter(([, cell]) => hasContent(cell))) ?? [];
  const [[column, cell] = [], ...more] = cells;
  return first && others.length === 0 && more.length === 0 && cell?.f && !cell.ref
    ? { row: first[0], column: Number(column) }
    : undefined;
}

/** The content of a cell before the step. */
function cellBefore({ step, sheet }: WritingStep, row: number, column: number): Nullable<ICellData> {
  return writtenLines(step.undoMutations, sheet.getSheetId())
    .get(row)
    ?.find((line) => column in line)?.[column];
}

/**
 * Fills the whole column when people write a formula into an empty column of a table, or change the formula that its
 * records share. This is a separate undo step, so that one undo leaves only the typed formula.
 */
export function startCalculatedColumns(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const history = historyOf(runtime);

  function fillColumn(writing: WritingStep, row: number, column: number): void {
    const { step, sheet, state } = writing;
    const { unitId, subUnitId } = targetOf(sheet);
    const formulas = runtime.univer.__getInjector().get(FormulaDataModel);
    if (!state || state !== lazyWorkbookRef.current || history.topOf(unitId) !== step) return;
    const table = tablesOf(state).find(
      (one) => one.sheetName === sheet.getSheetName() && areaContains(recordsOf(one), row, column),
    );
    const formula = formulas.getFormulaStringByCell(row, column, subUnitId, unitId);
    if (!table || !formula || addsUpTable(table, row, formula) || !isSheetWhole(state, subUnitId)) return;
    const { startRow, endRow } = recordsOf(table);
    const pattern = sheet.getRange(row, column).getCellStyleData("cell")?.n?.pattern;
    const copyBelow = copiesBelow(formula);
    const before = cellBefore(writing, row, column);
    /** The formula that the records had in common before, as it read in this row. */
    let common = before?.f || undefined;
    const isCommon = (other: number) => {
      const own = formulas.getFormulaStringByCell(other, column, subUnitId, unitId);
      const here = own && offsetFormula(own, row - other, 0);
      if (before?.si) common ??= here || undefined;
      return common !== undefined && here === common;
    };
    const cells = new ObjectMatrix<ICellData>();
    for (let other = startRow; other <= endRow; other++) {
      if (other === row) continue;
      const cell = sheet.getSheet().getCellRaw(other, column);
      if (cell?.ref || (hasContent(cell) ? !isCommon(other) : common !== undefined)) return;
      const f = other > row ? copyBelow(other - row) : offsetFormula(formula, other - row, 0);
      cells.setValue(other, column, { f, v: null, ...(pattern && { s: { n: { pattern } } }) });
    }
    const fill = emptyStep(unitId);
    writeAlong(runtime, { step: fill, sheet }, cells);
    history.pushUndoRedo(fill);
  }

  return followWriting(runtime, lazyWorkbookRef, (writing) => {
    const written = writing.state?.flags.runsCommand ? undefined : formulaWritten(writing);
    // The step has to be in the history first, and the table has to include the column.
    if (written) queueMicrotask(() => fillColumn(writing, written.row, written.column));
  });
}
