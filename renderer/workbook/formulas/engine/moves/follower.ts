/** Gives formulas as they read after a change to the cells that they refer to. */
import { RANGE_TYPE } from "@univerjs/core";
import { getOrCreate } from "../../../../../shared/index.ts";
import { areaContains } from "../../../../../shared/workbook/index.ts";
import {
  cornersOf,
  cornersText,
  formulaShifter,
  qualifierOf,
  renameSheets,
  renameTable,
  renameTableColumns,
  rewriteReferences,
  type ShiftsOf,
  sheetNameMatches,
  sheetPrefix,
  sheetsNamed,
  shiftFormula,
  shiftTable,
  splitShift,
  type TableShape,
} from "../../../../../xlsx-runtime/formulas/index.ts";
import type { GridRuntime } from "../../../grid/index.ts";
import { shiftsOf as shiftsOfOps } from "../../../journal/index.ts";
import type { LazyWorkbook, Ref } from "../../../view/index.ts";
import { tablesOf } from "../workbook-tables.ts";
import {
  type Change,
  cellShiftOf,
  movedLines,
  REMOVE_COLUMNS,
  REMOVE_ROWS,
  REMOVE_SHEET,
  RENAME_SHEET,
  shiftsOf,
} from "./changes.ts";
import { isWithin } from "./following-formulas.ts";

/** Gives a formula as it reads after the change. `sheetId` is the sheet with the formula. */
type Follow = (formula: string, sheetId?: string) => string;

/** Undefined for changes that the grid handles correctly. */
export type FollowerOf = (change: Change) => Follow | undefined;

export function referenceFollower({ api }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): FollowerOf {
  function followerOf(change: Change): Follow | undefined {
    const follow = cellFollowerOf(change);
    const breakReferences = follow && tableReferenceBreaker(change);
    return breakReferences ? (formula, sheetId) => breakReferences(follow(formula, sheetId)) : follow;
  }

  /** Breaks references to table columns, or whole tables, that the change removes. Undefined if it removes none. */
  function tableReferenceBreaker(change: Change): ((formula: string) => string) | undefined {
    const lazy = lazyWorkbookRef.current;
    const { type, sheetId } = change;
    if (!lazy || !(type === REMOVE_SHEET || type === REMOVE_ROWS || type === REMOVE_COLUMNS)) return undefined;
    // There are no shifts if the whole sheet is removed.
    const shifts = shiftsOf(change);
    const losses = tablesOf(lazy).flatMap((table) => {
      if (table.sheetId !== sheetId) return [];
      const { name, columns } = table;
      const after = shifts?.reduce<TableShape | undefined>((shape, shift) => shape && shiftTable(shape, shift), table);
      if (!after) return [(formula: string) => renameTable(formula, name, undefined)];
      const gone = columns.filter((column) => !after.columns.includes(column));
      const names = new Map(gone.map((column) => [column.toLowerCase(), null]));
      return gone.length > 0 ? [(formula: string) => renameTableColumns(formula, name, names)] : [];
    });
    return losses.length > 0
      ? (formula) => losses.reduce((text, breakReferences) => breakReferences(text), formula)
      : undefined;
  }

  function cellFollowerOf(change: Change): Follow | undefined {
    const { type, unitId, sheetId: changed } = change;
    const sheets = (api.getWorkbook(unitId)?.getSheets() ?? []).map((sheet) => {
      const from = sheet.getSheetName();
      const isChanged = sheet.getSheetId() === changed;
      return { id: sheet.getSheetId(), from, to: isChanged && type >= RENAME_SHEET ? change.sheetName : from };
    });
    if (type === RENAME_SHEET || type === REMOVE_SHEET) return (formula) => renameSheets(formula, sheets);
    const cells = cellShiftOf(change);
    if (cells) {
      const { shift, within } = cells;
      const shifterOn = (sheetId: string | undefined) => {
        const moves: ShiftsOf = (qualifier, body) => {
          const sheetIds = qualifier === undefined ? [sheetId] : sheetsNamed(qualifier, sheets).map(({ id }) => id);
          const isMoved = sheetIds.length === 1 && sheetIds[0] === changed;
          // A reference that reaches beyond the moving cells stays as it is.
          return isMoved && cornersOf(body).every((corner) => isWithin(within, corner[within.axis])) ? [shift] : [];
        };
        return shift.axis === "row" ? formulaShifter(moves) : (formula: string) => shiftFormula(formula, moves);
      };
      const shifters = new Map<string | undefined, ReturnType<typeof shifterOn>>();
      return (formula, sheetId) => getOrCreate(shifters, sheetId, () => shifterOn(sheetId))(formula);
    }
    const shifts = shiftsOf(change);
    if (!shifts) return undefined;
    const ops = lazyWorkbookRef.current?.editJournal.structuralOps;
    const made = (id: string) => shiftsOfOps(ops?.get(id) ?? []);
    // A reference to a span of sheets has one area for all of them. So it changes only once all sheets have had the
    // same change.
    const hasSameShifts = (id: string) => {
      if (id === changed) return true;
      const all = [...made(changed), ...shifts].flatMap(splitShift);
      return JSON.stringify(made(id).flatMap(splitShift).slice(0, all.length)) === JSON.stringify(all);
    };
    const shifterOn = (sheetId: string | undefined) =>
      formulaShifter((qualifier) => {
        const sheetIds = qualifier === undefined ? [sheetId] : sheetsNamed(qualifier, sheets).map(({ id }) => id);
        return sheetIds.includes(changed) && sheetIds.every((id) => id !== undefined && hasSameShifts(id))
          ? shifts
          : [];
      });
    const shifters = new Map<string | undefined, ReturnType<typeof shifterOn>>();
    return (formula, sheetId) => getOrCreate(shifters, sheetId, () => shifterOn(sheetId))(formula);
  }

  return followerOf;
}

/** Gives a formula after cells have moved. `newSheetName` is the sheet to which the formula itself moves. */
type FollowMoved = (formula: string, sheetName?: string, newSheetName?: string) => string;

/** An area that is moved as a whole, as the grid does it in formulas. */
export function moveAreas(runtime: GridRuntime, change: Change): FollowMoved {
  const { from, to, sheetName = "", targetSheetName = sheetName } = change;
  if (!from || !to) return (formula) => formula;
  const [down, across] = [to.startRow - from.startRow, to.startColumn - from.startColumn];
  const lines = movedLines(runtime, change);
  return (formula, ownSheet, newSheet = ownSheet) =>
    rewriteReferences(formula, {
      reference(prefix, body) {
        const sheetIds = prefix ? qualifierOf(prefix) : ownSheet;
        const left = (prefix || newSheet === ownSheet ? prefix : sheetPrefix(ownSheet ?? "")) + body;
        if (sheetIds === undefined || !sheetNameMatches(sheetIds, sheetName)) return left;
        const corners = cornersOf(body).map((corner) => {
          const { row = lines === RANGE_TYPE.COLUMN ? 0 : -1, column = lines === RANGE_TYPE.ROW ? 0 : -1 } = corner;
          if (!areaContains(from, row, column)) return false;
          return {
            ...corner,
            ...(corner.row !== undefined && { row: row + down }),
            ...(corner.column !== undefined && { column: column + across }),
          };
        });
        const moved = corners.filter((corner) => corner !== false);
        if (moved.length < corners.length) return left;
        const isOwn = targetSheetName === newSheet;
        return (
          (targetSheetName === sheetName ? prefix : isOwn ? "" : sheetPrefix(targetSheetName)) + cornersText(moved)
        );
      },
    });
}
