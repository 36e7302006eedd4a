/**
 * Ends the programs of connectors if the backend was killed. Most end themselves when their input closes, but some
 * don't. A small separate process waits for the backend's end, and has a list of these programs.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { logFailure } from "../base/index.ts";
import { programEnvironment } from "./program-environment.ts";

/**
 * The code of this process. It is passed to Node as text, so that it works both from the sources and in the built
 * program.
 */
const GUARD = `
const { spawnSync } = require("node:child_process");
const running = new Set();
const end = (pid) => {
  try {
    if (process.platform === "win32") spawnSync("taskkill", ["/pid", String(pid), "/T", "/F"], { windowsHide: true });
    else process.kill(-pid, "SIGKILL");
  } catch {}
};
require("node:readline").createInterface({ input: process.stdin })
  .on("line", (line) => running[line[0] === "+" ? "add" : "delete"](Number(line.slice(1))))
  .on("close", () => setTimeout(() => running.forEach(end), running.size && 1000));
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => {});
`;

export class OrphanGuard {
  #process: ChildProcess | undefined;

  /** Adds a program. Returns a function to call when it has ended. */
  watch(pid: number): () => void {
    this.#process ??= this.#start();
    this.#tell(`+${pid}`);
    return () => this.#tell(`-${pid}`);
  }

  close(): void {
    this.#process?.stdin?.end();
    this.#process = undefined;
  }

  #tell(line: string): void {
    if (this.#process?.stdin?.writable) this.#process.stdin.write(`${line}\n`);
  }

  #start(): ChildProcess {
    const guard = spawn(process.execPath, ["-e", GUARD], {
      stdio: ["pipe", "ignore", "ignore"],
      // A separate process group, so that ending the backend's group doesn't end this process.
      detached: true,
      windowsHide: true,
      env: programEnvironment({}),
    });
    guard.on("error", (error) => logFailure("guarding the programs of connectors", error));
    guard.stdin.on("error", () => {});
    guard.unref();
    return guard;
  }
}
