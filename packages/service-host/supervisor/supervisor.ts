/** Starts the backend, restarts it on request, and ends with it or with the launcher. */
import { existsSync } from "node:fs";
import { isPipeGone, recoveryIdIn, type Verdict } from "../contract/control.ts";
import { removeFile } from "../contract/json-file.ts";
import { removePipe } from "../contract/pipe-name.ts";
import { waitForPidExit } from "../contract/processes.ts";
import { readShutdownMarkerPid, shutdownMarkerPath } from "../contract/shutdown-marker.ts";
import { readRecordedHost } from "../recorded-host.ts";
import type { Settings } from "../settings.ts";
import { type Addresses, type BackendProcess, portOf, startBackend } from "./backend-process.ts";
import { type Controlled, openControlPipe } from "./control-server.ts";
import { HostFailure } from "./failure.ts";
import { bestEffort, Records } from "./records.ts";

const HOST_EXIT_TIMEOUT_MS = 15_000;

const MAX_RESTARTS = 3;
const RESTART_WINDOW_MS = 600_000;

type State = "starting" | "ready" | "restarting" | "stopping" | "stopped" | "failed";

/** Runs the services. Resolves with the exit code. */
export function supervise(settings: Settings): Promise<number> {
  return new Promise((exit) => {
    const supervisor = new Supervisor(settings, exit);
    for (const signal of ["SIGTERM", "SIGHUP"]) process.on(signal, () => supervisor.stop(signal));
    // The launcher has the other end of this pipe. The system closes it when the launcher ends, even after a crash.
    const onLauncherExit = () => supervisor.stop("launcher-exit");
    process.stdin.on("end", onLauncherExit).on("error", onLauncherExit).resume();
    supervisor.start();
  });
}

class Supervisor implements Controlled {
  readonly instanceId: string;
  state: State = "starting";
  readonly #settings: Settings;
  readonly #records: Records;
  readonly #exit: (code: number) => void;
  #isEnding = false;
  /** The name of this host's pipe. Until there is one, the runtime state is still the previous host's. */
  #pipeName: string | undefined;
  #backend: BackendProcess | undefined;
  #addresses: Addresses | undefined;
  #restarts: { readonly at: number; readonly recoveryId: string | undefined }[] = [];

  constructor(settings: Settings, exit: (code: number) => void) {
    this.#settings = settings;
    this.#records = new Records(settings);
    this.#exit = exit;
    this.instanceId = this.#records.instanceId;
  }

  start(): void {
    void this.#bringUp(async () => {
      await waitForPredecessor(this.#settings);
      this.#records.prepare();
      this.#records.tell("host_started");
      this.#pipeName = await openControlPipe(this.#settings.system, this);
      requireBuiltFiles(this.#settings);
    });
  }

