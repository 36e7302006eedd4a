/** Starts the built program as on a person's computer, with a home folder of its own. */
import { type ChildProcess, spawn } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { type Browser, chromium, errors, type Page } from "playwright-core";
import { ENTRY } from "../../scripts/build/folder.mjs";
import { repeatStrayClicks } from "./clicks.ts";
import { freePort } from "./free-port.ts";
import { keepNotices } from "./notices.ts";
import { PATIENCE_MS, START_PATIENCE_MS, until } from "./waiting.ts";
import { catchSystemPickers } from "./window.ts";

/**
 * The time limit for connecting. Playwright waits for every page that it finds. If it has missed an event of a page
 * that was being opened, it would wait for ever.
 */
const JOIN_MS = 20_000;
const LOOK_MS = 5000;
const LAST_LINES = 20;

export interface ProgramOptions {
  readonly args?: readonly string[];
  readonly env?: NodeJS.ProcessEnv;
}

/** A home folder. It can be used for several starts of the program. */
export class Home {
  readonly folder = realpathSync.native(mkdtempSync(join(tmpdir(), "quorvel-home-")));
  readonly userData = join(this.folder, process.platform === "darwin" ? "Library/Application Support" : "", "Lumaro");
  readonly programs: Program[] = [];
  /** The main script of the program. It can be replaced by that of another build. */
  entry = ENTRY;

  path(name: string): string {
    return join(this.folder, name);
  }

  /** Writes a file, and returns its path. */
  write(name: string, content: string | Uint8Array): string {
    mkdirSync(dirname(this.path(name)), { recursive: true });
    writeFileSync(this.path(name), content);
    return this.path(name);
  }

  get log(): string {
    return this.#textOf("logs/desktop-launcher.log");
  }

  /** The errors in the backend's log. */
  get backendLog(): string {
    return this.#textOf(".quorvel/run/windows/api-stderr.log");
  }

  async start({ args = [], env = {} }: ProgramOptions = {}): Promise<Program> {
    const portFile = join(this.userData, "browser", "DevToolsActivePort");
    rmSync(portFile, { force: true });
    const ports = { TOVEL_PPTX_MCP_PORT: await freePort(), TOVEL_XLSX_MCP_PORT: await freePort() };
    const program = new Program(this, args, { ...ports, ...env });
    this.programs.push(program);
    const portGiven = () => {
      if (program.process.exitCode !== null) throw new Error(`The program ended:\n${program.output}\n${this.log}`);
      return existsSync(portFile) && /^(\d+)\n/.exec(readFileSync(portFile, "utf8"))?.[1];
    };
    const port = await until("the browser", portGiven, START_PATIENCE_MS);
    await program.join(port);
    return program;
  }

  async remove(): Promise<void> {
    await Promise.all(this.programs.map((program) => program.kill()));
    // A browser that is closing may still write files. With these options, the folders are read again for each attempt.
    await rm(this.folder, { recursive: true, force: true, maxRetries: 20 });
  }

  #textOf(name: string): string {
    return existsSync(this.path(name)) ? readFileSync(this.path(name), "utf8") : "";
  }
}

const ON_WINDOWS = process.platform === "win32";
/** On Windows, every signal ends a program at once. Therefore it is asked to quit over a channel. */
const HEARS_QUIT = [
  "--import",
  'data:text/javascript,process.on("message",()=>process.emit("SIGTERM"));process.channel?.unref()',
];

export class Program {
  readonly process: ChildProcess;
  readonly env: NodeJS.ProcessEnv;
  /** Uncaught errors and violations of the content security policy in all pages. */
  readonly problems: string[] = [];
  output = "";
  #browser: Browser | undefined;
  #isKilled = false;
  readonly #launches: ChildProcess[] = [];

  constructor(
    readonly home: Home,
    args: readonly string[],
    env: NodeJS.ProcessEnv,
    cwd = home.folder,
  ) {
    const { folder } = home;
    this.env = {
      ...process.env,
      HOME: folder,
      USERPROFILE: folder,
      APPDATA: folder,
      XDG_CONFIG_HOME: folder,
      XDG_DATA_HOME: folder,
      LANGUAGE: "zh_CN",
      QUORVEL_LOG_DIR: home.path("logs"),
      QUORVEL_RUN_DIR: home.path("run"),
      QUORVEL_DESKTOP_HEADLESS: process.env.QUORVEL_TEST_WINDOWS ? "" : "1",
      QUORVEL_DESKTOP_REMOTE_DEBUGGING_PORT: "0",
      ...env,
    };
    this.process = this.launchAgain(args, cwd);
    for (const stream of [this.process.stdout, this.process.stderr]) {
      stream?.on("data", (text) => {
        this.output += text;
      });
    }
  }

