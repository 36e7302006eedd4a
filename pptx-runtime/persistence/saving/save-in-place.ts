import { FileReplaceError, PersistenceCoordinatorError } from "../errors.ts";
import type { PersistentDocument, SaveResult } from "../port.ts";
import { type PreparedSave, SaveAttempt, type SaveServices } from "./save-attempt.ts";

/** Replaces the document's file even if another program changed it; only a file that has disappeared stops it. */
export async function saveInPlace(
  services: SaveServices,
  document: PersistentDocument,
  save: PreparedSave,
): Promise<SaveResult> {
  const destination = { targetPath: document.path, expectedStamp: document.diskStamp };
  const attempt = new SaveAttempt(services, document, save, destination);
  try {
    await attempt.recordIntent();
    return attempt.publish(await attempt.replaceFile({ onExternalModification: "overwrite" }));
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
