/**
 * Formulas, names and rules are adjusted when rows, columns, cells or sheets are inserted, removed or moved. The
 * framework adjusts references in other ways than a save does, so that the saved file would give other results than the
 * page. Here both use the same functions.
 */
import {
  CommandType,
  type ICommandInfo,
  ICommandService,
  type IMutationInfo,
  type IRange,
  type IUndoRedoCommandInfosByInterceptor,
  RANGE_TYPE,
  type Workbook,
} from "@univerjs/core";
import {
  FormulaDataModel,
  IActiveDirtyManagerService,
  IDefinedNamesService,
  LexerTreeBuilder,
  SetDefinedNameMutation,
} from "@univerjs/engine-formula";
import { SheetInterceptorService } from "@univerjs/sheets";
import { UpdateDefinedNameController, UpdateFormulaController } from "@univerjs/sheets-formula";
import { getOrCreate } from "../../../../shared/index.ts";
import { areaContains } from "../../../../shared/workbook/index.ts";
import {
  cornersOf,
  cornersText,
  followedName,
  formulaShifter,
  type Interval,
  LAST_INDEX,
  offsetFormula,
  onePieceEach,
  qualifierOf,
  renameSheets,
  renameTable,
  renameTableColumns,
  rewriteReferences,
  type Shift,
  type ShiftsOf,
  sheetNameMatches,
  sheetPrefix,
  sheetsNamed,
  shiftFormula,
  shiftTable,
  spliceOf,
  type TableShape,
} from "../../../../xlsx-runtime/formulas/index.ts";
import {
  blockMove,
  columnsShift,
  type Disposer,
  type GridRuntime,
  inReverse,
  type NewRows,
  onCommandedSheet,
  type RowsChange,
  rowsShift,
  wrapMethod,
} from "../../grid/index.ts";
import { shiftsOf as shiftsOfOps } from "../../journal/index.ts";
import type { LazyWorkbook, LongWork, Ref } from "../../view/index.ts";
import { type FormulaChanges, followingFormulas, isWithin, type MovingCells } from "./following-formulas.ts";
import { type CellMove, followRules } from "./moved-rules.ts";
import { installMovedValidations } from "./moved-validations.ts";
import { RewriteFormulasMutation, type RewrittenFormulas, rewrittenAreas } from "./rewritten-formulas.ts";
import { tablesOf } from "./workbook-tables.ts";

