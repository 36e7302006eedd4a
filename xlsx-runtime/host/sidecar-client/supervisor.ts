/**
 * Keeps the sidecar running. If it crashes, it is restarted, and the owners of its open workbooks are told that they
 * are lost.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { CodedError, type Deferred, deferred, ended, withDeadline } from "../../../shared/index.ts";
import type {
  AnswerMessage,
  RequestMessage,
  SidecarAnswer,
  SidecarMethod,
  SidecarRequest,
} from "../../sidecar/index.ts";

export interface SidecarInvalidation {
  readonly workbookSessionIds: readonly string[];
  readonly newEpoch: number;
}

/** A running sidecar. After a restart there is a new client. */
export interface SidecarClient {
  readonly isGone: boolean;
  call<Method extends SidecarMethod>(method: Method, request: SidecarRequest<Method>): Promise<SidecarAnswer<Method>>;
}

/** The sidecar has ended before or during the request. */
export class SidecarGoneError extends CodedError<"XLSX_SIDECAR_GONE"> {}

/** An error with the sidecar's own code and message. */
class SidecarError extends CodedError {}

const STOP_MS = 5000;
/**
 * The time without a crash after which restarts are immediate again. A workbook that always crashes the sidecar must
 * not keep the computer busy.
 */
const CALM_MS = 60_000;
const MAX_PAUSE_MS = 30_000;

class SidecarProcess implements SidecarClient {
  readonly #child: ChildProcess;
  readonly #pending = new Map<number, Deferred<unknown>>();
  #lastId = 0;
  isGone = false;

  constructor(program: string, onGone: () => void) {
    // The sidecar only needs the time zone. Other variables may contain secrets.
    const { TZ } = process.env;
    this.#child = spawn(process.execPath, ["--max-old-space-size=8192", program], {
      env: TZ === undefined ? {} : { TZ },
      serialization: "advanced",
      stdio: ["ignore", "ignore", "inherit", "ipc"],
      // Otherwise Windows would open a console window if this program has none.
      windowsHide: true,
    });
    this.#child.on("message", (message) => this.#settle(message as AnswerMessage));
    const end = () => {
      if (this.isGone) return;
      this.isGone = true;
      const error = new SidecarGoneError("XLSX_SIDECAR_GONE", "The spreadsheet sidecar has ended");
      for (const { reject } of this.#pending.values()) reject(error);
      this.#pending.clear();
      onGone();
    };
    this.#child.on("exit", end);
    this.#child.on("error", end);
  }

  call<Method extends SidecarMethod>(method: Method, request: SidecarRequest<Method>): Promise<SidecarAnswer<Method>> {
    const id = ++this.#lastId;
    const answer = deferred<unknown>();
    this.#pending.set(id, answer);
    const message: RequestMessage = { id, method, request };
    const fail = (cause: Error | null) => {
      if (!cause || !this.#pending.delete(id)) return;
      answer.reject(new SidecarGoneError("XLSX_SIDECAR_GONE", "The spreadsheet sidecar takes no requests", { cause }));
    };
    if (this.isGone) fail(new Error("It has ended"));
    else this.#child.send(message, fail);
    return answer.promise as Promise<SidecarAnswer<Method>>;
  }

  async stop(): Promise<void> {
    if (this.isGone) return;
    const gone = once(this.#child, "exit");
    // The sidecar ends when its channel is closed, after finishing its work.
    if (this.#child.connected) this.#child.disconnect();
    await withDeadline<unknown>(gone, STOP_MS, () => this.#child.kill("SIGKILL"));
    if (!this.isGone) await ended(gone);
  }

  #settle(message: AnswerMessage): void {
    const pending = this.#pending.get(message.id);
    this.#pending.delete(message.id);
    if ("error" in message) {
      const { code = "XLSX_SIDECAR_REFUSED", message: text } = message.error;
      pending?.reject(new SidecarError(code, text));
    } else pending?.resolve(message.answer);
  }
}

export class SidecarSupervisor {
  readonly #program: string;
  readonly #workbookSessions = new Set<string>();
  readonly #listeners = new Set<(event: SidecarInvalidation) => void>();
  #current: SidecarProcess | undefined;
  #epoch = 0;
  #endings: number[] = [];
  #announcement: NodeJS.Timeout | undefined;
  #isStopped = false;

  /** `binaryPath` is the built script of the sidecar, which is started by the first request. */
  constructor({ binaryPath }: { readonly binaryPath: string }) {
    this.#program = binaryPath;
  }

  getRendererClient(): SidecarClient {
    if (this.#isStopped) throw new SidecarGoneError("XLSX_SIDECAR_GONE", "The spreadsheet sidecar was stopped");
    if (!this.#current || this.#current.isGone) {
      const started: SidecarProcess = new SidecarProcess(this.#program, () => this.#lost(started));
      this.#current = started;
    }
    return this.#current;
  }

  registerWorkbookSession(workbookSessionId: string): void {
    this.#workbookSessions.add(workbookSessionId);
  }

  unregisterWorkbookSession(workbookSessionId: string): void {
    this.#workbookSessions.delete(workbookSessionId);
  }

  onInvalidation(listener: (event: SidecarInvalidation) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  async stop(): Promise<void> {
    this.#isStopped = true;
    clearTimeout(this.#announcement);
    await this.#current?.stop();
  }

  #lost(gone: SidecarProcess): void {
    if (this.#isStopped || this.#current !== gone) return;
    this.#epoch++;
    const now = Date.now();
    this.#endings = [...this.#endings.filter((time) => time > now - CALM_MS), now];
    const pauseMs = this.#endings.length === 1 ? 0 : Math.min(MAX_PAUSE_MS, 1000 * 2 ** this.#endings.length);
    clearTimeout(this.#announcement);
    this.#announcement = setTimeout(() => this.#announce(), pauseMs);
  }

  #announce(): void {
    const event = { workbookSessionIds: [...this.#workbookSessions], newEpoch: this.#epoch };
    for (const listener of [...this.#listeners]) listener(event);
  }
}
