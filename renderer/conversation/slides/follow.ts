import { ended, errorCode, toProjectRelativePath } from "../../../shared/index.ts";
import type { DocumentSaved, SurfaceControlEvent } from "../../../shared/surfaces/index.ts";
import { toast } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { navigateTo, stopAll, threadPath } from "../base/index.ts";
import { closeFrontTab } from "../panel/index.ts";
import { awaitAskedFile, followFiles, followPurges } from "../surfaces/index.ts";
import { findThread } from "../threads/index.ts";
import { closing, hasFailedPermanently, resumePendingClose } from "./close-protocol.ts";
import { closeSurface } from "./closing.ts";
import { deckPathOf, decksOf, forgetDecks, renameDeckTab, showDeckTab, threadOfSurface } from "./deck-tabs.ts";
import { serveRelays } from "./relays.ts";
import { handleOf, refreshSurfaces, slides, surfaceControl, useSurfaceHost } from "./surface-control.ts";
import { t } from "./texts.ts";

/** Confirms a save to the backend, which then informs every page about the thread's new baseline. */
async function confirmPptxSaved(saved: DocumentSaved): Promise<void> {
  try {
    const { threadId } = await callBackend("confirmPptxSaved", { body: { receipt: saved.receipt } });
    if (threadId !== saved.threadId) throw new Error(t.otherThreadConfirmed());
  } catch (error) {
    // The presentation has outlived its conversation. A baseline is of no use to anyone then.
    if (errorCode(error) === "THREAD_NOT_FOUND") return;
    const action = { label: t.confirmAgain(), run: () => confirmPptxSaved(saved) };
    toast(t.saveUnconfirmedHint(), { tone: "warning", title: t.saveUnconfirmed(), duration: 0, action });
  }
}

/**
 * Updates the tab after the person has saved the presentation under another name or opened another file in its editor.
 */
function follow(surfaceId: string, path: string): void {
  const threadId = threadOfSurface(surfaceId);
  if (!threadId) return;
  const isOwn = toProjectRelativePath(path, findThread(threadId)?.projectPath) === undefined;
  renameDeckTab(threadId, surfaceId, path, isOwn);
}

/** Shows the presentation that an editor already has open, after the person has tried to open its file again. */
function showOpenDeck(surfaceId: string): void {
  const threadId = threadOfSurface(surfaceId);
  const path = deckPathOf(surfaceId);
  if (!threadId || !path) return;
  showDeckTab(threadId, path, { userInitiated: true });
  navigateTo(threadPath(threadId));
  awaitAskedFile();
}

function handleEvent(event: SurfaceControlEvent): void {
  if (event.kind === "document-saved") {
    renameDeckTab(event.threadId, event.surface.surfaceId, event.path);
    void confirmPptxSaved(event);
  }
  if (event.kind === "opened-again") showOpenDeck(event.surface.surfaceId);
  if (event.kind === "close-pressed") closeFrontTab();
  void ended(refreshSurfaces());
}

/**
 * Asks the person about closes that are still waiting for a decision, but that this page isn't handling. They remain
 * after a reload of the page, or if an editor can't be closed to free memory.
 */
function takeUpPendingCloses(): void {
  const host = useSurfaceHost.getState();
  for (const surface of host?.suspended === false ? host.surfaces : []) {
    const { pendingClose } = surface;
    const isWaiting = pendingClose && pendingClose.kind !== "processing" && !hasFailedPermanently(pendingClose);
    if (isWaiting && !closing.has(surface.surfaceId)) void ended(resumePendingClose(handleOf(surface)));
  }
}

/** Starts handling the events of the editors. This happens when someone logs in. Returns a function that stops it. */
export function followSlides(): () => void {
  const control = surfaceControl();
  if (!control) return () => {};
  void ended(refreshSurfaces());
  return stopAll([
    control.onEvent(handleEvent),
    followFiles(slides, follow),
    useSurfaceHost.subscribe(takeUpPendingCloses),
    followPurges({ client: slides, surfacesOf: decksOf, close: closeSurface, forget: forgetDecks }),
    serveRelays(),
  ]);
}
