/** Puts unsaved work where it can be recovered from after a crash, without touching the document's file. */
import { assertAccessActive, assertDocumentAccepting } from "../session/admission.ts";
import { newId, runActorOperation } from "../session/operations.ts";
import { requirePersistence, type Workspace } from "../session/workspace.ts";

/** "deferred": the document is in the middle of something, so ask again. "superseded": it moved on meanwhile. */
export type RecoveryCheckpoint =
  | { readonly kind: "clean" | "deferred" | "superseded" }
  | {
      readonly kind: "checkpointed";
      readonly revision: number;
      readonly stateId: string;
      readonly journalSequence: number;
    };

export function checkpointRecovery(workspace: Workspace, accessToken: string): Promise<RecoveryCheckpoint> {
  return runActorOperation<RecoveryCheckpoint>(workspace, accessToken, {
    operationId: newId("recovery-checkpoint"),
    admit(access) {
      assertAccessActive(access);
      assertDocumentAccepting(workspace, access.document, "a recovery checkpoint");
    },
    async run({ document }) {
      if (!document.state.dirty) return { kind: "clean" };
      const snapshot = workspace.scheduler.captureRecoverySnapshot(document);
      if (!snapshot || document.masterEditLease) return { kind: "deferred" };
      const result = await requirePersistence(document).checkpoint(snapshot);
      return result.kind === "superseded"
        ? result
        : { ...result, revision: snapshot.revision, stateId: snapshot.stateId };
    },
  });
}

const LAST_CHECKPOINT_TRIES = 3;

/** For a process that is about to end: takes every dirty document as it stands, whoever has it and whatever holds it. */
export async function checkpointAllDocuments({ documentsById }: Workspace): Promise<void> {
  const outcomes = await Promise.allSettled(
    [...documentsById.values()].map(async (document) => {
      for (let tries = 0; tries < LAST_CHECKPOINT_TRIES && document.state.dirty; tries++) {
        const { revision, stateId, state } = document;
        const { kind } = await requirePersistence(document).checkpoint({ revision, stateId, state });
        if (kind === "checkpointed") return;
      }
    }),
  );
  for (const outcome of outcomes) if (outcome.status === "rejected") throw outcome.reason;
}
