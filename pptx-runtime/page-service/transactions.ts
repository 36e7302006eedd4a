/** Converts the transactions of a page, and describes their results to it. */
import { compact, isRecord } from "../../shared/index.ts";
import { type CanonicalTxnResult, MAX_FAILURE_TEXT_LENGTH, type SlidesArg } from "../contract/index.ts";
import { type AppliedRecord, type OpRecord, type TxnResult, targetOf } from "../ops/index.ts";

function asByModel(op: OpRecord): OpRecord {
  // A model only knows the size of a text's largest letters.
  if (op.op === "setFont") return { ...op, keepsSteps: true };
  return op.op === "applyTheme" ? { ...op, turnsPages: true } : op;
}

/** The batch of a page's `applyTxn`. */
export function batchOf({ ops, ...options }: SlidesArg<"applyTxn">) {
  return { ...options, commands: options.isByModel ? ops.map(asByModel) : ops };
}

export function createdIds({ records = [] }: TxnResult): string[] {
  return records.flatMap(({ created = [] }) => created);
}

/** A field of what an op reports about its change. */
export function reported(record: AppliedRecord | undefined, field: string): unknown {
  return isRecord(record?.after) ? record.after[field] : undefined;
}

/**
 * Shortens a text for the page. Errors can list all elements of a slide, and the page would refuse an answer that is
 * too long.
 */
export function fittedToWire(text: string): string {
  if (text.length <= MAX_FAILURE_TEXT_LENGTH) return text;
  return `${text.slice(0, MAX_FAILURE_TEXT_LENGTH - 1).replace(/[\uD800-\uDBFF]$/, "")}…`;
}

/** The reasons why the ops weren't applied, with a line for each. */
export function failureOf({ failures = [] }: TxnResult, otherwise: string): { error: string } {
  return { error: fittedToWire(failures.map(({ error }) => error).join("\n") || otherwise) };
}

/** The answer to `applyTxn` without the slides. */
export function describeTransaction(transaction: TxnResult): Omit<CanonicalTxnResult, "slides"> {
  const { applied, dryRun, plan = [], records = [] } = transaction;
  const failures = transaction.failures?.length
    ? transaction.failures.map(({ index, error }) => ({ index, error: fittedToWire(error) }))
    : undefined;
  if (dryRun) return compact({ applied: false, dryRun, plan: plan.map(fittedToWire), failures });
  return compact({ applied, records: applied ? records.map(describeRecord) : undefined, failures });
}

function describeRecord({ op, created }: AppliedRecord) {
  const { part, slide, el } = targetOf(op);
  const target = op.target ? `${part ?? slide ?? ""}${el ? `/${el}` : ""}` : undefined;
  return compact({ op: op.op, target, created });
}
