/**
 * Runs and compound operations, for which an agent or a page holds a document exclusively. Each ends as one step of the
 * history, or is taken back. While it lasts, it is a cancellable operation of its access.
 */
import { compact, runUnobserved } from "../../../shared/index.ts";
import { invalidRequest } from "../errors.ts";
import type {
  CompoundLease,
  CompoundTerminalReceipt,
  ExclusiveLease,
  MutationReceipt,
  RunCommitReceipt,
  TerminalDecision,
  TerminalDecisionReceipt,
} from "../scheduler/records.ts";
import { assertExpectedRevision, assertWritableOperation } from "../session/admission.ts";
import {
  coordinateDocumentMutation,
  endOperation,
  inTurn,
  newId,
  runWrite,
  startOperation,
} from "../session/operations.ts";
import type { Access, SettledRun } from "../session/records.ts";
import { documentOf, requireAccess, type Workspace } from "../session/workspace.ts";
import { asOwnStep } from "./known-texts.ts";
import { isPersons } from "./mutations.ts";

const RUN_OPERATION = "ai-run:";
const COMPOUND_OPERATION = "compound-operation:";

/**
 * A receipt with the id of the AI snapshot that holds the state before. The id is present if the commit changed the
 * document.
 */
type WithSnapshot<Receipt> = Receipt & { readonly snapshotId?: number };

export function beginExclusiveRun(
  workspace: Workspace,
  ownerToken: string,
  { runId, expectedRevision }: { runId: string; expectedRevision: number },
): Promise<ExclusiveLease> {
  return asWriter(workspace, ownerToken, (access) => {
    if (access.operations.has(RUN_OPERATION + runId)) throw invalidRequest("The AI run id is already active");
    const lease = workspace.scheduler.beginExclusive(access.document, { runId, ownerToken, expectedRevision });
    addRunOperation(workspace, access, RUN_OPERATION + runId, () => cancelRun(workspace, access, runId, "cancel"));
    return lease;
  });
}

export function commitExclusiveRun(
  workspace: Workspace,
  ownerToken: string,
  runId: string,
  expectedRevision?: number,
): Promise<WithSnapshot<RunCommitReceipt>> {
  return asWriter(workspace, ownerToken, (access) => {
    assertExpectedRevision(access.document, expectedRevision);
    const receipt = workspace.scheduler.commitExclusive(access.document, { runId, ownerToken });
    access.settledRun = { runId, status: "committed" };
    return committed(access, RUN_OPERATION + runId, receipt);
  });
}

/** Cancels a run. This needs no admission, so that it works while the access closes or the document quiesces. */
export function cancelExclusiveRun(
  workspace: Workspace,
  ownerToken: string,
  runId: string,
  reason = "cancel",
  expectedRevision?: number,
): Promise<MutationReceipt> {
  return coordinateDocumentMutation(workspace, ownerToken, (access) => {
    assertExpectedRevision(access.document, expectedRevision);
    return cancelRun(workspace, access, runId, reason);
  });
}

/** Tells how a run ended. Only the access's latest run is remembered. */
export function settledExclusiveRun(workspace: Workspace, accessToken: string, runId: string): SettledRun | undefined {
  const { settledRun } = requireAccess(workspace, accessToken);
  return settledRun?.runId === runId ? { ...settledRun } : undefined;
}

/** Resolves when no agent's run holds the document any more: at once, or after the run has been committed or taken back. */
export async function untilRunEnds(workspace: Workspace, accessToken: string): Promise<void> {
  const accesses = [...documentOf(workspace, accessToken).actors.values()];
  const operations = accesses.flatMap((access) => [...access.operations.values()]);
  const runs = operations.filter(({ operationId }) => operationId.startsWith(RUN_OPERATION));
  await Promise.all(runs.map(({ completion }) => completion.promise));
}

export function isHeldByRun(workspace: Workspace, accessToken: string): boolean {
  return workspace.scheduler.isHeldByRun(documentOf(workspace, accessToken));
}

export function ownsExclusiveRun(workspace: Workspace, ownerToken: string, runId: string): boolean {
  return workspace.scheduler.ownsExclusiveRun(documentOf(workspace, ownerToken), { runId, ownerToken });
}

export function beginCompoundOperation(
  workspace: Workspace,
  ownerToken: string,
  { compoundId, expectedRevision }: { compoundId: string; expectedRevision: number },
): Promise<CompoundLease> {
  return asWriter(workspace, ownerToken, (access) => {
    const operationId = COMPOUND_OPERATION + compoundId;
    if (access.operations.has(operationId)) throw invalidRequest("The compound id is already active");
    const lease = workspace.scheduler.beginCompound(access.document, { compoundId, ownerToken, expectedRevision });
    addRunOperation(workspace, access, operationId, () => cancelCompound(workspace, access, compoundId));
    return lease;
  });
}

/** Commits a compound operation. `beforeCommit` runs in the document's turn; if it fails, the operation stays open. */
export function completeCompoundOperation(
  workspace: Workspace,
  ownerToken: string,
  compoundId: string,
  beforeCommit?: () => unknown,
): Promise<WithSnapshot<CompoundTerminalReceipt>> {
  return coordinateDocumentMutation(workspace, ownerToken, async (access) => {
    assertWritableOperation(workspace, access);
    await beforeCommit?.();
    const receipt = workspace.scheduler.commitCompound(access.document, { compoundId, ownerToken });
    return committed(access, COMPOUND_OPERATION + compoundId, receipt);
  });
}

