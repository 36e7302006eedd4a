/** Saves the document and shows another working copy in its editor. */
import { compact } from "../../../shared/index.ts";
import type { IssuedCapability } from "../adapter/issue.ts";
import type { DeckSnapshot } from "../adapter/records.ts";
import { bindCopy, isLive, notifyActivity, readBoundDocument, sourceOf } from "./bound-document.ts";
import { openCopy } from "./open.ts";
import type { BoundDocument, Lease, Leases, OpenedCopy, OpenResult, SwitchHooks, SwitchReceipt } from "./records.ts";
import { validateCopy } from "./working-copy.ts";

export interface SwitchRequest {
  readonly workingPath: string;
  /** The id of the request that made the copy. */
  readonly copyRequestId: string;
  readonly requestId: string;
  readonly expectedDocumentId: string;
  readonly expectedRevision: number;
}

const NOT_READY =
  "The document was switched, but its editor is not ready. Retry the same switch request; do not edit yet.";

const refuse = (message: string) => (): never => {
  throw new Error(message);
};

const RESUME_HOOKS: SwitchHooks = {
  prepare: refuse("Retry must not switch the document again"),
  enterCommit: refuse("Retry must not close another document"),
  commit: refuse("Retry must not change the binding"),
};

function keyOf({ workingPath, copyRequestId, expectedDocumentId, expectedRevision }: SwitchRequest): string {
  return JSON.stringify([workingPath, copyRequestId, expectedDocumentId, expectedRevision]);
}

function hostSwitch({ switchPptxCopy }: Leases) {
  if (!switchPptxCopy) throw new Error("The host does not support switching files");
  return switchPptxCopy;
}

export async function switchFile(leases: Leases, lease: Lease, request: SwitchRequest): Promise<OpenResult> {
  const receipt = lease.bound?.switches.get(request.requestId);
  if (lease.bound && receipt) {
    if (receipt.key !== keyOf(request)) throw new Error("Switch requestId was already used for a different target");
    return replay(leases, lease, lease.bound, receipt);
  }
  if (lease.bound?.pending) throw new Error("PPT_SWITCH_PENDING: retry the same switch_file request");
  if (lease.opening) throw new Error("Another output copy is still opening");
  const key = request.requestId + keyOf(request);
  if (lease.switching && lease.switching.key !== key) throw new Error("Another file switch is still in progress");
  lease.switching ??= {
    key,
    result: switchOnce(leases, lease, request)
      .then((result) => {
        lease.bound?.switches.set(request.requestId, { key: keyOf(request), result });
        return result;
      })
      .finally(() => delete lease.switching),
  };
  return lease.switching.result;
}

/** Answers a repeated switch. If the editor wasn't ready the first time, this waits for it. */
async function replay(leases: Leases, lease: Lease, bound: BoundDocument, receipt: SwitchReceipt) {
  const { documentId, revision, workingPath = receipt.result.workingPath } = leases.adapter.read(bound.capability);
  if (documentId !== receipt.result.documentId) throw new Error("Switch receipt belongs to an older document binding");
  if (receipt.result.status === "bound") {
    const { threadId, workspaceRoot } = lease;
    const context = { threadId, workspaceRoot, expectedDocumentId: documentId, expectedRevision: revision };
    const copy = await hostSwitch(leases)(workingPath, compact({ ...context, resume: true }), RESUME_HOOKS);
    receipt.result = compact({ ...receipt.result, status: "ready", surface: copy.surface, displayError: undefined });
    if (bound.opened) bound.opened = { ...copy, requestId: bound.opened.requestId };
    bound.pending = false;
  }
  return { ...receipt.result, workingPath, revision, reused: true };
}

