/** The tools for runs, undo and saving. */
import { z } from "zod";
import { errorCode } from "../../../shared/index.ts";
import { ok, okJson, tellingChanges } from "../framework/results.ts";
import { defineTool, revisionSchema, type Tool } from "../framework/tool.ts";

const atRevision = { expectedRevision: revisionSchema };

export const beginAiRunTool = defineTool({
  name: "begin_ai_run",
  kind: "write",
  exclusive: true,
  description:
    "Take the deck exclusively for an edit of several steps. Until commit_ai_run or cancel_ai_run no other agent can edit, undo and redo move within the run, and saving is refused. The person can go on editing by hand: their edit raises the revision, and what you did before it stays even if the run is cancelled. The run times out after 5 minutes unless you set timeoutMs to fit the task; aiRun.deadline in the session-meta is in Unix milliseconds. A run that times out is rolled back: its edits are cancelled, not committed. Then re-read the deck and start again with acknowledgeRollback:true.",
  args: {
    ...atRevision,
    timeoutMs: z
      .int()
      .min(1000)
      .max(30 * 60_000)
      .optional()
      .describe("Milliseconds until the run is rolled back."),
    acknowledgeRollback: z
      .boolean()
      .optional()
      .describe("true once you have re-read the deck after an automatic rollback."),
    force: z.literal(false).optional().describe("Taking over another's run is never permitted."),
  },
  async run(request, call) {
    const { runId, snapshot } = await call.adapter.beginRun(call.capability, request);
    return ok(`ai run begun; runId=${runId}${call.metadata(snapshot)}`);
  },
});

export const commitAiRunTool = defineTool({
  name: "commit_ai_run",
  kind: "write",
  description:
    "End the active AI run and keep its edits, as one undo step. If it changed anything, the answer names a snapshot of the deck before the run. It does not save the file; save_pptx does.",
  args: atRevision,
  async run({ expectedRevision }, call) {
    const { runId, snapshotId, snapshot } = await call.adapter.commitRun(call.capability, expectedRevision);
    const kept = snapshotId === undefined ? "" : `; snapshot id=${snapshotId}`;
    return ok(`ai run committed; runId=${runId}${kept}${call.metadata(snapshot)}`);
  },
});

export const cancelAiRunTool = defineTool({
  name: "cancel_ai_run",
  kind: "write",
  description: "End the active AI run and durably roll back all of its edits.",
  args: atRevision,
  async run({ expectedRevision }, call) {
    const { runId, snapshot } = await call.adapter.cancelRun(call.capability, expectedRevision);
    return ok(`ai run cancelled; runId=${runId}${call.metadata(snapshot)}`);
  },
});

export const listAiSnapshotsTool = defineTool({
  name: "list_ai_snapshots",
  kind: "read",
  description:
    "List the ids of the rollback snapshots, oldest first. Each holds the deck as it was before a committed AI run; only the latest few are kept, for a short time.",
  args: {},
  run(_, call) {
    const { ids, snapshot } = call.adapter.listSnapshots(call.capability);
    return ok((ids.length > 0 ? `snapshots: ${ids.join(", ")}` : "no AI snapshots") + call.metadata(snapshot));
  },
});

export const restoreAiSnapshotTool = defineTool({
  name: "restore_ai_snapshot",
  kind: "write",
  description:
    "Durably put the whole deck back to a snapshot, dropping every edit made since, the user's included. It uses the snapshot up, and can be undone. expectedRevision is required.",
  args: { id: z.int().describe("From list_ai_snapshots or commit_ai_run."), ...atRevision },
  async run({ id, expectedRevision }, call) {
    const { snapshot } = await call.adapter.restoreSnapshot(call.capability, { snapshotId: id, expectedRevision });
    return ok(`restored snapshot ${id}${call.metadata(snapshot)}`);
  },
});

const BEFORE_RUN =
  " of yours. Undo doesn't reach what was done before these edits: change that back by an edit, or the whole deck with restore_ai_snapshot.";

function historyTool(name: "undo" | "redo", description: string): Tool {
  return defineTool({
    name,
    kind: "write",
    description: `${description} expectedRevision is required.`,
    args: atRevision,
    async run({ expectedRevision }, call) {
      try {
        const { snapshot, description } = await call.adapter[name](call.capability, expectedRevision);
        const answer = ok(`${name} ok${description ? `: ${description}` : ""}${call.metadata(snapshot)}`);
        // Outside a run, the agent can't know beforehand whose edits these are.
        return snapshot.aiRun.status === "active" ? answer : tellingChanges(answer);
      } catch (error) {
        if (errorCode(error) !== `${name.toUpperCase()}_EMPTY`) throw error;
        const snapshot = call.readSnapshot();
        const reason = name === "undo" && snapshot.aiRun.status === "active" ? BEFORE_RUN : "";
        return ok(`nothing to ${name}${reason}${call.metadata(snapshot)}`);
      }
    },
  });
}

export const undoTool = historyTool(
  "undo",
  "Undo the latest step: during an AI run your last edit of it, and never more than the run; otherwise the last step of the shared deck, which can be a whole earlier run or an edit of the user's. The answer says what it took back, and what the next undo would: go on only if that was asked for too, and redo what was not. To take back only a part of a step, change that part back by an edit.",
);
export const redoTool = historyTool("redo", "Redo the step that was undone last, during an AI run one of it.");

export const savePptxTool = defineTool({
  name: "save_pptx",
  kind: "write",
  description:
    "Save the deck to disk; no other tool does. Commit any AI run first. A protected input or upload is never overwritten: its first edited save goes to a new output path, which later saves reuse. An existing output is saved in place. Deliver the workingPath and saveReceipt of the answer, not the path that you opened.",
  args: atRevision,
  async run({ expectedRevision }, call) {
    const saved = await call.adapter.save(call.capability, expectedRevision);
    const { sourceRevision, path: workingPath, saveReceipt, savedFileReceipt } = saved;
    const { documentId, revision, stateId, dirty } = call.readSnapshot();
    const state = { documentId, sourceRevision, revision, stateId, dirty, workingPath };
    return okJson({ status: "saved", ...state, saveReceipt, savedFileReceipt });
  },
});
