/**
 * Conditional formats and data validations follow their cells, and the cells that their formulas read, when these move.
 * The grid adjusts a rule's formulas only for changes near the rule's own cells. So a limit in a cell elsewhere
 * would be read at its old place, and a range that a rule counts would not grow with inserted rows.
 */
import {
  type ICommandInfo,
  type IMutationInfo,
  type IRange,
  type IUndoRedoCommandInfosByInterceptor,
  Rectangle,
  toDisposable,
} from "@univerjs/core";
import { type EffectRefRangeParams, EffectRefRangId, RefRangeService, SheetInterceptorService } from "@univerjs/sheets";
import { FormulaRefRangeService } from "@univerjs/sheets-formula";
import { getOrCreate } from "../../../../../shared/index.ts";
import { areaHolds, areasTouch } from "../../../../../shared/workbook/index.ts";
import {
  type Axis,
  indexAfter,
  LAST_INDEX,
  offsetFormula,
  readFormulaReferences,
  type Shift,
  splitShift,
} from "../../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../../grid/index.ts";
import { isWithin, type MovingCells } from "./following-formulas.ts";
import { keepingRuleOrder } from "./rule-order.ts";

export interface CellMove {
  /** The sheet whose cells move, or that is renamed or removed. */
  readonly sheetId: string;
  readonly isRemoved?: boolean;
  readonly cut?: CutCells | undefined;
  readonly shifts: readonly Shift[];
  /** The cells that move, if not whole rows or columns do. */
  readonly within?: MovingCells | undefined;
  /**
   * Whether inserted rows begin a list. These take the rules of the rows below them, others those of the rows above.
   */
  readonly startsList?: boolean | undefined;
  /** Gives the formula after the change. `newSheetId` is the sheet to which the formula itself moves. */
  readonly follow: (formula: string, sheetId?: string, newSheetId?: string) => string;
}

/** Cells that are cut and pasted, or dragged, to another place. */
interface CutCells {
  readonly from: IRange;
  readonly to: IRange;
  readonly targetSheetId: string;
}

type Register = FormulaRefRangeService["registerRangeFormula"];

interface Rule {
  readonly sheetId: string;
  readonly areas: readonly IRange[];
  /** The rule's formulas as they read for its first cell. */
  readonly formulas: readonly string[];
  readonly change: Parameters<Register>[4];
}

/** One of the rules into which a rule is split, if its formula has to differ among its cells after the change. */
interface Part {
  readonly ranges: IRange[];
  readonly formulas: string[];
}

interface MovedRule {
  readonly parts: Part[];
  /** The parts that move to another sheet with their cells. */
  readonly pasted: Part[];
}

const NOTHING = { redos: [], undos: [] };
const LINES = { row: ["startRow", "endRow"], column: ["startColumn", "endColumn"] } as const;
const AXES = ["row", "column"] as const;

export function followRules(runtime: GridRuntime, moveOf: (command: ICommandInfo) => CellMove | undefined): Disposer {
  const { univer } = runtime;
  const injector = univer.__getInjector();
  const rules = new Set<Rule>();
  let isRule = false;
  const hook = injector.get(SheetInterceptorService).interceptCommand({
    getMutations(command) {
      const move = rules.size > 0 ? moveOf(command) : undefined;
      if (!move) return NOTHING;
      const opened = newCellsOf(move, rules);
      const changes = [...rules].flatMap((rule) => {
        const moved = movedRule(rule, move, opened);
        return moved ? changeRule(rule, moved, move) : [];
      });
      return keepingRuleOrder(runtime, changes);
    },
  });
  type Follow = (command: EffectRefRangeParams) => IUndoRedoCommandInfosByInterceptor;
  // A rule registers the same function for all its areas. By that, the grid knows which rules it has already
  // moved.
  const followers = new WeakMap<Follow, Follow>();
  return inReverse([
    () => hook.dispose(),
    wrapMethod(
      injector.get(FormulaRefRangeService),
      "registerRangeFormula",
      (register) => (unitId, sheetId, areas, formulas, change) => {
        const rule = { sheetId, areas, formulas, change };
        rules.add(rule);
        isRule = true;
        try {
          const registered = register(unitId, sheetId, areas, formulas, change);
          return toDisposable(() => {
            rules.delete(rule);
            registered.dispose();
          });
        } finally {
          isRule = false;
        }
      },
    ),
    wrapMethod(injector.get(RefRangeService), "registerRefRange", (register) => (range, follow, ...sheet) => {
      if (!isRule) return register(range, follow, ...sheet);
      const own = getOrCreate(
        followers,
        follow,
        // Sorting is left to the grid, which moves the rules along with the sorted cells.
        () => (command) => (command.id === EffectRefRangId.ReorderRangeCommandId ? follow(command) : NOTHING),
      );
      return register(range, own, ...sheet);
    }),
  ]);
}

