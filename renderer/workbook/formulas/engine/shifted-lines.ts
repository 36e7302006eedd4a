/**
 * Finds out which formulas have to be computed after rows or columns were inserted or removed. A formula that has moved
 * together with the cells that it reads keeps its result. Only formulas that read the place of the change, or whose
 * result depends on the places of cells, are outdated.
 */
import type { IUnitRange } from "@univerjs/core";
import { FORMULA_MAX_COLUMN, FORMULA_MAX_ROW } from "../../../../shared/workbook/index.ts";
import { type Splice, shiftArea } from "../../../../xlsx-runtime/formulas/index.ts";
import { type FormulaRun, keyOf, type Reading, type SheetKey, type Stretch } from "./formula-runs.ts";

/** All cells that an insertion or removal has moved. */
interface ShiftedArea extends IUnitRange {
  readonly shift: Splice;
}

/** Formulas of which only the text has changed, because their references were adjusted. */
interface FollowingArea extends IUnitRange {
  readonly follows: true;
}

export const shiftedArea = (area: IUnitRange, shift: Splice): ShiftedArea => ({ ...area, shift });
export const followingArea = (area: IUnitRange): FollowingArea => ({ ...area, follows: true });

export const isShiftedArea = (changed: IUnitRange): changed is ShiftedArea => "shift" in changed;
const isFollowingArea = (changed: IUnitRange): changed is FollowingArea => "follows" in changed;

/**
 * The inserted rows or columns, or the two beside each removal. An area that lost its first or last row touches one of
 * these.
 */
function changedPlaces(shift: Splice): IUnitRange["range"][] {
  const { axis, start, delta, pieces = [{ first: start, last: start + delta - 1, before: 0 }] } = shift;
  return pieces.map((piece) => {
    const gap = piece.first - piece.before;
    const [first, last] = delta > 0 ? [piece.first, piece.last] : [Math.max(0, gap - 1), gap];
    return axis === "row"
      ? { startRow: first, endRow: last, startColumn: 0, endColumn: FORMULA_MAX_COLUMN }
      : { startRow: 0, endRow: FORMULA_MAX_ROW, startColumn: first, endColumn: last };
  });
}

interface ShiftedLines {
  /** The changed areas, in their present places. */
  readonly changed: readonly IUnitRange[];
  /** The insertions and removals by sheet. */
  readonly shifts: ReadonlyMap<string, readonly Splice[]>;
}

/**
 * The changed areas after all insertions and removals. Undefined if there were none. The changes must be in the order
 * in which they were made.
 */
export function readShifts(changes: readonly IUnitRange[]): ShiftedLines | undefined {
  if (!changes.some(isShiftedArea)) return undefined;
  let changed: IUnitRange[] = [];
  const shifts = new Map<string, Splice[]>();
  for (const change of changes) {
    if (isFollowingArea(change)) continue;
    if (!isShiftedArea(change)) {
      // Areas of whole rows and columns may lack some of their ends.
      if (!Object.values(placeIn(change)).every(Number.isFinite)) return undefined;
      changed.push(change);
      continue;
    }
    const { unitId, sheetId, shift } = change;
    changed = changed.flatMap((one) => {
      if (keyOf(one) !== keyOf(change)) return one;
      const range = shiftArea(placeIn(one), shift);
      return range ? { unitId, sheetId, range } : [];
    });
    for (const range of changedPlaces(shift)) changed.push({ unitId, sheetId, range });
    shifts.set(keyOf(change), [...(shifts.get(keyOf(change)) ?? []), shift]);
  }
  return { changed, shifts };
}

const placeIn = ({ range: { startRow, endRow, startColumn, endColumn } }: IUnitRange) => ({
  startRow,
  endRow,
  startColumn,
  endColumn,
});

const DEPENDS_ON_PLACES = /\b(ROW|COLUMN|FORMULATEXT)\s*\(/i;

export const dependsOnPlaces = ({ texts: [first = ""], readsFromPlace }: FormulaRun) =>
  readsFromPlace || DEPENDS_ON_PLACES.test(first);

/**
 * By implicit intersection, `=Data!K2:K9*2` takes the cell of its own row. If the formula is on another sheet, only one
 * of the two has moved, so it takes another cell now. Gives the rows of the run for which that may be so.
 */
export function intersectingRows(
  run: FormulaRun,
  { area, startStep, endStep }: Reading,
  read: SheetKey,
  { shifts }: ShiftedLines,
): Stretch | undefined {
  if (keyOf(run) === keyOf(read)) return undefined;
  const moved = [...(shifts.get(keyOf(run)) ?? []), ...(shifts.get(keyOf(read)) ?? [])];
  const whole = { from: 0, to: run.texts.length - 1 };
  const distance = (axis: Splice["axis"]) =>
    moved.reduce((sum, shift) => sum + (shift.axis === axis ? Math.abs(shift.delta) : 0), 0);
  const across = distance("column");
  const isAcross =
    across > 0 &&
    area.endColumn > area.startColumn &&
    run.column >= area.startColumn - across &&
    run.column <= area.endColumn + across;
  if (isAcross) return whole;
  const down = distance("row");
  const isOneRow = area.startRow === area.endRow && startStep === endStep;
  if (down === 0 || isOneRow) return undefined;
  if (startStep !== 0 || endStep !== 0) return whole;
  const from = Math.max(0, area.startRow - down - run.startRow);
  const to = Math.min(whole.to, area.endRow + down - run.startRow);
  return from <= to ? { from, to } : undefined;
}
