/** Puts unsaved work where it can be recovered from after a crash, without touching the document's file. */
import { assertAccessActive, assertDocumentAccepting } from "../session/admission.ts";
import { newId, runActorOperation } from "../session/operations.ts";
import type { DocumentSession } from "../session/records.ts";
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

const CHECKPOINT_TRIES = 3;

/** For a process that is about to end: takes every dirty document as it stands, whoever has it and whatever holds it. */
export function checkpointAllDocuments({ documentsById }: Workspace): Promise<void> {
  return checkpointEach([...documentsById.values()]);
}

/** Those that are closing or frozen too, but none in the middle of something that may yet be taken back. */
export function checkpointSettledDocuments({ documentsById, scheduler }: Workspace): Promise<void> {
  const isSettled = (document: DocumentSession) =>
    scheduler.captureRecoverySnapshot(document) && !document.masterEditLease;
  return checkpointEach([...documentsById.values()].filter(isSettled));
}

async function checkpointEach(documents: readonly DocumentSession[]): Promise<void> {
  const outcomes = await Promise.allSettled(
    documents.map(async (document) => {
      for (let tries = 0; tries < CHECKPOINT_TRIES && document.state.dirty; tries++) {
        const { revision, stateId, state } = document;
        const { kind } = await requirePersistence(document).checkpoint({ revision, stateId, state });
        if (kind === "checkpointed") return;
      }
    }),
  );
  for (const outcome of outcomes) if (outcome.status === "rejected") throw outcome.reason;
}
