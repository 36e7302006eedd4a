/**
 * Finds the order in which formulas have to be computed, each after those that it reads. The engine sorts single
 * formulas, which blocks the page for seconds in a long list. Here whole runs of repeating formulas are sorted.
 */
import { firstIndex, getOrCreate } from "../../../../shared/index.ts";
import { type FormulaRun, type IdOfSheet, keyOf, type Reading, readingsOfRun, type Stretch } from "./formula-runs.ts";

/** Rows of a run that are computed one after another, from the first to the last or the other way round. */
export interface ComputedRows extends Stretch {
  readonly run: FormulaRun;
  readonly isUpwards: boolean;
}

interface Order {
  readonly inOrder: readonly ComputedRows[];
  /** The runs that the engine has to sort: those with circular or unknown inputs, and those that read such runs. */
  readonly others: ReadonlyMap<FormulaRun, Stretch>;
}

/** Beyond this number of comparisons, the engine's own search is as fast. */
const MAX_COMPARED = 3_000_000;

/** Whether the cells that each row reads of its own column all lie above it, or all below. */
export function readsOneDirection(
  { startRow }: FormulaRun,
  { area, startStep, endStep }: Reading,
  { from, to }: Stretch,
) {
  const rows = [from, to];
  return {
    above: rows.every((at) => area.endRow + at * endStep < startRow + at),
    below: rows.every((at) => area.startRow + at * startStep > startRow + at),
  };
}

export function orderRuns(affected: ReadonlyMap<FormulaRun, Stretch>, idOfSheet: IdOfSheet): Order {
  const columns = new Map<string, Map<number, FormulaRun[]>>();
  for (const run of affected.keys()) {
    const ofSheet = getOrCreate(columns, keyOf(run), () => new Map<number, FormulaRun[]>());
    getOrCreate(ofSheet, run.column, () => []).push(run);
  }
  for (const ofSheet of columns.values())
    for (const runs of ofSheet.values()) runs.sort((one, other) => one.startRow - other.startRow);

  const readers = new Map<FormulaRun, FormulaRun[]>();
  const openInputs = new Map<FormulaRun, number>();
  const isUpwards = new Map<FormulaRun, boolean>();
  let compared = 0;

  /** Notes which other runs a run reads. Returns false if the engine has to sort the run. */
  function noteInputs(run: FormulaRun, stretch: Stretch): boolean {
    const readings = readingsOfRun(run);
    if (!readings) return false;
    const read = new Set<FormulaRun>();
    const sides = { above: true, below: true };
    for (const reading of readings) {
      const { qualifier, area, startStep, endStep } = reading;
      const sheetId = qualifier === undefined ? run.sheetId : idOfSheet(run.unitId, qualifier);
      if (sheetId === undefined) return false;
      const [startRow, endRow] = [area.startRow + stretch.from * startStep, area.endRow + stretch.to * endStep];
      const ofSheet = columns.get(keyOf({ unitId: run.unitId, sheetId })) ?? new Map<number, FormulaRun[]>();
      for (const [column, runs] of ofSheet) {
        if (++compared > MAX_COMPARED) return false;
        if (column < area.startColumn || column > area.endColumn) continue;
        for (let at = firstReaching(runs, startRow); at < runs.length; at++) {
          const other = runs[at];
          if (!other || other.startRow > endRow) break;
          if (++compared > MAX_COMPARED) return false;
          const { from, to } = affected.get(other) ?? { from: 0, to: -1 };
          if (other.startRow + to < startRow || other.startRow + from > endRow) continue;
          if (other !== run) read.add(other);
          else {
            const { above, below } = readsOneDirection(run, reading, stretch);
            sides.above &&= above;
            sides.below &&= below;
          }
        }
      }
    }
    if (!sides.above && !sides.below) return false;
    isUpwards.set(run, !sides.above);
    for (const other of read) getOrCreate(readers, other, () => []).push(run);
    openInputs.set(run, read.size);
    return true;
  }

  const ready: FormulaRun[] = [];
  for (const [run, stretch] of affected) if (noteInputs(run, stretch) && openInputs.get(run) === 0) ready.push(run);
  const inOrder: ComputedRows[] = [];
  const others = new Map(affected);
  for (let run = ready.pop(); run; run = ready.pop()) {
    const stretch = affected.get(run);
    if (stretch) inOrder.push({ ...stretch, run, isUpwards: isUpwards.get(run) === true });
    others.delete(run);
    for (const reader of readers.get(run) ?? []) {
      const left = (openInputs.get(reader) ?? 0) - 1;
      openInputs.set(reader, left);
      if (left === 0) ready.push(reader);
    }
  }
  return { inOrder, others };
}

/** The first of the runs, which lie below one another, that doesn't end above the row. */
function firstReaching(runs: readonly FormulaRun[], row: number): number {
  return firstIndex(runs.length, (index) => {
    const run = runs[index];
    return run === undefined || run.startRow + run.texts.length - 1 >= row;
  });
}
