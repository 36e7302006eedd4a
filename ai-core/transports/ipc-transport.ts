/** The loop's way to a model from a page, where another process holds the keys and does the asking. */
import type { AgentTransport } from "../loop/contract.ts";
import type { AgentToolCall, ModelRequest } from "../messages.ts";

/** The host pings every few seconds, so this much silence means that it is gone. */
export const IPC_STREAM_SILENCE_TIMEOUT_MS = 240_000;

/** The text of a ping while the provider is busy and the request waits to be repeated. */
export const BUSY_PING = "busy";

export interface StreamChunk {
  readonly requestId: string;
  readonly type: "ping" | "delta" | "tool-call" | "done" | "error";
  readonly text?: string;
  readonly toolCall?: AgentToolCall;
  readonly stopReason?: string;
  readonly error?: string;
  readonly errorCode?: "timeout" | "credits" | "network" | "settings-changed";
}

/** The texts are asked for when they are needed, so that they follow the page's language. */
interface IpcTransportOptions<Settings> {
  start(request: ModelRequest & { requestId: string; settings: Settings }): unknown;
  cancel(requestId: string): void;
  onStream(listener: (chunk: StreamChunk) => void): () => void;
  getSettings(): Settings;
  unknownErrorText(): string;
  timeoutErrorText?(): string;
  creditsErrorText?(): string;
  networkErrorText?(): string;
}

export function createIpcTransport<Settings>(options: IpcTransportOptions<Settings>): AgentTransport {
  const errorText = ({ error, errorCode }: Pick<StreamChunk, "error" | "errorCode">) => {
    if (errorCode === "timeout") return options.timeoutErrorText?.() ?? options.unknownErrorText();
    if (errorCode === "credits" && options.creditsErrorText) return options.creditsErrorText();
    if (errorCode === "network" && options.networkErrorText) return options.networkErrorText();
    return error || options.unknownErrorText();
  };

  return {
    stream(request, callbacks) {
      const requestId = crypto.randomUUID();
      let isOpen = true;
      let silence: ReturnType<typeof setTimeout> | undefined;

      /** False when it had ended already. */
      function end(): boolean {
        if (!isOpen) return false;
        isOpen = false;
        clearTimeout(silence);
        unsubscribe();
        return true;
      }
      function cancel(): void {
        if (end()) options.cancel(requestId);
      }
      function awaitNextChunk(): void {
        clearTimeout(silence);
        silence = setTimeout(() => {
          cancel();
          callbacks.onError(errorText({ errorCode: "timeout" }));
        }, IPC_STREAM_SILENCE_TIMEOUT_MS);
      }
      function take(chunk: StreamChunk): void {
        awaitNextChunk();
        if (chunk.type === "ping" && chunk.text === BUSY_PING) callbacks.onWaiting?.();
        else if (chunk.type === "delta") callbacks.onDelta(chunk.text ?? "");
        else if (chunk.type === "tool-call" && chunk.toolCall) callbacks.onToolCall(chunk.toolCall);
        else if (chunk.type === "error" && end()) callbacks.onError(errorText(chunk));
        else if (chunk.type === "done" && end()) {
          if (chunk.stopReason) callbacks.onStopReason?.(chunk.stopReason);
          callbacks.onDone();
        }
      }

      const unsubscribe = options.onStream((chunk) => {
        if (isOpen && chunk.requestId === requestId) take(chunk);
      });
      awaitNextChunk();
      const start = async () => options.start({ requestId, settings: options.getSettings(), ...request });
      start().catch(
        (error) => end() && callbacks.onError(errorText(error instanceof Error ? { error: error.message } : {})),
      );
      return { cancel };
    },
  };
}
