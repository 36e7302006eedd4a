/** What a command does to references: which rows, columns, cells or sheets it inserts, removes, moves or renames. */
import { type ICommandInfo, type IMutationInfo, type IRange, RANGE_TYPE } from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import { UpdateFormulaController } from "@univerjs/sheets-formula";
import { type Interval, type Shift, spliceOf } from "../../../../../xlsx-runtime/formulas/index.ts";
import {
  blockMove,
  columnsShift,
  type GridRuntime,
  inReverse,
  onCommandedSheet,
  type RowsChange,
  rowsShift,
  wrapMethod,
} from "../../../grid/index.ts";
import type { MovingCells } from "./following-formulas.ts";
import type { CellMove } from "./moved-rules.ts";

/** A command that changes references, as the grid describes it. */
export interface Change {
  /** The grid's number for the kind of change. */
  readonly type: number;
  readonly unitId: string;
  readonly sheetId: string;
  /** The new name of a renamed sheet. */
  readonly sheetName?: string;
  /** The sheet to which cells are moved. */
  readonly targetSheetId?: string;
  readonly targetSheetName?: string;
  readonly range?: IRange;
  readonly from?: IRange;
  readonly to?: IRange;
  /** The inserted or removed rows, if they are not adjacent. */
  readonly ranges?: readonly IRange[];
  /** Rows hidden by a filter, which are kept when the rows around them are removed. */
  readonly rangeFilteredRows?: readonly number[];
}

/** The private methods by which the grid adjusts formulas. */
export interface FormulaUpdates {
  _getUpdateFormula(command: ICommandInfo): { redos: IMutationInfo[]; undos: IMutationInfo[] };
  _getFormulaReferenceMoveInfo(formulas: object, sheetIds: unknown, change: Change): { newFormulaData: object };
}

export const MOVE_CELLS = 0;
export const [MOVE_ROWS, MOVE_COLUMNS, INSERT_ROWS, INSERT_COLUMNS, REMOVE_ROWS, REMOVE_COLUMNS] = [1, 2, 3, 4, 5, 6];
export const [DELETE_LEFT, DELETE_UP, INSERT_DOWN, INSERT_RIGHT] = [7, 8, 9, 10];
export const [RENAME_SHEET, REMOVE_SHEET, REMOVE_NAME] = [11, 12, 14];

/** How whole rows or columns move. Undefined for other changes. */
export function shiftsOf({ type, range, ranges, from, to, rangeFilteredRows = [] }: Change): Shift[] | undefined {
  if (from && to && type === MOVE_ROWS) return [blockMove("row", from, to)];
  if (from && to && type === MOVE_COLUMNS) return [blockMove("column", from, to)];
  if (!range) return undefined;
  if (type === INSERT_ROWS) return [rowsShift({ range, ranges }, "insert")];
  if (type === INSERT_COLUMNS) return [columnsShift(range, "insert")];
  if (type === REMOVE_COLUMNS) return [columnsShift(range, "remove")];
  if (type !== REMOVE_ROWS) return undefined;
  if (ranges) return [rowsShift({ range, ranges }, "remove")];
  const removed: Interval[] = [];
  let start = range.startRow;
  for (const kept of [...new Set(rangeFilteredRows)].sort((a, b) => a - b).concat(range.endRow + 1)) {
    if (kept > start) removed.push([start, kept - 1]);
    start = kept + 1;
  }
  return removed.length > 0 ? [spliceOf("row", removed, "remove")] : [];
}

interface CellShift {
  readonly shift: Shift;
  readonly within: MovingCells;
}

/** How cells move that are inserted or removed without their whole rows or columns. Undefined for other changes. */
export function cellShiftOf({ type, range }: Change): CellShift | undefined {
  if (!range || type < DELETE_LEFT || type > INSERT_RIGHT) return undefined;
  const { startRow, endRow, startColumn, endColumn } = range;
  const sign = type === INSERT_DOWN || type === INSERT_RIGHT ? 1 : -1;
  return type === INSERT_DOWN || type === DELETE_UP
    ? {
        shift: { axis: "row", start: startRow, delta: sign * (endRow - startRow + 1) },
        within: { axis: "column", first: startColumn, last: endColumn },
      }
    : {
        shift: { axis: "column", start: startColumn, delta: sign * (endColumn - startColumn + 1) },
        within: { axis: "row", first: startRow, last: endRow },
      };
}

/** How whole rows and columns move, or single cells. */
export function allShiftsOf(change: Change): Pick<CellMove, "shifts" | "within"> {
  const cells = cellShiftOf(change);
  return cells ? { shifts: [cells.shift], within: cells.within } : { shifts: shiftsOf(change) ?? [] };
}

export type ChangeReader = (command: Readonly<ICommandInfo>) => Change | undefined;

/** Reads how a command changes references. Undefined if it changes none. */
export function changeReader(runtime: GridRuntime): ChangeReader {
  const injector = runtime.univer.__getInjector();
  const model = injector.get(FormulaDataModel);
  const updates = injector.get(UpdateFormulaController) as unknown as FormulaUpdates;
  const getMutations = updates._getUpdateFormula.bind(updates);
  return (command) => {
    let change: Change | undefined;
    const restore = inReverse([
      // The grid would go through all formulas first.
      wrapMethod(model, "getFormulaData", () => () => ({})),
      wrapMethod(updates, "_getFormulaReferenceMoveInfo", () => (_formulas, _sheetIds, found) => {
        change = found;
        return { newFormulaData: {} };
      }),
    ]);
    try {
      onCommandedSheet(runtime, command, () => getMutations(command));
    } finally {
      restore();
    }
    const { ranges } = (command.params ?? {}) as Partial<RowsChange>;
    return change && ranges ? { ...change, ranges } : change;
  };
}

/** Whether the moved cells are whole columns or rows, to which references such as A:A lead. */
export function movedLines({ api }: GridRuntime, { unitId, sheetId, from, to }: Change): RANGE_TYPE {
  const sheet = api.getWorkbook(unitId)?.getSheetBySheetId(sheetId);
  if (!sheet || !from || !to) return RANGE_TYPE.NORMAL;
  const isWhole = (first: number, last: number, count: number) => first === 0 && !(last < count - 1);
  if (to.startRow === 0 && isWhole(from.startRow, from.endRow, sheet.getMaxRows())) return RANGE_TYPE.COLUMN;
  const areRows = to.startColumn === 0 && isWhole(from.startColumn, from.endColumn, sheet.getMaxColumns());
  return areRows ? RANGE_TYPE.ROW : RANGE_TYPE.NORMAL;
}

/** Marks moved ranges as whole rows or columns. Without the mark, the grid doesn't adjust references to these. */
export function withLines(change: Change, rangeType: RANGE_TYPE): Change {
  const { type, from, to } = change;
  if (type !== MOVE_CELLS || !from || !to || rangeType === RANGE_TYPE.NORMAL) return change;
  return { ...change, from: { ...from, rangeType }, to: { ...to, rangeType } };
}
