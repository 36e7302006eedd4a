/** Saves and discards without the recovery store. The file is still replaced in a single step. */
import { randomUUID } from "node:crypto";
import {
  type CommitOptions,
  captureDiskStamp,
  FileReplaceGuard,
  type ReplaceTarget,
  sha256OfFile,
  unlessMissing,
} from "../../../machine/index.ts";
import { type DocumentState, newStateId } from "../document-state.ts";
import type { DiscardResult, PersistentDocument, SaveResult, SaveSnapshot } from "../port.ts";
import { serializePptx } from "./checkpoint-blob.ts";
import { publishSave } from "./save-attempt.ts";

/** Writes the file. Returns a function that updates the document. */
export async function writeUnjournaled(snapshot: SaveSnapshot, target: ReplaceTarget, options?: CommitOptions) {
  const serialized = await serializePptx(snapshot.state);
  const guard = new FileReplaceGuard();
  const prepared = await guard.prepareStream({ ...target, createStream: () => serialized.blob.chunks });
  const { diskStamp } = await guard.commit(prepared, options);
  const source = { sourceRevision: snapshot.revision, sourceStateId: snapshot.stateId };
  const save = { saveId: `save:${randomUUID()}`, ...source, ...serialized };
  return (document: PersistentDocument): SaveResult => publishSave(document, save, diskStamp, false);
}

/**
 * The target after a failed attempt with the journal. It may have replaced the file already, which can then be
 * overwritten.
 */
export async function targetAfterAttempt(
  target: ReplaceTarget,
  outputHash: string | undefined,
): Promise<ReplaceTarget> {
  const { targetPath } = target;
  return outputHash && (await unlessMissing(sha256OfFile(targetPath))) === outputHash
    ? { targetPath, expectedStamp: await captureDiskStamp(targetPath) }
    : target;
}

export function nextDiscard({ revision }: PersistentDocument, stateIdFor = newStateId): DiscardResult {
  return { revisionBefore: revision, revisionAfter: revision + 1, stateId: stateIdFor(revision + 1) };
}

export function applyDiscard(document: PersistentDocument, restored: DocumentState, discard: DiscardResult) {
  document.state = restored;
  document.revision = discard.revisionAfter;
  document.stateId = discard.stateId;
  document.undoStack.length = 0;
  document.redoStack.length = 0;
  return discard;
}
