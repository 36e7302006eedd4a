/**
 * Saves and closes editors that are idle or must make room, without a question. If one turns out to be in use, or its
 * close doesn't end cleanly, it is left as it was.
 */
import { errorMessage } from "../../shared/index.ts";
import { appendLog } from "../base/index.ts";
import { applyCloseResult, holdPending, reserve, restoreCloseOrigin } from "./close-attempt.ts";
import { retryClosedSurfaces } from "./closing.ts";
import type { HostedEditorIdentity } from "./hosted-editor.ts";
import { setVisibility } from "./hosts.ts";
import { isOrdinaryReady, type Manager, type Surface } from "./state.ts";

const IDLE_MS = 30 * 60_000;
const REAPER_INTERVAL_MS = 30_000;

/** Why an editor is reclaimed: it has been idle for long, or another document needs its place. */
type Purpose = "idle" | "room";

export function startIdleReaper(manager: Manager): void {
  if (manager.admission === "closed") return;
  manager.reaper ??= setInterval(() => reclaimIdleSurfaces(manager).catch(() => {}), REAPER_INTERVAL_MS).unref();
}

export function reclaimIdleSurfaces(manager: Manager): Promise<void> {
  return manager.admissions.run(async () => {
    await retryClosedSurfaces(manager);
    for (const surface of candidates(manager, "idle")) await reclaimSurface(manager, surface, "idle");
  });
}

/**
 * Makes room for another document. If no editor is idle, or the last input in it arrives only now, those that were used
 * a moment ago are waited for.
 */
export async function reclaimOneUnderPressure(manager: Manager): Promise<void> {
  if (await reclaimFirst(manager)) return;
  await settleAll(manager);
  await reclaimFirst(manager);
}

async function reclaimFirst(manager: Manager): Promise<boolean> {
  for (const surface of candidates(manager, "room")) if (await reclaimSurface(manager, surface, "room")) return true;
  return false;
}

async function settleAll({ surfaces, editors }: Manager): Promise<void> {
  await Promise.allSettled([...surfaces.values()].map(({ hosted }) => hosted && editors.settleHostedEditor?.(hosted)));
}

/**
 * The surfaces to reclaim, the least recently used first. A visible one may be read or presented for long without any
 * input, so only a new document may take its place.
 */
function candidates(manager: Manager, purpose: Purpose): Surface[] {
  return [...manager.surfaces.values()]
    .filter(({ visibility }) => purpose !== "idle" || visibility !== "visible")
    .filter((surface) => isOrdinaryReady(surface.state) && isDispensable(manager, surface, purpose))
    .sort((a, b) => lastActivity(manager, a) - lastActivity(manager, b));
}

function lastActivity({ editors }: Manager, { touchedAt, hosted }: Surface): number {
  return Math.max(touchedAt, hosted ? editors.getHostedActivity(hosted).lastActivityAt : 0);
}

function isDispensable(manager: Manager, surface: Surface, purpose: Purpose): boolean {
  if (
    manager.admission !== "accepting" ||
    manager.hasOwnWindows ||
    !surface.hosted ||
    manager.protection.isProtected(surface.id)
  )
    return false;
  const { busy, canAutoClose } = manager.editors.getHostedActivity(surface.hosted);
  if (busy || !canAutoClose || surface.display.documentState !== "ready") return false;
  if (surface.display.dirty && !mayTakeChanges(manager, purpose)) return false;
  return purpose !== "idle" || manager.now() - lastActivity(manager, surface) >= IDLE_MS;
}

/** Tells whether unsaved changes may be written. They may be experiments that don't belong in the file. */
function mayTakeChanges({ savesWhenAsked }: Manager, purpose: Purpose): boolean {
  return purpose === "room" && !savesWhenAsked;
}

/** Reclaims one surface, and returns whether that succeeded. Never fails. */
async function reclaimSurface(manager: Manager, surface: Surface, purpose: Purpose): Promise<boolean> {
  const { hosted, state } = surface;
  if (!hosted || !isOrdinaryReady(state) || !isDispensable(manager, surface, purpose)) return false;
  const usedAt = lastActivity(manager, surface);
  const attempt = reserve(surface, state.lifecycle);
  surface.reclaim = "running";
  const isWanted = () =>
    surface.closeAttempt !== attempt ||
    lastActivity(manager, surface) !== usedAt ||
    !isDispensable(manager, surface, purpose);
  setVisibility(manager, surface, "hidden");
  const outcome = await saveAndClose(manager, hosted, mayTakeChanges(manager, purpose), isWanted);
  surface.reclaim = outcome.kind === "closed" ? "done" : undefined;
  if (outcome.kind === "closed") {
    await applyCloseResult(manager, surface, hosted, outcome, attempt);
    return true;
  }
  if (surface.hosted) await giveBack(manager, surface.hosted);
  if (surface.closeAttempt !== attempt) return false;
  // A document that may still be closing is never shown as editable: the person has to decide.
  if (outcome.kind === "uncertain") holdPending(surface, outcome.handle, { kind: "decision-required" });
  else restoreCloseOrigin(manager, surface, { focus: false });
  return false;
}

async function saveAndClose(
  { editors }: Manager,
  hosted: HostedEditorIdentity,
  withSave: boolean,
  isWanted: () => boolean,
) {
  let handle: string | undefined;
  try {
    void editors.setHostedReclaiming(hosted, true, () => !isWanted());
    if ((await editors.flushHostedEditor(hosted, "close")).kind === "flushed" && !isWanted()) {
      let result = await editors.beginClose(hosted, "tab-close");
      if ("handle" in result) handle = result.handle;
      if (result.kind === "decision-required" && withSave) result = await editors.resolveClose(result.handle, "save");
      if (result.kind === "closed") return result;
    }
  } catch {
    // The editor stays open, with its changes and its recovery data.
  }
  try {
    if (handle !== undefined) await editors.cancelClose(handle);
  } catch {
    if (handle !== undefined) return { kind: "uncertain", handle } as const;
  }
  return { kind: "kept" } as const;
}

/** Gives an editor back. If that fails now, it is tried again when the person next comes to it. */
async function giveBack({ editors }: Manager, hosted: HostedEditorIdentity): Promise<void> {
  try {
    await editors.setHostedReclaiming(hosted, false);
  } catch (error) {
    appendLog(`the editor was not given back: ${errorMessage(error)}`, "WARN", "editor-surface");
  }
}
