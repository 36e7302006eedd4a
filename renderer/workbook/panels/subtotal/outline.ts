/** A list with totals folds in spreadsheets that show outlines: a total over its rows, the last one over all. */
import type { FWorksheet } from "@univerjs/sheets/facade";
import { changeJournal, type PlanTarget } from "../../agents/applying/target.ts";
import { acrossSaves, appendStructuralOp, type JournalChange, joined } from "../../journal/index.ts";

const LONGEST_SPAN = 100_000;

interface Span {
  readonly start: number;
  readonly end: number;
  readonly level: number;
}

/** `totals` are rows, the last of them that of the whole list. */
function levelsOf(first: number, totals: readonly number[]): Span[] {
  const spans: Span[] = [];
  let from = first;
  for (const [at, total] of totals.entries()) {
    for (; from < total; from = Math.min(total, from + LONGEST_SPAN))
      spans.push({ start: from, end: Math.min(total, from + LONGEST_SPAN) - 1, level: 2 });
    if (at < totals.length - 1) spans.push({ start: total, end: total, level: 1 });
    from = total + 1;
  }
  return spans;
}

function change(target: PlanTarget, sheet: FWorksheet, before: readonly Span[], after: readonly Span[]): void {
  const { state } = target;
  if (after.length === 0) return;
  const append = (spans: readonly Span[]) => () =>
    joined(spans.map((span) => appendStructuralOp(state, sheet.getSheetId(), { kind: "set-rows-outline", ...span })));
  let made: JournalChange | undefined;
  const exact = {
    redo() {
      made = append(after)();
    },
    undo: () => made?.undo(),
  };
  changeJournal(target, acrossSaves(state.editJournal, exact, { redo: append(after), undo: append(before) }));
}

const flat = (spans: readonly Span[]) => spans.map((span) => ({ ...span, level: 0 }));

export function setOutline(target: PlanTarget, sheet: FWorksheet, first: number, totals: readonly number[]): void {
  const levels = levelsOf(first, totals);
  change(target, sheet, flat(levels), levels);
}

/** For totals that are about to go. */
export function withoutOutline(target: PlanTarget, sheet: FWorksheet, first: number, totals: readonly number[]): void {
  const levels = levelsOf(
    first,
    [...totals].sort((a, b) => a - b),
  );
  change(target, sheet, levels, flat(levels));
}
