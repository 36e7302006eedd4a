/** Applies the direct edits of a view in order. Each edit names the one before it, and is applied only once. */
import { sha256 } from "../../../../machine/index.ts";
import {
  type DirectMutationAck,
  type DirectMutationMeta,
  type DirectMutationMethod,
  type DirectMutationRequest,
  directMutationAck,
  failure,
  type HistoryBatchAck,
  parseBindingOnly,
  parseDirectMutation,
  type SlidesIpcResult,
} from "../../../../pptx-runtime/contract/index.ts";
import { type OpRecord, opDocumentMutationScope, targetOf } from "../../../../pptx-runtime/ops/index.ts";
import { describeTransaction } from "../../../../pptx-runtime/page-service/index.ts";
import { type MutationReceipt, SlidesWorkspaceError } from "../../../../pptx-runtime/workspace/index.ts";
import { compact, isRecord } from "../../../../shared/index.ts";
import type { WebContentsEntry } from "../registry.ts";
import { opEditOf } from "./direct-ops.ts";
import { schemaMismatch } from "./errors.ts";
import { requireBindingIdentity, requirePermission } from "./guards.ts";
import { advanceSequence, ledgerOf, type Router } from "./state.ts";

export async function beginHistoryBatch(router: Router, entry: WebContentsEntry, payload: unknown) {
  requirePermission(entry, "write");
  const identity = parseBindingOnly(payload);
  if (!identity) return failure("IPC_PAYLOAD_INVALID", "The history batch binding is invalid");
  requireBindingIdentity(router, entry, identity);
  return succeed(await router.publicApi.historyBatches.begin(router.registry.requireAccess(entry)));
}

export async function serveDirectMutation(
  router: Router,
  entry: WebContentsEntry,
  method: DirectMutationMethod,
  payload: unknown,
): Promise<SlidesIpcResult> {
  requirePermission(entry, "write");
  const request = parseDirectMutation(payload);
  if (!request) return failure("IPC_PAYLOAD_INVALID", "The direct Slides mutation payload is invalid");
  const { meta } = request;
  requireBindingIdentity(router, entry, meta);

  const ledger = ledgerOf(router, entry);
  const key = `${meta.bindingGeneration}:${meta.clientMutationId}`;
  const fingerprint = sha256(JSON.stringify({ method, request }));
  const earlier = ledger.directAnswers.get(key);
  if (earlier?.fingerprint === fingerprint) return earlier.answer;
  if (earlier) {
    return failure("MUTATION_ID_REUSE_MISMATCH", "The clientMutationId is already bound to a different mutation");
  }
  if (!advanceSequence(ledger, `${meta.bindingGeneration}:direct`, meta.clientSequence)) {
    return failure("CLIENT_SEQUENCE_STALE", "The direct Slides mutation sequence is stale");
  }
  const answer = execute(router, entry, method, request);
  if (!isPreview(method, request)) ledger.directAnswers.set(key, { fingerprint, answer });
  return answer;
}

function isPreview(method: DirectMutationMethod, { op }: DirectMutationRequest): boolean {
  return method === "editTransform" && op.preview === true;
}

