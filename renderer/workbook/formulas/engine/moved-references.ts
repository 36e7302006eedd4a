/**
 * Formulas and names follow rows and columns that come, go or move. The framework has a rule of its own for that, and the
 * file another one. Whoever saved would get other results than those on the page, so here both follow the file's.
 */
import type { IMutationInfo, IObjectMatrixPrimitiveType, IRange, Nullable, Workbook } from "@univerjs/core";
import {
  IDefinedNamesService,
  type IFormulaData,
  type IFormulaDataItem,
  SetDefinedNameMutation,
} from "@univerjs/engine-formula";
import { UpdateDefinedNameController, UpdateFormulaController } from "@univerjs/sheets-formula";
import {
  offsetFormula,
  renameSheets,
  type Shift,
  sheetNameMatches,
  shiftFormula,
  shiftIndex,
} from "../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";

/** What the framework makes of a command. */
interface Change {
  /** Its number for the kind. */
  readonly type: number;
  readonly unitId: string;
  readonly sheetId: string;
  readonly range?: IRange;
  readonly from?: IRange;
  readonly to?: IRange;
  /** Rows that a filter hides, which stay when those around them are deleted. */
  readonly rangeFilteredRows?: readonly number[];
}

type SheetFormulas = IObjectMatrixPrimitiveType<Nullable<IFormulaDataItem>>;

interface FormulaUpdates {
  _getFormulaReferenceMoveInfo(formulas: IFormulaData, sheetIds: unknown, change: Change): { newFormulaData: object };
}

interface NameUpdates {
  _getUpdateDefinedNameMutations(
    workbook: Workbook,
    change: Change,
  ): { redos: IMutationInfo[]; undos: IMutationInfo[] };
}

const [MOVE_ROWS, MOVE_COLUMNS, INSERT_ROWS, INSERT_COLUMNS, REMOVE_ROWS, REMOVE_COLUMNS] = [1, 2, 3, 4, 5, 6];
const REMOVE_SHEET = 12;

/** Undefined for what changes no whole rows or columns. */
function shiftsOf({ type, range, from, to, rangeFilteredRows = [] }: Change): Shift[] | undefined {
  if (from && to && type === MOVE_ROWS)
    return [{ axis: "row", index: from.startRow, count: from.endRow - from.startRow + 1, before: to.startRow }];
  if (from && to && type === MOVE_COLUMNS) {
    const count = from.endColumn - from.startColumn + 1;
    return [{ axis: "column", index: from.startColumn, count, before: to.startColumn }];
  }
  if (!range) return undefined;
  const [rows, columns] = [range.endRow - range.startRow + 1, range.endColumn - range.startColumn + 1];
  if (type === INSERT_ROWS) return [{ axis: "row", start: range.startRow, delta: rows }];
  if (type === INSERT_COLUMNS) return [{ axis: "column", start: range.startColumn, delta: columns }];
  if (type === REMOVE_COLUMNS) return [{ axis: "column", start: range.startColumn, delta: -columns }];
  if (type !== REMOVE_ROWS) return undefined;
  const removed: Shift[] = [];
  let end = range.endRow;
  for (const kept of [...new Set(rangeFilteredRows)].sort((a, b) => b - a).concat(range.startRow - 1)) {
    if (end > kept) removed.push({ axis: "row", start: kept + 1, delta: kept - end });
    end = kept - 1;
  }
  return removed;
}

const placeAfter = (shifts: readonly Shift[], row: number, column: number) => {
  const at = { row, column };
  for (const shift of shifts) {
    const to = shiftIndex(at[shift.axis], shift);
    if (to === undefined) return undefined;
    at[shift.axis] = to;
  }
  return at;
};

