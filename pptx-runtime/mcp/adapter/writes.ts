/** Writes changes of agents. Each write names the revision on which it is based, and is refused if that is outdated. */
import { compact } from "../../../shared/index.ts";
import type { EditScript, OpRecord, TxnIsolation } from "../../ops/index.ts";
import {
  type BatchReceipt,
  type ExpectedRevision,
  type MutationReceipt,
  type SaveStatus,
  SlidesWorkspaceError,
  staleRevisionMessage,
} from "../../workspace/index.ts";
import { LiveMcpSessionError } from "../errors.ts";
import { recordMutationReceipt, recordOperationReceipt } from "../mutation-receipt.ts";
import { authorize } from "./authorize.ts";
import { whileEditing } from "./editing-indicator.ts";
import { snapshotOf } from "./reads.ts";
import type { Adapter, Binding, DeckSnapshot } from "./records.ts";
import { assertRollbackAcknowledged } from "./run-state.ts";

export interface Written<Receipt = BatchReceipt> {
  readonly mutation: Receipt;
  readonly snapshot: DeckSnapshot;
}

interface SteppedBack extends Written<MutationReceipt> {
  /** What was undone or redone, and what would be next. Absent if somebody has edited the deck since. */
  readonly description?: string;
}

/** The required revision of a page. It replaces that of the whole document. */
export interface PagePrecondition {
  readonly slideId: string;
  readonly expectedSlideRevision: number;
}

export interface MutateRequest {
  readonly commands: readonly OpRecord[];
  /** The expected revision. Without one, the batch is applied to whichever revision is current when its turn comes. */
  readonly expectedRevision?: number;
  readonly page?: PagePrecondition;
  readonly isolation?: TxnIsolation;
  readonly dryRun?: boolean;
  /** Whether this step is undone together with the previous one. */
  readonly continuesLastStep?: boolean;
}

export async function mutate(adapter: Adapter, capability: string, request: MutateRequest): Promise<Written> {
  const { commands, page, isolation, dryRun, continuesLastStep } = request;
  const binding = admitWrite(adapter, capability, request.expectedRevision ?? 0);
  // The id is read before the wait: a write that was sent for a run must not be applied after the run was rolled back.
  const runId = binding.activeRun?.runId;
  if (page) {
    await adapter.beforePage?.(binding.documentId, page.slideId);
    assertRollbackAcknowledged(binding);
  }
  const expectedRevision = orCurrentRevision(adapter, binding, request.expectedRevision);
  const batch = compact({ commands, isolation, dryRun, continuesLastStep, expectedRevision, runId });
  const write = () => adapter.workspace.mutateBatch(binding.accessToken, page ? { ...batch, ...page } : batch);
  const mutation = await (dryRun ? write() : whileEditing(adapter, binding, write));
  recordMutationReceipt(mutation);
  return { mutation, snapshot: snapshotOf(adapter, binding, mutation.committedSnapshot) };
}

export function mutateScript(
  adapter: Adapter,
  capability: string,
  { script, expectedRevision }: { script: EditScript; expectedRevision?: number },
): Promise<Written> {
  return written(adapter, capability, expectedRevision ?? 0, (binding) =>
    adapter.workspace.mutateEditScript(binding.accessToken, {
      script,
      expectedRevision: orCurrentRevision(adapter, binding, expectedRevision),
      runId: binding.activeRun?.runId,
    }),
  );
}

export function undo(adapter: Adapter, capability: string, expected: number): Promise<SteppedBack> {
  return undoOrRedo(adapter, capability, expected, "undo");
}

export function redo(adapter: Adapter, capability: string, expected: number): Promise<SteppedBack> {
  return undoOrRedo(adapter, capability, expected, "redo");
}

async function undoOrRedo(
  adapter: Adapter,
  capability: string,
  expected: number,
  direction: "undo" | "redo",
): Promise<SteppedBack> {
  let description: string | undefined;
  const result = await written(adapter, capability, expected, async ({ accessToken, activeRun }) => {
    const runId = activeRun?.runId;
    const receipt = await adapter.workspace[direction](accessToken, expected, runId);
    const { revisionAfter: revision } = receipt;
    description = adapter.workspace.describeLastStep(accessToken, { direction, revision, runId });
    return receipt;
  });
  return compact({ ...result, description });
}

export function restoreSnapshot(
  adapter: Adapter,
  capability: string,
  request: { snapshotId: number; expectedRevision: number },
): Promise<Written<MutationReceipt>> {
  return written(adapter, capability, request.expectedRevision, ({ accessToken }) =>
    adapter.workspace.restoreAiSnapshot(accessToken, request),
  );
}

/** Saves the document. The editors' pending edits are committed first, so that all of them are included. */
export async function save(adapter: Adapter, capability: string, expectedRevision: number): Promise<SaveStatus> {
  const binding = admitWrite(adapter, capability, expectedRevision);
  const { documentId, accessToken } = binding;
  try {
    await adapter.beforeSave?.(documentId);
  } catch (error) {
    // If the document is being closed, the editors' errors aren't helpful, so that reason is reported instead.
    adapter.workspace.assertSavable(accessToken);
    throw error;
  }
  assertCurrentRevision(adapter, binding, expectedRevision);
  const saved = await whileEditing(adapter, binding, () => adapter.workspace.save(accessToken, expectedRevision));
  const { revision: revisionAfter, stateId, sourceRevision, dirty } = saved;
  const outcome = { sourceRevision, dirty };
  recordOperationReceipt({ documentId, revisionAfter, stateId, operation: "save_pptx", outcome });
  return saved;
}

export function assertRevisionForm(revision: number): void {
  if (Number.isSafeInteger(revision) && revision >= 0) return;
  const message = "A non-negative expectedRevision is required for native PPT mutations";
  throw new LiveMcpSessionError("EXPECTED_REVISION_REQUIRED", message);
}

export function assertCurrentRevision({ workspace }: Adapter, { accessToken }: Binding, expected: number): void {
  const { revision } = workspace.documentMetrics(accessToken);
  if (revision !== expected) throw new SlidesWorkspaceError("STALE_REVISION", staleRevisionMessage(expected, revision));
}

function admitWrite(adapter: Adapter, capability: string, expectedRevision: number): Binding {
  assertRevisionForm(expectedRevision);
  const binding = authorize(adapter, capability);
  assertRollbackAcknowledged(binding);
  return binding;
}

function orCurrentRevision({ workspace }: Adapter, { accessToken }: Binding, expected?: number): ExpectedRevision {
  return expected ?? (() => workspace.documentMetrics(accessToken).revision);
}

async function written<Receipt extends MutationReceipt>(
  adapter: Adapter,
  capability: string,
  expectedRevision: number,
  write: (binding: Binding) => Promise<Receipt>,
): Promise<Written<Receipt>> {
  const binding = admitWrite(adapter, capability, expectedRevision);
  const mutation = await whileEditing(adapter, binding, () => write(binding));
  recordMutationReceipt(mutation);
  return { mutation, snapshot: snapshotOf(adapter, binding) };
}
