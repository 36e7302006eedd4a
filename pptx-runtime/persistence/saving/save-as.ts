import type { DiskStamp, SaveAsTarget } from "../../../machine/index.ts";
import { PersistenceCoordinatorError } from "../errors.ts";
import type { PersistentDocument, SaveResult } from "../port.ts";
import type { RecoveryManifest } from "../recovery/store/manifest.ts";
import { type PreparedSave, SaveAttempt, type SaveServices } from "./save-attempt.ts";

/**
 * Writes the document to another file, and moves its path, key, lease and recovery data there. Until this is finished,
 * the manifest has both keys, so that a recovery after a crash locks both files.
 */
export async function saveAndRekey(
  services: SaveServices,
  document: PersistentDocument,
  save: PreparedSave,
  target: SaveAsTarget,
): Promise<SaveResult> {
  const attempt = new SaveAttempt(services, document, save, target);
  try {
    await attempt.recordIntent();
    await beginRekey(attempt, target);
    return await finishRekey(attempt, target, await attempt.replaceFile());
  } catch (failure) {
    if (attempt.mayHaveReplacedFile(failure)) {
      return attempt.settleOrQuarantine(async () =>
        finishRekey(attempt, target, attempt.committedStamp ?? (await attempt.confirmOutput())),
      );
    }
    await attempt.discardReplacement();
    await attempt.settleOrQuarantine(() => abortRekey(attempt, target, failure));
    throw new PersistenceCoordinatorError("PERSISTENCE_FAILED", "Save As failed safely", { cause: failure });
  }
}

async function beginRekey(attempt: SaveAttempt, target: SaveAsTarget): Promise<void> {
  const keys = oldAndNewKeys(attempt, target);
  await attempt.append({ kind: "path-rekey-pending", ...keys });
  await attempt.step("after-path-rekey-pending-record");
  const pendingRekey = { ...keys, saveId: attempt.save.saveId };
  await attempt.services.recovery.updateManifest((manifest) => ({ ...manifest, pendingRekey }));
  await attempt.step("after-pending-manifest");
}

/** Completes the move. It can be repeated after a failure, and then skips the finished steps. */
async function finishRekey(attempt: SaveAttempt, target: SaveAsTarget, diskStamp: DiskStamp): Promise<SaveResult> {
  const { document, save } = attempt;
  const { recovery, ownership } = attempt.services;
  const { manifest, records } = await recovery.scan();

  if (!isBoundTo(manifest, target.targetKey)) {
    const binding = { kind: "bound", canonicalPathKey: target.targetKey } as const;
    await recovery.updateManifest((current) => ({ ...withoutPendingRekey(current), binding }));
  }
  await attempt.step("after-manifest-switch");
  if (!records.some(({ kind, saveId }) => kind === "path-rekey-committed" && saveId === save.saveId)) {
    await attempt.append({ kind: "path-rekey-committed", ...oldAndNewKeys(attempt, target) });
  }
  await attempt.step("after-path-rekey-committed");
  await attempt.step("before-ownership-transfer");

  document.ownershipLease = await ownership.commitRekey(document.ownershipLease, target.targetLease);
  document.path = target.targetPath;
  document.canonicalPathKey = target.targetKey;
  return attempt.publish(diskStamp);
}

async function abortRekey(attempt: SaveAttempt, target: SaveAsTarget, failure: unknown): Promise<void> {
  await attempt.append({ kind: "path-rekey-aborted", ...oldAndNewKeys(attempt, target) });
  await attempt.recordAbort(failure);
  await attempt.services.recovery.updateManifest(withoutPendingRekey);
  await attempt.services.ownership.release(target.targetLease);
}

function oldAndNewKeys({ document }: SaveAttempt, { targetKey }: SaveAsTarget): { oldKey: string; newKey: string } {
  return { oldKey: document.canonicalPathKey, newKey: targetKey };
}

function isBoundTo({ binding, pendingRekey }: RecoveryManifest, key: string): boolean {
  return binding.kind === "bound" && binding.canonicalPathKey === key && !pendingRekey;
}

function withoutPendingRekey({ pendingRekey: _, ...manifest }: RecoveryManifest): RecoveryManifest {
  return manifest;
}
