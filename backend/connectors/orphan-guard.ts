/**
 * Ends the programs of connectors when the backend was killed. Most end by themselves when their input does, but some don't,
 * and then nobody else would. A small process of its own waits for that, and knows which they are.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { logFailure } from "../base/index.ts";
import { programEnvironment } from "./program-environment.ts";

/** Given to Node as text, so that it runs from the sources and from the built program alike. */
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

  /** Returns what to call when the program has ended. */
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
