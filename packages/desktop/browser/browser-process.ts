/** The browser as a child process: started with its pipes, heard on its error stream, ended. */
import { type ChildProcess, spawn } from "node:child_process";
import { readlinkSync, rmdirSync, rmSync } from "node:fs";
import { connect } from "node:net";
import { dirname, join } from "node:path";
import { createInterface } from "node:readline";
import type { Readable, Writable } from "node:stream";
import { DesktopError, type DesktopErrorCode } from "../base/errors.ts";
import { Observable } from "../base/events.ts";
import { deferred, ignore, within } from "../base/waiting.ts";
import { type Channel, Connection } from "./connection.ts";
import { findBrowser } from "./find-browser.ts";
import { openInOwnInstance } from "./mac-links.ts";
import { browserEnvironment, browserSwitches, type EngineSettings, sharedSwitches } from "./switches.ts";

const SOCKET = "SingletonSocket";
const COOKIE = "SingletonCookie";

export interface ProcessGone {
  readonly type: "browser" | "gpu" | "network";
  readonly reason: "crashed" | "killed" | "launch-failed" | "clean-exit";
  readonly exitCode?: number;
}

/** The browser tells of the end of its own children only in its log. */
const LOGGED_ENDS: readonly (readonly [RegExp, ProcessGone])[] = [
  [/GPU process exited unexpectedly: exit_code=(-?\d+)/, { type: "gpu", reason: "crashed" }],
  [/GPU process launch failed: error_code=(-?\d+)/, { type: "gpu", reason: "launch-failed" }],
  [/Network service crashed/, { type: "network", reason: "crashed" }],
];

/** The messages with which a browser gives up at once. */
const LOGGED_REASONS: readonly (readonly [RegExp, DesktopErrorCode])[] = [
  [/disallowed by the system admin/, "DESKTOP_BROWSER_FORBIDDEN"],
  [/Opening in existing browser session/, "DESKTOP_BROWSER_FAILED"],
  [/Missing X server or \$DISPLAY|Failed to connect to Wayland display/, "DESKTOP_NO_DISPLAY"],
];

const KEPT_LOG_LINES = 8;
const CLOSE_LIMIT_MS = 5000;

export class BrowserProcess extends Observable<{ gone: [ProcessGone] }> {
  readonly channel: Channel;
  readonly #path: string;
  readonly #profileFolder: string;
  readonly #sharedSwitches: readonly string[];
  readonly #child: ChildProcess;
  readonly #exited = deferred();
  #log: string[] = [];
  #loggedReason: DesktopErrorCode | undefined;
  #closing = false;
  #wasAskedToClose = false;

