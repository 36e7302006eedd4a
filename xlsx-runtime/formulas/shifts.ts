/** Computes the new positions of rows and columns after some were inserted, removed or moved. */
import { firstIndex } from "../../shared/index.ts";
import {
  type CellArea,
  FORMULA_MAX_COLUMN,
  FORMULA_MAX_ROW,
  type WorkbookStructuralOp,
} from "../../shared/workbook/index.ts";

export type Axis = "row" | "column";
export type Interval = readonly [first: number, last: number];

/**
 * Adjacent rows or columns of a change that affects several places. `before` is the number of changed ones before them.
 */
interface Piece {
  readonly first: number;
  readonly last: number;
  readonly before: number;
}

/** An insertion of rows or columns. With a negative `delta`, it is a removal. */
export interface Splice {
  readonly axis: Axis;
  readonly start: number;
  readonly delta: number;
  /**
   * The parts of a change that affects several places, in ascending order. Their positions include all removed or
   * inserted rows. `start` is the first one.
   */
  readonly pieces?: readonly Piece[];
}

/** A move of adjacent rows or columns to the position before another one. All positions are those before the move. */
export interface BlockMove {
  readonly axis: Axis;
  readonly index: number;
  readonly count: number;
  readonly before: number;
}

export type Shift = Splice | BlockMove;

export const LAST_INDEX: Readonly<Record<Axis, number>> = { row: FORMULA_MAX_ROW, column: FORMULA_MAX_COLUMN };

type WithoutSheet<Op> = Op extends unknown ? Omit<Op, "sheetId"> : never;

/** The shift that results from an operation. Undefined if it moves nothing. */
export function shiftOfOp(op: WithoutSheet<WorkbookStructuralOp>): Shift | undefined {
  if (!("index" in op)) return undefined;
  const axis = op.kind.endsWith("rows") ? "row" : "column";
  if ("before" in op) return { axis, index: op.index, count: op.count, before: op.before };
  return {
    axis,
    start: op.index,
    delta: op.kind.startsWith("insert") ? op.count : -op.count,
  };
}

/**
 * A removal or insertion of rows or columns in several places. The intervals are in ascending order and not adjacent.
 */
export function spliceOf(axis: Axis, intervals: readonly Interval[], kind: "insert" | "remove"): Splice {
  let count = 0;
  const pieces = intervals.map(([first, last]): Piece => {
    const before = count;
    count += last - first + 1;
    return { first, last, before };
  });
  const splice = { axis, start: pieces[0]?.first ?? 0, delta: kind === "insert" ? count : -count };
  return pieces.length > 1 ? { ...splice, pieces } : splice;
}

/**
 * Joins successive removals, each above the previous one, to a single shift, and also the insertions that undo them.
 * Cleaning up a filtered list can result in thousands of these.
 */
export function joinShifts(shifts: readonly Shift[]): Shift[] {
  const joined: Shift[] = [];
  let run: { readonly axis: Axis; readonly kind: "insert" | "remove"; readonly intervals: Interval[] } | undefined;
  const endRun = () => {
    if (run) joined.push(spliceOf(run.axis, run.kind === "remove" ? run.intervals.reverse() : run.intervals, run.kind));
    run = undefined;
  };
  for (const shift of shifts) {
    if ("before" in shift || shift.pieces) {
      endRun();
      joined.push(shift);
      continue;
    }
    const { axis, start, delta } = shift;
    const kind = delta < 0 ? "remove" : "insert";
    const [first, last] = [start, start + Math.abs(delta) - 1];
    const before = run?.axis === axis && run.kind === kind ? run.intervals.at(-1) : undefined;
    // Here, the positions change to those that include all removed or inserted rows.
    if (!before || (kind === "remove" ? last >= before[0] : first <= before[1])) {
      endRun();
      run = { axis, kind, intervals: [] };
    }
    run?.intervals.push([first, last]);
  }
  endRun();
  return joined;
}

/** Splits a shift into one for each place. They are in an order in which the positions of all are valid. */
export function splitShift(shift: Shift): Shift[] {
  if ("before" in shift || !shift.pieces) return [shift];
  const { axis, delta } = shift;
  const each = shift.pieces.map(({ first, last }) => {
    const count = last - first + 1;
    return { axis, start: first, delta: delta < 0 ? -count : count };
  });
  return delta < 0 ? each.reverse() : each;
}

/** The last piece that begins at or before this index. */
function pieceAt(pieces: readonly Piece[], index: number, startOf: (piece: Piece) => number): Piece | undefined {
  const next = firstIndex(pieces.length, (at) => {
    const piece = pieces[at];
    return piece === undefined || startOf(piece) > index;
  });
  return pieces[next - 1];
}

const whileThere = ({ first }: Piece) => first;
const onceGone = ({ first, before }: Piece) => first - before;
const countUpTo = ({ first, last, before }: Piece) => before + last - first + 1;

