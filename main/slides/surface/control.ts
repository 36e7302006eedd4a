/** Handles the conversation page's requests that only concern presentations. */
import type { Unsubscribe } from "@quorvel/desktop";
import { PPTX_SURFACE_CHANNELS } from "../../../shared/desktop/index.ts";
import { isOneOf } from "../../../shared/index.ts";
import type { SurfaceHandle } from "../../../shared/surfaces/index.ts";
import {
  type AgentOpenRequests,
  allowsFrameUrl,
  HostedSurfaceControlRouter,
  MAIN_HOST,
  SurfaceRefusal,
} from "../../editor-surface/index.ts";
import type { PptxCloseDialogView } from "./close-dialog-view.ts";
import type { EditorRelays } from "./editor-requests.ts";
import type { Shell } from "./state.ts";

interface Served extends EditorRelays {
  readonly opens: AgentOpenRequests;
  readonly closeDialog: PptxCloseDialogView;
}

export function serveControl(shell: Shell, { factChecks, translations, opens, closeDialog }: Served): Unsubscribe[] {
  const { app, manager, slides, window } = shell;
  const router = new HostedSurfaceControlRouter({
    manager,
    host: MAIN_HOST,
    noun: "PPT",
    shellPageId: window.page.id,
    allowsFrameUrl: (url) => allowsFrameUrl(shell, url),
    handlers: {
      save({ surface }) {
        slides.pressSave(shownEditor(shell, surface));
        return null;
      },
      "translation-selection": ({ surface }) => slides.getTranslationSelection(shownEditor(shell, surface)) ?? null,
      "describe-view": ({ surface }) => slides.describeView(shownEditor(shell, surface)) ?? null,
      "draw-selection": async ({ surface }) => (await slides.drawSelection(shownEditor(shell, surface))) ?? null,
      "complete-factcheck": ({ requestId, ok, error }) => factChecks.complete(requestId, ok, error),
      "complete-translation": ({ requestId, ok, error }) => translations.complete(requestId, ok, error),
      "complete-mcp-open": ({ requestId, surface, error }) => opens.complete(requestId, surface, error),
      "show-close-dialog": ({ dialog }) => closeDialog.show(dialog),
      "hide-close-dialog"({ requestId }) {
        closeDialog.hide(requestId);
        return null;
      },
    },
  });
  return [
    app.messages.handle(PPTX_SURFACE_CHANNELS.control, (sender, request) => router.invoke(sender, request)),
    app.messages.on(PPTX_SURFACE_CHANNELS.theme, (sender, theme) => {
      if (!router.isShell(sender)) return;
      slides.setTheme(isOneOf(theme, ["dark", "warm"]) ? theme : "light");
      app.dialogs.colorScheme = theme === "dark" ? "dark" : "light";
    }),
    manager.subscribeHost(MAIN_HOST, (event) => {
      // The page that has asked may be gone, and couldn't hide the question any more.
      if (event.kind === "host-suspended") closeDialog.hide();
      closeDialog.keepOnTop();
      window.page.send(PPTX_SURFACE_CHANNELS.event, event);
    }),
  ];
}

function shownEditor({ manager }: Shell, surface: SurfaceHandle) {
  const isOurs = manager
    .snapshotForHost(MAIN_HOST)
    .surfaces.some(
      ({ surfaceId, surfaceEpoch }) => surfaceId === surface.surfaceId && surfaceEpoch === surface.surfaceEpoch,
    );
  if (!isOurs) throw new SurfaceRefusal("SURFACE_UNAVAILABLE", "The PPT surface does not belong to this host");
  const identity = manager.resolveHostedEditor(surface);
  if (!identity) throw new SurfaceRefusal("SURFACE_UNAVAILABLE", "The PPT surface is not ready");
  return identity;
}
