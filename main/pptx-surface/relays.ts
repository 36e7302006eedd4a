/** An editor or an agent cannot talk to the conversation page, so its request is carried there and the answer back. */
import { randomUUID } from "node:crypto";
import type { RelayAnswer } from "../../pptx-runtime/src/shared/index.ts";
import type { DesktopEvent } from "../../shared/desktop/index.ts";
import { type Deferred, deferred, errorMessage, getOrCreate } from "../../shared/index.ts";
import type { SurfaceHandle } from "../../shared/surfaces/index.ts";

const ANSWER_MS = 30_000;

/** Fails when the page cannot take the event. */
export type SendToPage = (event: DesktopEvent) => void;

export type EditorRequest = DesktopEvent<"pptx-factcheck" | "pptx-ai-edit" | "pptx-ai-preset">;

export class EditorRequests {
  readonly #send: SendToPage;
  readonly #pending = new Map<string, { key: string; answer: Deferred<RelayAnswer>; timer: NodeJS.Timeout }>();

  constructor(send: SendToPage) {
    this.#send = send;
  }

  /** Never fails. A request that is repeated while it waits is sent once. */
  async request(event: EditorRequest): Promise<RelayAnswer> {
    const { requestId } = event;
    const key = JSON.stringify(event);
    const earlier = this.#pending.get(requestId);
    if (earlier) return earlier.key === key ? earlier.answer.promise : { ok: false, error: "文稿绑定已变化" };
    const answer = deferred<RelayAnswer>();
    const timer = setTimeout(() => this.complete(requestId, false, "发送超时，请重试"), ANSWER_MS).unref();
    this.#pending.set(requestId, { key, answer, timer });
    try {
      this.#send(event);
    } catch {
      this.complete(requestId, false, "Lumaro 会话界面暂不可用");
    }
    return answer.promise;
  }

  /** False when nothing was waiting for it. */
  complete(requestId: string, ok: boolean, error: string | null): boolean {
    const pending = this.#pending.get(requestId);
    clearTimeout(pending?.timer);
    pending?.answer.resolve(error ? { ok, error } : { ok });
    return this.#pending.delete(requestId);
  }
}

/** The page opens an agent's working copy as it would any deck, and names the surface that shows it. */
export class McpSurfaceOpenRequests {
  readonly #send: SendToPage;
  readonly #pending = new Map<string, { answer: Deferred<SurfaceHandle>; timer: NodeJS.Timeout }>();
  readonly #inFlight = new Map<string, Promise<SurfaceHandle>>();

  constructor(send: SendToPage) {
    this.#send = send;
  }

  open(filePath: string, threadId?: string): Promise<SurfaceHandle> {
    const key = JSON.stringify([filePath, threadId]);
    return getOrCreate(this.#inFlight, key, () =>
      this.#ask(filePath, threadId).finally(() => this.#inFlight.delete(key)),
    );
  }

  /** False when nothing was waiting for it. */
  complete(requestId: string, surface: SurfaceHandle | null, error: string | null): boolean {
    const pending = this.#pending.get(requestId);
    clearTimeout(pending?.timer);
    if (surface && !error) pending?.answer.resolve(surface);
    else pending?.answer.reject(new Error(error || "Opening the output copy was cancelled"));
    return this.#pending.delete(requestId);
  }

  #ask(filePath: string, threadId: string | undefined): Promise<SurfaceHandle> {
    const requestId = randomUUID();
    const answer = deferred<SurfaceHandle>();
    const giveUp = () => this.complete(requestId, null, "The conversation panel did not finish opening the PPTX copy");
    this.#pending.set(requestId, { answer, timer: setTimeout(giveUp, ANSWER_MS).unref() });
    try {
      this.#send({ type: "pptx-open-copy", requestId, filePath, ...(threadId && { threadId }) });
    } catch (error) {
      this.complete(requestId, null, errorMessage(error));
    }
    return answer.promise;
  }
}
