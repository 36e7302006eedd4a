/** Runs the browser as a child process: starts it with its pipes, reads its error output, and ends it. */
import { type ChildProcess, spawn } from "node:child_process";
import { lstatSync, readlinkSync, rmdirSync, rmSync } from "node:fs";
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
/** The files by which a running browser reserves its profile, on Windows and elsewhere. */
const RESERVATIONS = ["lockfile", "SingletonLock"];

export interface ProcessGone {
  readonly type: "browser" | "gpu" | "network";
  readonly reason: "crashed" | "killed" | "launch-failed" | "clean-exit";
  readonly exitCode?: number;
}

/** The messages in the browser's log about the end of its child processes, which it doesn't report in another way. */
const LOGGED_ENDS: readonly (readonly [RegExp, ProcessGone])[] = [
  [/GPU process exited unexpectedly: exit_code=(-?\d+)/, { type: "gpu", reason: "crashed" }],
  [/GPU process launch failed: error_code=(-?\d+)/, { type: "gpu", reason: "launch-failed" }],
  [/Network service crashed/, { type: "network", reason: "crashed" }],
];

/** The messages in the browser's log when it exits immediately. */
const LOGGED_REASONS: readonly (readonly [RegExp, DesktopErrorCode])[] = [
  [/disallowed by the system admin/, "DESKTOP_BROWSER_FORBIDDEN"],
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
    // The browser has its own process group. Otherwise, Ctrl+C in a terminal would end it, although the program may
    // refuse to quit. It still ends with the program, since it exits when its pipe closes.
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
      // This is only done if the browser was killed. If it has exited itself, the profile and its socket may belong to
      // another one.
      if (exitCode === null) removeSocketFolder(profileFolder);
      if (exitCode === null) this.#ended({ type: "browser", reason: "killed" });
      else this.#ended({ type: "browser", reason: exitCode === 0 ? "clean-exit" : "crashed", exitCode });
    });
  }

  /** The last lines of the browser's log, to explain a failed start. */
  get log(): string {
    return this.#log.join("\n");
  }

  /**
   * Why the browser couldn't be controlled. On Windows, one with such a policy exits normally and without a message. So
   * does any browser whose profile another one still uses, such as one that hangs since an earlier run.
   */
  get failure(): DesktopErrorCode {
    if (this.#loggedReason) return this.#loggedReason;
    const isForbidden = this.#child.exitCode === 0 && !isReserved(this.#profileFolder);
    return isForbidden ? "DESKTOP_BROWSER_FORBIDDEN" : "DESKTOP_BROWSER_FAILED";
  }

  /**
   * Opens a window by starting the browser a second time with the same profile. It passes the address on to the running
   * browser, which shows it without controls.
   */
  async askForWindow(url: string): Promise<void> {
    const switches = [...this.#sharedSwitches, `--app=${url}`];
    if ((await handOverCommandLine(this.#profileFolder, [this.#path, ...switches])) || this.channel.isClosed) return;
    const asking = spawn(this.#path, switches, { stdio: "ignore" });
    asking.on("error", (error) => this.#heard(error.message));
    // If the running browser has just ended, the second one would replace it and continue to run.
    asking.on(
      "exit",
      this.channel.on("closed", () => asking.kill()),
    );
  }

  /** Passes a link on to the person's own browser. Only macOS sends links to this one. */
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

  /** Ends the child processes of a browser that has ended, since they may still write to its profile for a while. */
  #endLeftovers(): void {
    const { pid } = this.#child;
    try {
      if (pid !== undefined && process.platform !== "win32") process.kill(-pid, "SIGKILL");
    } catch {
      // There are no processes left.
    }
  }

  #ended(gone: ProcessGone): void {
    if (!this.#closing) this.events.emit("gone", gone);
    this.channel.close();
    this.#exited.resolve();
  }
}

/**
 * Sends a command line to the running browser, like a second start but much faster. Except on Windows, the browser
 * accepts these on a socket in a temporary folder, to which its profile has a link. Returns whether the browser has
 * accepted it.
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

function isReserved(profileFolder: string): boolean {
  return RESERVATIONS.some((name) => lstatSync(join(profileFolder, name), { throwIfNoEntry: false }));
}

/** Deletes the folder of the socket, which a crashed browser leaves. */
function removeSocketFolder(profileFolder: string): void {
  const path = socketPath(profileFolder);
  if (!path) return;
  try {
    for (const name of [SOCKET, COOKIE]) rmSync(join(dirname(path), name), { force: true });
    rmdirSync(dirname(path));
  } catch {
    // The file is missing, or has another content.
  }
}

function socketPath(profileFolder: string): string | undefined {
  try {
    return readlinkSync(join(profileFolder, SOCKET));
  } catch {
    return undefined;
  }
}
