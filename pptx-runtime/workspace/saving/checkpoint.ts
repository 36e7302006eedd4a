/** Stores unsaved work for recovery after a crash, without touching the document's file. */
import type { RecoverySnapshot } from "../../persistence/index.ts";
import { assertAccessActive, assertDocumentAccepting } from "../session/admission.ts";
import { newId, runActorOperation } from "../session/operations.ts";
import type { DocumentSession } from "../session/records.ts";
import { documentOf, requirePersistence, type Workspace } from "../session/workspace.ts";
import { settledVersion } from "./status.ts";

/** "superseded" means that the document has changed meanwhile. */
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
      const snapshot = versionToRecover(workspace, document);
      if (!snapshot.state.dirty) return { kind: "clean" };
      const result = await requirePersistence(document).checkpoint(snapshot);
      return result.kind === "superseded"
        ? result
        : { ...result, revision: snapshot.revision, stateId: snapshot.stateId };
    },
  });
}

/**
 * The version that should survive a crash. An agent's run may last for minutes, and what it has done by then is in its
 * conversation. A compound operation is left out, since it ends soon and may be taken back.
 */
function versionToRecover({ scheduler }: Workspace, document: DocumentSession): RecoverySnapshot {
  return scheduler.isHeldByRun(document) ? presentVersion(document) : settledVersion(document);
}

function presentVersion({ revision, stateId, state }: DocumentSession): RecoverySnapshot {
  return { revision, stateId, state };
}

/** The version that a checkpoint would store now. */
export function recoveryStatus(workspace: Workspace, accessToken: string) {
  const document = documentOf(workspace, accessToken);
  const { revision, state } = versionToRecover(workspace, document);
  return { documentId: document.documentId, revision, dirty: state.dirty };
}

const CHECKPOINT_TRIES = 3;

/**
 * Stores every unsaved document in its present state, including that of compound operations. Called when the process
 * is about to end.
 */
export function checkpointAllDocuments(workspace: Workspace): Promise<void> {
  return checkpointEach(workspace, presentVersion);
}

/** Stores every document as a regular checkpoint does, including those that are closing or frozen. */
export function checkpointSettledDocuments(workspace: Workspace): Promise<void> {
  return checkpointEach(workspace, (document) => versionToRecover(workspace, document));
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
