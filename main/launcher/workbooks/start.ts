/** Starts the workbook host. If that fails, the program runs without workbooks. */
import { errorMessage } from "../../../shared/index.ts";
import { type ThreadBound, XlsxNativeHost, XlsxQuitLifecycle } from "../../workbooks/host/index.ts";
import { XlsxSurfaces } from "../../workbooks/surface/index.ts";
import { openXlsxDocument, reportXlsxOpenFailure } from "../activation/workbooks.ts";
import { logMain, tryOrLog } from "../log.ts";
import type { StartedServices } from "../startup/services.ts";
import type { Launcher } from "../state.ts";

export async function startWorkbooks(launcher: Launcher, services: StartedServices): Promise<void> {
  const { xlsxSurfaceMode } = launcher;
  if (xlsxSurfaceMode === "off") return;
  launcher.restartWorkbooks = () => startWorkbooks(launcher, services);
  try {
    const workbooks = createWorkbooks(launcher, services, xlsxSurfaceMode);
    launcher.workbooks = workbooks;
    workbooks.host.start();
    // Workbooks can be used without agents, as when another program uses the port.
    await tryOrLog(
      "workbook agents' server",
      () => workbooks.host.startLiveMcp(workbooks.surfaces.agentHooks),
      "ERROR",
    );
    if (xlsxSurfaceMode === "independent-window") {
      await workbooks.surfaces.openUntitled();
      void launcher.workbookQueue.start((path) => openXlsxDocument(launcher, path));
    }
  } catch (error) {
    logMain(`XLSX surface init failed: ${errorMessage(error)}`, "ERROR");
    launcher.xlsxHostInitFailed = true;
    launcher.workbookQueue.clear();
    reportXlsxOpenFailure(launcher, "XLSX_HOST_INIT_FAILED");
  }
}

function createWorkbooks(launcher: Launcher, services: StartedServices, mode: "embedded" | "independent-window") {
  const { app, installation, fontScale, mainWindow, activations } = launcher;
  const window = mainWindow.getMainWindow();
  if (!window) throw new Error("The main window has closed");
  const host = new XlsxNativeHost({
    app,
    installation,
    fontScale,
    mode,
    processToken: services.options.xlsxSurfaceNonce ?? "",
    devRendererUrl: process.env.QUORVEL_XLSX_RENDERER_DEV_URL,
    onThreadBound: (bound: ThreadBound) => surfaces.onThreadBound(bound),
    resolveMcpSurface: (surface) => surfaces.resolveMcpSurface(surface),
    onFactCheck: (source) => surfaces.factCheck(source),
  });
  const surfaces: XlsxSurfaces = new XlsxSurfaces({
    app,
    installation,
    workbooks: host,
    ...(mode === "embedded" && {
      shell: {
        window,
        fontScale,
        frontendUrl: () => launcher.urls?.frontendUrl ?? services.frontendUrl,
        isPageReady: () => activations.frontendReady,
        send: mainWindow.send,
        onRestored() {},
      },
    }),
  });
  return { host, surfaces, quit: new XlsxQuitLifecycle(host, surfaces.manager) };
}
