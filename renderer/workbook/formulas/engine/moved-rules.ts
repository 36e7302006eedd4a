/**
 * Conditional formats, and formulas that say what may be entered, follow rows, columns and cells that come, go or move. The
 * framework looks only at what a rule's cells read in their own surroundings: a limit that stands in a cell of its own would
 * be looked for at its old place, and the cells that a rule counts would never become more.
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
import { getOrCreate } from "../../../../shared/index.ts";
import { areaHolds, areasTouch } from "../../../../shared/workbook/index.ts";
import {
  type Axis,
  indexAfter,
  LAST_INDEX,
  offsetFormula,
  onePieceEach,
  readFormulaReferences,
  type Shift,
} from "../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";
import { isWithin, type MovingCells } from "./following-formulas.ts";
import { inTurn } from "./rule-order.ts";

export interface CellMove {
  /** The sheet whose cells move, or that gets another name or goes. */
  readonly sheetId: string;
  readonly isRemoved?: boolean;
  readonly cut?: CutCells | undefined;
  readonly shifts: readonly Shift[];
  /** Where not all cells of a row or column move. */
  readonly within?: MovingCells | undefined;
  /** New rows are the first of a list, and so like those below them. Others are like those before them. */
  readonly startsList?: boolean | undefined;
  /** The last is the sheet that the formula itself comes to. */
  readonly follow: (formula: string, sheetId?: string, newSheetId?: string) => string;
}

/** Cells that go elsewhere as they are, by the clipboard or the mouse. */
interface CutCells {
  readonly from: IRange;
  readonly to: IRange;
  readonly targetSheetId: string;
}

type Register = FormulaRefRangeService["registerRangeFormula"];

interface Rule {
  readonly sheetId: string;
  readonly areas: readonly IRange[];
  /** As the first cell reads them. */
  readonly formulas: readonly string[];
  readonly change: Parameters<Register>[4];
}

/** What a rule becomes. Its cells may read so differently afterwards that it takes several. */
interface Part {
  readonly ranges: IRange[];
  readonly formulas: string[];
}

interface MovedRule {
  readonly parts: Part[];
  /** Those that come to the sheet where its cells are pasted. */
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
      return inTurn(runtime, changes);
    },
  });
  type Follow = (command: EffectRefRangeParams) => IUndoRedoCommandInfosByInterceptor;
  // A rule gives one function with all its areas. Only by that the framework knows that it has moved the rule already.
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
        // Cells that are sorted take their rules along as the framework does it.
        () => (command) => (command.id === EffectRefRangId.ReorderRangeCommandId ? follow(command) : NOTHING),
      );
      return register(range, own, ...sheet);
    }),
  ]);
}

const isFormula = (text: string) => text.startsWith("=");

/** A rule only knows how to become several on its own sheet. */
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

/** Undefined when nothing about it changes. */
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
  const seams = { row: seamsOf("row", first, texts, move), column: seamsOf("column", first, texts, move) };
  const parts = new Map<
    string,
    { readonly at: IRange; readonly sheetId: string; readonly formulas: readonly string[]; readonly ranges: IRange[] }
  >();
  const opened = isHere ? newCells : undefined;
  let anchor: IRange | undefined;
  let isTouched = !cut;
  for (const area of areas)
    for (const piece of piecesOf(area, seams)) {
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

/** Cells that come to others take the place of their rules. */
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

/** Where the cells of a rule may begin to read something else after the change, or to move otherwise. */
function seamsOf(axis: Axis, first: IRange, formulas: readonly string[], { shifts, within, cut }: CellMove): number[] {
  const edges = shifts.flatMap((shift) => {
    if (shift.axis !== axis) return [];
    if ("before" in shift) return [shift.index, shift.index + shift.count, shift.before];
    return onePieceEach(shift).flatMap((one) =>
      "delta" in one ? [one.start, one.start - Math.min(0, one.delta)] : [],
    );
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

function piecesOf(area: IRange, seams: Readonly<Record<Axis, readonly number[]>>): IRange[] {
  return AXES.reduce<IRange[]>(
    (pieces, axis) => {
      const [start, end] = LINES[axis];
      return pieces.flatMap((piece) => {
        const starts = [piece[start], ...seams[axis].filter((seam) => seam > piece[start] && seam <= piece[end])];
        return starts.map((from, at) => ({ ...piece, [start]: from, [end]: (starts[at + 1] ?? piece[end] + 1) - 1 }));
      });
    },
    [area],
  );
}

/** Those that are like the ones that they move away, where these have rules. */
interface NewCells {
  readonly axis: Axis;
  readonly block: IRange;
  /** They get their rules from there, and none from the cells before them. */
  readonly claimed: readonly IRange[];
}

const endsBefore = (area: IRange, axis: Axis, block: IRange) => area[LINES[axis][1]] === block[LINES[axis][0]] - 1;

/** The part of the new cells that has cells of the area before or after it. */
function partBeside(area: IRange, axis: Axis, block: IRange): IRange[] {
  const [first, last] = LINES[axis === "row" ? "column" : "row"];
  const part = { ...block, [first]: Math.max(area[first], block[first]), [last]: Math.min(area[last], block[last]) };
  return part[first] <= part[last] ? [part] : [];
}

/** Where cells come in by themselves, without their whole row or column, or before the first record of a list. */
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

/** The rule of a single cell is its own, unless it has the cells on the other side of the new ones, too. */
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

/** New cells take the rules of those before them, as they take their looks. */
function movedPiece(piece: IRange, area: IRange, { shifts, within }: CellMove): IRange | undefined {
  const [shift] = shifts;
  if (!shift || (within && !isWithin(within, piece[LINES[within.axis][0]]))) return piece;
  const { axis } = shift;
  const [start, end] = LINES[axis];
  const edge = LAST_INDEX[axis];
  const from = indexAfter(shifts, axis, piece[start]);
  if (from === undefined) return undefined;
  // Rules commonly reach to the end of the sheet, where new lines push cells out of it.
  const isOpened = "delta" in shift && shift.delta > 0;
  const last = isOpened
    ? (indexAfter(shifts, axis, piece[end] + 1) ?? edge + 1) - 1
    : (indexAfter(shifts, axis, piece[end]) ?? edge);
  if (!("delta" in shift)) return { ...piece, [start]: from, [end]: last };
  // Whole rows and columns stay whole.
  const isWhole = area[start] === 0 && area[end] === edge;
  return {
    ...piece,
    [start]: isWhole && piece[start] === 0 ? 0 : from,
    [end]: isWhole && piece[end] === edge ? edge : last,
  };
}
