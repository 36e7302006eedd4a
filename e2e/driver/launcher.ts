/** The full program, as `npm start` starts it. */
import { readFileSync } from "node:fs";
import type { Frame, Page } from "playwright-core";
import type { BridgeRequest, BridgeResult, DesktopData, DesktopMethod } from "../../shared/desktop/index.ts";
import { freePort } from "./free-port.ts";
import type { Home, Program, ProgramOptions } from "./program.ts";
import { START_PATIENCE_MS, until } from "./waiting.ts";
import { resizeWindow } from "./window.ts";

/** Starts it on ports of its own, and waits until it is READY. The conversation page may still be logging in. */
export async function startLauncher(home: Home, options?: ProgramOptions): Promise<Launcher> {
  const launcher = await startToSplash(home, options);
  await launcher.ready();
  await resizeWindow(launcher.window, 1440, 900);
  return launcher;
}

/** Quits and starts again. The port stays, as a person's does, since what a page stores belongs to its origin. */
export async function restart(launcher: Launcher): Promise<Launcher> {
  const { home, env } = launcher.program;
  const code = await launcher.quit();
  if (code !== 0) throw new Error(`The program ended with ${code}`);
  return startLauncher(home, { env });
}

/** Waits only for the main window, for what is about the start itself. */
export async function startToSplash(home: Home, { args, env }: ProgramOptions = {}): Promise<Launcher> {
  const logStart = home.log.length;
  // A port that the system chose could go to somebody else while the program starts again.
  const ports = { QUORVEL_WEB_PORT: await freePort(), QUORVEL_API_PORT: "0" };
  const program = await home.start({ args, env: { ...ports, ...env } });
  return new Launcher(program, await mainWindowOf(program), logStart);
}

/** The main window alone has its shell on the loopback host, for the sake of its cookies. */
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
    /** For the mouse, the keys, pictures and the platform's dialogs. */
    readonly window: Page,
    private readonly logStart: number,
  ) {}

  /** What the main window shows: the splash, the conversation page or the recovery page. After a crash, ask anew. */
  get page(): Frame {
    const frames = this.window.mainFrame().childFrames();
    const page = frames.find(isOwnPage) ?? frames[0];
    if (!page) throw new Error("The main window shows no page");
    return page;
  }

  /** What has been logged since this start. */
  get log(): string {
    return this.program.home.log.slice(this.logStart);
  }

  /** The processes and addresses of the services that run now. */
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

  /** Waits until the log of this start has the text, at least so many times. */
  async logged(text: string, times = 1): Promise<void> {
    await until(`"${text}" in the log`, () => this.timesLogged(text) >= times, START_PATIENCE_MS);
  }

  /** A desktop request, made by the page that is shown. */
  invoke<Method extends DesktopMethod>(request: BridgeRequest<Method>): Promise<BridgeResult<DesktopData<Method>>> {
    return this.page.evaluate(`quorvelDesktop.invoke(${JSON.stringify(request)})`);
  }

  /** Playwright gives a whole window up when one of its frames dies, so this leaves the browser: see `rejoin`. */
  async crashPage(): Promise<void> {
    const before = this.timesLogged("renderer process gone");
    const session = await this.window.context().newCDPSession(this.page);
    session.send("Page.crash").catch(() => {});
    await this.logged("renderer process gone", before + 1);
    await this.program.browser.close();
  }

  /** For after a crash, once the window shows a page again. */
  async rejoin(): Promise<Launcher> {
    await this.program.rejoin();
    const launcher = new Launcher(this.program, await mainWindowOf(this.program), this.logStart);
    await until("its page", () => launcher.window.frames().slice(1).some(isOwnPage));
    return launcher;
  }

  /** Quits a program that has nothing to ask, and answers its exit code. */
  quit(): Promise<number | null> {
    this.program.requestQuit();
    return this.program.exited;
  }
}

/** Views are frames of the window too. They show the program's other page files, or web sites. */
function isOwnPage(frame: Frame): boolean {
  return /^https?:\/\/127\.0\.0\.1[:/]|\/pages\/(splash|recovery)\//.test(frame.url());
}
