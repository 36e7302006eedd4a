/** Formulas that say the same in row after row, as those of a long list do. */
import type { IObjectMatrixPrimitiveType, Nullable } from "@univerjs/core";
import type { IFormulaData, IFormulaDataItem } from "@univerjs/engine-formula";
import { getOrCreate } from "../../../../shared/index.ts";
import { type CellArea, cellCountOf } from "../../../../shared/workbook/index.ts";
import {
  offsetFormula,
  readFormulaReferences,
  replaceReferenceTokens,
  splitFormulaText,
} from "../../../../xlsx-runtime/formulas/index.ts";
import { nextTask } from "../../view/index.ts";
import { formulaUsesName } from "../reading/dependencies.ts";

export interface FormulaRun {
  readonly unitId: string;
  readonly sheetId: string;
  readonly column: number;
  readonly startRow: number;
  /** One for each row. */
  readonly items: IFormulaDataItem[];
}

/** What a formula reads, and how far each end of that moves from row to row. */
export interface Reading {
  readonly qualifier: string | undefined;
  readonly area: CellArea;
  readonly startStep: number;
  readonly endStep: number;
}

/** Functions that put references together as they are computed, or that are computed each time. */
const READS_UNSEEN_CELLS = /\b(INDIRECT|OFFSET|CELL|INFO|TODAY|NOW|RAND\w*)\s*\(/i;
/** What a formula's references leave of a table, of results that fill several cells, and of an area whose ends stand apart. */
const LEADS_ELSEWHERE = /[[#:]/;

function tellsItsCells(text: string): boolean {
  const segments = splitFormulaText(text);
  // Beside texts in quotes there are only tables.
  if (segments.some((segment, at) => at % 2 === 1 && !segment.startsWith('"'))) return false;
  const isPlain = (code: string) =>
    !READS_UNSEEN_CELLS.test(code) && !LEADS_ELSEWHERE.test(replaceReferenceTokens(code, () => ""));
  return segments.every((segment, at) => at % 2 === 1 || isPlain(segment)) && !formulaUsesName(text);
}

/** More texts than that are not kept: they are some ten megabytes. */
const MOST_KNOWN = 500_000;

function remembered<Value>(make: (text: string) => Value): (text: string) => Value {
  const known = new Map<string, Value>();
  return (text) => {
    const before = known.get(text);
    if (before !== undefined) return before;
    if (known.size >= MOST_KNOWN) known.clear();
    const made = make(text);
    known.set(text, made);
    return made;
  };
}

type Area = ReturnType<typeof readFormulaReferences>[number];

const SUMS_WHERE = /\b(SUMIF|AVERAGEIF)\s*\(/i;

/** SUMIF(A1:A9,"x",B1) sums up to B9, and the engine takes it for a reader of B1 alone. */
export const readsMoreThanItSays = remembered((text): boolean => {
  if (!SUMS_WHERE.test(text)) return false;
  const [first, ...others] = readFormulaReferences(text)
    .map(({ area }) => area)
    .filter((area) => cellCountOf(area) > 1);
  const isAsLarge = ({ startRow, endRow, startColumn, endColumn }: CellArea) =>
    endRow - startRow === (first?.endRow ?? 0) - (first?.startRow ?? 0) &&
    endColumn - startColumn === (first?.endColumn ?? 0) - (first?.startColumn ?? 0);
  return others.length === 0 || !others.every(isAsLarge);
});

/** "unseen" when its text doesn't tell. */
const readingsOf = remembered((text): readonly Area[] | "unseen" =>
  tellsItsCells(text) && !readsMoreThanItSays(text) ? readFormulaReferences(text) : "unseen",
);
const textBelow = remembered((text) => offsetFormula(text, 1, 0));

type SheetFormulas = IObjectMatrixPrimitiveType<Nullable<IFormulaDataItem>>;

/** Cells that share a formula already stand alone here. */
function runsOfSheet(unitId: string, sheetId: string, rows: SheetFormulas): FormulaRun[] {
  const runs: FormulaRun[] = [];
  const above = new Map<string, { readonly run: FormulaRun; text: string }>();
  for (const [key, cells] of Object.entries(rows)) {
    const row = Number(key);
    for (const [column, item] of Object.entries<Nullable<IFormulaDataItem>>(cells ?? {})) {
      if (!item) continue;
      const last = above.get(column);
      const isBelow = last?.run.startRow === row - (last?.run.items.length ?? 0);
      if (last && isBelow && !item.si && textBelow(last.text) === item.f) {
        last.run.items.push(item);
        last.text = item.f;
        continue;
      }
      const run = { unitId, sheetId, column: Number(column), startRow: row, items: [item] };
      runs.push(run);
      if (item.si) above.delete(column);
      else above.set(column, { run, text: item.f });
    }
  }
  return runs;
}

/** Most edits change no formula, and then these are the same records as before. */
const runsOfSheets = new WeakMap<SheetFormulas, FormulaRun[]>();

export function formulaRuns(data: IFormulaData): FormulaRun[] {
  return Object.entries(data).flatMap(([unitId, sheets]) =>
    Object.entries(sheets ?? {}).flatMap(([sheetId, rows]) =>
      rows ? getOrCreate(runsOfSheets, rows, () => runsOfSheet(unitId, sheetId, rows)) : [],
    ),
  );
}

const ROWS_AT_ONCE = 2000;

/** Reads the texts once ahead of the first edit, which would have to wait for that in a long list. */
export async function readFormulaTexts(data: IFormulaData): Promise<void> {
  for (const [unitId, sheets] of Object.entries(data)) {
    for (const [sheetId, rows] of Object.entries(sheets ?? {})) {
      const entries = Object.entries(rows ?? {});
      for (let first = 0; first < entries.length; first += ROWS_AT_ONCE) {
        const slice = Object.fromEntries(entries.slice(first, first + ROWS_AT_ONCE));
        for (const run of formulaRuns({ [unitId]: { [sheetId]: slice } })) readingsOfRun(run);
        await nextTask();
      }
    }
  }
}

/** Undefined where the text doesn't tell. */
export function readingsOfRun({ items }: FormulaRun): readonly Reading[] | undefined {
  const [first, second = first] = items;
  const last = items.at(-1);
  if (!first || !second || !last) return [];
  if (first.si) return undefined;
  const [areas, next, ends] = [first, second, last].map(({ f }) => readingsOf(f));
  if (!areas || areas === "unseen" || next === "unseen" || ends === "unseen") return undefined;
  return areas.map(({ qualifier, area }, at) => {
    const [below, end] = [next?.[at]?.area ?? area, ends?.[at]?.area ?? area];
    const [startStep, endStep] = [below.startRow - area.startRow, below.endRow - area.endRow];
    const steps = items.length - 1;
    const isEven = end.startRow === area.startRow + steps * startStep && end.endRow === area.endRow + steps * endStep;
    if (isEven) return { qualifier, area, startStep, endStep };
    // A moving end has passed the fixed one, so each row counts as reading what any of them does.
    const startRow = Math.min(area.startRow, end.startRow);
    return {
      qualifier,
      area: { ...area, startRow, endRow: Math.max(area.endRow, end.endRow) },
      startStep: 0,
      endStep: 0,
    };
  });
}
