import { stat } from "node:fs/promises";
import type { CommitOptions, ReplaceTarget } from "../../../machine/index.ts";
import { FileReplaceError, unlessMissing } from "../../../machine/index.ts";
import { PersistenceCoordinatorError } from "../errors.ts";
import type { PersistentDocument, SaveResult, SaveSnapshot } from "../port.ts";
import { type PreparedSave, SaveAttempt, type SaveServices } from "./save-attempt.ts";

/** The document's own file. It must still exist, unless the save is meant to restore it. */
export async function placeOf(
  { path: targetPath, diskStamp: expectedStamp }: PersistentDocument,
  { whateverIsThere }: SaveSnapshot,
): Promise<ReplaceTarget> {
  const isGone = whateverIsThere && !(await unlessMissing(stat(targetPath)));
  return isGone ? { targetPath } : { targetPath, expectedStamp };
}

export function commitOptionsOf({ ifUnchanged }: SaveSnapshot): CommitOptions {
  return { onExternalModification: ifUnchanged ? "overwrite-unless-rewritten" : "overwrite" };
}

/**
 * Saves to the document's own file. By default, it is replaced even if another program has changed it, but not if it is
 * missing.
 */
export async function saveInPlace(
  services: SaveServices,
  document: PersistentDocument,
  save: PreparedSave,
  destination: ReplaceTarget,
  options: CommitOptions,
): Promise<SaveResult> {
  const attempt = new SaveAttempt(services, document, save, destination);
  try {
    await attempt.recordIntent();
    return attempt.publish(await attempt.replaceFile(options));
  } catch (failure) {
    if (attempt.committedStamp) return attempt.publish(attempt.committedStamp);
    if (attempt.mayHaveReplacedFile(failure)) {
      document.persistenceHealth = "commit-uncertain";
      return attempt.publish(await attempt.settleOrQuarantine(() => attempt.confirmOutput()));
    }
    await attempt.discardReplacement();
    await attempt.recordAbort(failure);
    throw asSafeFailure(failure);
  }
}

function asSafeFailure(cause: unknown): PersistenceCoordinatorError {
  if (cause instanceof PersistenceCoordinatorError) return cause;
  if (cause instanceof FileReplaceError && cause.code === "EXTERNAL_MODIFICATION") {
    const message = "The source was modified by another program";
    return new PersistenceCoordinatorError("EXTERNAL_MODIFICATION", message, { cause });
  }
  return new PersistenceCoordinatorError("PERSISTENCE_FAILED", "Save failed safely", { cause });
}
