/** Reports sleep and shutdown, as far as the system tells programs that aren't among its own applications. */
import { createInterface } from "node:readline";
import { Observable } from "../base/events.ts";
import { type Unsupported, unsupported } from "../base/unsupported.ts";
import { ignore, within } from "../base/waiting.ts";
import { callBus, connectSessionBus } from "./session-bus.ts";
import { type Command, powerShell, startTool } from "./system-tool.ts";

const INHIBIT = {
  destination: "org.freedesktop.ScreenSaver",
  path: "/org/freedesktop/ScreenSaver",
  interface: "org.freedesktop.ScreenSaver",
  member: "Inhibit",
  signature: "ss",
} as const;

export interface PowerEvents {
  /** The system is about to sleep. Only on Linux. */
  suspend: [];
  resume: [];
  /** The system is about to shut down. Only on Linux. */
  shutdown: [];
  /**
   * The person logs off or shuts down the computer, which can't be prevented. The system waits about five seconds for
   * this process to end. Only on Windows, and only with a tray icon.
   */
  "session-end": [];
}

export interface SleepBlocker {
  readonly ok: true;
  /** Resolves when the system is no longer kept awake, even if the system itself or the person has ended it. */
  readonly ended: Promise<void>;
  stop(): void;
}

const REASON = "A task is running";
/**
 * The command that holds a lock. It prints a line once it holds it, and ends when its input closes, so that it never
 * outlives the program.
 */
const HOLD = ["sh", "-c", "echo held; read _"];
const BLOCKERS: Partial<Record<NodeJS.Platform, Command>> = {
  linux: ["systemd-inhibit", "--what=idle:sleep", `--why=${REASON}`, ...HOLD],
  darwin: ["caffeinate", "-d", "-i", ...HOLD],
  win32: powerShell(
    `$call = '[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint flags);';
     $kernel = Add-Type -MemberDefinition $call -Name Power -PassThru;
     if ($kernel::SetThreadExecutionState([uint32]2147483651)) { 'held'; [Console]::In.ReadLine() }`,
  ),
};

const LOGIN_MANAGER: Command = [
  "gdbus",
  "monitor",
  "--system",
  "--dest=org.freedesktop.login1",
  "--object-path=/org/freedesktop/login1",
];
const LOGIN_SIGNALS: readonly (readonly [string, keyof PowerEvents])[] = [
  ["PrepareForSleep (true", "suspend"],
  ["PrepareForSleep (false", "resume"],
  ["PrepareForShutdown (true", "shutdown"],
];

const TICK_MS = 5000;
/** The minimum delay of a timer that means that the computer was asleep. */
const SLEPT_MS = 60_000;
const HOLD_LIMIT_MS = 20_000;

export class Power extends Observable<PowerEvents> {
  readonly #appName: string;
  readonly #stops = new Set<() => void>();

  /** @internal */
  constructor(appName: string) {
    super();
    this.#appName = appName;
    if (process.platform === "linux") this.#hearLoginManager();
    else this.#watchClock();
  }

  /** Keeps the display and the system awake. */
  async blockSleep(): Promise<SleepBlocker | Unsupported> {
    const command = BLOCKERS[process.platform];
    if (!command) return unsupported("sleep-blocking");
    const { child, outcome } = startTool(command);
    const freeScreenSaver = process.platform === "linux" ? inhibitScreenSaver(this.#appName, REASON) : undefined;
    const stop = () => {
      this.#stops.delete(stop);
      child.stdin.end();
      freeScreenSaver?.();
    };
    this.#stops.add(stop);
    const holds = new Promise<boolean>((resolve) => {
      child.stdout.once("data", () => resolve(true));
      void outcome.then(() => resolve(false));
    });
    if (await within(HOLD_LIMIT_MS, "Blocking sleep", holds).catch(ignore))
      return { ok: true, stop, ended: outcome.then(stop) };
    stop();
    return unsupported("sleep-blocking");
  }

  /** @internal */
  endSession(): void {
    this.events.emit("session-end");
  }

  /** @internal */
  dispose(): void {
    for (const stop of this.#stops) stop();
    this.events.clear();
  }

  #hearLoginManager(): void {
    const { child, outcome } = startTool(LOGIN_MANAGER);
    this.#stops.add(() => child.kill());
    createInterface(child.stdout).on("line", (line) => {
      for (const [text, event] of LOGIN_SIGNALS) if (line.includes(text)) this.events.emit(event);
    });
    void outcome.then(() => child.killed || this.#watchClock());
  }

  #watchClock(): void {
    let lastTick = Date.now();
    const timer = setInterval(() => {
      if (Date.now() - lastTick > SLEPT_MS) this.events.emit("resume");
      lastTick = Date.now();
    }, TICK_MS).unref();
    this.#stops.add(() => clearInterval(timer));
  }
}

/**
 * Prevents the screen saver of a Linux desktop, if it supports that. Most of them switch the display off even if the
 * login manager was asked to keep it on. Returns a function that allows it again.
 */
function inhibitScreenSaver(program: string, reason: string): () => void {
  const connecting = connectSessionBus(process.env.DBUS_SESSION_BUS_ADDRESS).catch(ignore);
  void connecting.then((bus) => bus && callBus(bus, { ...INHIBIT, body: [program, reason] })).catch(ignore);
  // This ends together with the connection.
  return () => void connecting.then((bus) => bus?.connection.stream.destroy());
}