export function recordCompoundTerminalDecision(
  workspace: Workspace,
  ownerToken: string,
  decision: TerminalDecision,
): Promise<TerminalDecisionReceipt> {
  return asWriter(workspace, ownerToken, ({ document }) =>
    workspace.scheduler.recordCompoundTerminalDecision(document, { ...decision, ownerToken }),
  );
}

export function cancelCompoundOperation(
  workspace: Workspace,
  accessToken: string,
  compoundId: string,
  _reason = "cancel",
): Promise<CompoundTerminalReceipt> {
  return coordinateDocumentMutation(workspace, accessToken, (access) => cancelCompound(workspace, access, compoundId));
}

/** Cancels the compound operations of an access whose page is closing, except for those that end by themselves first. */
export async function cancelCompoundsOf(workspace: Workspace, access: Access): Promise<void> {
  const operationIds = [...access.operations.keys()].filter((id) => id.startsWith(`${COMPOUND_OPERATION}compound:`));
  for (const operationId of operationIds) {
    await inTurn(workspace, access, async () => {
      if (!access.operations.has(operationId)) return;
      await cancelCompound(workspace, access, operationId.slice(COMPOUND_OPERATION.length));
    });
  }
}

export function listAiSnapshots(workspace: Workspace, accessToken: string): number[] {
  return documentOf(workspace, accessToken).aiSnapshots.ids();
}

/** Goes back to a snapshot, which is used up by that. The restore itself can be undone. */
export function restoreAiSnapshot(
  workspace: Workspace,
  ownerToken: string,
  { snapshotId, expectedRevision }: { snapshotId: number; expectedRevision: number },
): Promise<MutationReceipt> {
  return runWrite(workspace, ownerToken, {
    operationId: newId(`restore-ai-snapshot:${snapshotId}`),
    run(access) {
      const { document } = access;
      const snapshot = document.aiSnapshots.get(snapshotId);
      if (!snapshot) throw invalidRequest(`AI snapshot ${snapshotId} does not exist`);
      const reason = `ai-snapshot:${snapshotId}`;
      const request = { ownerToken, expectedRevision, snapshot, reason, isPersons: isPersons(access) };
      const receipt = asOwnStep(access, () => workspace.scheduler.restoreSnapshot(document, request));
      document.aiSnapshots.remove(snapshotId);
      return receipt;
    },
  });
}

/**
 * Runs a step in the document's turn and under the mutex, so that no close or quiesce comes between the check and the
 * step.
 */
function asWriter<T>(workspace: Workspace, accessToken: string, step: (access: Access) => T): Promise<T> {
  return coordinateDocumentMutation(workspace, accessToken, () =>
    workspace.mutex.run(() => {
      const access = requireAccess(workspace, accessToken);
      assertWritableOperation(workspace, access);
      return step(access);
    }),
  );
}

async function cancelRun(workspace: Workspace, access: Access, runId: string, reason: string) {
  const run = { runId, ownerToken: access.token };
  const receipt = asOwnStep(access, () => workspace.scheduler.cancelExclusive(access.document, run));
  access.settledRun = { runId, status: "rolled_back", reason };
  await takeBackRun(workspace, access, RUN_OPERATION + runId);
  return receipt;
}

async function cancelCompound(workspace: Workspace, access: Access, compoundId: string) {
  const receipt = workspace.scheduler.cancelCompound(access.document, { compoundId, ownerToken: access.token });
  await takeBackRun(workspace, access, COMPOUND_OPERATION + compoundId);
  return receipt;
}

/**
 * Lists a run as an operation of its access. Aborting it runs `cancel` in the document's turn, even if the access has
 * been closed by then.
 */
function addRunOperation(
  workspace: Workspace,
  access: Access,
  operationId: string,
  cancel: () => Promise<unknown>,
): void {
  const { document } = access;
  const { revision, stateId, state, mutationOwner } = document;
  document.transactionStart = { revision, stateId, state, mutationOwner };
  const { abort } = startOperation(access, operationId, true);
  abort?.signal.addEventListener("abort", () => runUnobserved(() => inTurn(workspace, access, cancel)));
}

function committed<Receipt extends { changed: boolean }>(
  access: Access,
  operationId: string,
  receipt: Receipt,
): WithSnapshot<Receipt> {
  const { document } = access;
  const start = document.transactionStart;
  delete document.transactionStart;
  endOperation(access, operationId);
  const snapshotId = receipt.changed && start ? document.aiSnapshots.register(start.state) : undefined;
  return compact({ ...receipt, snapshotId });
}

/** Takes back a run, and restores the owner of the unsaved changes together with the content. */
function takeBackRun(workspace: Workspace, access: Access, operationId: string): Promise<void> {
  const { document } = access;
  const owner = document.transactionStart?.mutationOwner;
  if (owner === undefined) delete document.mutationOwner;
  else document.mutationOwner = owner;
  delete document.transactionStart;
  return workspace.mutex.run(() => endOperation(access, operationId));
}