/** A command that changes references, as the framework describes it. */
interface Change {
  /** The framework's number for the kind of change. */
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

interface FormulaUpdates {
  _getUpdateFormula(command: ICommandInfo): { redos: IMutationInfo[]; undos: IMutationInfo[] };
  _getFormulaReferenceMoveInfo(formulas: object, sheetIds: unknown, change: Change): { newFormulaData: object };
}

interface NameUpdates {
  _getUpdateDefinedNameMutations(
    workbook: Workbook,
    change: Change,
  ): { redos: IMutationInfo[]; undos: IMutationInfo[] };
}

const MOVE_CELLS = 0;
const [MOVE_ROWS, MOVE_COLUMNS, INSERT_ROWS, INSERT_COLUMNS, REMOVE_ROWS, REMOVE_COLUMNS] = [1, 2, 3, 4, 5, 6];
const [DELETE_LEFT, DELETE_UP, INSERT_DOWN, INSERT_RIGHT] = [7, 8, 9, 10];
const [RENAME_SHEET, REMOVE_SHEET, REMOVE_NAME] = [11, 12, 14];

/** How whole rows or columns move. Undefined for other changes. */
function shiftsOf({ type, range, ranges, from, to, rangeFilteredRows = [] }: Change): Shift[] | undefined {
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
function cellShiftOf({ type, range }: Change): CellShift | undefined {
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
function allShiftsOf(change: Change): Pick<CellMove, "shifts" | "within"> {
  const cells = cellShiftOf(change);
  return cells ? { shifts: [cells.shift], within: cells.within } : { shifts: shiftsOf(change) ?? [] };
}

export function installMovedReferences(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const { univer, api } = runtime;
  const injector = univer.__getInjector();
  const changeOf = changeReader(runtime);

  /** Gives formulas as they read after the change. Undefined for changes that the framework handles correctly. */
  function followerOf(change: Change): ((formula: string, sheetId?: string) => string) | undefined {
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

  function cellFollowerOf(change: Change): ((formula: string, sheetId?: string) => string) | undefined {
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
      const all = [...made(changed), ...shifts].flatMap(onePieceEach);
      return JSON.stringify(made(id).flatMap(onePieceEach).slice(0, all.length)) === JSON.stringify(all);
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

type FollowerOf = (change: Change) => ((formula: string, sheetId?: string) => string) | undefined;

type ChangeReader = (command: Readonly<ICommandInfo>) => Change | undefined;

/** Reads how a command changes references. Undefined if it changes none. */
function changeReader(runtime: GridRuntime): ChangeReader {
  const injector = runtime.univer.__getInjector();
  const model = injector.get(FormulaDataModel);
  const updates = injector.get(UpdateFormulaController) as unknown as FormulaUpdates;
  const getMutations = updates._getUpdateFormula.bind(updates);
  return (command) => {
    let change: Change | undefined;
    const restore = inReverse([
      // The framework would go through all formulas first.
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

type Preparer = (command: Readonly<ICommandInfo>) => LongWork<void>;

const preparers = new WeakMap<GridRuntime, Preparer>();

/**
 * Adjusts the formulas ahead of a command, since that takes a while in a long list. The page can draw meanwhile, and
 * people can cancel before anything has changed. The command then uses the prepared formulas.
 */
export function* prepareFormulas(runtime: GridRuntime, command: Readonly<ICommandInfo>): LongWork<true> {
  yield* preparers.get(runtime)?.(command) ?? [];
  return true;
}

/** Marks moved ranges as whole rows or columns. Without the mark, the framework doesn't adjust references to these. */
function withLines(change: Change, rangeType: RANGE_TYPE): Change {
  const { type, from, to } = change;
  if (type !== MOVE_CELLS || !from || !to || rangeType === RANGE_TYPE.NORMAL) return change;
  return { ...change, from: { ...from, rangeType }, to: { ...to, rangeType } };
}

const NO_MUTATIONS = { redos: [], undos: [] };

function followInNames(runtime: GridRuntime, changeOf: ChangeReader, followerOf: FollowerOf): Disposer {
  const { univer, api } = runtime;
  const injector = univer.__getInjector();
  const names = injector.get(IDefinedNamesService);
  const updates = injector.get(UpdateDefinedNameController) as unknown as NameUpdates;
  const updatesOf = updates._getUpdateDefinedNameMutations.bind(updates);
  const hook = injector.get(SheetInterceptorService).interceptCommand({
    getMutations(command) {
      const change = changeOf(command);
      const workbook = change && api.getWorkbook(change.unitId)?.getWorkbook();
      if (!workbook || change.type > REMOVE_SHEET) return NO_MUTATIONS;
      const follow = followerOf(change);
      if (!follow) return updatesOf(workbook, withLines(change, movedLines(runtime, change)));
      const { unitId } = change;
      const moved = Object.values(names.getDefinedNameMap(unitId) ?? {}).flatMap((name) => {
        const { formulaOrRefString: meaning } = name;
        // A renamed or removed sheet changes all names on it, not only those whose cells have moved.
        const formulaOrRefString = change.type >= RENAME_SHEET ? follow(meaning) : followedName(meaning, follow);
        return formulaOrRefString === meaning ? [] : [{ name, formulaOrRefString }];
      });
      const mutation = (params: object) => ({ id: SetDefinedNameMutation.id, params: { unitId, ...params } });
      return {
        redos: moved.map(({ name, formulaOrRefString }) => mutation({ ...name, formulaOrRefString })),
        undos: moved.map(({ name }) => mutation(name)),
      };
    },
  });
  return inReverse([
    () => hook.dispose(),
    // The framework doesn't know which rows a command inserts or removes in several pieces, or below a filter.
    wrapMethod(updates, "_getUpdateDefinedNameMutations", () => () => NO_MUTATIONS),
  ]);
}

function followInFormulas(runtime: GridRuntime, changeOf: ChangeReader, followerOf: FollowerOf): Disposer {
  const { univer, api } = runtime;
  const injector = univer.__getInjector();
  const commands = injector.get(ICommandService);
  const updates = injector.get(UpdateFormulaController) as unknown as FormulaUpdates;
  let prepared: { readonly change: string; readonly formulas: FormulaChanges } | undefined;
  // The grid adds properties to a range before it runs the command, so only these parts are compared.
  const nameOf = (change: Change) =>
    JSON.stringify([
      change.type,
      change.unitId,
      change.sheetId,
      change.sheetName,
      shiftsOf(change),
      cellShiftOf(change),
    ]);

  function following(change: Change): LongWork<FormulaChanges> | undefined {
    const follow = followerOf(change);
    const workbook = api.getWorkbook(change.unitId)?.getWorkbook();
    if (!follow || !workbook) return undefined;
    const { type, sheetId } = change;
    const sheets = workbook.getSheets().filter((sheet) => type !== REMOVE_SHEET || sheet.getSheetId() !== sheetId);
    return followingFormulas(runtime, { workbook, sheets, sheetId, ...allShiftsOf(change), follow });
  }

  preparers.set(runtime, function* (command) {
    const change = changeOf(command);
    const formulas = change && (yield* following(change) ?? []);
    if (formulas) prepared = { change: nameOf(change), formulas };
  });
  const registered = commands.registerCommand(RewriteFormulasMutation);
  // A formula whose reference was lost reads no changed cell, so the rewritten formulas themselves count as changed.
  injector.get(IActiveDirtyManagerService).register(RewriteFormulasMutation.id, {
    commandId: RewriteFormulasMutation.id,
    getDirtyData: ({ params }) => ({ dirtyRanges: rewrittenAreas(params as RewrittenFormulas) }),
  });
  // Any change in between may concern formulas, so the prepared ones are discarded.
  const listener = commands.onCommandExecuted(({ type }) => {
    if (type === CommandType.MUTATION) prepared = undefined;
  });
  return inReverse([
    () => registered.dispose(),
    () => listener.dispose(),
    () => preparers.delete(runtime),
    wrapMethod(updates, "_getUpdateFormula", (own) => (command) => {
      const change = changeOf(command);
      // Formulas keep the name. They show #NAME? until it is defined again.
      if (change?.type === REMOVE_NAME) return { redos: [], undos: [] };
      const work = change && following(change);
      if (!work) {
        const { from: fromRange, to: toRange } = change ? withLines(change, movedLines(runtime, change)) : {};
        return own(
          change?.type === MOVE_CELLS ? { ...command, params: { ...command.params, fromRange, toRange } } : command,
        );
      }
      if (prepared?.change === nameOf(change)) return prepared.formulas;
      let step = work.next();
      while (!step.done) step = work.next();
      return step.value;
    }),
  ]);
}

/** Gives a formula after cells have moved. `newSheetName` is the sheet to which the formula itself moves. */
type FollowMoved = (formula: string, sheetName?: string, newSheetName?: string) => string;

/** Whether the moved cells are whole columns or rows, to which references such as A:A lead. */
function movedLines({ api }: GridRuntime, { unitId, sheetId, from, to }: Change): RANGE_TYPE {
  const sheet = api.getWorkbook(unitId)?.getSheetBySheetId(sheetId);
  if (!sheet || !from || !to) return RANGE_TYPE.NORMAL;
  const isWhole = (first: number, last: number, count: number) => first === 0 && !(last < count - 1);
  if (to.startRow === 0 && isWhole(from.startRow, from.endRow, sheet.getMaxRows())) return RANGE_TYPE.COLUMN;
  const areRows = to.startColumn === 0 && isWhole(from.startColumn, from.endColumn, sheet.getMaxColumns());
  return areRows ? RANGE_TYPE.ROW : RANGE_TYPE.NORMAL;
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

/** An area that is moved as a whole, as the framework does it in formulas. */
function moveAreas(runtime: GridRuntime, change: Change): FollowMoved {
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

/** Changes that can destroy a reference. Undoing them brings back the cells, but not the reference. */
const DESTROYS_REFERENCES: ReadonlySet<number> = new Set([
  MOVE_ROWS,
  MOVE_COLUMNS,
  REMOVE_ROWS,
  REMOVE_COLUMNS,
  REMOVE_SHEET,
]);

/**
 * Called when cells move. `follow` gives a reference, with its sheet's name, as it reads after the change. The returned
 * mutations become part of the undo step. Moves of whole rows, columns and sheets are already followed by the journal,
 * so only those that may destroy references are reported, with the sheet that loses cells.
 */
type CellFollower = (
  follow: (reference: string) => string,
  losingSheetId?: string,
) => Pick<IUndoRedoCommandInfosByInterceptor, "redos" | "undos">;

const cellFollowers = new WeakMap<GridRuntime["univer"], Set<CellFollower>>();

/** Lets things outside the grid, such as charts, keep their references up to date. */
export function followMovedCells({ univer }: GridRuntime, follower: CellFollower): Disposer {
  const all = getOrCreate(cellFollowers, univer, () => new Set());
  all.add(follower);
  return () => void all.delete(follower);
}

function notifyCellFollowers(runtime: GridRuntime, changeOf: ChangeReader, followerOf: FollowerOf): Disposer {
  const { univer } = runtime;
  const hook = univer
    .__getInjector()
    .get(SheetInterceptorService)
    .interceptCommand({
      getMutations(command) {
        const followers = [...(cellFollowers.get(univer) ?? [])];
        const change = followers.length > 0 ? changeOf(command) : undefined;
        const losesCells = change !== undefined && DESTROYS_REFERENCES.has(change.type);
        const isFollowed = change && (change.type === MOVE_CELLS || losesCells || cellShiftOf(change));
        const follow = isFollowed && (change.type === MOVE_CELLS ? moveAreas(runtime, change) : followerOf(change));
        const changes = follow
          ? followers.map((follower) => follower(follow, losesCells ? change.sheetId : undefined))
          : [];
        return { redos: changes.flatMap(({ redos }) => redos), undos: changes.flatMap(({ undos }) => undos) };
      },
    });
  return () => hook.dispose();
}