async function switchOnce(leases: Leases, lease: Lease, request: SwitchRequest): Promise<OpenResult> {
  const target = await validateCopy(lease, request.workingPath, request.copyRequestId);
  const { bound } = lease;
  if (!bound) throw new Error("No document is bound; use open_pptx first");
  const current = readBoundDocument(leases, lease);
  if (!current) return openCopy(leases, lease, { workingPath: request.workingPath, requestId: request.copyRequestId });

  assertMayLeave(current, request);
  const { documentId, revision } = current;
  if (bound.opened && (current.workingPath ?? bound.opened.workingPath) === target) {
    return { status: "ready", workingPath: target, surface: bound.opened.surface, documentId, revision, reused: true };
  }
  await leases.adapter.save(bound.capability, revision);
  return handOver(leases, lease, bound, target, request);
}

function assertMayLeave({ documentId, revision, aiRun }: DeckSnapshot, request: SwitchRequest): void {
  if (documentId !== request.expectedDocumentId) throw new Error("Source document identity changed");
  if (revision !== request.expectedRevision) throw new Error("Source document revision changed; read it again");
  if (aiRun.status === "active") throw new Error("Finish the AI run before switching files");
  if (aiRun.status === "rolled_back" && aiRun.acknowledgementRequired) {
    throw new Error("RUN_ROLLED_BACK: acknowledge the rollback with begin_ai_run before switching files");
  }
}

/**
 * Switches to another document. If this fails before the commit, the previous document stays bound. If it fails later,
 * the answer tells the agent to repeat the request.
 */
async function handOver(leases: Leases, lease: Lease, previous: BoundDocument, target: string, request: SwitchRequest) {
  const { copyRequestId, expectedDocumentId, expectedRevision } = request;
  const previousSource = sourceOf(lease);
  const isUndisturbed = () => lease.bound === previous && isLive(leases, lease);
  const progress: {
    prepared?: { opened: OpenedCopy; issued: IssuedCapability };
    admitted?: boolean;
    committed?: { bound: BoundDocument; result: OpenResult };
  } = {};

  const hooks: SwitchHooks = {
    async prepare(candidate) {
      if (candidate.workingPath !== target || !isUndisturbed()) throw new Error("Document switch is stale or expired");
      const issued = await bindCopy(
        leases,
        lease,
        candidate,
        "Prepared document identity changed or invocation expired",
      );
      progress.prepared = { opened: { ...candidate, requestId: copyRequestId }, issued };
    },
    enterCommit() {
      if (!progress.prepared || !isUndisturbed()) {
        throw new Error("Document switch was released before commit; previous document retained");
      }
      progress.admitted = true;
    },
    commit() {
      if (!progress.prepared || !progress.admitted) {
        throw new Error("Host must admit the switch before closing the previous document");
      }
      const { opened, issued } = progress.prepared;
      const { capability, bindingId, documentId, revision } = issued;
      const { surface } = opened;
      const result = { status: "bound", workingPath: target, surface, documentId, revision, reused: false } as const;
      lease.bound = { capability, bindingId, opened, switches: previous.switches, pending: true, changed: true };
      progress.committed = { bound: lease.bound, result };
      notifyActivity(leases, previousSource, opened.sourceAccessToken);
    },
  };

  try {
    const { threadId, workspaceRoot } = lease;
    const context = compact({ threadId, workspaceRoot, expectedDocumentId, expectedRevision });
    const copy = await hostSwitch(leases)(target, context, hooks);
    if (!progress.committed) throw new Error("Host did not commit the document switch");
    const { bound, result } = progress.committed;
    bound.opened = { ...copy, requestId: copyRequestId };
    const { revision } = leases.adapter.read(bound.capability);
    bound.pending = false;
    return { ...result, status: "ready", surface: copy.surface, revision } as const;
  } catch (error) {
    if (!progress.committed) throw error;
    return { ...progress.committed.result, displayError: NOT_READY };
  } finally {
    const spare = progress.committed ? previous.capability : progress.prepared?.issued.capability;
    if (spare) leases.adapter.revoke(spare);
  }
}
