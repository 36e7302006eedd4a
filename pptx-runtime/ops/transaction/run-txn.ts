/**
 * Runs a list of ops as a unit. Every op is first tried on a copy, so that all errors are reported at once, and an
 * atomic batch with an error never changes the deck. Then the ops are run again on the deck itself.
 */
import { compact } from "../../../shared/index.ts";
import {
  elementDurableId,
  type OpenedPptx,
  type SlideElement,
  type SlideModel,
  slideDurableId,
} from "../../file/index.ts";
import { normalizeOpColors } from "../checks/colors.ts";
import { validateOpShape } from "../checks/op-shape.ts";
import { isNonEmptyList } from "../fields.ts";
import { GuidedError } from "../guided-error.ts";
import { isOpRecord, type OpContext, type OpOutcome, type OpRecord, type RegisteredOp, targetOf } from "../op.ts";
import { readUnread } from "../ops/reread.ts";
import { lookup } from "../registry.ts";
import { findElementByRef, slideIndexOf, targetedPart } from "../targets.ts";
import { compactFailures, failureOf, withAtomicNote } from "./failures.ts";
import { forkOpenedForOps, forkPartsForOps } from "./fork.ts";
import { addressedPage, hardenEditedElements, hardenTargetIdentity } from "./hardening.ts";
import { flushTouchedParts, withPartsInPackage } from "./master-parts.ts";
import { linkingPickedColors } from "./picked-colors.ts";
import type { AppliedRecord, FailureRecord, TxnRequest, TxnResult } from "./records.ts";
import { rememberTransactionReference, resolveTransactionReferences } from "./references.ts";

/** An op that applied to the fork. */
interface PlannedOp {
  readonly index: number;
  /** The op with normalised colours. Its references are resolved in each pass, which creates elements of its own. */
  readonly op: OpRecord;
  readonly colorNotices: readonly string[];
  readonly line: string;
}

type Parts = Map<string, SlideModel>;

/**
 * Runs a transaction. Errors of ops are returned as failure records. It only throws if masters or layouts can't be
 * written.
 */
export function runTxn(opened: OpenedPptx, request: TxnRequest): TxnResult {
  const { ops } = request;
  if (!isNonEmptyList(ops))
    return { applied: false, failures: [{ index: 0, op: { op: "(none)" }, error: "ops must be a non-empty array." }] };

  const parts: Parts = request.parts ?? new Map();
  const { planned, failures } = plan(ops, newContext(forkOpenedForOps(opened, ops), forkPartsForOps(parts, ops)));
  if (request.dryRun)
    return { applied: false, dryRun: true, plan: planned.map(({ line }) => line), ...reported(failures) };

  const live = newContext(opened, new Map(parts));
  if ((request.isolation ?? "atomic") !== "atomic") return applyEach(planned, failures, live);
  if (failures.length > 0) return { applied: false, failures: withAtomicNote(compactFailures(failures)) };

  const restore = request.detached ? undefined : takeSnapshot(opened, parts, ops);
  const result = applyAll(planned, live);
  if (!result.applied) restore?.();
  return result;
}

function newContext(opened: OpenedPptx, parts: Parts): OpContext {
  return { opened, parts, touchedParts: new Set(), clientRefs: new Map() };
}

function reported(failures: readonly FailureRecord[]): Pick<TxnResult, "failures"> {
  return failures.length > 0 ? { failures: compactFailures(failures) } : {};
}

function plan(ops: readonly unknown[], ctx: OpContext): { planned: PlannedOp[]; failures: FailureRecord[] } {
  const planned: PlannedOp[] = [];
  const failures: FailureRecord[] = [];
  for (const [index, sent] of ops.entries()) {
    // The failure record contains the op as far as it had been processed.
    let reached = sent;
    try {
      if (!isOpRecord(sent)) throw new GuidedError('each op must be an object with an "op" name field.');
      const { op, notices } = normalizeOpColors(sent, index);
      reached = op;
      const resolved = resolveTransactionReferences(op, ctx);
      reached = resolved;
      const registered = lookup(op.op);
      validateOpShape(resolved, index);
      rememberTransactionReference(resolved, run(registered, resolved, ctx), ctx);
      planned.push({ index, op, colorNotices: notices, line: planLine(resolved, index) });
    } catch (thrown) {
      failures.push(failureOf(index, reached, thrown));
    }
  }
  return { planned, failures };
}

