/** Applies structural operations. Each one uses the coordinates after the previous ones. */
import { isDeepStrictEqual } from "node:util";
import { getOrCreate, groupBy } from "../../../../shared/index.ts";
import type { WorkbookStructuralOp } from "../../../../shared/workbook/index.ts";
import {
  followedName,
  formulaShifter,
  indexAfter,
  joinShifts,
  LAST_INDEX,
  type Shift,
  sheetsNamed,
  shiftOfOp,
  splitShift,
} from "../../../formulas/index.ts";
import { rowPosition } from "../../package/index.ts";
import { rowRecord } from "../../reading/sheets/range.ts";
import { formerIndex } from "../cells/changes.ts";
import {
  type Draft,
  type DraftSheet,
  type FormulaRewrite,
  type RowChange,
  SHEET_ORDER,
  worksheetOf,
} from "../draft/draft.ts";
import { refuse } from "../draft/errors.ts";
import { rewriteAllFormulas } from "../references/everywhere.ts";
import { shiftSheet } from "../references/shifting.ts";
import { changeColumns } from "./columns.ts";
import { changeMerges, type MergeOp } from "./merges.ts";

const MAX_ROW_HEIGHT = 409.5;
const MAX_COLUMN_WIDTH = 255;

export function changeRow(sheet: DraftSheet, row: number, change: RowChange): void {
  sheet.rows.set(row, { ...sheet.rows.get(row), ...change });
}

function checkRoom(sheet: DraftSheet, shift: Shift): void {
  if ("before" in shift) {
    const end = LAST_INDEX[shift.axis] + 1;
    if (shift.index + shift.count > end || shift.before > end)
      refuse(`The ${shift.axis}s to move lie outside the sheet.`);
    return;
  }
  const { axis, start, delta } = shift;
  if (start > LAST_INDEX[axis]) refuse("The columns lie outside the sheet.");
  const last = indexAfter(sheet.shifts, axis, axis === "row" ? sheet.xml.extent.bottom : sheet.xml.extent.right) ?? -1;
  if (last >= start && last + delta > LAST_INDEX[axis])
    refuse(`The insert would push cells off the sheet "${sheet.name}".`);
}

/** The format of a row, by its current index. */
function rowStyle(sheet: DraftSheet, row: number): number {
  const { s } = sheet.rows.get(row) ?? {};
  if (typeof s === "number") return s;
  const former = formerIndex(sheet, "row", row);
  const span = sheet.xml.rows[rowPosition(sheet.xml, former)];
  return (span?.row === former && rowRecord(sheet.xml.bytes, span)?.styleIndex) || 0;
}

function changeSpan(draft: Draft, sheet: DraftSheet, op: Extract<WorkbookStructuralOp, { start: number }>): void {
  const ofRows = op.kind.startsWith("set-row");
  const changeOf = (style: number): RowChange => {
    if ("style" in op) return { style: draft.styles.edited(style, op.style) };
    if ("hidden" in op) return { hidden: op.hidden ? 1 : null };
    if ("level" in op)
      return {
        outlineLevel: op.level || null,
        ...(op.collapsed !== undefined && { collapsed: op.collapsed ? 1 : null }),
      };
    const custom = op.size && 1;
    return ofRows
      ? { ht: op.size && Math.min(op.size, MAX_ROW_HEIGHT), customHeight: custom }
      : { width: op.size && Math.min(op.size, MAX_COLUMN_WIDTH), customWidth: custom, bestFit: op.fits ? 1 : null };
  };
  if (op.kind === "set-row-style")
    for (let row = op.start; row <= op.end; row++)
      changeRow(sheet, row, { s: draft.styles.edited(rowStyle(sheet, row), op.style), customFormat: 1 });
  else if (ofRows) for (let row = op.start; row <= op.end; row++) changeRow(sheet, row, changeOf(0));
  else changeColumns(sheet, op.start, op.end, changeOf);
  if (!("level" in op)) return;
  // Programs take the width of the outline's margin from this attribute.
  const format =
    sheet.frame.child("sheetFormatPr") ?? sheet.frame.add('<sheetFormatPr defaultRowHeight="15"/>', SHEET_ORDER);
  const depth = ofRows ? "outlineLevelRow" : "outlineLevelCol";
  format.set({ [depth]: Math.max(op.level, format.int(depth) ?? 0) });
}

interface SheetShift {
  readonly sheetId: string;
  readonly shift: Shift;
}

/** The number of equal shifts at the beginning of both lists. */
function countAlike(some: readonly Shift[], others: readonly Shift[]): number {
  const end = some.findIndex((shift, at) => !isDeepStrictEqual(shift, others[at]));
  return end < 0 ? some.length : end;
}

/**
 * The operations in their order, with successive shifts of a sheet joined where possible. A joined shift ends where the
 * shifts of two sheets begin to differ: references to a span of sheets only follow shifts that all of these sheets have
 * made.
 */
