/**
 * A save takes its version in the document's turn and writes it outside, so editing goes on meanwhile. It joins the
 * save queue with that version in hand: a close decision waits for the queue from inside its turn, so nothing in the
 * queue may wait for a turn.
 */
import { type SaveAsTarget, sha256 } from "../../host-services/index.ts";
import { assertExpectedRevision, assertSaveOperation } from "../session/admission.ts";
import { inTurn, newId, runActorOperation } from "../session/operations.ts";
import type { Access } from "../session/records.ts";
import { requirePersistence, saveOwnerOf, type Workspace } from "../session/workspace.ts";
import { withSaveAsTarget } from "./save-as.ts";
import { isOnDisk } from "./saved-versions.ts";
import {
  type CapturedSave,
  captureSave,
  publishPersistenceStatus,
  type SaveStatus,
  statusOfKnownContent,
} from "./status.ts";

export function save(workspace: Workspace, accessToken: string, expectedRevision?: number): Promise<SaveStatus> {
  return runActorOperation(workspace, accessToken, {
    operationId: newId("save"),
    admit: (access) => assertSaveOperation(workspace, access),
    run: (access) =>
      enqueueInTurn(
        workspace,
        access,
        (captured) => saveCaptured(workspace, captured, access.actor.actorId),
        expectedRevision,
      ),
  });
}

/** Takes over the target's lease, whatever the outcome. */
export function saveAs(workspace: Workspace, accessToken: string, target: SaveAsTarget): Promise<SaveStatus> {
  return withSaveAsTarget(workspace, target, (saveToTarget) =>
    runActorOperation(workspace, accessToken, {
      operationId: newId("save-as"),
      admit: (access) => assertSaveOperation(workspace, access),
      run: (access) =>
        enqueueInTurn(workspace, access, (captured) =>
          workspace.saveQueue.run(access.document.documentId, () => saveToTarget(captured)),
        ),
    }),
  );
}

/** `enqueue` is called within the turn, or a discard in the next turn would get into the save queue first. */
async function enqueueInTurn(
  workspace: Workspace,
  access: Access,
  enqueue: (captured: CapturedSave) => Promise<SaveStatus>,
  expectedRevision?: number,
): Promise<SaveStatus> {
  const { writing } = await inTurn(workspace, access, () => {
    assertSaveOperation(workspace, access);
    assertExpectedRevision(access.document, expectedRevision);
    // Wrapped, so that the turn ends without waiting for it.
    return { writing: enqueue(captureSave(access.document, saveOwnerOf(access))) };
  });
  return writing;
}

/** The changes to a protected source go to a new output file, which is leased in the name of `actorId`. */
export function saveCaptured(workspace: Workspace, captured: CapturedSave, actorId?: string): Promise<SaveStatus> {
  const { document, snapshot } = captured;
  const { savePolicy } = workspace.settings;
  return workspace.saveQueue.run(document.documentId, async () => {
    const port = requirePersistence(document);
    const isNewContent = !isOnDisk(document, snapshot.state);
    if (!isNewContent && document.persistenceHealth === "healthy") return reportFileAsItIs(workspace, captured);
    if (isNewContent && savePolicy?.isProtectedSource(document.path)) {
      const [firstAccess] = document.actors.values();
      const lessee = actorId ?? firstAccess?.actor.actorId ?? "workspace-lifecycle";
      const target = await savePolicy.reserveTarget(document.path, lessee);
      return withSaveAsTarget(workspace, target, (saveToTarget) => saveToTarget(captured));
    }
    return publishPersistenceStatus(workspace, captured, await port.save(snapshot));
  });
}

async function reportFileAsItIs({ settings }: Workspace, captured: CapturedSave): Promise<SaveStatus> {
  const { path, identity } = captured.document;
  const { bytes, diskStamp } = await settings.source.readVerified(path, identity);
  const sourceRevision = captured.snapshot.revision;
  return statusOfKnownContent(captured, { sourceRevision, outputHash: sha256(bytes), diskStamp, recovered: false });
}
