/** The workbook that a save is for, and the state of its view. */
import { pause } from "../../../shared/index.ts";
import type { SaveHandoffSource } from "../../../shared/workbook/index.ts";
import { requireRuntime } from "../state/runtime.ts";
import type { FileSession, SheetsView } from "../state/view.ts";

const READY_MS = 15_000;
const LOOK_MS = 50;

type Owner = Pick<SaveHandoffSource, "workbookSessionId" | "rendererEpoch">;

export function sourceOf({ bound }: SheetsView, { workbookSessionId, rendererEpoch }: Owner): SaveHandoffSource {
  if (!bound) throw new Error("NO_SESSION: the view shows no workbook of a file");
  return { workbookSessionId, rendererEpoch, sessionId: bound.id, sha256: bound.file.sha256 };
}

function ownerOf({ page }: SheetsView) {
  const owner = requireRuntime().options.resolveSaveOwner(page);
  if (!owner) throw new Error("XLSX_SAVE_OWNER_UNAVAILABLE: the workbook is not open in this view");
  return owner;
}

export async function currentSource(view: SheetsView): Promise<SaveHandoffSource> {
  await untilMaySave(view);
  return sourceOf(view, ownerOf(view));
}

/**
 * Waits until the view can save, which takes a moment after a restart of the sidecar. Throws an error if the view is
 * being closed or loads another workbook.
 */
export async function untilMaySave(view: SheetsView): Promise<void> {
  for (const deadline = Date.now() + READY_MS; !ownerOf(view).ready; await pause(LOOK_MS)) {
    if (Date.now() >= deadline) throw new Error("XLSX_SAVE_OWNER_NOT_READY: the workbook is closed or not ready");
  }
}

/**
 * The workbook of a save. After the view's request, the sidecar may have been restarted, and the same file opened
 * again.
 */
export function boundSource(view: SheetsView, source: SaveHandoffSource): FileSession | undefined {
  const { bound, sessions } = view;
  const isShown = bound?.file.sha256 === source.sha256 && sessions.has(source.sessionId);
  return isShown && ownerOf(view).workbookSessionId === source.workbookSessionId ? bound : undefined;
}
