/** Connects the page to the desktop: handles its messages, and reports what it needs to know. */
import { create } from "zustand";
import { QUICK_ACTIONS, quickActionToken } from "../../../shared/conversation/index.ts";
import { ended, runUnobserved } from "../../../shared/index.ts";
import { setOverlayGuard } from "../../ui-kit/index.ts";
import { navigateTo, PATHS, stopAll, threadPath } from "../base/index.ts";
import { NEW_THREAD, setPendingChatInsert } from "../chat/index.ts";
import {
  followOwnUse,
  guardNativeSurfaces,
  invokeDesktopChannel,
  isDesktopApp,
  subscribeDesktopMessages,
} from "../desktop/index.ts";
import { BUILD_VERSION } from "../diagnostics/index.ts";
import { recoverWithoutThread } from "../documents/index.ts";
import { openFileWithThread } from "../previews/index.ts";
import { checkSession } from "../session/index.ts";
import { useSocketStatus } from "../socket/index.ts";
import { findThread, loadThreads, useThreadList } from "../threads/index.ts";

export const useDesktopTrouble = create(() => ({ backendGaveUp: false, diskLow: false }));

const handledResumes = new Set<string>();

/** Whether a part of the page that was wanted while the services were away did not come. It may not be asked for again. */
let lacksPart = false;

/**
 * Reports that the page has drawn itself. Without this, the desktop assumes a blank page after a crash or sleep. After a
 * restart of the services, it loads the page anew unless that is whole and connected.
 */
function reportHandshake(): void {
  runUnobserved(async () => {
    const { rendererGeneration } = await invokeDesktopChannel("recovery.getState");
    await invokeDesktopChannel("recovery.handshake", {
      generation: rendererGeneration,
      clientVersion: BUILD_VERSION,
      mainContentReady: lacksPart ? undefined : true,
      socketState: useSocketStatus.getState(),
    });
  });
}

async function answerResume(desktopRecoveryId: string | undefined): Promise<void> {
  if (!desktopRecoveryId || handledResumes.has(desktopRecoveryId)) return;
  handledResumes.add(desktopRecoveryId);
  const outcome = await checkSession();
  await ended(invokeDesktopChannel("recovery.acknowledgeResume", { desktopRecoveryId, outcome }));
  reportHandshake();
}

function onPartMissing(): void {
  lacksPart = true;
  reportHandshake();
}

/** Goes on with recovered work beside its thread, if that still exists. */
async function recoverFile(threadId: string, path: string): Promise<void> {
  if (!findThread(threadId)) await loadThreads();
  const isGone = useThreadList.getState().status === "ready" && !findThread(threadId);
  if (isGone) await recoverWithoutThread(path);
  else openFileWithThread(threadId, path);
}

/** Must be called after the page has drawn something. */
export function wireDesktop(): (() => void) | undefined {
  if (!isDesktopApp()) return undefined;
  setOverlayGuard(guardNativeSurfaces);
  addEventListener("vite:preloadError", onPartMissing);
  const stops = [
    () => removeEventListener("vite:preloadError", onPartMissing),
    followOwnUse(),
    subscribeDesktopMessages("thread-activation", ({ threadId, path }) => {
      if (path === undefined) navigateTo(threadPath(threadId));
      else void recoverFile(threadId, path);
    }),
    subscribeDesktopMessages("quick-action", ({ quickAction }) => {
      navigateTo(PATHS.home);
      const action = QUICK_ACTIONS.find((known) => known === quickAction);
      if (action) setPendingChatInsert({ threadId: NEW_THREAD, text: `${quickActionToken(action)} ` });
    }),
    subscribeDesktopMessages("system-resume", ({ desktopRecoveryId }) => void answerResume(desktopRecoveryId)),
    subscribeDesktopMessages("backend-gave-up", () => useDesktopTrouble.setState({ backendGaveUp: true })),
    subscribeDesktopMessages("disk-low", () => useDesktopTrouble.setState({ diskLow: true })),
    useSocketStatus.subscribe((status) => {
      if (status === "connected") useDesktopTrouble.setState({ backendGaveUp: false });
      reportHandshake();
    }),
  ];
  void ended(invokeDesktopChannel("app.listenersReady"));
  reportHandshake();
  return stopAll(stops);
}
