/** Rewrites the formulas whose references change because cells move. */
import type { ICellData, IMutationInfo, Workbook, Worksheet } from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import { getOrCreate } from "../../../../../shared/index.ts";
import { type Axis, offsetFormula, type Shift, shiftIndex } from "../../../../../xlsx-runtime/formulas/index.ts";
import type { GridRuntime } from "../../../grid/index.ts";
import type { LongWork } from "../../../view/index.ts";
import { cellsWithFormulas } from "../formula-cells.ts";
import {
  type FormulaPlace,
  RewriteFormulasMutation,
  type RewrittenFormula,
  type RewrittenFormulas,
} from "../rewritten-formulas.ts";

export interface FormulaChanges {
  readonly redos: IMutationInfo<RewrittenFormulas>[];
  readonly undos: IMutationInfo<RewrittenFormulas>[];
}

interface Following {
  readonly workbook: Workbook;
  /** The sheets whose formulas may change, without one that is being removed. */
  readonly sheets: readonly Worksheet[];
  /** The sheet on which cells move. */
  readonly sheetId: string;
  readonly shifts: readonly Shift[];
  /** The cells that move. Absent if whole rows or columns do. */
  readonly within?: MovingCells | undefined;
  /** What the formulas follow, if it can't be told from the moving cells. */
  readonly follows?: RewrittenFormulas["follows"];
  readonly follow: (formula: string, sheetId: string, from: FormulaPlace) => string;
}

/** The columns whose cells move up or down, or the rows whose cells move to a side. */
export interface MovingCells {
  readonly axis: Axis;
  readonly first: number;
  readonly last: number;
}

export const isWithin = ({ first, last }: MovingCells, index: number | undefined) =>
  index !== undefined && index >= first && index <= last;

function placeAfter({ shifts, within }: Following, from: FormulaPlace): FormulaPlace | undefined {
  if (within && !isWithin(within, from[within.axis])) return from;
  const at = { row: from.row, column: from.column };
  for (const shift of shifts) {
    const to = shiftIndex(at[shift.axis], shift);
    if (to === undefined) return undefined;
    at[shift.axis] = to;
  }
  return at;
}

const ROWS_AT_ONCE = 20;

/** Must run before anything moves. The `undos` have to run after the cells are back in their places. */
export function* followingFormulas(runtime: GridRuntime, change: Following): LongWork<FormulaChanges> {
  const { workbook, sheets, sheetId: changed, shifts, within, follow } = change;
  const unitId = workbook.getUnitId();
  const model = runtime.univer.__getInjector().get(FormulaDataModel);
  const linesOf = sheets.map((sheet) => [sheet.getSheetId(), cellsWithFormulas(runtime, sheet).getMatrix()] as const);
  const count = linesOf.reduce((sum, [, lines]) => sum + Object.keys(lines).length, 0);
  const isOfLines = shifts.length > 0 && shifts.every((shift) => "delta" in shift);
  const { follows = within ? "cells" : isOfLines ? "lines" : "others" } = change;
  const changes: FormulaChanges = { redos: [], undos: [] };
  let done = 0;
  for (const [subUnitId, lines] of linesOf) {
    const spilled = model.getArrayFormulaRange()[unitId]?.[subUnitId];
    const pictures = model.getUnitImageFormulaData()[unitId]?.[subUnitId];
    const formulas: RewrittenFormula[] = [];
    const withOuterResults: FormulaPlace[] = [];
    const groups = new Map<string, { readonly place: FormulaPlace; readonly cell: ICellData }[]>();

    function followed(from: FormulaPlace, { f, si }: ICellData, text: string) {
      const to = subUnitId === changed ? placeAfter(change, from) : from;
      const after = follow(text, subUnitId, from);
      const isTouched = after !== text || to?.row !== from.row || to.column !== from.column;
      if (isTouched && (spilled?.[from.row]?.[from.column] || pictures?.getValue(from.row, from.column)))
        withOuterResults.push(from, ...(to ? [to] : []));
      return { isTouched, formula: { from, to, before: f ?? undefined, shared: si ?? undefined, after } };
    }

    for (const [key, line] of Object.entries(lines)) {
      const row = Number(key);
      for (const [index, cell] of Object.entries<ICellData>(line)) {
        const place = { row, column: Number(index) };
        if (cell.si) getOrCreate(groups, cell.si, () => []).push({ place, cell });
        else if (cell.f) {
          const { formula } = followed(place, cell, cell.f);
          if (formula.after !== cell.f) formulas.push(formula);
        }
      }
      if (++done % ROWS_AT_ONCE === 0) yield done / count;
    }
    // A shared formula is stored relative to its first cell. So if one of its cells changes, all get a formula of their
    // own.
    for (const cells of groups.values()) {
      const first = cells.find(({ cell }) => cell.f);
      const all: ReturnType<typeof followed>[] = [];
      for (const { place, cell } of cells) {
        const { row, column } = first?.place ?? place;
        const text = cell.f || offsetFormula(first?.cell.f ?? "", place.row - row, place.column - column);
        if (text) all.push(followed(place, cell, text));
        if (all.length % ROWS_AT_ONCE === 0) yield done / count;
      }
      if (all.some(({ isTouched }) => isTouched)) for (const { formula } of all) formulas.push(formula);
    }

    if (formulas.length + withOuterResults.length === 0) continue;
    const mutation = (isUndone: boolean) => ({
      id: RewriteFormulasMutation.id,
      params: { unitId, subUnitId, formulas, isUndone, withOuterResults, follows },
    });
    changes.redos.push(mutation(false));
    changes.undos.push(mutation(true));
  }
  return changes;
}