  stop(reason: string): void {
    if (this.#isEnding) return;
    this.#records.tell(this.state === "starting" ? "stop_requested_during_start" : "shutdown_requested", { reason });
    void this.#end("stopped");
  }

  obey(command: string, reason: string): Verdict {
    if (command === "Restart") return this.#restart(recoveryIdIn(reason));
    if (command === "Stop") this.stop(reason);
    else if (command !== "Status") return { errorCode: "UNKNOWN_COMMAND" };
    return {};
  }

  #restart(recoveryId: string | undefined): Verdict {
    this.#restarts = this.#restarts.filter(({ at }) => Date.now() - at < RESTART_WINDOW_MS);
    if (recoveryId && recoveryId === this.#restarts.at(-1)?.recoveryId && !this.#isEnding) {
      return { message: `deduplicated: ${recoveryId}` };
    }
    if (this.state === "restarting") return { errorCode: "RECOVERY_IN_PROGRESS" };
    if (this.state !== "ready") return { errorCode: "RESTART_NOT_READY" };
    if (this.#restarts.length >= MAX_RESTARTS) {
      const failure = new HostFailure("BACKEND_RESTART_BUDGET_EXHAUSTED", "the backend was restarted too often");
      this.#fail(failure);
      return { errorCode: failure.code, message: failure.message };
    }
    this.#restarts.push({ at: Date.now(), recoveryId });
    this.#records.tell("backend_restart_requested", { desktopRecoveryId: recoveryId });
    void this.#bringUp(async () => {
      this.#enter("restarting");
      await this.#backend?.stop();
    });
    return {};
  }

  async #bringUp(prepare: () => Promise<void>): Promise<void> {
    try {
      await prepare();
      if (this.#isEnding || !this.#pipeName) return;
      const backend = startBackend({
        settings: this.#settings,
        errorLog: this.#records.errorLog,
        pipeName: this.#pipeName,
        kept: this.#addresses,
      });
      this.#backend = backend;
      // The state is written now, so that the next host can find this one.
      bestEffort(() => this.#enter(this.state));
      this.#addresses = await backend.listening;
      if (this.#isEnding) return;
      this.#records.tell("services_ready");
      this.#enter("ready");
      void backend.ended.then((failure) => this.#onBackendExit(failure));
    } catch (error) {
      this.#fail(HostFailure.from(error));
    }
  }

  /** The host ends with the backend. The launcher's watchdog decides about a restart. */
  #onBackendExit({ message }: HostFailure): void {
    if (this.state !== "ready") return;
    console.error(`[service-host] ${message}`);
    this.#records.tell("shutdown_requested", { reason: "backend-exit" });
    void this.#end("failed");
  }

  #fail(failure: HostFailure): void {
    if (this.#isEnding) return;
    console.error(`[service-host] ${failure.code}: ${failure.message}`);
    this.#records.reportStartupFailure(failure);
    void this.#end("failed");
  }

  async #end(outcome: "stopped" | "failed"): Promise<void> {
    this.#isEnding = true;
    bestEffort(() => this.#enter("stopping"));
    await this.#backend?.stop();
    this.#backend = undefined;
    bestEffort(() => this.#enter(outcome));
    this.#records.tell("shutdown_complete");
    // The process exits after another turn of the event loop, so that the answer to a stop can be sent.
    setImmediate(() => {
      const marker = shutdownMarkerPath(this.#settings);
      if (readShutdownMarkerPid(marker) === process.pid) removeFile(marker);
      if (this.#pipeName) removePipe(this.#pipeName);
      this.#exit(outcome === "stopped" ? 0 : 1);
    });
  }

  /**
   * Changes the state. The file only has the addresses while the services can be reached, since scripts don't check the
   * state.
   */
  #enter(state: State): void {
    this.state = state;
    if (!this.#pipeName) return;
    const served = state === "ready" ? this.#addresses : undefined;
    this.#records.publishState(state, {
      PipeName: this.#pipeName,
      ApiPid: this.#backend?.pid,
      ...(served && { FrontendUrl: served.frontendUrl, ApiUrl: served.apiUrl }),
      ...(this.#addresses && { WebPort: portOf(this.#addresses.frontendUrl), ApiPort: portOf(this.#addresses.apiUrl) }),
    });
  }
}

/**
 * Waits until the backend can be started. If a launcher or a host was killed, its host or backend may still be running
 * for a moment.
 */
async function waitForPredecessor(settings: Settings): Promise<void> {
  const host = readRecordedHost(settings);
  if (!host) return;
  const reply = await host.ask("Status", "preflight-status");
  if (isPipeGone(reply)) {
    await host.endOrphan();
  } else if (!(await waitForPidExit(host.pid, HOST_EXIT_TIMEOUT_MS))) {
    throw new HostFailure("NATIVE_SERVICE_HOST_RECOVERY_BLOCKED", `another host is running (pid=${host.pid})`);
  }
  removePipe(host.pipeName);
}

function requireBuiltFiles({ files: { backend, frontend } }: Settings): void {
  if (!existsSync(backend)) throw new HostFailure("INSTALL_INCOMPLETE", `${backend} is missing`);
  if (!existsSync(frontend)) throw new HostFailure("FRONTEND_ENTRY_MISSING", `${frontend} is missing`);
}
