import { type AgentToolCall, EMPTY_STREAM_MARK, OUTPUT_LIMIT_REACHED } from "../messages.ts";
import { CONNECTION_LOST, ModelError } from "./model-error.ts";
import type { ModelEvent, Protocol } from "./protocol.ts";
import { isEventStream, sseEvents } from "./sse.ts";

const CONTENT: readonly ModelEvent["type"][] = ["delta", "thinking", "tool-call"];

/** Fails when the end is missing, and marks the call that the output limit has cut off. `heard`: with each piece. */
export async function* wholeAnswer(
  response: Response,
  protocol: Protocol,
  heard: () => void,
): AsyncGenerator<ModelEvent> {
  let stopReason: string | undefined;
  let isEmpty = true;
  /** The last call, if it could be a piece of one. */
  let doubtful: AgentToolCall | undefined;
  for await (const event of protocol.read(sseEvents(response, heard))) {
    if (doubtful && CONTENT.includes(event.type)) {
      yield { type: "tool-call", toolCall: doubtful };
      doubtful = undefined;
    }
    if (event.type === "stop") stopReason = event.reason;
    isEmpty &&= event.type === "usage";
    if (event.type === "tool-call" && isDoubtful(event.toolCall)) doubtful = event.toolCall;
    else if (event.type === "usage" && doubtful) {
      yield { type: "tool-call", toolCall: settled(doubtful, stopReason) };
      doubtful = undefined;
      yield event;
    } else yield event;
  }
  if (isEmpty) throw new Error(`The AI provider sent no answer ${EMPTY_STREAM_MARK}`);
  if (stopReason === undefined && isEventStream(response)) throw new ModelError(CONNECTION_LOST);
  if (doubtful) yield { type: "tool-call", toolCall: settled(doubtful, stopReason) };
}

function isDoubtful({ input, inputError }: AgentToolCall): boolean {
  return inputError !== undefined || Object.keys(input).length === 0;
}

function settled(call: AgentToolCall, stopReason: string | undefined): AgentToolCall {
  return stopReason === OUTPUT_LIMIT_REACHED ? { ...call, truncated: true } : call;
}