const isFormula = (text: string) => text.startsWith("=");

/**
 * The mutations that change a rule. The grid can split a rule only on its own sheet, so pasted parts are
 * redirected.
 */
function changeRule(
  { areas, formulas, change }: Rule,
  { parts, pasted }: MovedRule,
  { cut }: CellMove,
): IUndoRedoCommandInfosByInterceptor {
  const here = change(parts);
  if (!cut || pasted.length === 0) return here;
  const { redos, undos } = change([{ ranges: [...areas], formulas: [...formulas] }, ...pasted]);
  const there = (mutation: IMutationInfo): IMutationInfo => ({
    ...mutation,
    params: { ...mutation.params, subUnitId: cut.targetSheetId },
  });
  return {
    redos: [...here.redos, ...redos.slice(-pasted.length).map(there)],
    undos: [...undos.slice(-pasted.length).map(there), ...here.undos],
  };
}

/** The changes of a rule when cells move. Undefined if there are none. */
function movedRule(
  { sheetId, areas, formulas }: Rule,
  move: CellMove,
  newCells: NewCells | undefined,
): MovedRule | undefined {
  const [first] = areas;
  const { cut } = move;
  const isHere = sheetId === move.sheetId;
  if (isHere && move.isRemoved) return undefined;
  const texts = formulas.filter(isFormula);
  const isAway = !isHere && sheetId !== cut?.targetSheetId;
  if (!first || (isAway && !texts.some((text) => text.includes("!")))) return undefined;
  const splits = { row: splitPoints("row", first, texts, move), column: splitPoints("column", first, texts, move) };
  const parts = new Map<
    string,
    { readonly at: IRange; readonly sheetId: string; readonly formulas: readonly string[]; readonly ranges: IRange[] }
  >();
  const opened = isHere ? newCells : undefined;
  let anchor: IRange | undefined;
  let isTouched = !cut;
  for (const area of areas)
    for (const piece of piecesOf(area, splits)) {
      const isCut = cut !== undefined && isHere && areaHolds(cut.from, piece);
      const newSheetId = isCut ? cut.targetSheetId : sheetId;
      const moved = cut ? afterCut(piece, cut, isCut, newSheetId) : isHere ? movedPiece(piece, area, move) : piece;
      if (moved !== piece) isTouched = true;
      if (!moved) continue;
      anchor ??= moved;
      const { startRow, startColumn } = anchor;
      const read = formulas.map((text) => {
        if (!isFormula(text)) return text;
        const own = offsetFormula(text, piece.startRow - first.startRow, piece.startColumn - first.startColumn);
        const followed = move.follow(own, sheetId, newSheetId);
        if (followed !== own) isTouched = true;
        return followed;
      });
      const key = read.map((text) => offsetTo(text, startRow - moved.startRow, startColumn - moved.startColumn));
      getOrCreate(parts, JSON.stringify([newSheetId, ...key]), () => ({
        at: moved,
        sheetId: newSheetId,
        formulas: read,
        ranges: [],
      })).ranges.push(
        ...(opened && endsBefore(area, opened.axis, opened.block)
          ? Rectangle.subtractMulti([moved], [...opened.claimed])
          : [moved]),
      );
    }
  const isOpen =
    opened && ![...parts.values()].some(({ ranges }) => ranges.some((one) => areasTouch(one, opened.block)));
  const found = [...parts.values()].map(({ at, sheetId: on, formulas: read, ranges }): Part & { on: string } => {
    const whole = Rectangle.mergeRanges(ranges);
    const merged = (isOpen ? withNewCells(whole, opened) : whole).sort(
      (one, other) => one.startRow - other.startRow || one.startColumn - other.startColumn,
    );
    const { startRow, startColumn } = merged[0] ?? at;
    return {
      on,
      ranges: merged,
      formulas: read.map((text) => offsetTo(text, startRow - at.startRow, startColumn - at.startColumn)),
    };
  });
  const isSame =
    !cut &&
    found.length === 1 &&
    found[0]?.formulas.every((text, at) => text === formulas[at]) &&
    areas.length === found[0].ranges.length &&
    areas.every((area) => found[0]?.ranges.some((range) => Rectangle.equals(range, area)));
  if (isSame || !isTouched) return undefined;
  return { parts: found.filter(({ on }) => on === sheetId), pasted: found.filter(({ on }) => on !== sheetId) };
}

