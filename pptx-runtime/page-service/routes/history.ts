/** The methods for transactions, undo and redo, and saving. */
import { compact } from "../../../shared/index.ts";
import type { MutationReceipt } from "../../workspace/index.ts";
import type { Call, Routes } from "../call.ts";
import { allSlides, metricsOf } from "../document.ts";
import { batchOf, describeTransaction } from "../transactions.ts";

async function moveInHistory(call: Call, step: (accessToken: string, revision: number) => Promise<MutationReceipt>) {
  const { kind } = await step(call.accessToken, call.context?.expectedRevision ?? metricsOf(call).revision);
  return kind === "no-change" ? null : allSlides(call);
}

export const HISTORY_ROUTES = {
  async applyTxn(call, txn) {
    const expectedRevision = () => metricsOf(call).revision;
    const request = compact({ ...batchOf(txn), expectedRevision, shown: call.shown });
    const result = describeTransaction((await call.workspace.mutateBatch(call.accessToken, request)).transaction);
    return result.applied ? { ...result, slides: allSlides(call) } : result;
  },

  undo: (call) => moveInHistory(call, call.workspace.undo),
  redo: (call) => moveInHistory(call, call.workspace.redo),
  aiSnapshotRestore: (call, snapshotId) =>
    moveInHistory(call, (accessToken, expectedRevision) =>
      call.workspace.restoreAiSnapshot(accessToken, { snapshotId, expectedRevision }),
    ),

  beginHistoryBatch: ({ historyBatches, accessToken }) => historyBatches.begin(accessToken),
  endHistoryBatch: async ({ historyBatches, accessToken }) =>
    (await historyBatches.end(accessToken))?.snapshotId ?? null,

  async save({ workspace, accessToken }) {
    const { sourceRevision, revision, stateId, dirty } = await workspace.save(accessToken);
    return { ok: true as const, sourceRevision, revision, stateId, dirty };
  },
} satisfies Partial<Routes>;
