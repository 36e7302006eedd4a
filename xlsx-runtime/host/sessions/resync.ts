/** Opens the shown workbook again after its view has lost the sidecar or its page. */
import type { DesktopPage } from "@quorvel/desktop";
import { CodedError } from "../../../shared/index.ts";
import type { ResyncedWorkbook } from "../../../shared/workbook/index.ts";
import { requireRuntime, viewOf } from "../state/runtime.ts";
import type { FileSession, SheetsView } from "../state/view.ts";
import { bindSession } from "./opening.ts";

interface RecoveryFingerprint {
  /** The digest of the file from which the shown workbook was read. */
  readonly snapshotSha: string;
  /** The digest of the workbook in the sidecar. Since it only receives edits with a save, this is also the file's. */
  readonly liveSha: string;
  readonly sidecarSessionId: string;
}

/**
 * Returns the workbook as a new session of the current sidecar. Throws `NO_SESSION` for a workbook without a file, and
 * `EXTERNAL_MODIFICATION` if the file has changed since it was read.
 */
export async function resyncSheetsWorkbook(page: DesktopPage, workbookSessionId: string): Promise<ResyncedWorkbook> {
  const view = viewOf(page);
  const lost = boundSession(view, workbookSessionId);
  const { path } = lost.file;
  if (path === undefined) throw noSession("the workbook has no file yet");
  const client = requireRuntime().options.sidecarClient();
  const id = crypto.randomUUID();
  await client.call("openWorkbook", { sessionId: id, path: lost.path, expectedSha256: lost.file.sha256 });
  const session: FileSession = { ...lost, id, client, file: { ...lost.file, sessionId: id }, reopening: undefined };
  bindSession(view, session);
  // After a crash, the new page receives the workbook, and must not open it itself.
  view.awaitsHandOver = page.isCrashed;
  return { ...session.file, path };
}

export async function getSheetsWorkbookRecoveryFingerprint(
  page: DesktopPage,
  workbookSessionId: string,
): Promise<RecoveryFingerprint> {
  const { id, file } = boundSession(viewOf(page), workbookSessionId);
  if (file.path === undefined) throw noSession("the workbook has no file yet");
  return { snapshotSha: file.sha256, liveSha: file.sha256, sidecarSessionId: id };
}

function boundSession(view: SheetsView, workbookSessionId: string): FileSession {
  if (!view.bound || view.workbookSessionId !== workbookSessionId) throw noSession("the view shows no such workbook");
  return view.bound;
}

function noSession(why: string): CodedError {
  return new CodedError("NO_SESSION", `NO_SESSION: ${why}`);
}