/** The place of a piece of a rule's area after a cut and paste. Undefined where pasted cells replace it. */
function afterCut(piece: IRange, { from, to, targetSheetId }: CutCells, isCut: boolean, sheetId: string) {
  if (!isCut) return sheetId === targetSheetId && areaHolds(to, piece) ? undefined : piece;
  const [down, across] = [to.startRow - from.startRow, to.startColumn - from.startColumn];
  return {
    ...piece,
    startRow: piece.startRow + down,
    endRow: piece.endRow + down,
    startColumn: piece.startColumn + across,
    endColumn: piece.endColumn + across,
  };
}

const offsetTo = (text: string, rows: number, columns: number) =>
  isFormula(text) && (rows || columns) ? offsetFormula(text, rows, columns) : text;

/**
 * The rows or columns at which a rule may have to be split: where its cells move differently, or begin to read other
 * cells.
 */
function splitPoints(
  axis: Axis,
  first: IRange,
  formulas: readonly string[],
  { shifts, within, cut }: CellMove,
): number[] {
  const edges = shifts.flatMap((shift) => {
    if (shift.axis !== axis) return [];
    if ("before" in shift) return [shift.index, shift.index + shift.count, shift.before];
    return splitShift(shift).flatMap((one) => ("delta" in one ? [one.start, one.start - Math.min(0, one.delta)] : []));
  });
  if (within?.axis === axis) edges.push(within.first, within.last + 1);
  const [start, end] = LINES[axis];
  if (cut) edges.push(...[cut.from, cut.to].flatMap((area) => [area[start], area[end] + 1]));
  const distances = formulas.flatMap((formula) =>
    readFormulaReferences(formula).flatMap(({ area }) => [area[start] - first[start], area[end] - first[start]]),
  );
  return [...new Set([0, ...distances].flatMap((distance) => edges.map((edge) => edge - distance)))].sort(
    (a, b) => a - b,
  );
}

function piecesOf(area: IRange, splits: Readonly<Record<Axis, readonly number[]>>): IRange[] {
  return AXES.reduce<IRange[]>(
    (pieces, axis) => {
      const [start, end] = LINES[axis];
      return pieces.flatMap((piece) => {
        const starts = [piece[start], ...splits[axis].filter((seam) => seam > piece[start] && seam <= piece[end])];
        return starts.map((from, at) => ({ ...piece, [start]: from, [end]: (starts[at + 1] ?? piece[end] + 1) - 1 }));
      });
    },
    [area],
  );
}

