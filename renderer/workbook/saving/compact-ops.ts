/** Removes changes of rows and columns that later ones override, since the number of changes in a save is limited. */
import { groupBy } from "../../../shared/index.ts";
import type { StructuralOp } from "../journal/index.ts";

type SpanOp = Extract<StructuralOp, { start: number }>;

const MAX_SPAN = 100_000;

const isSpan = (op: StructuralOp): op is SpanOp => "start" in op;
const setting = ({ start: _, end: __, ...rest }: SpanOp) => JSON.stringify(rest);

/** Whether a later change overrides an earlier one. Formats are combined, so only an equal set of properties does. */
function isOverruled(op: SpanOp, later: SpanOp): boolean {
  return later.start <= op.start && later.end >= op.end && (!("style" in op) || setting(op) === setting(later));
}

/** Compacts changes of one kind, between which no rows or columns were inserted or removed. */
function compactKind(ops: readonly SpanOp[]): SpanOp[] {
  const kept: SpanOp[] = [];
  for (const op of ops.toReversed()) {
    if (kept.some((later) => isOverruled(op, later))) continue;
    const next = kept.at(-1);
    const [start, end] = [Math.min(op.start, next?.start ?? 0), Math.max(op.end, next?.end ?? 0)];
    const touches = next !== undefined && op.start <= next.end + 1 && next.start <= op.end + 1;
    if (touches && end - start < MAX_SPAN && setting(op) === setting(next))
      kept[kept.length - 1] = { ...next, start, end };
    else kept.push(op);
  }
  return kept.reverse();
}

export function compactStructuralOps(ops: readonly StructuralOp[]): StructuralOp[] {
  const compacted: StructuralOp[] = [];
  let run: SpanOp[] = [];
  const endRun = () => {
    for (const [, ofKind] of groupBy(run, ({ kind }) => kind)) compacted.push(...compactKind(ofKind));
    run = [];
  };
  for (const op of ops) {
    if (isSpan(op)) run.push(op);
    else {
      endRun();
      compacted.push(op);
    }
  }
  endRun();
  return compacted;
}