function planLine(op: OpRecord, index: number): string {
  const { slide, el } = targetOf(op);
  const page = targetedPart(op) ?? (slide === undefined ? undefined : `s${slide}`);
  return `[${index}] ${op.op}${page ? ` ${page}${el ? `/${el}` : ""}` : ""}`;
}

function applyAll(planned: readonly PlannedOp[], ctx: OpContext): TxnResult {
  const records: AppliedRecord[] = [];
  for (const step of planned) {
    try {
      records.push(applyStamped(step, ctx));
    } catch (thrown) {
      return { applied: false, failures: withAtomicNote([failureOf(step.index, step.op, thrown)]) };
    }
  }
  readUnread(ctx);
  flushTouchedParts(ctx);
  return { applied: true, records: withPresentIds(records, ctx) };
}

function applyEach(
  planned: readonly PlannedOp[],
  planningFailures: readonly FailureRecord[],
  ctx: OpContext,
): TxnResult {
  const records: AppliedRecord[] = [];
  const failures = [...planningFailures];
  for (const step of planned) {
    try {
      records.push(applyStamped(step, ctx));
    } catch (thrown) {
      failures.push(failureOf(step.index, step.op, thrown));
    }
  }
  readUnread(ctx);
  if (records.length > 0) flushTouchedParts(ctx);
  return {
    applied: records.length > 0,
    records: withPresentIds(records, ctx),
    ...reported(failures.sort((a, b) => a.index - b.index)),
  };
}

function applyStamped({ op: planned, colorNotices }: PlannedOp, ctx: OpContext): AppliedRecord {
  const op = resolveTransactionReferences(planned, ctx);
  const slide = targetedPart(op) ? undefined : addressedPage(op, ctx);
  const registered = lookup(op.op);
  const outcome = run(registered, op, ctx);
  const reference = rememberTransactionReference(op, outcome, ctx);
  hardenTargetIdentity(planned, ctx);
  hardenEditedElements(op, registered.scope, ctx);
  const notice = [outcome.notice, ...colorNotices].filter(Boolean).join(" ") || undefined;
  const record = compact({ op, ...outcome, reference, slideId: slide && slideDurableId(slide), notice });
  return withCreatedAs(elementDurableId, record, ctx);
}

/**
 * Updates the ids of elements. A later op may have had the slide read again, which changes them, but not the durable
 * ids.
 */
function withPresentIds(records: readonly AppliedRecord[], ctx: OpContext): AppliedRecord[] {
  return records.map((record) => withCreatedAs(({ id }) => id, record, ctx));
}

function withCreatedAs(
  idOf: (element: SlideElement) => string | null,
  record: AppliedRecord,
  { opened }: OpContext,
): AppliedRecord {
  const page = opened.deck.slides[slideIndexOf(opened, record.slideId) ?? -1];
  const created = record.created?.map((id) => {
    const element = page && findElementByRef(page, id);
    return (element && idOf(element)) ?? id;
  });
  return compact({ ...record, created });
}

function run(registered: RegisteredOp, op: OpRecord, ctx: OpContext): OpOutcome {
  if (!registered.leavesUnread) readUnread(ctx);
  const work = () => linkingPickedColors(op, ctx, () => registered.run(op, ctx));
  return registered.scope === "global" ? withPartsInPackage(ctx, work) : work();
}

/** Copies everything that the ops change, so that the old state can be restored after they were run on the original. */
function takeSnapshot(opened: OpenedPptx, parts: Parts, ops: readonly unknown[]): () => void {
  const snapshot = forkOpenedForOps(opened, ops);
  const partsSnapshot = forkPartsForOps(parts, ops);
  return () => {
    opened.deck.slides = snapshot.deck.slides;
    opened.deck.size = snapshot.deck.size;
    opened.archive.entries.resetTo(snapshot.archive.entries);
    for (const [path, part] of partsSnapshot) parts.set(path, part);
  };
}
