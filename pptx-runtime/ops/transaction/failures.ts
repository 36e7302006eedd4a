/**
 * Describes failures for agents, who pay for every character. So the quoted ops are shortened, and repetitions are
 * combined.
 */
import { errorMessage, getOrCreate, isPlainRecord, isRecord, mapValues } from "../../../shared/index.ts";
import { opUsage } from "../catalogue/listings.ts";
import { isOpRecord } from "../op.ts";
import type { FailureRecord } from "./records.ts";

/** The maximum length of a quoted op, as JSON, in characters. */
const FAILURE_OP_ECHO_BUDGET = 300;
const MAX_DEPTH = 12;
const RECEIPT_IDENTITY_FIELDS = ["target", "slideIndex", "row", "col", "kind", "clientRef", "el", "els"];
const ATOMIC_NOTE = "Nothing was applied (atomic); fix the reported fields and resend this shard.";

export function failureOf(index: number, op: unknown, thrown: unknown): FailureRecord {
  const usage = isOpRecord(op) ? opUsage(op.op) : undefined;
  const message = errorMessage(thrown);
  return { index, op: failureReceiptOp(op), error: usage ? `${message}\n${usage}` : message };
}

/** The whole op if it is short enough, or else the fields that identify it. */
export function failureReceiptOp(op: unknown, budget = FAILURE_OP_ECHO_BUDGET): unknown {
  if (!isRecord(op)) return op;
  const echo = echoableValue(op);
  const echoedChars = JSON.stringify(echo).length;
  if (echoedChars <= budget) return echo;
  const identity = RECEIPT_IDENTITY_FIELDS.filter((field) => op[field] !== undefined);
  return {
    op: op.op,
    ...Object.fromEntries(identity.map((field) => [field, echoableValue(op[field], 1)])),
    echoedChars,
  };
}

function echoableValue(value: unknown, depth = 0): unknown {
  if (depth > MAX_DEPTH) return "[omitted:depth]";
  if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) return { omitted: value.byteLength, binary: true };
  // JSON doesn't support big integers, and an exception here would hide the op's own failure.
  if (typeof value === "bigint") return String(value);
  const echoInner = (inner: unknown) => echoableValue(inner, depth + 1);
  if (Array.isArray(value)) return value.map(echoInner);
  return isPlainRecord(value) ? mapValues(value, echoInner) : value;
}

export function compactFailures(failures: readonly FailureRecord[]): FailureRecord[] {
  if (failures.length === 1) return [...failures];
  const firstOfKind = new Map<string, number>();
  return failures.map(({ index, op, error }) => {
    const first = getOrCreate(firstOfKind, error.replace(/ops\[\d+\]/g, "ops[*]"), () => index);
    return {
      index,
      op: failureReceiptOp(op, 0),
      error: first === index ? error : `ops[${first}] failed the same way.`,
    };
  });
}

/** Describes the position of an op among those that were sent. These begin at `ownFrom` in the batch. */
export function countedAsSent(told: string, ownFrom: number): string {
  return told.replace(/\bops\[(\d+)\]/g, (_, place) => `ops[${Math.max(0, Number(place) - ownFrom)}]`);
}

export function withAtomicNote(failures: readonly FailureRecord[]): FailureRecord[] {
  return failures.map((failure) => ({ ...failure, error: `${failure.error} ${ATOMIC_NOTE}` }));
}
