/**
 * Saves documents. The version to write is determined in the document's turn, and written afterwards, so that editing
 * can continue. A close waits for the save queue during its own turn, so nothing in that queue may wait for a turn.
 */
import type { SaveAsTarget } from "../../../machine/index.ts";
import { chunksOf, sha256InTurns } from "../../../ooxml/index.ts";
import { assertExpectedRevision, assertSaveOperation } from "../session/admission.ts";
import { inTurn, newId, runActorOperation } from "../session/operations.ts";
import type { Access } from "../session/records.ts";
import { requireAccess, requirePersistence, saveOwnerOf, type Workspace } from "../session/workspace.ts";
import { conditionOfFile, modifiedElsewhere } from "./file-condition.ts";
import { withSaveAsTarget } from "./save-as.ts";
import { forgetFile, isOnDisk } from "./saved-versions.ts";
import {
  type CapturedSave,
  captureSave,
  publishPersistenceStatus,
  type SaveStatus,
  settledVersion,
  statusOfKnownContent,
} from "./status.ts";

export interface SaveOptions {
  /**
   * The person has decided to save in any case: another program's version is replaced, and a missing file is written
   * again.
   */
  readonly whateverIsThere?: boolean;
  /** The save fails if another program has written the file. Set for automatic saves. */
  readonly ifUnchanged?: boolean;
  /**
   * Saves even during an agent's run, without the changes that the run may yet take back. Otherwise the save is
   * refused.
   */
  readonly besideRun?: boolean;
}

/** Throws if a save would fail at this moment. */
export function assertSavable(workspace: Workspace, accessToken: string): void {
  assertSaveOperation(workspace, requireAccess(workspace, accessToken));
}

export function save(
  workspace: Workspace,
  accessToken: string,
  expectedRevision?: number,
  options?: SaveOptions,
): Promise<SaveStatus> {
  return runActorOperation(workspace, accessToken, {
    operationId: newId("save"),
    admit: (access) => assertSaveOperation(workspace, access, options?.besideRun),
    run: (access) =>
      enqueueInTurn(workspace, access, (captured) => saveCaptured(workspace, captured, access.actor.actorId, options), {
        expectedRevision,
        besideRun: options?.besideRun,
      }),
  });
}

/** Saves to another file. It takes over the target's lock, even if it fails. */
export function saveAs(
  workspace: Workspace,
  accessToken: string,
  target: SaveAsTarget,
  { besideRun }: Pick<SaveOptions, "besideRun"> = {},
): Promise<SaveStatus> {
  return withSaveAsTarget(workspace, target, (saveToTarget) =>
    runActorOperation(workspace, accessToken, {
      operationId: newId("save-as"),
      admit: (access) => assertSaveOperation(workspace, access, besideRun),
      run: (access) =>
        enqueueInTurn(
          workspace,
          access,
          (captured) => workspace.saveQueue.run(access.document.documentId, () => saveToTarget(captured)),
          { besideRun },
        ),
    }),
  );
}

/**
 * Queues a save. `enqueue` is called within the document's turn, or a discard in the next turn would enter the save
 * queue first.
 */
async function enqueueInTurn(
  workspace: Workspace,
  access: Access,
  enqueue: (captured: CapturedSave) => Promise<SaveStatus>,
  { expectedRevision, besideRun }: { expectedRevision?: number | undefined; besideRun?: boolean | undefined },
): Promise<SaveStatus> {
  const { document } = access;
  const { writing } = await inTurn(workspace, access, () => {
    assertSaveOperation(workspace, access, besideRun);
    assertExpectedRevision(document, expectedRevision);
    // The promise is wrapped in an object, so that the turn ends without waiting for it.
    return { writing: enqueue(captureSave(document, saveOwnerOf(access), settledVersion(document))) };
  });
  return writing;
}

/**
 * Writes a captured version. Changes to a protected source are written to a new file, which is leased in the name of
 * `actorId`.
 */
export function saveCaptured(
  workspace: Workspace,
  captured: CapturedSave,
  actorId?: string,
  { whateverIsThere = false, ifUnchanged = false }: SaveOptions = {},
): Promise<SaveStatus> {
  const { document, snapshot } = captured;
  const { savePolicy } = workspace.settings;
  return workspace.saveQueue.run(document.documentId, async () => {
    const port = requirePersistence(document);
    if (isOnDisk(document, snapshot.state) && document.persistenceHealth === "healthy") {
      if ((await conditionOfFile(document)) === "unchanged") return reportFileAsItIs(workspace, captured);
      // A document without changes of its own has no reason to replace a file that another program has written or
      // removed.
      if (!whateverIsThere) throw modifiedElsewhere();
      forgetFile(document);
    }
    if (savePolicy?.isProtectedSource(document.path) && !isOnDisk(document, snapshot.state)) {
      const [firstAccess] = document.actors.values();
      const lessee = actorId ?? firstAccess?.actor.actorId ?? "workspace-lifecycle";
      const target = await savePolicy.reserveTarget(document.path, lessee);
      return withSaveAsTarget(workspace, target, (saveToTarget) => saveToTarget(captured));
    }
    const saved = await port.save({ ...snapshot, whateverIsThere, ifUnchanged });
    return publishPersistenceStatus(workspace, captured, saved);
  });
}

async function reportFileAsItIs({ settings }: Workspace, captured: CapturedSave): Promise<SaveStatus> {
  const { path, identity } = captured.document;
  const { bytes, diskStamp } = await settings.source.readVerified(path, identity);
  const sourceRevision = captured.snapshot.revision;
  const outputHash = await sha256InTurns(chunksOf(bytes));
  return statusOfKnownContent(captured, { sourceRevision, outputHash, diskStamp, recovered: false });
}
