/**
 * A run is a column of formulas that repeat from row to row, as in a long list: each is a copy of the one above. What a
 * run reads can be worked out once for all its rows.
 */
import type { IObjectMatrixPrimitiveType, IUnitRange, Nullable } from "@univerjs/core";
import type { IFormulaData, IFormulaDataItem } from "@univerjs/engine-formula";
import { getOrCreate } from "../../../../shared/index.ts";
import { areasTouch, type CellArea, cellCountOf } from "../../../../shared/workbook/index.ts";
import {
  copiesBelow,
  offsetFormula,
  readFormulaReferences,
  replaceReferenceTokens,
  splitFormulaText,
} from "../../../../xlsx-runtime/formulas/index.ts";
import { nextTask, runWithoutPauses } from "../../view/index.ts";
import { formulaUsesName } from "../reading/dependencies.ts";
import type { NameResolver } from "./name-resolver.ts";

export interface SheetKey {
  readonly unitId: string;
  readonly sheetId: string;
}

export const keyOf = ({ unitId, sheetId }: SheetKey) => `${unitId} ${sheetId}`;

export interface FormulaRun extends SheetKey {
  readonly column: number;
  readonly startRow: number;
  /** The formula of each row, with tables and names replaced by their cells. */
  readonly texts: string[];
  /** The formula of the first row as it stands in the cell. */
  readonly written: string;
  /**
   * Whether it would read other cells of another sheet after a move to another row, although its text stays the same.
   */
  readonly readsFromPlace: boolean;
}

export type IdOfSheet = (unitId: string, name: string) => string | undefined;

/** Some rows of a run, counted from its first. */
export interface Stretch {
  readonly from: number;
  readonly to: number;
}

/** An area that the first formula of a run reads, and how far its ends move from one row to the next. */
export interface Reading {
  readonly qualifier: string | undefined;
  readonly area: CellArea;
  readonly startStep: number;
  readonly endStep: number;
  /** Whether all rows read the same cells. */
  readonly isFixed: boolean;
}

