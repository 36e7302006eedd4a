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
import { type OpName, type OpRecord, targetOf } from "../ops/index.ts";
import type { BatchReceipt, DocumentMetrics, ExpectedRevision } from "../workspace/index.ts";
import type { Call } from "./call.ts";
import { unavailable } from "./errors.ts";
import { createdIds } from "./transactions.ts";

export function metricsOf({ workspace, accessToken }: Call): DocumentMetrics {
  return workspace.documentMetrics(accessToken);
}

export function slideAt(call: Call, index: number): RenderSlide | null {
  return index < metricsOf(call).slideCount ? call.workspace.renderSlide(call.accessToken, index) : null;
}

export function allSlides(call: Call): RenderSlide[] {
  return slidesNamed(call, -1).map((index) => call.workspace.renderSlide(call.accessToken, index));
}

/** Converts ops from the page's pixels to the deck's units. */
export function inDeckUnits(call: Call, [page]: readonly RenderSlide[], ops: readonly OpRecord[]): OpRecord[] {
  const { widthPx = 1, heightPx = 1 } = page ?? {};
  return normalizeOpUnits(ops, "px", { w: widthPx, h: heightPx, factor: metricsOf(call).sizeEmu.cx / widthPx });
}

/** The indexes of the slides that are meant. -1 means all of them. */
export function slidesNamed(call: Call, slideIndex: number): number[] {
  return slideIndex < 0 ? Array.from({ length: metricsOf(call).slideCount }, (_, index) => index) : [slideIndex];
}

/** Answers methods that the workspace can answer from the document alone. */
export function read<Method extends SlidesMethod>(
  call: Call,
  method: Method,
  ...args: SlidesArgs<Method>
): SlidesResult<Method> {
  const answer = call.workspace.querySlidesApi(call.accessToken, method, args);
  if (answer.handled && isSlidesWireResponse(method, answer.value)) return answer.value;
  throw unavailable(call.method, `The document has no valid answer to ${method}`);
}

interface CommitOptions {
  /** The required revision. By default, this is the present one. */
  readonly expectedRevision?: ExpectedRevision;
  readonly masterViewToken?: string;
  readonly continuesLastStep?: boolean;
  readonly isByModel?: boolean;
}

/** The ops with which a person chooses a colour. If it is one of the theme, it is stored as a reference. */
const COLORING: ReadonlySet<string> = new Set<OpName>([
  "addChart",
  "addElement",
  "addTable",
  "setBackground",
  "setChart",
  "setEffects",
  "setFill",
  "setFont",
  "setStroke",
  "setTableCell",
  "setTableStyle",
  "setText",
]);

/**
 * The required revision for a person's edit. An agent may write before its turn, which only matters if that changes the
 * same slide.
 */
function plannedRevision(call: Call, ops: readonly OpRecord[]): ExpectedRevision {
  const { revision } = metricsOf(call);
  const [slide, ...others] = new Set(ops.map((op) => targetOf(op).slide));
  if (typeof slide !== "number" || others.length > 0) return revision;
  return () => call.workspace.revisionForSlideEdit(call.accessToken, revision, slide, "content");
}

/** Applies all of the ops or none. In a history batch of the caller, they become part of it. */
export function mutate(call: Call, ops: readonly OpRecord[], options: CommitOptions = {}): Promise<BatchReceipt> {
  const commands = ops.map((op) => (COLORING.has(op.op) ? { ...op, themed: true } : op));
  const { expectedRevision = plannedRevision(call, ops), ...others } = options;
  const runId = call.historyBatches.runId(call.accessToken);
  const request = { commands, expectedRevision, runId, ...others };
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
 * be aborted. The work gets the document as it was beforehand, and must not be applied if that has changed meanwhile.
 */
export function runNativeCapabilityOperation<T>(
  call: Call,
  work: (prepared: DocumentMetrics & { expectedRevision: number }) => Promise<T>,
): Promise<T> {
  return call.workspace.runOwnedOperation(call.accessToken, {
    operationId: `native-capability:${call.method}:${randomUUID()}`,
    cancellable: false,
    run() {
      const metrics = metricsOf(call);
      return work({ ...metrics, expectedRevision: metrics.revision });
    },
  });
}

/**
 * The revision for an edit that first waits for a file. Called before the wait. An edit that adds something to a slide,
 * or changes its background, only needs that slide; one that changes an element needs the slide as it was.
 */
export function revisionOnceChosen(
  { workspace, accessToken }: Call,
  slideIndices: readonly number[],
  needs: "place" | "content" = "place",
): { readonly expectedRevision: ExpectedRevision } {
  return { expectedRevision: workspace.revisionOnceChosen(accessToken, slideIndices, needs) };
}
