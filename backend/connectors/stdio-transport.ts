/** A connection to a server that runs as a program on this computer, by its standard input and output. */
import { type ChildProcessWithoutNullStreams, spawn as nodeSpawn } from "node:child_process";
import { homedir } from "node:os";
import { deserializeMessage, serializeMessage } from "@modelcontextprotocol/sdk/shared/stdio.js";
import type { Transport } from "@modelcontextprotocol/sdk/shared/transport.js";
import type { JSONRPCMessage } from "@modelcontextprotocol/sdk/types.js";
import spawn from "cross-spawn";
import { deferred, waitForAll } from "../../shared/index.ts";
import type { OrphanGuard } from "./orphan-guard.ts";
import { programEnvironment } from "./program-environment.ts";
import { WholeLines } from "./whole-lines.ts";

interface Program {
  readonly command: string;
  readonly args: readonly string[];
  readonly env: Readonly<Record<string, string>>;
}

/** How long the program has to exit itself, and then again after it was asked to. */
const PATIENCE_MS = 800;
const COMPLAINT_LENGTH = 2000;
const HAS_GROUPS = process.platform !== "win32";

export class StdioTransport implements Transport {
  onclose?: () => void;
  onerror?: (error: Error) => void;
  onmessage?: (message: JSONRPCMessage) => void;
  /** The end of the program's error output. */
  complaint = "";
  readonly #program: Program;
  readonly #guard: OrphanGuard;
  readonly #received = new WholeLines();
  readonly #ended = deferred();
  #process: ChildProcessWithoutNullStreams | undefined;

  constructor(program: Program, guard: OrphanGuard) {
    this.#program = program;
    this.#guard = guard;
  }

  get processId(): number | undefined {
    return this.#process?.pid;
  }

  start(): Promise<void> {
    const { command, args, env } = this.#program;
    const started = deferred();
    const surroundings = { env: programEnvironment(env), cwd: homedir() };
    // For a missing command, Windows would start its shell, whose error is in the system's language and encoding.
    if (process.platform === "win32" && !spawn._parse(command, args, surroundings).file)
      return Promise.reject(Object.assign(new Error(`${command} was not found`), { code: "ENOENT" }));
    // The program gets a process group, so that all of its children can be ended with it.
    const child = spawn(command, args, {
      ...surroundings,
      stdio: ["pipe", "pipe", "pipe"],
      detached: HAS_GROUPS,
      windowsHide: true,
    });
    this.#process = child;
    child.on("error", (error) => {
      started.reject(error);
      this.onerror?.(error);
    });
    child.on("spawn", () => {
      const unwatch = this.#guard.watch(child.pid ?? 0);
      child.on("close", unwatch);
      started.resolve();
    });
    child.on("close", () => {
      this.#ended.resolve();
      this.onclose?.();
    });
    child.stdin.on("error", (error) => this.onerror?.(error));
    child.stdout.on("data", (bytes: Buffer) => this.#receive(bytes));
    child.stderr.on("data", (bytes: Buffer) => {
      this.complaint = (this.complaint + bytes.toString()).slice(-COMPLAINT_LENGTH);
    });
    return started.promise;
  }

  send(message: JSONRPCMessage): Promise<void> {
    const input = this.#process?.stdin;
    if (!input?.writable) return Promise.reject(new Error("The connector's program has ended"));
    return new Promise((resolve, reject) =>
      input.write(serializeMessage(message), (error) => (error ? reject(error) : resolve())),
    );
  }

  async close(): Promise<void> {
    const child = this.#process;
    if (child?.pid === undefined) return;
    child.stdin.end();
    await waitForAll([this.#ended.promise], PATIENCE_MS);
    endGroup(child.pid, "SIGTERM");
    await waitForAll([this.#ended.promise], PATIENCE_MS);
    endGroup(child.pid, "SIGKILL");
  }

  #receive(bytes: Buffer): void {
    let lines: Uint8Array | undefined;
    try {
      lines = this.#received.add(bytes);
    } catch (error) {
      // The answer is too long to read.
      this.onerror?.(error instanceof Error ? error : new Error(String(error)));
      void this.close();
      return;
    }
    for (const line of new TextDecoder().decode(lines).split(/[\r\n]+/)) {
      try {
        if (line) this.onmessage?.(deserializeMessage(line));
      } catch (error) {
        // Some servers write a greeting at the beginning. Lines that aren't messages are ignored.
        this.onerror?.(error instanceof Error ? error : new Error(String(error)));
      }
    }
  }
}

function endGroup(pid: number, signal: NodeJS.Signals): void {
  if (!HAS_GROUPS) {
    nodeSpawn("taskkill", ["/pid", String(pid), "/T", "/F"], { windowsHide: true }).on("error", () => {});
    return;
  }
  try {
    process.kill(-pid, signal);
  } catch {
    // All processes have already ended.
  }
}