/** Inserted cells that take their rules from the cells that they push away. */
interface NewCells {
  readonly axis: Axis;
  readonly block: IRange;
  /** The part of them that gets its rules from there, and not from the cells before. */
  readonly claimed: readonly IRange[];
}

const endsBefore = (area: IRange, axis: Axis, block: IRange) => area[LINES[axis][1]] === block[LINES[axis][0]] - 1;

/** The part of the new cells that lies directly before or after the area. */
function partBeside(area: IRange, axis: Axis, block: IRange): IRange[] {
  const [first, last] = LINES[axis === "row" ? "column" : "row"];
  const part = { ...block, [first]: Math.max(area[first], block[first]), [last]: Math.min(area[last], block[last]) };
  return part[first] <= part[last] ? [part] : [];
}

/**
 * The inserted cells, if they are not whole rows or columns, or if they begin a list. Undefined for other insertions.
 */
function newCellsOf(
  { sheetId, shifts: [shift], within, startsList }: CellMove,
  rules: Iterable<Rule>,
): NewCells | undefined {
  if (!shift || !("delta" in shift) || shift.delta <= 0 || !(within || startsList)) return undefined;
  const { axis, start, delta } = shift;
  const lines = { row: { first: 0, last: LAST_INDEX.row }, column: { first: 0, last: LAST_INDEX.column } };
  if (within) lines[within.axis] = within;
  lines[axis] = { first: start, last: start + delta - 1 };
  const { row, column } = lines;
  const block = { startRow: row.first, endRow: row.last, startColumn: column.first, endColumn: column.last };
  if (startsList) return { axis, block, claimed: [block] };
  const [from, to] = LINES[axis];
  const moved = [...rules].flatMap((rule) =>
    rule.sheetId === sheetId ? rule.areas.filter((area) => area[from] === start && area[from] < area[to]) : [],
  );
  return { axis, block, claimed: moved.flatMap((area) => partBeside(area, axis, block)) };
}

/**
 * Extends the areas of a rule by the new cells beside them. A rule that belongs to a single cell is not extended,
 * unless it also has the cell on the other side.
 */
function withNewCells(ranges: readonly IRange[], { axis, block }: NewCells): IRange[] {
  const [start, end] = LINES[axis];
  const before = ranges.filter((range) => endsBefore(range, axis, block));
  const joining = ranges
    .filter((range) => range[start] === block[end] + 1)
    .flatMap((range) => {
      const parts = partBeside(range, axis, block);
      const isShared =
        range[start] < range[end] || parts.some((part) => before.some((one) => partBeside(one, axis, part).length > 0));
      return isShared ? parts : [];
    });
  return joining.length > 0 ? Rectangle.mergeRanges([...ranges, ...joining]) : [...ranges];
}

/**
 * The place of a piece of a rule's area after rows or columns have moved. New cells take the rules of the cells before
 * them.
 */
function movedPiece(piece: IRange, area: IRange, { shifts, within }: CellMove): IRange | undefined {
  const [shift] = shifts;
  if (!shift || (within && !isWithin(within, piece[LINES[within.axis][0]]))) return piece;
  const { axis } = shift;
  const [start, end] = LINES[axis];
  const edge = LAST_INDEX[axis];
  const from = indexAfter(shifts, axis, piece[start]);
  if (from === undefined) return undefined;
  // Rules often reach to the end of the sheet, beyond which new rows or columns push cells.
  const isOpened = "delta" in shift && shift.delta > 0;
  const last = isOpened
    ? (indexAfter(shifts, axis, piece[end] + 1) ?? edge + 1) - 1
    : (indexAfter(shifts, axis, piece[end]) ?? edge);
  if (!("delta" in shift)) return { ...piece, [start]: from, [end]: last };
  // An area of whole rows or columns remains one.
  const isWhole = area[start] === 0 && area[end] === edge;
  return {
    ...piece,
    [start]: isWhole && piece[start] === 0 ? 0 : from,
    [end]: isWhole && piece[end] === edge ? edge : last,
  };
}
