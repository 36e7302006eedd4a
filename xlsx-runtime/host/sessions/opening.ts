/** Opens a file as a workbook that a view can read and save. */
import { randomUUID } from "node:crypto";
import { realpath } from "node:fs/promises";
import { basename } from "node:path";
import { compact } from "../../../shared/index.ts";
import type { WorkbookFile } from "../../../shared/workbook/index.ts";
import type { OpenedSession } from "../../sidecar/index.ts";
import { keepRestored, keyOfNewWorkbook } from "../recovery/copies.ts";
import { requireRuntime } from "../state/runtime.ts";
import type { CurrentTarget, FileSession, SheetsView } from "../state/view.ts";

export const NEW_WORKBOOK = "未命名工作簿";

export interface CopyToRestore {
  readonly key: string;
  /** The name of the workbook if its file no longer exists. */
  readonly name: string;
  /** The digest of the file when the copy was made. */
  readonly baseDigest: string;
}

/** Opens a workbook, which isn't shown in the view yet. */
export async function openFile(path: string | undefined, copy?: CopyToRestore): Promise<FileSession> {
  const client = requireRuntime().options.sidecarClient();
  const id = randomUUID();
  // A link is resolved, so that saving changes its target instead of replacing the link.
  const target = path === undefined ? undefined : await realpath(path);
  const readFrom = copy ? await keepRestored(copy.key) : target;
  const opened = await client.call("openWorkbook", { sessionId: id, path: readFrom });
  const copyKey = copy?.key ?? target ?? keyOfNewWorkbook();
  const session = { id, client, path: readFrom, copyKey, isRestored: copy !== undefined };
  return { ...session, ...placed(opened, target, copy) };
}

function placed({ file, stamp }: OpenedSession, path: string | undefined, copy: CopyToRestore | undefined) {
  const restored = copy && { restoredFromRecovery: true, readOnly: false };
  if (path === undefined) {
    const { path: _, ...unplaced } = file;
    return { file: { ...unplaced, name: copy?.name ?? NEW_WORKBOOK, needsSaveAs: true, ...restored } };
  }
  const named: WorkbookFile = { ...file, name: basename(path), path, ...restored };
  const isImport = file.needsSaveAs || /\.(xls|csv|tsv)$/i.test(path);
  if (isImport || named.readOnly) return { file: { ...named, needsSaveAs: true } };
  const target: CurrentTarget = copy
    ? { path, digest: copy.baseDigest, lastSaveId: null }
    : { path, digest: file.sha256, stamp, lastSaveId: null };
  return { file: withTarget(named, target), target };
}

export function withTarget(file: WorkbookFile, { digest, lastSaveId }: CurrentTarget): WorkbookFile {
  return compact({ ...file, saveTarget: { expectedDigest: digest, lastPersistedSaveId: lastSaveId } });
}

/** Shows a workbook in the view. The previous one stays open, in case the view can't show the new one. */
export function bindSession(view: SheetsView, session: FileSession): void {
  view.sessions.set(session.id, session);
  view.bound = session;
}
