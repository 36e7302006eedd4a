import { type AgentToolCall, EMPTY_STREAM_MARK, OUTPUT_LIMIT_REACHED } from "../messages.ts";
import { dialectOf } from "./dialects.ts";
import { CONNECTION_LOST, CONTEXT_FULL, ModelError } from "./model-error.ts";
import type { ModelConnection, ModelEvent } from "./protocol.ts";
import { protocolOf } from "./protocols.ts";
import { isEventStream, sseEvents } from "./sse.ts";

/** What the model writes. Unlike the other events, it shows that the tool call before it was complete. */
const CONTENT: readonly ModelEvent["type"][] = ["delta", "thinking", "tool-call"];

/**
 * Passes on an answer, and marks the tool call that was cut off at the output limit. Throws an error if the answer is
 * incomplete. `heard` is called for each piece.
 */
export async function* wholeAnswer(
  response: Response,
  connection: ModelConnection,
  heard: () => void,
): AsyncGenerator<ModelEvent> {
  let stopReason: string | undefined;
  /** The last tool call, if it may be cut off. It is held back until it is known why the answer ended. */
  let doubtful: AgentToolCall | undefined;
  function* release(isLast: boolean): Generator<ModelEvent> {
    const isCut = isLast && stopReason === OUTPUT_LIMIT_REACHED;
    if (doubtful) yield { type: "tool-call", toolCall: isCut ? { ...doubtful, truncated: true } : doubtful };
    doubtful = undefined;
  }
  for await (const event of checkedAnswer(response, connection, heard)) {
    if (event.type === "stop") stopReason = event.reason;
    // The usage comes after all content.
    if (event.type === "usage") yield* release(true);
    else if (CONTENT.includes(event.type)) yield* release(false);
    if (event.type === "tool-call" && isDoubtful(event.toolCall)) doubtful = event.toolCall;
    else yield event;
  }
  yield* release(true);
}

function isDoubtful({ input, inputError }: AgentToolCall): boolean {
  return inputError !== undefined || Object.keys(input).length === 0;
}

/** Reads an answer. Throws an error after it if it is empty, if its end is missing, or if the context was full. */
async function* checkedAnswer(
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
  for await (const event of protocolOf(connection).read(sseEvents(response, { heard, ended }))) {
    if (event.type === "stop") stopReason = event.reason;
    isEmpty &&= event.type === "usage";
    hasSaid ||= event.type === "tool-call" || (event.type === "delta" && event.text.trim() !== "");
    yield event;
  }
  if (isEmpty) throw new Error(`The AI provider sent no answer ${EMPTY_STREAM_MARK}`);
  // Some providers don't give a reason, and only announce the end of the answer.
  if (stopReason === undefined && !isOver) throw new ModelError(CONNECTION_LOST);
  const isFull = stopReason === OUTPUT_LIMIT_REACHED && connection.maxTokens === undefined;
  if (isFull && !hasSaid && dialectOf(connection).fillsContext) throw new ModelError(CONTEXT_FULL);
}