function* stepsOf(ops: readonly WorkbookStructuralOp[]): Generator<WorkbookStructuralOp | SheetShift> {
  const shifting = ops.flatMap((op) => {
    const shift = shiftOfOp(op);
    return shift ? { sheetId: op.sheetId, shift } : [];
  });
  const shiftsOn = new Map(
    [...groupBy(shifting, ({ sheetId }) => sheetId)].map(([id, all]) => [id, all.map(({ shift }) => shift)]),
  );
  const endsOn = new Map(
    [...shiftsOn].map(([id, shifts]) => [
      id,
      new Set([...shiftsOn].flatMap(([other, others]) => (other === id ? [] : countAlike(shifts, others)))),
    ]),
  );
  const made = new Map<string, number>();
  let run: { readonly sheetId: string; readonly shifts: Shift[] } | undefined;
  function* endRun() {
    if (run) for (const shift of joinShifts(run.shifts)) yield { sheetId: run.sheetId, shift };
    run = undefined;
  }
  for (const op of ops) {
    const { sheetId } = op;
    const shift = shiftOfOp(op);
    const count = made.get(sheetId) ?? 0;
    if (!shift || run?.sheetId !== sheetId || endsOn.get(sheetId)?.has(count)) yield* endRun();
    if (!shift) {
      yield op;
      continue;
    }
    run ??= { sheetId, shifts: [] };
    run.shifts.push(shift);
    made.set(sheetId, count + 1);
  }
  yield* endRun();
}

interface SheetMerges {
  readonly sheetId: string;
  readonly merges: MergeOp[];
}

type Step = WorkbookStructuralOp | SheetShift;

/** Joins successive merges of the same sheet to one step. */
function* joinMerges(steps: Iterable<Step>): Generator<Exclude<Step, MergeOp> | SheetMerges> {
  let run: SheetMerges | undefined;
  for (const step of steps) {
    if (run && !("range" in step && step.sheetId === run.sheetId)) {
      yield run;
      run = undefined;
    }
    if ("range" in step) {
      run ??= { sheetId: step.sheetId, merges: [] };
      run.merges.push(step);
    } else yield step;
  }
  if (run) yield run;
}

interface MadeShift {
  readonly shift: Shift;
  /** The sheets that have made exactly the same shifts up to this one. */
  readonly alike: ReadonlySet<DraftSheet | undefined>;
}

export function applyStructuralOps(draft: Draft, ops: readonly WorkbookStructuralOp[]): void {
  const named = draft.sheets.flatMap((sheet) =>
    sheet.formerName === undefined ? [] : [{ from: sheet.formerName, sheet }],
  );
  const madeBy = (sheet: DraftSheet) => sheet.shifts.flatMap(splitShift);
  function following(sheet: DraftSheet, made: readonly MadeShift[]): FormulaRewrite {
    const shifterOn = (own: DraftSheet | undefined) =>
      formulaShifter((qualifier) => {
        const meant = qualifier === undefined ? [own] : sheetsNamed(qualifier, named).map((one) => one.sheet);
        if (!meant.includes(sheet)) return [];
        // A reference to a span of sheets has one area for all of them. So it follows a shift only once all sheets have
        // made it.
        return made.filter(({ alike }) => meant.every((one) => alike.has(one))).map(({ shift }) => shift);
      });
    const shifters = new Map<DraftSheet | undefined, ReturnType<typeof shifterOn>>();
    return (formula, { sheet: own }) =>
      own !== sheet && !formula.includes("!") ? formula : getOrCreate(shifters, own, () => shifterOn(own))(formula);
  }
  /**
   * The current run of shifts of one sheet. They are applied to the formulas in cells together, so that each is parsed
   * only once.
   */
  let run: { readonly sheet: DraftSheet; readonly made: MadeShift[]; readonly ofCells: FormulaRewrite } | undefined;
  for (const step of joinMerges(stepsOf(ops))) {
    const sheet = worksheetOf(draft, step.sheetId);
    if (!("shift" in step)) {
      if ("merges" in step) changeMerges(sheet, step.merges);
      else if ("start" in step) changeSpan(draft, sheet, step);
      continue;
    }
    const { shift } = step;
    checkRoom(sheet, shift);
    shiftSheet(draft, sheet, shift);
    const before = madeBy(sheet);
    const alike = new Set(
      draft.sheets.filter((other) => other === sheet || countAlike(before, madeBy(other)) === before.length),
    );
    const isLatest = ({ rewrites }: DraftSheet) => rewrites.at(-1) === run?.ofCells;
    // A shift may cause other rewrites, as when a table loses a column. Later shifts have to be applied after these.
    if (run?.sheet !== sheet || !draft.sheets.every(isLatest)) {
      const made: MadeShift[] = [];
      run = { sheet, made, ofCells: following(sheet, made) };
    }
    run.made.push({ shift, alike });
    const follow = following(sheet, [{ shift, alike }]);
    const followName: FormulaRewrite = (name, place) => followedName(name, (reference) => follow(reference, place));
    rewriteAllFormulas(draft, follow, run.ofCells, followName);
    draft.chainIsStale = true;
    draft.resultsAreStale = true;
  }
}
