import { type AgentToolCall, EMPTY_STREAM_MARK, OUTPUT_LIMIT_REACHED } from "../messages.ts";
import { dialectOf } from "./dialects.ts";
import { CONNECTION_LOST, CONTEXT_FULL, ModelError } from "./model-error.ts";
import type { ModelConnection, ModelEvent } from "./protocol.ts";
import { protocolOf } from "./protocols.ts";
import { isEventStream, sseEvents } from "./sse.ts";

const CONTENT: readonly ModelEvent["type"][] = ["delta", "thinking", "tool-call"];

/**
 * Collects an answer and checks that it is complete. Throws an error if the end is missing, and marks the call that was
 * cut off at the output limit. `heard` is called for each piece.
 */
export async function* wholeAnswer(
  response: Response,
  connection: ModelConnection,
  heard: () => void,
): AsyncGenerator<ModelEvent> {
  let stopReason: string | undefined;
  let isOver = !isEventStream(response);
  const ended = () => {
    isOver = true;
  };
  let isEmpty = true;
  let hasSaid = false;
  /** The last tool call, if it may be incomplete. It is held back until it is known why the answer ended. */
  let doubtful: AgentToolCall | undefined;
  for await (const event of protocolOf(connection).read(sseEvents(response, { heard, ended }))) {
    if (doubtful && CONTENT.includes(event.type)) {
      yield { type: "tool-call", toolCall: doubtful };
      doubtful = undefined;
    }
    if (event.type === "stop") stopReason = event.reason;
    isEmpty &&= event.type === "usage";
    hasSaid ||= event.type === "tool-call" || (event.type === "delta" && event.text.trim() !== "");
    if (event.type === "tool-call" && isDoubtful(event.toolCall)) doubtful = event.toolCall;
    else if (event.type === "usage" && doubtful) {
      yield { type: "tool-call", toolCall: settled(doubtful, stopReason) };
      doubtful = undefined;
      yield event;
    } else yield event;
  }
  if (isEmpty) throw new Error(`The AI provider sent no answer ${EMPTY_STREAM_MARK}`);
  // Some providers don't give a reason, and only announce the end of the answer.
  if (stopReason === undefined && !isOver) throw new ModelError(CONNECTION_LOST);
  if (doubtful) yield { type: "tool-call", toolCall: settled(doubtful, stopReason) };
  const isFull = stopReason === OUTPUT_LIMIT_REACHED && connection.maxTokens === undefined;
  if (isFull && !hasSaid && dialectOf(connection).fillsContext) throw new ModelError(CONTEXT_FULL);
}

function isDoubtful({ input, inputError }: AgentToolCall): boolean {
  return inputError !== undefined || Object.keys(input).length === 0;
}

function settled(call: AgentToolCall, stopReason: string | undefined): AgentToolCall {
  return stopReason === OUTPUT_LIMIT_REACHED ? { ...call, truncated: true } : call;
}
