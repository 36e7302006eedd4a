/** Opens presentations: in the main window beside the conversation, or each in a window of its own. */
import type { DesktopData } from "../../../shared/desktop/index.ts";
import type { LiveMcpOptions, SlidesBesideConversation, SurfaceAdmission } from "../../slides/host/index.ts";
import { PptxSurfaces } from "../../slides/surface/index.ts";
import { openAmongOwn, showInThread } from "../documents/recovered.ts";
import type { Launcher } from "../state.ts";
import { WindowAdmission } from "./window-admission.ts";

export interface Presentations {
  readonly admission: SurfaceAdmission;
  readonly agentHooks: Omit<LiveMcpOptions, "processToken">;
  /** Whether a deck can be opened now. */
  isReady(): boolean;
  open(path: string): Promise<unknown>;
  openRecovered(path: string): Promise<void>;
  create?(): Promise<void>;
  pickAndOpen(): Promise<DesktopData<"pptx.open">>;
  /** Releases everything. Called after the slides host has shut down. */
  dispose(): void;
}

export function inMainWindow(launcher: Launcher, slides: SlidesBesideConversation, frontendUrl: string): Presentations {
  const { app, installation, fontScale, mainWindow, activations, decks } = launcher;
  const window = mainWindow.getMainWindow();
  if (!window) throw new Error("The main window has closed");
  const surfaces = new PptxSurfaces({
    app,
    installation,
    fontScale,
    slides,
    window,
    frontendUrl: () => launcher.urls?.frontendUrl ?? frontendUrl,
    isPageReady: () => activations.frontendReady,
    send: mainWindow.send,
    onRestored: () => void decks.drain(),
  });
  return {
    admission: surfaces.admission,
    agentHooks: surfaces.agentHooks,
    isReady: () => activations.frontendReady && surfaces.isShowingConversation,
    open: (path) => surfaces.openPath(path),
    async openRecovered(path) {
      if ((await showInThread(launcher, path)) && (await surfaces.pageOpens(path))) return;
      await openAmongOwn(launcher, "pptx", () => surfaces.openPath(path));
    },
    create: () => surfaces.openUntitled(),
    async pickAndOpen() {
      const surface = await surfaces.pickAndOpen();
      return surface ? { status: "opened", surface } : { status: "cancelled" };
    },
    dispose: () => surfaces.dispose(),
  };
}

export function inWindows(slides: SlidesBesideConversation): Presentations {
  return {
    admission: new WindowAdmission(),
    // There are no surfaces if each presentation has its own window. The option is still needed: it makes every client
    // need a capability.
    agentHooks: { resolveSurfaceAccessToken: () => undefined },
    isReady: () => true,
    open: slides.openWindow,
    openRecovered: async (path) => void (await slides.openWindow(path)),
    pickAndOpen: async () => ({ status: await slides.pickAndOpen() }),
    // The host's shutdown has closed the editor windows already.
    dispose() {},
  };
}