  /** Waits for the program's end, and returns the exit code. */
  get exited(): Promise<number | null> {
    const { process } = this;
    const isOver = () => process.exitCode !== null || process.signalCode !== null;
    return until("the program's end", () => isOver() && process.exitCode, START_PATIENCE_MS).catch(async (error) => {
      const lastLines = this.home.log.split("\n").slice(-LAST_LINES).join("\n");
      throw new Error(`${error.message}\n${await this.shown()}\n${lastLines}`);
    });
  }

  get browser(): Browser {
    if (!this.#browser) throw new Error("The program's browser has not been joined");
    return this.#browser;
  }

  /** The windows, each of which is a page of the browser. Its content and its views are frames of this page. */
  get windows(): Page[] {
    return this.browser.contexts().flatMap((context) => context.pages());
  }

  async join(port: string): Promise<void> {
    // Before each step, Playwright waits for the window's navigations. While a window is new, it may take the request of
    // the page inside for one of these, and would wait for ever. The window's own document never navigates.
    process.env.PLAYWRIGHT_SKIP_NAVIGATION_CHECK = "1";
    const connect = () => chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true, timeout: JOIN_MS });
    const unlessLate = (error: unknown) => (error instanceof errors.TimeoutError ? undefined : Promise.reject(error));
    this.#browser = await until("a connection to the browser", () => connect().catch(unlessLate), START_PATIENCE_MS);
    for (const context of this.#browser.contexts()) {
      keepNotices(context);
      context.pages().forEach(repeatStrayClicks);
      context.on("page", repeatStrayClicks);
      if (process.env.QUORVEL_TEST_WINDOWS) catchSystemPickers(context);
      context.setDefaultTimeout(PATIENCE_MS);
      // The program itself handles the browser's dialogs. Without a listener, Playwright would close them.
      context.on("dialog", () => {});
      context.on("weberror", (failure) => {
        const { stack, message } = failure.error();
        // This message only means that the remaining sizes are reported in the next frame.
        if (!message.startsWith("ResizeObserver loop")) this.#note(stack || message);
      });
      context.on("console", (message) => {
        if (/Content.Security.Policy/i.test(message.text())) this.#note(message.text());
      });
    }
  }

  /** What the program shows in each of its pages, for the report of a failure. */
  async shown(): Promise<string> {
    const pages = this.#browser?.isConnected() ? this.windows.flatMap((window) => window.frames()) : [];
    const shown = pages.map(async (page) => {
      const content = page.locator("body").ariaSnapshot({ timeout: LOOK_MS });
      return `${page.url()}\n${await content.catch(() => "It doesn't answer")}`;
    });
    return (await Promise.all(shown)).join("\n");
  }

  /** When the program quits, its pages exist a moment longer than the main process, and report errors about it. */
  #note(problem: string): void {
    if (!this.#isKilled) this.problems.push(problem);
  }

  /** Connects to the current browser of the home folder. The new connection knows nothing about earlier pages. */
  async rejoin(): Promise<void> {
    await this.#browser?.close();
    await this.join(
      readFileSync(join(this.home.userData, "browser", "DevToolsActivePort"), "utf8").replace(/\n.*/s, ""),
    );
  }

  /** Starts the program once more with the same home folder, as a double click on a file does. */
  launchAgain(args: readonly string[], cwd = this.home.folder): ChildProcess {
    const launch = spawn(process.execPath, [...(ON_WINDOWS ? HEARS_QUIT : []), this.home.entry, ...args], {
      cwd,
      env: this.env,
      stdio: ["ignore", "pipe", "pipe", ON_WINDOWS ? "ipc" : "ignore"],
    });
    this.#launches.push(launch);
    return launch;
  }

  /** Asks the program to quit, as the system does. It may show a question. */
  requestQuit(): void {
    if (ON_WINDOWS) this.process.send("quit");
    else this.process.kill("SIGTERM");
  }

  /** Kills the main process. The browser ends when its pipe is closed. */
  async kill(): Promise<void> {
    this.#isKilled = true;
    // Another start of the program that is still waiting would replace the killed one.
    for (const launch of this.#launches.toReversed()) launch.kill("SIGKILL");
    await this.exited;
    await until("the browser's end", () => !this.#browser?.isConnected());
  }
}