/** Formulas by where they stood before the change. Those that stay as they are are left out. */
function rewritten(
  cells: SheetFormulas,
  isOnSheet: boolean,
  sheetName: string,
  shifts: readonly Shift[],
): Record<number, Record<number, { f: string }>> {
  const all = Object.entries(cells).flatMap(([row, columns]) =>
    Object.entries<Nullable<IFormulaDataItem>>(columns ?? {}).flatMap(([column, cell]) => {
      if (!cell?.f) return [];
      const { f, si, x = 0, y = 0 } = cell;
      const before = offsetFormula(f, y, x);
      const after = shiftFormula(before, (qualifier) =>
        (qualifier === undefined ? isOnSheet : sheetNameMatches(qualifier, sheetName)) ? shifts : [],
      );
      const to = isOnSheet ? placeAfter(shifts, Number(row), Number(column)) : undefined;
      const isMoved = isOnSheet && (to?.row !== Number(row) || to.column !== Number(column));
      return [{ row: Number(row), column: Number(column), si, after, isChanged: after !== before, isMoved }];
    }),
  );
  // Cells that share a formula read it from where its first cell is.
  const torn = new Set(all.flatMap(({ si, isChanged, isMoved }) => (si && (isChanged || isMoved) ? si : [])));
  const changed: Record<number, Record<number, { f: string }>> = {};
  for (const { row, column, si, after, isChanged } of all)
    if (isChanged || (si && torn.has(si))) changed[row] = { ...changed[row], [column]: { f: after } };
  return changed;
}

export function installMovedReferences({ univer, api }: GridRuntime): Disposer {
  const injector = univer.__getInjector();
  const names = injector.get(IDefinedNamesService);
  const nameOf = ({ unitId, sheetId }: Change) =>
    api.getWorkbook(unitId)?.getSheetBySheetId(sheetId)?.getSheetName() ?? "";
  const formulaUpdates = injector.get(UpdateFormulaController) as unknown as FormulaUpdates;
  const nameUpdates = injector.get(UpdateDefinedNameController) as unknown as NameUpdates;
  return inReverse([
    wrapMethod(formulaUpdates, "_getFormulaReferenceMoveInfo", (own) => (formulas, sheetIds, change) => {
      const shifts = shiftsOf(change);
      const sheets = formulas[change.unitId];
      if (!shifts || !sheets) return own(formulas, sheetIds, change);
      const sheetName = nameOf(change);
      const entries = Object.entries(sheets).map(([sheetId, cells]) => [
        sheetId,
        rewritten(cells ?? {}, sheetId === change.sheetId, sheetName, shifts),
      ]);
      return { newFormulaData: { [change.unitId]: Object.fromEntries(entries) } };
    }),
    wrapMethod(nameUpdates, "_getUpdateDefinedNameMutations", (own) => (workbook, change) => {
      const shifts = shiftsOf(change);
      if (!shifts && change.type !== REMOVE_SHEET) return own(workbook, change);
      const sheetName = nameOf(change);
      const sheets = workbook.getSheets().map((sheet) => {
        const from = sheet.getName();
        return { from, to: sheet.getSheetId() === change.sheetId ? undefined : from };
      });
      const after = (meaning: string) =>
        shifts
          ? shiftFormula(meaning, (qualifier) =>
              qualifier !== undefined && sheetNameMatches(qualifier, sheetName) ? shifts : [],
            )
          : renameSheets(meaning, sheets);
      const moved = Object.values(names.getDefinedNameMap(change.unitId) ?? {}).flatMap((name) => {
        const formulaOrRefString = after(name.formulaOrRefString);
        return formulaOrRefString === name.formulaOrRefString ? [] : [{ name, formulaOrRefString }];
      });
      const { unitId } = change;
      const mutation = (params: object) => ({ id: SetDefinedNameMutation.id, params: { unitId, ...params } });
      return {
        redos: moved.map(({ name, formulaOrRefString }) => mutation({ ...name, formulaOrRefString })),
        undos: moved.map(({ name }) => mutation(name)),
      };
    }),
  ]);
}
