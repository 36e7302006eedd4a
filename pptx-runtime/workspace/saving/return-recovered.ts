/** Brings unsaved work of an earlier run back into its document. */

import { type DiskStamp, isRewritten } from "../../../machine/index.ts";
import { openPptx } from "../../file/index.ts";
import { newId, runWrite } from "../session/operations.ts";
import type { Workspace } from "../session/workspace.ts";

interface RecoveredWork {
  /** A complete presentation file. */
  readonly bytes: Uint8Array;
  /** The stamp of the file that the work was done on, if known. */
  readonly diskStamp?: DiskStamp | undefined;
}

/**
 * Applies the recovered work as one step that can be undone. The document is unsaved again, and the version of another
 * program is only replaced if the person agrees.
 */
export async function returnRecoveredWork(
  workspace: Workspace,
  ownerToken: string,
  { bytes, diskStamp }: RecoveredWork,
): Promise<void> {
  const opened = await openPptx(bytes);
  await runWrite(workspace, ownerToken, {
    operationId: newId("return-recovered"),
    run({ document }) {
      const snapshot = { opened, parsedParts: new Map(), dirty: true };
      const { revision: expectedRevision } = document;
      const request = { ownerToken, expectedRevision, snapshot, reason: "recovery", isPersons: true };
      workspace.scheduler.restoreSnapshot(document, request);
      if (diskStamp && isRewritten(diskStamp, document.diskStamp)) document.diskStamp = diskStamp;
    },
  });
}
