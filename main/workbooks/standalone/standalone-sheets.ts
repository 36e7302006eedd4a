import type { DesktopApp } from "@quorvel/desktop";
import { ended, errorMessage } from "../../../shared/index.ts";
import {
  appendLog,
  bootstrap,
  CommittedShutdownError,
  createDesktopApp,
  engineSettings,
  FontScale,
  type Installation,
  type LogLevel,
  Preferences,
  resolveXlsxSurfaceMode,
} from "../../base/index.ts";
import type { XlsxNativeHost, XlsxQuitLifecycle } from "../host/index.ts";
import { readStandaloneSettings, type StandaloneSettings } from "./settings.ts";

const MALFORMED_SETTINGS = 2;
const SECOND_INSTANCE = 3;
const NO_AUTH = "QUORVEL_XLSX_MCP_NO_AUTH";

/** Starts the program. Resolves when the workbook is open; the program then runs until the person quits. */
export async function runStandaloneSheets(installation: Installation): Promise<void> {
  bootstrap();
  const app = createDesktopApp();
  let settings: StandaloneSettings;
  try {
    if (resolveXlsxSurfaceMode() === "off") return app.exit(0);
    settings = readStandaloneSettings();
  } catch (error) {
    log(errorMessage(error), "ERROR");
    return app.exit(MALFORMED_SETTINGS);
  }
  if (installation.packaged && process.env[NO_AUTH] === "1") {
    log(`${NO_AUTH} ignored: MCP auth cannot be disabled in a packaged build`, "ERROR");
  }
  // Child processes must not inherit this setting.
  delete process.env[NO_AUTH];
  if (!(await app.requestSingleInstanceLock())) return app.exit(SECOND_INSTANCE);
  const program = new StandaloneSheets(app, installation);
  try {
    await program.start(settings);
  } catch (error) {
    // A quit meanwhile has removed what the rest of the start needs.
    if (program.isQuitting) return;
    log(`startup failed: ${errorMessage(error)}`, "ERROR");
    await program.abandon();
  }
}

class StandaloneSheets {
  readonly #app: DesktopApp;
  readonly #installation: Installation;
  #host: XlsxNativeHost | undefined;
  #quit: XlsxQuitLifecycle | undefined;
  isQuitting = false;

  constructor(app: DesktopApp, installation: Installation) {
    this.#app = app;
    this.#installation = installation;
    this.#listen();
  }

  async start({ threadId, processToken }: StandaloneSettings): Promise<void> {
    const app = this.#app;
    const installation = this.#installation;
    const [, { XlsxNativeHost, XlsxQuitLifecycle }, { XLSX_WINDOW_HOST, XlsxSurfaces }] = await Promise.all([
      app.start(engineSettings(installation)),
      import("../host/index.ts"),
      import("../surface/index.ts"),
    ]);
    const host: XlsxNativeHost = new XlsxNativeHost({
      app,
      installation,
      processToken,
      fontScale: new FontScale(app, new Preferences(app.paths.userData)),
      mode: "independent-window",
      devRendererUrl: process.env.QUORVEL_XLSX_RENDERER_DEV_URL,
      onThreadBound: (bound) => surfaces.onThreadBound(bound),
      resolveMcpSurface: (surface) => surfaces.resolveMcpSurface(surface),
    });
    const surfaces = new XlsxSurfaces({ app, installation, workbooks: host });
    this.#host = host;
    this.#quit = new XlsxQuitLifecycle(host, surfaces.manager);
    host.start();
    await surfaces.openUntitled();
    if (this.isQuitting) return;
    // This comes before the server starts, so that no agent finds a workbook without its thread.
    host.bindAgentThreadToHost(threadId, XLSX_WINDOW_HOST);
    const { url } = await host.startLiveMcp(surfaces.agentHooks);
    log(`ready; MCP listening on ${url}`);
    log(`clientId (threadId) = ${threadId}`);
    void host.offerRecoveredWork(surfaces.openRecovered);
  }

  async abandon(): Promise<void> {
    this.isQuitting = true;
    if (this.#host) await ended(this.#host.abandon());
    await this.#app.exit(1);
  }

  #listen(): void {
    const app = this.#app;
    app.on("before-quit", (request) => {
      request.preventDefault();
      void this.#leave();
    });
    // On macOS programs stay open without windows, but this one couldn't open another.
    app.on("all-windows-closed", () => app.quit());
    app.on("child-process-gone", ({ type }) => {
      if (type !== "browser" || !app.isReady) return;
      log("the browser has ended", "ERROR");
      void this.abandon();
    });
    const onSignal = () => {
      this.#host?.markShuttingDown();
      void app.quit();
    };
    for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, onSignal);
  }

  async #leave(): Promise<void> {
    if (this.isQuitting) return;
    this.isQuitting = true;
    try {
      await this.#quit?.stop();
      await this.#app.exit(0);
    } catch (error) {
      if (error instanceof CommittedShutdownError) {
        // The workbook is closed for good, so nobody could continue.
        log(`cleaning up failed: ${errorMessage(error)}`, "ERROR");
        return this.#app.exit(1);
      }
      this.isQuitting = false;
      log(`quit cancelled: ${errorMessage(error)}`);
    }
  }
}

function log(message: string, level: LogLevel = "INFO"): void {
  appendLog(`[xlsx-standalone] ${message}`, level, "xlsx-standalone");
}
