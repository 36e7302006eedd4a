/** A running backend. It ends when its channel to this process closes, so it never runs longer. */
import { spawn } from "node:child_process";
import { closeSync, fstatSync, openSync, readFileSync } from "node:fs";
import { createInterface } from "node:readline";
import { parseJsonRecord } from "../contract/json-file.ts";
import { ownedBy } from "../recorded-host.ts";
import type { Settings } from "../settings.ts";
import { HostFailure } from "./failure.ts";

const LISTENING = "[backend] listening ";
const START_TIMEOUT_MS = 180_000;
const STOP_GRACE_MS = 3000;
const MAX_COMPLAINT_LENGTH = 1000;

export interface Addresses {
  readonly frontendUrl: string;
  readonly apiUrl: string;
}

export interface BackendProcess {
  readonly pid: number | undefined;
  /** The addresses of the backend. Rejects with a `HostFailure`. */
  readonly listening: Promise<Addresses>;
  /** Resolves when the backend has ended, with the failure that this means if it wasn't requested. */
  readonly ended: Promise<HostFailure>;
  stop(): Promise<void>;
}

export function portOf(url: string): number {
  return Number(new URL(url).port);
}

interface BackendStart {
  readonly settings: Settings;
  readonly errorLog: string;
  /** The name of the host's pipe. */
  readonly pipeName: string;
  /** The addresses of the previous backend, which the open page still uses. */
  readonly kept: Addresses | undefined;
}

export function startBackend({ settings, errorLog, pipeName, kept }: BackendStart): BackendProcess {
  const ports = kept && {
    QUORVEL_WEB_PORT: String(portOf(kept.frontendUrl)),
    QUORVEL_API_PORT: String(portOf(kept.apiUrl)),
  };
  const errors = openSync(errorLog, "a", 0o600);
  const logStart = fstatSync(errors).size;
  const child = spawn(process.execPath, [settings.files.backend, ownedBy(pipeName)], {
    cwd: settings.root,
    env: { ...settings.backendEnv, ...ports },
    stdio: ["ignore", "pipe", errors, "ipc"],
    // A separate process group, which a Ctrl+C in the terminal doesn't reach.
    detached: settings.system !== "win32",
    windowsHide: true,
  });
  closeSync(errors);

  const ended = new Promise<HostFailure>((resolve) => {
    child.on("error", (error) => resolve(HostFailure.from(error, "API_START_FAILED")));
    child.on("exit", (code, signal) => resolve(explainExit(signal ?? `code ${code}`, errorLog, logStart)));
  });

  const listening = new Promise<Addresses>((resolve, reject) => {
    const tooSlow = new HostFailure("API_NOT_READY", `the backend did not listen within ${START_TIMEOUT_MS}ms`);
    setTimeout(reject, START_TIMEOUT_MS, tooSlow).unref();
    void ended.then(reject);
    if (!child.stdout) return;
    createInterface({ input: child.stdout }).on("line", (line) => {
      console.log(line);
      const { frontendUrl, apiUrl } =
        (line.startsWith(LISTENING) && parseJsonRecord(line.slice(LISTENING.length))) || {};
      if (typeof frontendUrl === "string" && typeof apiUrl === "string") resolve({ frontendUrl, apiUrl });
    });
  });

  async function stop(): Promise<void> {
    // Processes on Windows can't handle signals.
    if (settings.system !== "win32") child.kill("SIGTERM");
    else if (child.connected) child.disconnect();
    const escalation = setTimeout(() => child.kill("SIGKILL"), STOP_GRACE_MS);
    await ended;
    clearTimeout(escalation);
  }

  return { pid: child.pid, listening, ended, stop };
}

function explainExit(how: string, errorLog: string, logStart: number): HostFailure {
  const complaint = readFrom(errorLog, logStart);
  // On Windows, the error for reserved ports is EACCES.
  const code = /EADDRINUSE|listen EACCES/.test(complaint) ? "PORT_UNAVAILABLE" : "SERVICE_PROCESS_EXITED";
  return new HostFailure(
    code,
    `the backend exited with ${how}${complaint && `: ${complaint.slice(-MAX_COMPLAINT_LENGTH)}`}`,
  );
}

function readFrom(path: string, start: number): string {
  try {
    return readFileSync(path).subarray(start).toString().trim();
  } catch {
    return "";
  }
}