/** The position at which removed lines were, or at which new ones are inserted. */
export function gapAfter(index: number, { start, delta, pieces }: Splice): number {
  if (!pieces) return index < start ? index : Math.max(start, index + delta);
  const piece = pieceAt(pieces, index, whileThere);
  return piece ? Math.max(onceGone(piece), index - countUpTo(piece)) : index;
}

/**
 * The two adjacent blocks that are exchanged by a move: from `top` to before `middle`, and from there to before `end`.
 */
function blocksOf({ index, count, before }: BlockMove) {
  return before < index
    ? { top: before, middle: index, end: index + count }
    : { top: index, middle: index + count, end: before };
}

function movedIndex(index: number, move: BlockMove): number {
  const { top, middle, end } = blocksOf(move);
  if (index < top || index >= end) return index;
  return index < middle ? index + end - middle : index - (middle - top);
}

/** The new index of a row or column. Undefined if it is removed, or moved beyond the end of the sheet. */
export function shiftIndex(index: number, shift: Shift): number | undefined {
  if ("before" in shift) return movedIndex(index, shift);
  if (index < shift.start) return index;
  const { start, delta, pieces } = shift;
  if (pieces && delta < 0) {
    const piece = pieceAt(pieces, index, whileThere);
    if (!piece) return index;
    return index > piece.last ? index - countUpTo(piece) : undefined;
  }
  const piece = pieces && pieceAt(pieces, index, onceGone);
  const shifted = index + (piece ? countUpTo(piece) : delta);
  return shifted < start || shifted > LAST_INDEX[shift.axis] ? undefined : shifted;
}

export function invertShift(shift: Shift): Shift {
  if (!("before" in shift)) return { ...shift, delta: -shift.delta };
  const { top, middle, end } = blocksOf(shift);
  return { axis: shift.axis, index: top, count: end - middle, before: end };
}

/** The index after all shifts of an axis. */
export function indexAfter(shifts: readonly Shift[], axis: Axis, index: number): number | undefined {
  let current: number | undefined = index;
  for (const shift of shifts) if (current !== undefined && shift.axis === axis) current = shiftIndex(current, shift);
  return current;
}

/** The interval after a shift. It shrinks if parts of it are removed, and grows if something is inserted into it. */
export function shiftInterval([first, last]: Interval, shift: Shift): Interval | undefined {
  const edge = LAST_INDEX[shift.axis];
  if (first === 0 && last === edge) return [first, last];
  if ("before" in shift) {
    const { top, end } = blocksOf(shift);
    if (first <= top && last >= end - 1) return [first, last];
    const isMoved = (index: number) => index >= shift.index && index < shift.index + shift.count;
    const from = isMoved(first) && !isMoved(last) ? shift.index + shift.count : first;
    const to = isMoved(last) && !isMoved(first) ? shift.index - 1 : last;
    return [movedIndex(from, shift), movedIndex(to, shift)];
  }
  const from = shiftIndex(first, shift) ?? (shift.delta < 0 ? gapAfter(first, shift) : edge + 1);
  const to = shiftIndex(last, shift) ?? (shift.delta < 0 ? gapAfter(last, shift) - 1 : edge);
  return from <= to ? [from, to] : undefined;
}

/** The parts of an interval after a move, which can divide it. They are in their former order. */
export function remapIntervalThroughMove([first, last]: Interval, move: BlockMove): Interval[] {
  const { top, middle, end } = blocksOf(move);
  const stretches: Interval[] = [
    [0, top - 1],
    [top, middle - 1],
    [middle, end - 1],
    [end, LAST_INDEX[move.axis]],
  ];
  return stretches.flatMap<Interval>(([start, stop]) => {
    const [from, to] = [Math.max(first, start), Math.min(last, stop)];
    return from <= to ? [[movedIndex(from, move), movedIndex(to, move)]] : [];
  });
}

export function shiftArea(area: CellArea, shift: Shift): CellArea | undefined {
  const ofRows = shift.axis === "row";
  const to = shiftInterval(ofRows ? [area.startRow, area.endRow] : [area.startColumn, area.endColumn], shift);
  return (
    to && (ofRows ? { ...area, startRow: to[0], endRow: to[1] } : { ...area, startColumn: to[0], endColumn: to[1] })
  );
}

/** Shifts an area that belongs to its cells, such as that of a rule. A move may divide it into several areas. */
export function shiftAreaPieces(area: CellArea, shift: Shift): CellArea[] {
  if (!("before" in shift)) return [shiftArea(area, shift) ?? []].flat();
  const [start, end] =
    shift.axis === "row" ? (["startRow", "endRow"] as const) : (["startColumn", "endColumn"] as const);
  const pieces: CellArea[] = [];
  for (const [first, last] of remapIntervalThroughMove([area[start], area[end]], shift).sort((a, b) => a[0] - b[0])) {
    const previous = pieces.at(-1);
    if (previous?.[end] === first - 1) previous[end] = last;
    else pieces.push({ ...area, [start]: first, [end]: last });
  }
  return pieces;
}