  constructor(profileFolder: string, settings: EngineSettings) {
    super();
    const path = settings.browserPath ?? findBrowser();
    if (!path) throw new DesktopError("DESKTOP_BROWSER_NOT_FOUND", "No Chromium, Chrome or Edge; set QUORVEL_BROWSER");
    this.#path = path;
    this.#profileFolder = profileFolder;
    this.#sharedSwitches = sharedSwitches(profileFolder, settings);
    // In a process group of its own, so that Ctrl+C in a terminal reaches the program, which may refuse to quit.
    // The browser still ends with the program: it exits when its pipe closes.
    this.#child = spawn(path, browserSwitches(profileFolder, settings), {
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
      detached: process.platform !== "win32",
      env: browserEnvironment(profileFolder),
    });
    const [, , log, commands, answers] = this.#child.stdio;
    this.channel = new Connection(answers as Readable, commands as Writable).root;
    createInterface(log as Readable).on("line", (line) => this.#heard(line));
    this.#child.on("error", (error) => {
      this.#heard(error.message);
      this.#ended({ type: "browser", reason: "launch-failed" });
    });
    this.#child.on("exit", (exitCode) => {
      this.#endLeftovers();
      // Only one that was killed: one that gave up may have found the profile, and its socket, to be another's.
      if (exitCode === null) removeSocketFolder(profileFolder);
      if (exitCode === null) this.#ended({ type: "browser", reason: "killed" });
      else this.#ended({ type: "browser", reason: exitCode === 0 ? "clean-exit" : "crashed", exitCode });
    });
  }

  /** The last lines of the browser's log, to explain a failed start. */
  get log(): string {
    return this.#log.join("\n");
  }

  /** Why it never came under control. On Windows a forbidden browser says nothing, and ends in good order. */
  get failure(): DesktopErrorCode {
    return this.#loggedReason ?? (this.#child.exitCode === 0 ? "DESKTOP_BROWSER_FORBIDDEN" : "DESKTOP_BROWSER_FAILED");
  }

  /** A second start on the same profile hands its address to the running browser, which shows it without controls. */
  async askForWindow(url: string): Promise<void> {
    const switches = [...this.#sharedSwitches, `--app=${url}`];
    if ((await handOverCommandLine(this.#profileFolder, [this.#path, ...switches])) || this.channel.isClosed) return;
    const asking = spawn(this.#path, switches, { stdio: "ignore" });
    asking.on("error", (error) => this.#heard(error.message));
    // Had the browser just ended, the second start would take its place and stay.
    asking.on(
      "exit",
      this.channel.on("closed", () => asking.kill()),
    );
  }

  /** Gives the person's own browser a link that macOS brought to this one. Elsewhere none ever comes. */
  passOn(url: string): void {
    const [program, ...args] = (process.platform === "darwin" && openInOwnInstance(this.#path, url)) || [];
    if (program) spawn(program, args, { stdio: "ignore" }).on("error", (error) => this.#heard(error.message));
  }

  async close(): Promise<void> {
    this.#closing = true;
    this.#wasAskedToClose ||= !this.channel.isClosed;
    this.channel.post("Browser.close");
    await within(CLOSE_LIMIT_MS, "Closing the browser", this.#exited.promise).catch(() => this.#child.kill("SIGKILL"));
    await this.#exited.promise;
    for (const stream of this.#child.stdio) stream?.destroy();
  }

  #heard(line: string): void {
    this.#log = [...this.#log, line].slice(-KEPT_LOG_LINES);
    this.#loggedReason ??= LOGGED_REASONS.find(([pattern]) => pattern.test(line))?.[1];
    for (const [pattern, gone] of LOGGED_ENDS) {
      const match = pattern.exec(line);
      if (match && !this.#closing) this.events.emit("gone", match[1] ? { ...gone, exitCode: Number(match[1]) } : gone);
    }
  }

  /** The children of a browser that has ended would go on writing to its profile for a while. */
  #endLeftovers(): void {
    const { pid } = this.#child;
    try {
      if (pid !== undefined && process.platform !== "win32") process.kill(-pid, "SIGKILL");
    } catch {
      // No process is left.
    }
  }

  #ended(gone: ProcessGone): void {
    if (!this.#closing) this.events.emit("gone", gone);
    this.channel.close();
    this.#exited.resolve();
  }
}

/**
 * Outside Windows a running browser listens on a socket, linked from its profile, for the command lines of later
 * starts. The socket lies in a temporary folder of its own. Does what a second start would do, without the cost of one.
 * Returns whether the browser took the command line.
 */
function handOverCommandLine(profileFolder: string, commandLine: readonly string[]): Promise<boolean> {
  const path = socketPath(profileFolder);
  if (!path) return Promise.resolve(false);
  return new Promise((resolve) => {
    let answer = "";
    connect(path)
      .end(["START", profileFolder, ...commandLine].join("\0"))
      .on("data", (chunk) => {
        answer += chunk;
      })
      .on("error", ignore)
      .on("close", () => resolve(answer.startsWith("ACK")));
  });
}

/** A browser that died leaves the folder behind. */
function removeSocketFolder(profileFolder: string): void {
  const path = socketPath(profileFolder);
  if (!path) return;
  try {
    for (const name of [SOCKET, COOKIE]) rmSync(join(dirname(path), name), { force: true });
    rmdirSync(dirname(path));
  } catch {
    // The file has gone, or has other content.
  }
}

function socketPath(profileFolder: string): string | undefined {
  try {
    return readlinkSync(join(profileFolder, SOCKET));
  } catch {
    return undefined;
  }
}
