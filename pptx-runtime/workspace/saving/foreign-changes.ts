/** A save replaces its file whatever that holds by now, so whoever saves unasked looks first. */
import { captureDiskStamp, isRewritten, unlessMissing } from "../../host-services/index.ts";
import { PersistenceCoordinatorError } from "../../persistence/index.ts";
import type { Workspace } from "../session/workspace.ts";

/** Fails when a save would replace what another program has written. */
export function assertUnchangedElsewhere(workspace: Workspace, documentId: string): Promise<void> {
  // Behind a save that is under way, whose file the document doesn't know yet.
  return workspace.saveQueue.run(documentId, async () => {
    const document = workspace.documentsById.get(documentId);
    if (!document?.state.dirty || workspace.settings.savePolicy?.isProtectedSource(document.path)) return;
    const found = await unlessMissing(captureDiskStamp(document.path));
    if (found && isRewritten(document.diskStamp, found))
      throw new PersistenceCoordinatorError("EXTERNAL_MODIFICATION", "The source was modified by another program");
  });
}