/** Functions that build references while they are computed, and volatile ones. */
const HAS_DYNAMIC_INPUTS = /\b(INDIRECT|OFFSET|CELL|INFO|TODAY|NOW|RAND\w*)\s*\(/i;
/** Matches table references, spill operators and computed ranges in a formula whose plain references were removed. */
const HAS_OTHER_REFERENCES = /[[#:]/;

function showsItsInputs(text: string): boolean {
  const segments = splitFormulaText(text);
  // Every second segment is a quoted text or a table reference.
  if (segments.some((segment, at) => at % 2 === 1 && !segment.startsWith('"'))) return false;
  const isPlain = (code: string) =>
    !HAS_DYNAMIC_INPUTS.test(code) && !HAS_OTHER_REFERENCES.test(replaceReferenceTokens(code, () => ""));
  return segments.every((segment, at) => at % 2 === 1 || isPlain(segment)) && !formulaUsesName(text);
}

/** The number of texts in a cache, which then takes some ten megabytes. */
const MAX_KNOWN = 500_000;

function memoized<Value>(make: (text: string) => Value): (text: string) => Value {
  const known = new Map<string, Value>();
  return (text) => {
    const before = known.get(text);
    if (before !== undefined) return before;
    if (known.size >= MAX_KNOWN) known.clear();
    const made = make(text);
    known.set(text, made);
    return made;
  };
}

type Area = ReturnType<typeof readFormulaReferences>[number];

const SUMS_CONDITIONALLY = /\b(SUMIF|AVERAGEIF)\s*\(/i;

/** Whether a formula reads cells beyond its references: SUMIF(A1:A9,"x",B1) sums B1:B9, but the engine sees only B1. */
export const readsBeyondReferences = memoized((text): boolean => {
  if (!SUMS_CONDITIONALLY.test(text)) return false;
  const [first, ...others] = readFormulaReferences(text)
    .map(({ area }) => area)
    .filter((area) => cellCountOf(area) > 1);
  const isAsLarge = ({ startRow, endRow, startColumn, endColumn }: CellArea) =>
    endRow - startRow === (first?.endRow ?? 0) - (first?.startRow ?? 0) &&
    endColumn - startColumn === (first?.endColumn ?? 0) - (first?.startColumn ?? 0);
  return others.length === 0 || !others.every(isAsLarge);
});

/** The areas that a formula reads, or "unknown" if its text doesn't show them all. */
const readingsOf = memoized((text): readonly Area[] | "unknown" =>
  showsItsInputs(text) && !readsBeyondReferences(text) ? readFormulaReferences(text) : "unknown",
);

type SheetFormulas = IObjectMatrixPrimitiveType<Nullable<IFormulaDataItem>>;

const ROWS_AT_ONCE = 2000;

/** Finds the runs of a sheet. It yields now and then, so that the caller can let the page draw. */
function* runsOfSheet(
  { unitId, sheetId }: SheetKey,
  rows: SheetFormulas,
  resolver: NameResolver | undefined,
): Generator<void, FormulaRun[]> {
  const runs: FormulaRun[] = [];
  const above = new Map<string, { readonly run: FormulaRun; readonly copy: (rows: number) => string }>();
  /** Copies of shared formulas. The grid gives each cell the text of the first one, and its distance from there. */
  const shared = new Map<string, (rows: number) => string>();
  const textOf = ({ f, x = 0, y = 0 }: IFormulaDataItem) =>
    x === 0 && y === 0 ? f : getOrCreate(shared, `${x} ${f}`, () => copiesBelow(offsetFormula(f, 0, x)))(y);
  let looked = 0;
  for (const [key, cells] of Object.entries(rows)) {
    if (++looked % ROWS_AT_ONCE === 0) yield;
    const row = Number(key);
    for (const [column, item] of Object.entries<Nullable<IFormulaDataItem>>(cells ?? {})) {
      if (!item) continue;
      const written = textOf(item);
      const text = resolver ? resolver.spellOut(written, { row, column: Number(column) }) : written;
      const last = above.get(column);
      const length = last?.run.texts.length ?? 0;
      if (last?.run.startRow === row - length && last.copy(length) === text) last.run.texts.push(text);
      else {
        const readsFromPlace = resolver?.readsFromPlace(written, text) ?? false;
        const run = { unitId, sheetId, column: Number(column), startRow: row, texts: [text], written, readsFromPlace };
        runs.push(run);
        above.set(column, { run, copy: copiesBelow(text) });
      }
    }
  }
  return runs;
}

interface KnownRuns {
  readonly namesKey: string | undefined;
  readonly runs: FormulaRun[];
}

/**
 * The runs found for a sheet's formulas. Most edits change no formula, so that the record which is the key here stays.
 */
const runsOfSheets = new WeakMap<SheetFormulas, KnownRuns>();

type ResolverOf = (sheet: SheetKey) => NameResolver | undefined;

/** Finds the runs of all sheets. It yields now and then, except for sheets whose runs are known. */
function* readRuns(data: IFormulaData, resolverOf: ResolverOf = () => undefined): Generator<void, FormulaRun[]> {
  const all: FormulaRun[][] = [];
  for (const [unitId, sheets] of Object.entries(data)) {
    for (const [sheetId, rows] of Object.entries(sheets ?? {})) {
      if (!rows) continue;
      const sheet = { unitId, sheetId };
      const resolver = resolverOf(sheet);
      const known = runsOfSheets.get(rows);
      const runs = known && known.namesKey === resolver?.key ? known.runs : yield* runsOfSheet(sheet, rows, resolver);
      if (runs !== known?.runs) runsOfSheets.set(rows, { namesKey: resolver?.key, runs });
      all.push(runs);
    }
  }
  return all.flat();
}

export function formulaRuns(data: IFormulaData, resolverOf?: ResolverOf): FormulaRun[] {
  return runWithoutPauses(readRuns(data, resolverOf));
}

/** Reads all formulas ahead of a calculation, in pieces. Within the calculation, a long list would block the page. */
export async function readFormulaTexts(data: IFormulaData, resolverOf?: ResolverOf): Promise<void> {
  const reading = readRuns(data, resolverOf);
  let step = reading.next();
  for (; !step.done; step = reading.next()) await nextTask();
  for (const [at, run] of step.value.entries()) {
    if (at % ROWS_AT_ONCE === ROWS_AT_ONCE - 1) await nextTask();
    readingsOfRun(run);
  }
}

/** Functions whose result depends on the formula's own row, or on another formula's text. */
const DEPENDS_ON_PLACES = /\b(ROW|FORMULATEXT)\s*\(/i;

/**
 * Whether the formulas of a run keep their results when the rows of the area are sorted, since each reads only its own
 * row.
 */
export function keepsResultsWhenSorted(
  run: FormulaRun,
  { unitId, sheetId, range }: IUnitRange,
  idOfSheet: IdOfSheet,
): boolean {
  const { column, startRow, texts } = run;
  const [first = ""] = texts;
  const isInside =
    run.unitId === unitId &&
    run.sheetId === sheetId &&
    column >= range.startColumn &&
    column <= range.endColumn &&
    startRow >= range.startRow &&
    startRow + texts.length - 1 <= range.endRow;
  if (!isInside || run.readsFromPlace || DEPENDS_ON_PLACES.test(first)) return false;
  // A single formula doesn't show which references are relative, so it is compared with its copy in the next row.
  const readings = readingsOfRun(texts.length > 1 ? run : { ...run, texts: [first, offsetFormula(first, 1, 0)] });
  return (
    readings?.every(({ qualifier, area, startStep, endStep, isFixed }) => {
      const readSheet = qualifier === undefined ? sheetId : idOfSheet(unitId, qualifier);
      // A reference with a sheet's name stays as it is when rows are sorted.
      if (isFixed || qualifier !== undefined) {
        const isCell = area.startRow === area.endRow && area.startColumn === area.endColumn;
        // A formula such as `=$K$2:$K$9*2` takes the cell of its own row, so it may read any row of the area.
        const told = isCell ? range : { ...range, startColumn: 0, endColumn: Number.POSITIVE_INFINITY };
        return readSheet !== undefined && (readSheet !== sheetId || !areasTouch(area, told));
      }
      const isOwnRow = area.startRow === startRow && area.endRow === startRow && startStep === 1 && endStep === 1;
      return isOwnRow && area.startColumn >= range.startColumn && area.endColumn <= range.endColumn;
    }) === true
  );
}

/** The areas that the formulas of a run read. Undefined if their texts don't show them all. */
export function readingsOfRun({ texts }: FormulaRun): readonly Reading[] | undefined {
  const [first = "", second = first] = texts;
  const [areas, next, ends] = [first, second, texts.at(-1) ?? first].map(readingsOf);
  if (!areas || areas === "unknown" || next === "unknown" || ends === "unknown") return undefined;
  return areas.map(({ qualifier, area }, at) => {
    const [below, end] = [next?.[at]?.area ?? area, ends?.[at]?.area ?? area];
    const [startStep, endStep] = [below.startRow - area.startRow, below.endRow - area.endRow];
    const steps = texts.length - 1;
    const isEven = end.startRow === area.startRow + steps * startStep && end.endRow === area.endRow + steps * endStep;
    const isFixed = steps > 0 && startStep === 0 && endStep === 0;
    if (isEven) return { qualifier, area, startStep, endStep, isFixed };
    // One end moves past a fixed one, so that they change places. Each row then counts as reading the cells of all
    // rows.
    const startRow = Math.min(area.startRow, end.startRow);
    return {
      qualifier,
      area: { ...area, startRow, endRow: Math.max(area.endRow, end.endRow) },
      startStep: 0,
      endStep: 0,
      isFixed: false,
    };
  });
}