async function execute(
  router: Router,
  entry: WebContentsEntry,
  method: DirectMutationMethod,
  request: DirectMutationRequest,
): Promise<SlidesIpcResult> {
  const { workspace, registry, publicApi } = router;
  const { op, meta } = request;
  const accessToken = registry.requireAccess(entry);
  const planned = precondition(router, entry, accessToken, meta);
  const expectedRevision = async () => {
    const plannedOn = await planned();
    const { revision } = workspace.documentMetrics(accessToken);
    if (meta.shown || plannedOn === revision) return revision;
    throw stale("The document changed before this direct mutation was admitted");
  };

  if (method === "undo" || method === "redo") {
    return succeed(ackOf(meta, await workspace[method](accessToken, expectedRevision)));
  }
  if (method === "endHistoryBatch") {
    const ended = await publicApi.historyBatches.end(accessToken, expectedRevision);
    if (!ended) return succeed(null);
    const { revisionAtStart: revisionBefore, revisionAtTerminal: revisionAfter, stateId, snapshotId } = ended;
    return succeed(
      compact<HistoryBatchAck>({ ...ackOf(meta, { revisionBefore, revisionAfter, stateId }), snapshotId }),
    );
  }

  const edit = opEditOf(method, op, workspace.documentMetrics(accessToken).sizeEmu);
  if (!edit) return failure("IPC_SCHEMA_INVALID", schemaMismatch(method));
  const [first] = edit.commands;
  if (first && isPreview(method, request)) {
    const slide = meta.shown && workspace.presentIndex(accessToken, meta.shown, Number(op.slideIndex));
    const target = compact({ ...targetOf(first), slide });
    return succeed(await preview(router, entry, slide === undefined ? first : { ...first, target }));
  }

  const receipt = await workspace.mutateBatch(accessToken, {
    ...edit,
    expectedRevision,
    shown: meta.shown,
    projectedViewToken: meta.projected && method !== "applyTxn" ? registry.requireView(entry) : undefined,
    runId: publicApi.historyBatches.runId(accessToken),
  });
  const { applied, records = [] } = receipt.transaction;
  const staysOnSlides = edit.commands.every(({ op }) => opDocumentMutationScope(op) === "slide");
  const ack: DirectMutationAck = {
    ...ackOf(meta, receipt),
    affectedSlideIds: [...new Set(records.flatMap(({ slideId }) => slideId ?? []))],
    renderImpact: staysOnSlides ? "slide" : "deck",
  };
  if (method === "applyTxn") return succeed({ ...describeTransaction(receipt.transaction), ...(applied && { ack }) });
  if (!applied) return succeed(null);
  return succeed(method === "addElement" ? { sourceId: records[0]?.created?.[0] ?? "", ack } : ack);
}

/**
 * Checks an edit. The workspace calls this when the edit's turn has come, which was reserved before the edits of
 * others.
 */
function precondition(
  router: Router,
  entry: WebContentsEntry,
  accessToken: string,
  { precondition: expected, bindingGeneration }: DirectMutationMeta,
): () => number | Promise<number> {
  if (expected.kind === "revision") {
    return () => {
      const { revision, stateId } = router.workspace.documentMetrics(accessToken);
      if (revision !== expected.revision || stateId === expected.stateId) return expected.revision;
      throw stale("The document changed before this direct mutation was admitted");
    };
  }
  const predecessor = ledgerOf(router, entry).directAnswers.get(`${bindingGeneration}:${expected.clientMutationId}`);
  return () => revisionLeftBy(predecessor?.answer);
}

async function revisionLeftBy(predecessor: Promise<SlidesIpcResult> | undefined): Promise<number> {
  if (!predecessor) throw stale("The predecessor mutation is unknown");
  const answer = await predecessor;
  if (!answer.ok || !isRecord(answer.value)) throw stale("The predecessor mutation did not commit");
  const ack = directMutationAck(answer.value);
  if (!ack) throw stale("The predecessor mutation has no commit revision");
  return ack.revisionAfter;
}

/**
 * Renders a slide while a frame is being dragged. This uses a copy, so that the whole drag is one step in the history.
 */
async function preview({ workspace, registry, pictures }: Router, entry: WebContentsEntry, op: OpRecord) {
  const viewToken = registry.requireView(entry);
  await workspace.beginGesture(viewToken, workspace.documentMetrics(registry.requireAccess(entry)).revision, op);
  try {
    return pictures.byReference(entry.webContentsId, workspace.renderGesturePreview(viewToken, op));
  } finally {
    await workspace.cancelGesture(viewToken);
  }
}

function ackOf(
  { clientMutationId, clientSequence, documentId, bindingGeneration }: DirectMutationMeta,
  { revisionBefore, revisionAfter, stateId }: Pick<MutationReceipt, "revisionBefore" | "revisionAfter" | "stateId">,
): DirectMutationAck {
  const echo = { clientMutationId, clientSequence, documentId, bindingGeneration };
  return { ...echo, revisionBefore, revisionAfter, stateId, affectedSlideIds: [], renderImpact: "deck" };
}

function succeed(value: unknown): SlidesIpcResult {
  return { ok: true, value };
}

function stale(message: string): SlidesWorkspaceError {
  return new SlidesWorkspaceError("STALE_REVISION", message);
}
