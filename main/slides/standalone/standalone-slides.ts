import { randomBytes } from "node:crypto";
import type { DesktopApp } from "@quorvel/desktop";
import { errorCode, errorMessage } from "../../../shared/index.ts";
import {
  appendLog,
  bootstrap,
  CommittedShutdownError,
  chooseAgentPorts,
  createDesktopApp,
  DESKTOP_FAILURES,
  DocumentQueue,
  decksAmong,
  engineSettings,
  FontScale,
  type Installation,
  type LogLevel,
  Preferences,
  showWithoutWindow,
  writeToStandardError,
} from "../../base/index.ts";
import { loadNativeHost, type PptxNativeHost } from "../host/index.ts";

/** Starts the program. Resolves when the decks of this launch are open; the program then runs until it is quit. */
export async function runStandaloneSlides(installation: Installation): Promise<void> {
  bootstrap();
  const app = createDesktopApp();
  const program = new StandaloneSlides(app, installation);
  try {
    await program.start();
  } catch (error) {
    // A quit meanwhile has removed what the rest of the start needs.
    if (program.isQuitting) return;
    log(`startup failed: ${errorMessage(error)}`, "ERROR");
    writeToStandardError(`The slides editor could not start: ${errorMessage(error)}`);
    const [cause, action] = Object.entries(DESKTOP_FAILURES).find(([code]) => code === errorCode(error))?.[1] ?? [];
    if (cause) await showWithoutWindow(app, `幻灯片编辑器没有成功启动\n\n${cause}\n${action}`);
    await app.exit(1);
  }
}

class StandaloneSlides {
  readonly #app: DesktopApp;
  readonly #installation: Installation;
  readonly #decks = new DocumentQueue();
  /** Whether another program controls this one: it passes the documents, and decides when this program ends. */
  readonly #isDriven = process.env.QUORVEL_PPTX_STANDALONE_NO_PICKER === "1";
  #host: PptxNativeHost | undefined;
  #isAsking = false;
  isQuitting = false;

  constructor(app: DesktopApp, installation: Installation) {
    this.#app = app;
    this.#installation = installation;
  }

  async start(): Promise<void> {
    const app = this.#app;
    const installation = this.#installation;
    void this.#decks.add(decksAmong(process.argv.slice(2), process.cwd()));
    this.#listen();
    if (!(await app.requestSingleInstanceLock())) return app.exit(0);
    // The engine is loaded while the browser starts. A second launch ends before this.
    const [, { PptxNativeHost }] = await Promise.all([app.start(engineSettings(installation)), loadNativeHost()]);

    const fontScale = new FontScale(app, new Preferences(app.paths.userData));
    const host = new PptxNativeHost({
      app,
      installation,
      fontScale,
      devRendererUrl: process.env.QUORVEL_PPTX_RENDERER_DEV_URL,
      onLastEditorClosed: () => this.#quitIfIdle(),
    });
    this.#host = host;
    let wasLeft = false;
    const stop = app.on("all-windows-closed", () => {
      wasLeft = true;
    });
    const openDecks = this.#decks.start(async (path) => {
      await host.openWindow(path).catch((error) => log(`could not open ${path}: ${errorMessage(error)}`, "ERROR"));
    });
    // Meanwhile, the browser creates the first window.
    await Promise.all([openDecks, serveAgents(host)]);
    stop();
    // People who have closed the deck while it was opening want to leave. They aren't asked anything.
    if (wasLeft && this.#isIdle) return this.#quitIfIdle();
    const picks = this.#isIdle && !this.#isDriven;
    await this.#whileAsking(async () => {
      if (picks) await this.#pick();
      // This comes last, since it takes a while to search a large store.
      await host.offerRecoveredWork((path) => host.openWindow(path));
    });
  }

  #listen(): void {
    const app = this.#app;
    const open = (args: readonly string[], folder: string) =>
      this.#decks.add(decksAmong(args, folder)).then(() => this.#quitIfIdle());
    app.on("open-file", (path) => open([path], process.cwd()));
    app.on("second-instance", ({ args, workingFolder }) => open(args, workingFolder));
    app.on("activate", () => this.#pickIfIdle());
    app.on("before-quit", (request) => {
      request.preventDefault();
      void this.#quit();
    });
    app.on("child-process-gone", ({ type }) => type === "browser" && this.#abandon());
    for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => app.quit());
  }

  get #isIdle(): boolean {
    return this.#host?.editorCount === 0 && this.#decks.isIdle && !this.#isAsking && !this.isQuitting;
  }

  async #pickIfIdle(): Promise<void> {
    if (this.#isIdle) await this.#whileAsking(() => this.#pick());
  }

  async #pick(): Promise<void> {
    await this.#host?.pickAndOpen().catch((error) => log(`could not open a deck: ${errorMessage(error)}`, "ERROR"));
  }

  /** Asks the person. The program doesn't count as idle while the question is open. `ask` must not fail. */
  async #whileAsking(ask: () => unknown): Promise<void> {
    this.#isAsking = true;
    await ask();
    this.#isAsking = false;
    this.#quitIfIdle();
  }

  /** Quits if there is no window left. On macOS, the program runs on without windows. */
  #quitIfIdle(): void {
    if (this.#isIdle && !this.#isDriven && this.#installation.system !== "darwin") void this.#app.quit();
  }

  async #quit(): Promise<void> {
    if (this.isQuitting) return;
    this.isQuitting = true;
    const hadEditors = this.#host?.editorCount !== 0;
    try {
      await this.#host?.dispose();
      await this.#app.exit(0);
    } catch (error) {
      if (error instanceof CommittedShutdownError) {
        // The decks are closed for good. A program that went on could open no others, nor let a new one start.
        log(`cleaning up failed: ${errorMessage(error)}`, "ERROR");
        return this.#app.exit(1);
      }
      this.isQuitting = false;
      log(`quit cancelled: ${errorMessage(error)}`);
      // The last window may have closed meanwhile, and its question with it.
      if (hadEditors) this.#quitIfIdle();
    }
  }

  async #abandon(): Promise<void> {
    if (!this.#app.isReady) return;
    this.isQuitting = true;
    log("the browser has ended", "ERROR");
    await this.#host?.abandon();
    await this.#app.exit(1);
  }
}

/**
 * Starts the agents' server. Any local program may edit the focused deck, but only a program that has set the token
 * itself can use the control routes.
 */
async function serveAgents(host: PptxNativeHost): Promise<void> {
  const givenToken = process.env.QUORVEL_PPTX_PROCESS_TOKEN?.trim();
  await chooseAgentPorts();
  const { url } = await host.startLiveMcp({ processToken: givenToken || randomBytes(24).toString("base64url") });
  log(`ready; live MCP listening at ${url}`);
  console.log(`Agents reach this editor at ${url}`);
  const { LIVE_MCP_PROCESS_TOKEN_HEADER } = await import("../../../pptx-runtime/mcp/index.ts");
  if (givenToken) log(`deck switches: POST ${new URL("/rebind", url)} with ${LIVE_MCP_PROCESS_TOKEN_HEADER}`);
}

function log(message: string, level: LogLevel = "INFO"): void {
  appendLog(`[pptx-standalone] ${message}`, level, "pptx-standalone");
}
