/**
 * The handlers of the desktop requests. They are registered before the window exists, so that the splash page can use
 * them at once.
 */
import { type DesktopHandlers, failure, ok } from "../../../shared/desktop/index.ts";
import { errorMessage } from "../../../shared/index.ts";
import { registerIpcHandlers } from "../../desktop-bridge/index.ts";
import { petHandlers } from "../../pet/index.ts";
import { createDesktopHandlers, registerTessaryAppBridge } from "../../shell/index.ts";
import { saveCopy } from "../documents/copying.ts";
import { coverOf } from "../documents/covers.ts";
import { createDocument, pickDocument } from "../documents/opening.ts";
import { listRecent, openRecent } from "../documents/recent.ts";
import { handlePellixOpenWebsite } from "../edition/pellix.ts";
import type { Launcher } from "../state.ts";
import { installUpdate } from "../update/install.ts";
import { excelHandlers } from "./excel.ts";

export function serveRequests(launcher: Launcher): void {
  const { app, installation, mainWindow, shell, recovery } = launcher;
  const handlers: DesktopHandlers = {
    ...createDesktopHandlers(shell),
    ...recovery.handlers,
    ...petHandlers(launcher.pet),
    ...excelHandlers(launcher),
    "app.ping": () => ok("pong"),
    "app.getStartupState": () => ok(launcher.startupState.getSnapshot()),
    "app.listenersReady"() {
      launcher.activations.onRendererListenersReady();
      return ok();
    },
    async "login.requestCode"() {
      // This is imported late: it loads a part of the backend's contract, which would delay the first paint.
      const { requestLoginCode } = await import("./login-code.ts");
      return ok(await requestLoginCode(launcher.urls?.apiUrl));
    },
    async "workspace.choose"() {
      const { chooseWorkspace } = await import("./workspace.ts");
      return ok(await chooseWorkspace(launcher));
    },
    async "sites.localThumbnail"(request) {
      const { requestSiteThumbnail } = await import("./site-thumbnail.ts");
      return ok(await requestSiteThumbnail(launcher, request));
    },
    "pptx.open": async () =>
      launcher.slides
        ? ok(await launcher.slides.openPptx())
        : failure("PPT_SURFACE_DISABLED", "The native Slides surface is not active"),
    async "documents.create"(request) {
      await createDocument(launcher, request);
      return ok();
    },
    "documents.open": async () => ok(await pickDocument(launcher)),
    "documents.listRecent": async () => ok(await listRecent(launcher)),
    "documents.openRecent": async (named) => ok(await openRecent(launcher, named)),
    "documents.saveCopy": ({ path }) =>
      saveCopy(launcher, path).then(
        (isSaved) => ok(isSaved),
        (error) => failure("SAVE_FAILED", errorMessage(error)),
      ),
    "documents.cover": async (source) => ok(await coverOf(launcher, source)),
    "update.install": (request) => installUpdate(launcher, request),
    "pellix.openWebsite": () => handlePellixOpenWebsite(app, installation),
  };
  registerIpcHandlers(launcher, handlers, (page) => page === mainWindow.getMainWindow()?.page);
  registerTessaryAppBridge(shell.host, shell.tessary);
}
