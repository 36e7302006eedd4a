/**
 * Resolves references within a transaction. An op can name its new element by `clientRef`, and later ops refer to it by
 * "@" and that name.
 */
import { isRecord } from "../../../shared/index.ts";
import { elementDurableId } from "../../file/index.ts";
import { GuidedError } from "../guided-error.ts";
import { type OpContext, type OpOutcome, type OpRecord, targetOf } from "../op.ts";
import { resolveElement } from "../targets.ts";
import type { AppliedRecord } from "./records.ts";

const REFERENCE_NAME = /^[A-Za-z][\w-]{0,79}$/;

/** A working copy of the op in which references are durable ids. */
export function resolveTransactionReferences(op: OpRecord, ctx: OpContext): OpRecord {
  checkNewName(op.clientRef, ctx);
  const within = (holder: unknown, ...fields: string[]) => (isRecord(holder) ? resolveIn(holder, fields, ctx) : holder);
  const resolved = { ...op };
  if (op.target) resolved.target = within(op.target, "el", "group");
  if (op.group) resolved.group = resolve(op.group, ctx);
  if (Array.isArray(op.els)) resolved.els = op.els.map((ref) => resolve(ref, ctx));
  if (op.start) resolved.start = within(op.start, "targetId");
  if (op.end) resolved.end = within(op.end, "targetId");
  if (Array.isArray(op.items)) resolved.items = op.items.map((item) => within(item, "sourceId"));
  return resolved;
}

export function rememberTransactionReference(
  op: OpRecord,
  { created }: OpOutcome,
  ctx: OpContext,
): AppliedRecord["reference"] {
  const name = op.clientRef;
  if (typeof name !== "string") return undefined;
  if (created?.length !== 1)
    throw new GuidedError("clientRef is only valid on an operation that creates exactly one element.");
  const { el } = resolveElement(ctx, { op: op.op, target: { slide: targetOf(op).slide, el: created[0] } });
  const id = elementDurableId(el) ?? el.id;
  ctx.clientRefs.set(name, id);
  return { name, id };
}

function checkNewName(name: unknown, ctx: OpContext): void {
  if (name === undefined) return;
  if (typeof name !== "string" || !REFERENCE_NAME.test(name))
    throw new GuidedError("clientRef must be an identifier of 1–80 characters, starting with a letter.");
  if (ctx.clientRefs.has(name)) throw new GuidedError(`clientRef "${name}" was already created in this transaction.`);
}

function resolveIn(holder: Record<string, unknown>, fields: readonly string[], ctx: OpContext) {
  const copy = { ...holder };
  for (const field of fields) if (copy[field]) copy[field] = resolve(copy[field], ctx);
  return copy;
}

function resolve(value: unknown, ctx: OpContext): unknown {
  if (typeof value !== "string" || !value.startsWith("@")) return value;
  const id = ctx.clientRefs.get(value.slice(1));
  if (id === undefined)
    throw new GuidedError(`Unknown transaction reference "${value}"; create its clientRef before using it.`);
  return id;
}
