import { errorMessage } from "../../shared/index.ts";
import type { AgentToolCall, ModelRequest, Thought } from "../messages.ts";
import type { AgentEvents, AgentTransport } from "./contract.ts";

/** Everything that was received before a request ended, failed or was stopped. */
export interface Answer {
  text: string;
  readonly toolCalls: AgentToolCall[];
  readonly thoughts: Thought[];
  stopReason?: string;
  error?: string;
}

type Progress = Pick<AgentEvents, "onWaiting" | "onText" | "onThinking" | "onUsage">;

/**
 * Sends a request to the model. The promise is never rejected. The signal ends it at once, and later reports of the
 * transport are ignored.
 */
export function askModel(
  transport: AgentTransport,
  request: ModelRequest,
  signal: AbortSignal,
  progress: Progress,
): Promise<Answer> {
  const answer: Answer = { text: "", toolCalls: [], thoughts: [] };
  if (signal.aborted) return Promise.resolve(answer);
  return new Promise((resolve) => {
    let isOpen = true;
    let thinking = "";
    let handle: { cancel(): void } | undefined;
    const whileOpen =
      <Args extends unknown[]>(take: (...args: Args) => unknown) =>
      (...args: Args) =>
        void (isOpen && take(...args));
    const end = whileOpen((error?: string) => {
      isOpen = false;
      signal.removeEventListener("abort", stop);
      resolve(error === undefined ? answer : { ...answer, error });
    });
    const stop = () => {
      end();
      handle?.cancel();
    };
    signal.addEventListener("abort", stop);
    try {
      handle = transport.stream(request, {
        onWaiting: whileOpen(() => progress.onWaiting?.()),
        onDelta: whileOpen((piece: string) => {
          answer.text += piece;
          progress.onText?.(answer.text, piece);
        }),
        onThinking: whileOpen((piece: string) => {
          thinking += piece;
          progress.onThinking?.(thinking, piece);
        }),
        onThought: whileOpen((thought) => answer.thoughts.push(thought)),
        onToolCall: whileOpen((call) => answer.toolCalls.push(call)),
        onUsage: whileOpen((usage) => progress.onUsage?.(usage)),
        onStopReason: whileOpen((stopReason) => Object.assign(answer, { stopReason })),
        onDone: () => end(),
        onError: end,
      });
    } catch (error) {
      end(errorMessage(error));
    }
  });
}
