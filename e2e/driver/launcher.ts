/** The full program, as `npm start` starts it. */
import { readFileSync } from "node:fs";
import type { Frame, Page } from "playwright-core";
import type { BridgeRequest, BridgeResult, DesktopData, DesktopMethod } from "../../shared/desktop/index.ts";
import { freePort } from "./free-port.ts";
import type { Home, Program, ProgramOptions } from "./program.ts";
import { START_PATIENCE_MS, until } from "./waiting.ts";
import { resizeWindow } from "./window.ts";

/** Starts the program on its own ports, and waits until it is READY. The conversation page may still be logging in. */
export async function startLauncher(home: Home, options?: ProgramOptions): Promise<Launcher> {
  const launcher = await startToSplash(home, options);
  await launcher.ready();
  await resizeWindow(launcher.window, 1440, 900);
  return launcher;
}

/**
 * Quits the program and starts it again. It keeps its port, as for a person, since the data of a page belongs to its
 * origin.
 */
export async function restart(launcher: Launcher): Promise<Launcher> {
  const { home, env } = launcher.program;
  const code = await launcher.quit();
  if (code !== 0) throw new Error(`The program ended with ${code}`);
  return startLauncher(home, { env });
}

/** Starts the program, and only waits for the main window. This is for tests of the start itself. */
export async function startToSplash(home: Home, { args, env }: ProgramOptions = {}): Promise<Launcher> {
  const logStart = home.log.length;
  // The system could assign its port to another program during a restart.
  const ports = { QUORVEL_WEB_PORT: await freePort(), QUORVEL_API_PORT: "0" };
  const program = await home.start({ args, env: { ...ports, ...env } });
  return new Launcher(program, await mainWindowOf(program), logStart);
}

/** Only the main window has its shell on the loopback host, which its cookies require. */
function mainWindowOf(program: Program): Promise<Page> {
  return until(
    "the main window",
    () => program.windows.find((window) => window.url().includes("//127.0.0.1:1/") && window.frames().length > 1),
    START_PATIENCE_MS,
  );
}

interface RuntimeState {
  readonly HostPid: number;
  readonly ApiPid: number;
  readonly FrontendUrl: string;
  readonly ApiUrl: string;
}

export class Launcher {
  constructor(
    readonly program: Program,
    /** The window, for mouse, keyboard, screenshots and dialogs. */
    readonly window: Page,
    private readonly logStart: number,
  ) {}

  /**
   * The page in the main window: the splash screen, the conversation page or the recovery page. It has to be read again
   * after a crash.
   */
  get page(): Frame {
    const frames = this.window.mainFrame().childFrames();
    const page = frames.find(isOwnPage) ?? frames[0];
    if (!page) throw new Error("The main window shows no page");
    return page;
  }

  /** The log since this start. */
  get log(): string {
    return this.program.home.log.slice(this.logStart);
  }

  /** The processes and addresses of the running services. */
  get services(): RuntimeState {
    return JSON.parse(readFileSync(this.program.home.path("run/runtime-state.json"), "utf8"));
  }

  async ready(): Promise<void> {
    await until("the start's end", () => /Phase 1b-iii ready|startup failed/.test(this.log), START_PATIENCE_MS);
    if (this.log.includes("startup failed")) throw new Error(`The start failed:\n${this.log}`);
  }

  timesLogged(text: string): number {
    return this.log.split(text).length - 1;
  }

  /** Waits until the log of this start contains the text, at least `times` times. */
  async logged(text: string, times = 1): Promise<void> {
    await until(`"${text}" in the log`, () => this.timesLogged(text) >= times, START_PATIENCE_MS);
  }

  /** Sends a desktop request from the current page. */
  invoke<Method extends DesktopMethod>(request: BridgeRequest<Method>): Promise<BridgeResult<DesktopData<Method>>> {
    return this.page.evaluate(`quorvelDesktop.invoke(${JSON.stringify(request)})`);
  }

  /**
   * Crashes the page. Playwright can't use a window after one of its frames has crashed, so this disconnects from the
   * browser. `rejoin` connects again.
   */
  async crashPage(): Promise<void> {
    const before = this.timesLogged("renderer process gone");
    const session = await this.window.context().newCDPSession(this.page);
    session.send("Page.crash").catch(() => {});
    await this.logged("renderer process gone", before + 1);
    await this.program.browser.close();
  }

  /** Connects again after a crash, as soon as the window has a page. */
  async rejoin(): Promise<Launcher> {
    await this.program.rejoin();
    const launcher = new Launcher(this.program, await mainWindowOf(this.program), this.logStart);
    await until("its page", () => launcher.window.frames().slice(1).some(isOwnPage));
    return launcher;
  }

  /** Quits a program without unsaved changes, and returns its exit code. */
  quit(): Promise<number | null> {
    this.program.requestQuit();
    return this.program.exited;
  }
}

/**
 * Whether a frame has the window's own page. Views are also frames of the window, with other pages of the program or
 * websites.
 */
function isOwnPage(frame: Frame): boolean {
  return /^https?:\/\/127\.0\.0\.1[:/]|\/pages\/(splash|recovery)\//.test(frame.url());
}
