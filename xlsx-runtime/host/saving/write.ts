/** Writes a save: the sidecar creates the new file next to the old one, which is then replaced here. */
import { randomUUID } from "node:crypto";
import { basename } from "node:path";
import {
  captureDiskStamp,
  FileReplaceError,
  FileReplaceGuard,
  removeAbandonedReplacements,
  unlessMissing,
} from "../../../machine/index.ts";
import { compact, ended, errorMessage } from "../../../shared/index.ts";
import type { BuiltSave, UncheckedSave } from "../../sidecar/index.ts";
import { removeCopy } from "../recovery/copies.ts";
import { callSession, closeSession } from "../sessions/calls.ts";
import { withTarget } from "../sessions/opening.ts";
import { SidecarGoneError } from "../sidecar-client/supervisor.ts";
import { log, requireRuntime } from "../state/runtime.ts";
import type { CurrentTarget, FileSession, SheetsView } from "../state/view.ts";
import { digestOfFile, SaveTargetError, type WriteTarget } from "./targets.ts";

interface SaveOrder {
  readonly view: SheetsView;
  readonly session: FileSession;
  readonly save: UncheckedSave;
  /** The view's own id for the save, if it has one. */
  readonly saveId: string | null;
  /** Determines the target when the save was validated, and again if the file is changed at the last moment. */
  readonly target: () => Promise<WriteTarget | "canceled" | "reload">;
  readonly onBuilding?: () => void;
}

export interface WrittenSave extends Pick<BuiltSave, "sheetIdMap" | "touchedEntries"> {
  readonly kind: "written";
  /** The written file, opened as a workbook with which the view can continue. */
  readonly candidate: FileSession;
  readonly target: CurrentTarget;
}

export type SaveOutcome =
  | WrittenSave
  | { readonly kind: "canceled" }
  | { readonly kind: "reload" }
  /** The file may have been replaced. Calling `reconcile` repeatedly finds out whether it was. */
  | { readonly kind: "uncertain"; readonly reconcile: () => Promise<WrittenSave | "uncertain" | "not-written"> };

const MAX_ATTEMPTS = 3;

export async function writeSave(order: SaveOrder): Promise<SaveOutcome> {
  const { view, session } = order;
  const captureId = randomUUID();
  view.work++;
  try {
    await callSession(session, "captureSave", { sessionId: session.id, captureId, save: order.save });
    for (let attempt = 1; ; attempt++) {
      const target = await order.target();
      if (target === "canceled" || target === "reload") return { kind: target };
      order.onBuilding?.();
      const outcome = await buildAndCommit(order, captureId, target, attempt < MAX_ATTEMPTS);
      if (outcome !== "changed") return outcome;
    }
  } finally {
    view.work--;
    if (!session.client.isGone) void ended(session.client.call("dropCapture", { captureId }));
  }
}

async function buildAndCommit(
  order: SaveOrder,
  captureId: string,
  { path, expectedStamp }: WriteTarget,
  mayTryAgain: boolean,
): Promise<SaveOutcome | "changed"> {
  const { client } = order.session;
  const candidateSessionId = randomUUID();
  const request = compact({ captureId, candidateSessionId, targetPath: path, expectedStamp });
  const built = await client.call("buildSave", request).catch(async (error) => {
    if (error instanceof SidecarGoneError) await ended(removeAbandonedReplacements(path));
    throw error;
  });
  const settle = (stamp: CurrentTarget["stamp"]) => written(order, built, { client, path, stamp });
  try {
    const { diskStamp } = await new FileReplaceGuard().commit(built.replacement);
    return await settle(diskStamp);
  } catch (error) {
    if (!(error instanceof FileReplaceError)) throw error;
    if (error.replacementMayHaveOccurred) return { kind: "uncertain", reconcile: () => reconcile(built, path, settle) };
    void ended(client.call("closeWorkbook", { sessionId: candidateSessionId }));
    if (error.code !== "EXTERNAL_MODIFICATION") throw error;
    if (mayTryAgain) return "changed";
    throw new SaveTargetError("EXTERNAL_MODIFICATION", "EXTERNAL_MODIFICATION: the file keeps changing");
  }
}

async function reconcile(
  { replacement }: BuiltSave,
  path: string,
  settle: (stamp: CurrentTarget["stamp"]) => Promise<WrittenSave>,
): Promise<WrittenSave | "uncertain" | "not-written"> {
  try {
    const stamp = await unlessMissing(captureDiskStamp(path));
    const isThere = stamp !== undefined && (await digestOfFile(path)) === replacement.outputHash;
    return isThere ? await settle(stamp) : "not-written";
  } catch {
    return "uncertain";
  }
}

async function written(
  { view, session, saveId }: SaveOrder,
  built: BuiltSave,
  { client, path, stamp }: Pick<FileSession, "client"> & Pick<CurrentTarget, "path" | "stamp">,
): Promise<WrittenSave> {
  const digest = built.replacement.outputHash;
  const target: CurrentTarget = { path, digest, stamp, lastSaveId: saveId };
  const file = withTarget({ ...built.file, name: basename(path), path, readOnly: false }, target);
  const candidate: FileSession = { id: file.sessionId, file, path, copyKey: path, client, target };
  // Later saves of both workbooks use the same target.
  session.target = target;
  // Workbooks from earlier saves are outdated.
  for (const other of [...view.sessions.values()])
    if (other !== session && other !== view.bound) closeSession(view, other);
  view.sessions.set(candidate.id, candidate);
  if (view.page.isDestroyed) closeSession(view, candidate);
  await removeCopy(session.copyKey);
  await reportSave(view, candidate);
  const { sheetIdMap, touchedEntries } = built;
  return { kind: "written", candidate, target, sheetIdMap, touchedEntries };
}

/** This runs after the file was written, so an error here doesn't make the save fail. */
async function reportSave({ workbookSessionId }: SheetsView, { id, file, path }: FileSession): Promise<void> {
  if (workbookSessionId === undefined || path === undefined) return;
  const event = { workbookSessionId, path, snapshotSha: file.sha256, sidecarSessionId: id };
  try {
    await requireRuntime().options.onWorkbookSaved(event);
  } catch (error) {
    log(`a saved workbook could not be recorded: ${errorMessage(error)}`, "WARN");
  }
}
