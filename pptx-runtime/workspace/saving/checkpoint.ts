/** Puts unsaved work where it can be recovered from after a crash, without touching the document's file. */
import type { RecoverySnapshot } from "../../persistence/index.ts";
import { assertAccessActive, assertDocumentAccepting } from "../session/admission.ts";
import { newId, runActorOperation } from "../session/operations.ts";
import type { DocumentSession } from "../session/records.ts";
import { documentOf, requirePersistence, type Workspace } from "../session/workspace.ts";
import { settledVersion } from "./status.ts";

/** "superseded": the document moved on meanwhile. */
export type RecoveryCheckpoint =
  | { readonly kind: "clean" | "superseded" }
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
      // Work that may yet be taken back is not recovered, but what a person had done before it must not wait for that.
      const snapshot = settledVersion(document);
      if (!snapshot.state.dirty) return { kind: "clean" };
      const result = await requirePersistence(document).checkpoint(snapshot);
      return result.kind === "superseded"
        ? result
        : { ...result, revision: snapshot.revision, stateId: snapshot.stateId };
    },
  });
}

/** What a checkpoint would store now. */
export function recoveryStatus(workspace: Workspace, accessToken: string) {
  const document = documentOf(workspace, accessToken);
  const { revision, state } = settledVersion(document);
  return { documentId: document.documentId, revision, dirty: state.dirty };
}

const CHECKPOINT_TRIES = 3;

/** For a process that is about to end: takes every dirty document as it stands, whoever has it and whatever holds it. */
export function checkpointAllDocuments(workspace: Workspace): Promise<void> {
  return checkpointEach(workspace, ({ revision, stateId, state }) => ({ revision, stateId, state }));
}

/** What could be recovered of every document, of those that are closing or frozen too. */
export function checkpointSettledDocuments(workspace: Workspace): Promise<void> {
  return checkpointEach(workspace, settledVersion);
}

async function checkpointEach(
  { documentsById }: Workspace,
  versionFor: (document: DocumentSession) => RecoverySnapshot,
): Promise<void> {
  const outcomes = await Promise.allSettled(
    Array.from(documentsById.values(), async (document) => {
      for (let tries = 0; tries < CHECKPOINT_TRIES; tries++) {
        const snapshot = versionFor(document);
        if (!snapshot.state.dirty) return;
        const { kind } = await requirePersistence(document).checkpoint(snapshot);
        if (kind === "checkpointed") return;
      }
    }),
  );
  for (const outcome of outcomes) if (outcome.status === "rejected") throw outcome.reason;
}
