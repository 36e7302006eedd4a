/** Finds out what other programs have done to a document's file while the document is open. */
import { captureDiskStamp, isRewritten, writeObstacle } from "../../../machine/index.ts";
import { PersistenceCoordinatorError } from "../../persistence/index.ts";
import type { DocumentSession } from "../session/records.ts";
import { documentOf, type Workspace } from "../session/workspace.ts";
import { forgetFile } from "./saved-versions.ts";
import { publishPersistenceChanged } from "./status.ts";

/** The state of the file since the document last read or wrote it. */
type FileCondition = "unchanged" | "rewritten" | "missing";

export async function conditionOfFile({ path, diskStamp }: DocumentSession): Promise<FileCondition> {
  // A file that another program has locked is left for the save to report. A drive that doesn't answer, as without the
  // office's network, counts as gone, so that it doesn't hold up a close or a quit.
  const found = await captureDiskStamp(path).catch((error) =>
    writeObstacle(error) === "PERMISSION_DENIED" ? diskStamp : undefined,
  );
  if (!found) return "missing";
  return isRewritten(diskStamp, found) ? "rewritten" : "unchanged";
}

/** The condition that a save in place would find. Changes to a protected source are saved to a file of their own. */
export function fileCondition(workspace: Workspace, accessToken: string): Promise<FileCondition> {
  const document = documentOf(workspace, accessToken);
  // This waits for a save that is under way, whose file the document doesn't know yet.
  return workspace.saveQueue.run(document.documentId, async () =>
    workspace.settings.savePolicy?.isProtectedSource(document.path) ? "unchanged" : conditionOfFile(document),
  );
}

/**
 * Throws if another program has changed the file. Automatic saves call this first, since a save replaces the file
 * without a check.
 */
export function assertUnchangedElsewhere(workspace: Workspace, documentId: string): Promise<void> {
  return workspace.saveQueue.run(documentId, async () => {
    const document = workspace.documentsById.get(documentId);
    if (!document?.state.dirty || workspace.settings.savePolicy?.isProtectedSource(document.path)) return;
    if ((await conditionOfFile(document)) !== "unchanged") throw modifiedElsewhere();
  });
}

/** Marks a document as unsaved if its file is gone: the document is the only copy. */
export async function noticeMissingFile(workspace: Workspace, document: DocumentSession): Promise<void> {
  if (document.state.dirty || !document.persistence || (await conditionOfFile(document)) !== "missing") return;
  forgetFile(document);
  publishPersistenceChanged(workspace, document, document.revision);
}

export function modifiedElsewhere(): PersistenceCoordinatorError {
  return new PersistenceCoordinatorError("EXTERNAL_MODIFICATION", "The source was modified by another program");
}
