/** Reads the caller's document, renders the requested parts of it, and applies ops. */
import { randomUUID } from "node:crypto";
import { compact } from "../../shared/index.ts";
import { normalizeOpUnits } from "../agent-ops/index.ts";
import {
  isSlidesWireResponse,
  type RenderSlide,
  type SlidesArgs,
  type SlidesMethod,
  type SlidesResult,
} from "../contract/index.ts";
import { type OpRecord, REGISTRY } from "../ops/index.ts";
import type { BatchReceipt, DocumentMetrics, ShownDeck } from "../workspace/index.ts";
import type { Call } from "./call.ts";
import { unavailable } from "./errors.ts";
import { createdIds } from "./transactions.ts";

export function metricsOf({ workspace, accessToken }: Call): DocumentMetrics {
  return workspace.documentMetrics(accessToken);
}

/**
 * The present index of the slide that the caller means by a place. It is -1 if there was no such place, and the call is
 * refused if the slide is gone.
 */
export function indexOf({ workspace, accessToken, shown }: Call, place: number): number {
  return workspace.presentIndex(accessToken, shown, place);
}

export function slideAt(call: Call, place: number): RenderSlide | null {
  const index = indexOf(call, place);
  return index < 0 ? null : call.workspace.renderSlide(call.accessToken, index);
}

export function allSlides(call: Call): RenderSlide[] {
  return Array.from({ length: metricsOf(call).slideCount }, (_, index) =>
    call.workspace.renderSlide(call.accessToken, index),
  );
}

/** Converts ops from the page's pixels to the deck's units. */
export function inDeckUnits(call: Call, [page]: readonly RenderSlide[], ops: readonly OpRecord[]): OpRecord[] {
  const { widthPx = 1, heightPx = 1 } = page ?? {};
  return normalizeOpUnits(ops, "px", { w: widthPx, h: heightPx, factor: metricsOf(call).sizeEmu.cx / widthPx });
}

/** The slides that are meant, for their ops. -1 means all of them, also those that the caller doesn't show yet. */
export function slidesNamed({ workspace, accessToken }: Call, slideIndex: number): readonly (number | string)[] {
  return slideIndex < 0 ? workspace.presentDeck(accessToken).slideIds : [slideIndex];
}

/** Answers methods that the workspace can answer from the document alone. */
export function read<Method extends SlidesMethod>(
  call: Call,
  method: Method,
  ...args: SlidesArgs<Method>
): SlidesResult<Method> {
  const [place, ...others] = args;
  const present = typeof place === "number" ? [indexOf(call, place), ...others] : args;
  const answer = call.workspace.querySlidesApi(call.accessToken, method, present);
  if (answer.handled && isSlidesWireResponse(method, answer.value)) return answer.value;
  throw unavailable(call.method, `The document has no valid answer to ${method}`);
}

interface CommitOptions {
  /** The deck in which the ops name slides. By default, this is the one that the caller shows. */
  readonly shown?: ShownDeck;
  readonly masterViewToken?: string;
  readonly continuesLastStep?: boolean;
  readonly isByModel?: boolean;
}

/** Applies all of the ops or none. In a history batch of the caller, they become part of it. */
export function mutate(call: Call, ops: readonly OpRecord[], options: CommitOptions = {}): Promise<BatchReceipt> {
  const commands = ops.map((op) => (REGISTRY.get(op.op)?.setsColors ? { ...op, themed: true } : op));
  const runId = call.historyBatches.runId(call.accessToken);
  const expectedRevision = () => metricsOf(call).revision;
  const request = { commands, expectedRevision, runId, shown: call.shown, ...options };
  return call.workspace.mutateBatch(call.accessToken, compact(request));
}

export async function applied(call: Call, ops: readonly OpRecord[], options?: CommitOptions): Promise<boolean> {
  return (await mutate(call, ops, options)).transaction.applied;
}

/** Applies ops to a slide and returns it. Null if they weren't applied. */
export async function changeSlide(call: Call, index: number, ops: readonly OpRecord[], options?: CommitOptions) {
  return (await applied(call, ops, options)) ? slideAt(call, index) : null;
}

export async function changeDeck(call: Call, ops: readonly OpRecord[], options?: CommitOptions) {
  return (await applied(call, ops, options)) ? allSlides(call) : null;
}

/** Applies ops that create an element. Returns the slide and the element's id. */
export async function addToSlide(
  call: Call,
  index: number,
  op: OpRecord | readonly OpRecord[],
  options?: CommitOptions,
) {
  const { transaction } = await mutate(call, [op].flat(), options);
  const slide = transaction.applied ? slideAt(call, index) : null;
  return slide && { slide, sourceId: createdIds(transaction)[0] ?? "" };
}

/**
 * Runs work that waits for a file picker or the network before it commits. A close waits for it, since a picker can't
 * be aborted.
 */
export function runNativeCapabilityOperation<T>(call: Call, work: () => Promise<T>): Promise<T> {
  return call.workspace.runOwnedOperation(call.accessToken, {
    operationId: `native-capability:${call.method}:${randomUUID()}`,
    cancellable: false,
    run: work,
  });
}
