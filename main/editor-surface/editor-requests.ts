/** Carries an editor's request to the conversation page, which the editor can't reach itself, and the answer back. */
import type { DesktopEvent } from "../../shared/desktop/index.ts";
import { type Deferred, deferred } from "../../shared/index.ts";

const ANSWER_MS = 30_000;
/** How long a request to add a model may take. A person without one has to get a key first. */
const ADDED_MODEL_MS = 60 * 60_000;

/** Sends an event to the page. Throws if the page can't take it. */
export type SendToPage = (event: DesktopEvent) => void;

export interface RelayAnswer {
  readonly ok: boolean;
  /** A message for the person. */
  readonly error?: string;
}

type EditorRequest = DesktopEvent<
  "pptx-factcheck" | "pptx-ai-edit" | "pptx-assistant" | "pptx-model" | "pptx-ai-preset" | "xlsx-factcheck"
>;

interface Pending {
  readonly key: string;
  readonly answer: Deferred<RelayAnswer>;
  readonly timer: NodeJS.Timeout;
  readonly refusal: () => string | undefined;
}

export class EditorRequests {
  readonly #send: SendToPage;
  readonly #rebound: string;
  readonly #pending = new Map<string, Pending>();

  /** `rebound` is the answer to a request whose id was first used for another one. */
  constructor(send: SendToPage, rebound = "文稿绑定已变化") {
    this.#send = send;
    this.#rebound = rebound;
  }

  /**
   * Sends a request and returns its result. Never fails. A request that is repeated while it waits is sent once. If its
   * subject has gone meanwhile, the result is `refusal`, whatever the page answers.
   */
  async request(event: EditorRequest, refusal: Pending["refusal"] = () => undefined): Promise<RelayAnswer> {
    const { requestId } = event;
    const key = JSON.stringify(event);
    const earlier = this.#pending.get(requestId);
    if (earlier) return earlier.key === key ? earlier.answer.promise : { ok: false, error: this.#rebound };
    const answer = deferred<RelayAnswer>();
    const patience = event.type === "pptx-model" ? ADDED_MODEL_MS : ANSWER_MS;
    const timer = setTimeout(() => this.complete(requestId, false, "发送超时，请重试"), patience).unref();
    this.#pending.set(requestId, { key, answer, timer, refusal });
    try {
      this.#send(event);
    } catch {
      this.complete(requestId, false, "Lumaro 会话界面暂不可用");
    }
    return answer.promise;
  }

  /** Takes the page's answer. False if no request was waiting for it. */
  complete(requestId: string, ok: boolean, error: string | null): boolean {
    const pending = this.#pending.get(requestId);
    if (!pending) return false;
    clearTimeout(pending.timer);
    const refused = pending.refusal();
    if (refused) pending.answer.resolve({ ok: false, error: refused });
    else pending.answer.resolve(error ? { ok, error } : { ok });
    return this.#pending.delete(requestId);
  }
}
