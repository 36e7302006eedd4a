/** Closes the tab of a presentation. */
import { toast } from "../../ui-kit/index.ts";
import { tryClosing } from "../surfaces/index.ts";
import { confirmClosingDuringTask, resolvePptSurfaceClose } from "./close-protocol.ts";
import { findDeckTab, removePptEditorTab } from "./deck-tabs.ts";
import { deckSettled } from "./opening.ts";
import { control, findSurface, refreshSurfaces, residentHandle, slides, useSurfaceHost } from "./surface-control.ts";
import { t } from "./texts.ts";

async function askToClose(surfaceId: string | undefined): Promise<boolean> {
  await refreshSurfaces();
  await slides.hasPage(surfaceId);
  const surface = residentHandle(surfaceId);
  if (!surface) return true;
  const { lifecycle, visibility, dirty } = findSurface(surfaceId) ?? {};
  if (lifecycle === "failed-recoverable") {
    const result = await control({ kind: "recover", surface, action: "close-with-recovery" });
    if (result.kind === "failed") throw new Error(result.reason);
    if (dirty) toast(t.keptForNextStart(), { duration: 8000 });
    return true;
  }
  let outcome = await resolvePptSurfaceClose(surface, "replacement");
  if (outcome === "task-protected" && visibility === "hidden") {
    toast(t.closeAfterTask(), { title: t.stillInUse(), duration: 4000 });
  } else if (outcome === "task-protected" && (await confirmClosingDuringTask(surface))) {
    outcome = await resolvePptSurfaceClose(surface, "tab-close");
  }
  // The question disappears when the person quits the program. If the program keeps running after all, it is asked
  // again.
  const isAskedAgain = useSurfaceHost.getState()?.suspended;
  if (outcome === "retained" && !isAskedAgain) toast(t.notClosed(), { tone: "warning" });
  return outcome === "closed";
}

export function closeSurface(surfaceId: string | undefined): Promise<boolean> {
  return tryClosing(() => askToClose(surfaceId), refreshSurfaces, t.closeFailed());
}

export async function closePptEditorTab(threadId: string, path: string): Promise<void> {
  await deckSettled(threadId, path);
  const { surfaceId } = findDeckTab(threadId, path) ?? {};
  if (await closeSurface(surfaceId)) removePptEditorTab(threadId, { path, surfaceId });
}
