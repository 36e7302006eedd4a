/** The shown workbook is opened once more, behind a view whose sidecar or page was lost. */
import type { DesktopPage } from "@quorvel/desktop";
import { CodedError } from "../../../shared/index.ts";
import type { ResyncedWorkbook } from "../../../shared/workbook/index.ts";
import { requireRuntime, viewOf } from "../state/runtime.ts";
import type { FileSession, SheetsView } from "../state/view.ts";
import { bindSession } from "./opening.ts";

export interface RecoveryFingerprint {
  /** Digest of the file that the shown workbook was read from. */
  readonly snapshotSha: string;
  /** Digest of what the sidecar holds. Edits reach it with a save alone, so it is that of the same file. */
  readonly liveSha: string;
  readonly sidecarSessionId: string;
}

/**
 * Answers the workbook as a new session of the current sidecar. Fails with `NO_SESSION` for a workbook without a file,
 * and with `EXTERNAL_MODIFICATION` when the file has changed since it was read.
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
  // The page that comes after a crash is handed the workbook, and must not open it itself.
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
