/** The built program, started as a person's machine would start it, in a home folder of its own. */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { type AddressInfo, createServer } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import { ENTRY } from "../../scripts/build/folder.mjs";
import { PATIENCE_MS, until } from "./waiting.ts";

export interface ProgramOptions {
  readonly args?: readonly string[];
  readonly env?: NodeJS.ProcessEnv;
}

/** A person's home folder. It outlasts the programs started in it, so that a test can start again. */
export class Home {
  readonly folder = realpathSync.native(mkdtempSync(join(tmpdir(), "quorvel-home-")));
  readonly userData = join(this.folder, process.platform === "darwin" ? "Library/Application Support" : "", "Lumaro");
  readonly programs: Program[] = [];

  path(name: string): string {
    return join(this.folder, name);
  }

  /** Answers the file's path. */
  write(name: string, content: string | Uint8Array): string {
    mkdirSync(dirname(this.path(name)), { recursive: true });
    writeFileSync(this.path(name), content);
    return this.path(name);
  }

  get log(): string {
    const path = this.path("logs/desktop-launcher.log");
    return existsSync(path) ? readFileSync(path, "utf8") : "";
  }

  async start({ args = [], env = {} }: ProgramOptions = {}): Promise<Program> {
    const portFile = join(this.userData, "browser", "DevToolsActivePort");
    rmSync(portFile, { force: true });
    const program = new Program(this, args, { TOVEL_PPTX_MCP_PORT: String(await freePort()), ...env });
    this.programs.push(program);
    const port = await until("the browser", () => {
      if (program.process.exitCode !== null) throw new Error(`The program ended:\n${program.output}\n${this.log}`);
      return existsSync(portFile) && /^(\d+)\n/.exec(readFileSync(portFile, "utf8"))?.[1];
    });
    await program.join(port);
    return program;
  }

  async remove(): Promise<void> {
    await Promise.all(this.programs.map((program) => program.kill()));
    // A browser that is ending still writes, and only this form looks into the folders again when it retries.
    await rm(this.folder, { recursive: true, force: true, maxRetries: 20 });
  }
}

export class Program {
  readonly process: ChildProcess;
  readonly env: NodeJS.ProcessEnv;
  /** Settles with the exit code. */
  readonly exited: Promise<number | null>;
  /** Uncaught errors and violations of the content-security policy, in any page. */
  readonly problems: string[] = [];
  output = "";
  #browser: Browser | undefined;

  constructor(
    readonly home: Home,
    args: readonly string[],
    env: NodeJS.ProcessEnv,
  ) {
    const { folder } = home;
    this.env = {
      ...process.env,
      HOME: folder,
      USERPROFILE: folder,
      APPDATA: folder,
      XDG_CONFIG_HOME: folder,
      LANGUAGE: "zh_CN",
      QUORVEL_LOG_DIR: home.path("logs"),
      QUORVEL_DESKTOP_HEADLESS: process.env.QUORVEL_TEST_WINDOWS ? "" : "1",
      QUORVEL_DESKTOP_REMOTE_DEBUGGING_PORT: "0",
      ...env,
    };
    this.process = this.launchAgain(args);
    for (const stream of [this.process.stdout, this.process.stderr]) {
      stream?.on("data", (text) => {
        this.output += text;
      });
    }
    this.exited = once(this.process, "exit").then(([code]) => code);
  }

  get browser(): Browser {
    if (!this.#browser) throw new Error("The program's browser has not been joined");
    return this.#browser;
  }

  /** A window is a page of the browser; what it shows, and its views, are that page's frames. */
  get windows(): Page[] {
    return this.browser.contexts().flatMap((context) => context.pages());
  }

  async join(port: string): Promise<void> {
    this.#browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true });
    for (const context of this.#browser.contexts()) {
      context.setDefaultTimeout(PATIENCE_MS);
      // The platform answers the browser's questions; without a listener Playwright would.
      context.on("dialog", () => {});
      context.on("weberror", (failure) => this.problems.push(failure.error().stack ?? failure.error().message));
      context.on("console", (message) => {
        if (/Content.Security.Policy/i.test(message.text())) this.problems.push(message.text());
      });
    }
  }

  /** A further start in the same home, as a double click on a file makes it. */
  launchAgain(args: readonly string[], cwd = this.home.folder): ChildProcess {
    return spawn(process.execPath, [ENTRY, ...args], { cwd, env: this.env, stdio: ["ignore", "pipe", "pipe"] });
  }

  /** Asks it to quit, as the system does. It may ask back. */
  requestQuit(): void {
    this.process.kill("SIGTERM");
  }

  /** Ends the main process on the spot. The browser follows when its pipe closes. */
  async kill(): Promise<void> {
    this.process.kill("SIGKILL");
    await this.exited;
    await until("the browser's end", () => !this.#browser?.isConnected());
  }
}

async function freePort(): Promise<number> {
  const server = createServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  await once(server.close(), "close");
  return port;
}
