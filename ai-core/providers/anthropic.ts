/** The protocol of Anthropic's messages. */
import {
  type AgentImage,
  type AgentMessage,
  type AssistantMessage,
  type JsonObject,
  OUTPUT_LIMIT_REACHED,
  type Thought,
  type TokenUsage,
} from "../messages.ts";
import { asCount, asObject, asObjects, asText, isJsonObject, parseToolInput } from "./foreign-json.ts";
import { failureIn, ModelError, refusal } from "./model-error.ts";
import { type ModelEvent, NO_CONTENT, type Protocol } from "./protocol.ts";

/** An unfinished content block, with the pieces of its tool input. */
interface OpenBlock {
  readonly block: JsonObject;
  json: string;
}

type Place = NonNullable<Thought["place"]>;

const UNNAMED_FAILURE = "Claude stream error";
const THOUGHTS = ["thinking", "redacted_thinking"];

export const ANTHROPIC: Protocol = {
  write: ({ model, maxTokens }, { system, messages, tools }, dialect) => ({
    path: "/v1/messages",
    body: {
      model,
      max_tokens: maxTokens ?? dialect.maxTokens,
      system: system || undefined,
      messages: messages.map(anthropicMessage),
      ...(tools.length > 0 && {
        tools: tools.map(({ name, description, inputSchema }) => ({ name, description, input_schema: inputSchema })),
      }),
      stream: true,
    },
  }),

  async *read(events) {
    const said = { characters: 0, calls: 0 };
    for await (const event of modelEvents(events, said)) {
      if (event.type === "delta") said.characters += event.text.length;
      if (event.type === "tool-call") said.calls++;
      yield event;
    }
  },
};

/** `said` is the length of the message so far. */
async function* modelEvents(events: AsyncIterable<JsonObject>, said: Place): AsyncGenerator<ModelEvent> {
  const open = new Map<number, OpenBlock>();
  let thoughts: Thought[] = [];
  let counts: JsonObject | undefined;
  const think = (thought: Thought) => thoughts.push({ ...thought, place: { ...said } });
  for await (const event of events) {
    if (event.type === "error" || event.error) {
      throw failureIn(event, UNNAMED_FAILURE) ?? new ModelError(UNNAMED_FAILURE);
    }
    const index = asCount(event.index);
    const pending = open.get(index);
    const delta = asObject(event.delta);
    const message = asObject(event.message);
    if (event.type === "message_start" && open.size > 0) {
      // A proxy has repeated the request after an error, so unfinished blocks are invalid.
      open.clear();
      thoughts = [];
    }
    if (event.type === "content_block_start") {
      const block = asObject(event.content_block);
      open.set(index, { block, json: "" });
      yield* visibleText(block);
    }
    if (event.type === "content_block_delta") yield* grow(pending, delta);
    if (event.type === "content_block_stop" && pending) {
      open.delete(index);
      yield* finish(pending, think);
    }
    // An answer that was sent as a whole, or the beginning of one.
    for (const block of asObjects(event.content ?? message.content)) {
      yield* visibleText(block);
      yield* finish({ block, json: "" }, think);
    }
    const reason = asText(event.stop_reason) || asText(delta.stop_reason) || asText(message.stop_reason);
    if (reason) yield { type: "stop", reason: stopReason(reason, event.stop_details ?? delta.stop_details) };
    const usage = event.usage ?? message.usage;
    if (isJsonObject(usage)) counts = { ...counts, ...usage };
  }
  // The answer can be cut off in the middle of a call.
  for (const pending of open.values()) yield* finish(pending, think);
  for (const thought of thoughts) yield { type: "thought", thought };
  if (counts) yield { type: "usage", usage: usageOf(counts) };
}

function stopReason(reason: string, details: JsonObject[string] | undefined): string {
  if (reason === "refusal") throw refusal(reason, asText(asObject(details).explanation));
  return reason === "model_context_window_exceeded" ? OUTPUT_LIMIT_REACHED : reason;
}

function* visibleText({ text, thinking }: JsonObject): Generator<ModelEvent> {
  if (asText(thinking)) yield { type: "thinking", text: asText(thinking) };
  if (asText(text)) yield { type: "delta", text: asText(text) };
}

function* grow(pending: OpenBlock | undefined, delta: JsonObject): Generator<ModelEvent> {
  yield* visibleText(delta);
  if (!pending) return;
  pending.json += asText(delta.partial_json);
  for (const field of ["thinking", "signature"]) {
    if (delta[field]) pending.block[field] = asText(pending.block[field]) + asText(delta[field]);
  }
}

/** Thoughts are only reported at the end, since an answer that is repeated replaces them. */
function* finish({ block, json }: OpenBlock, think: (thought: Thought) => void): Generator<ModelEvent> {
  if (THOUGHTS.includes(asText(block.type))) think({ text: asText(block.thinking), asSent: block });
  if (block.type !== "tool_use") return;
  const id = asText(block.id) || crypto.randomUUID();
  // The block has its input if it was sent as a whole. Otherwise the input is empty, and its pieces follow.
  const input = json || JSON.stringify(asObject(block.input));
  yield { type: "tool-call", toolCall: { id, name: asText(block.name), ...parseToolInput(input) } };
}

function usageOf(counts: JsonObject): TokenUsage {
  const cached = asCount(counts.cache_read_input_tokens) + asCount(counts.cache_creation_input_tokens);
  return { inputTokens: asCount(counts.input_tokens) + cached, outputTokens: asCount(counts.output_tokens) };
}

function anthropicMessage(message: AgentMessage): JsonObject {
  if (message.role === "user") return { role: "user", content: contentOf(message.text, message.images) };
  if (message.role === "tool") {
    const content = message.results.map(({ id, output, images, isError }) => ({
      type: "tool_result",
      tool_use_id: id,
      content: contentOf(output, images),
      ...(isError && { is_error: true }),
    }));
    return { role: "user", content };
  }
  return { role: "assistant", content: assistantBlocks(message) };
}

/** The blocks in their original order, since each thought is signed for its position. */
function assistantBlocks({ text, toolCalls = [], thoughts = [] }: AssistantMessage): JsonObject[] {
  const whole = text || (toolCalls.length === 0 ? NO_CONTENT : "");
  const calls = toolCalls.map(({ id, name, input }) => ({ type: "tool_use", id, name, input }));
  const between = (from: Place, to?: Place) => [
    ...textBlocks(whole.slice(from.characters, to?.characters)),
    ...calls.slice(from.calls, to?.calls),
  ];
  let from: Place = { characters: 0, calls: 0 };
  const blocks: JsonObject[] = [];
  for (const { asSent, place = from } of thoughts) {
    if (!THOUGHTS.includes(asText(asSent.type))) continue;
    blocks.push(...between(from, place), asSent);
    from = place;
  }
  return [...blocks, ...between(from)];
}

/** Removes blank texts, which would be refused. */
function textBlocks(text: string): JsonObject[] {
  return text.trim() ? [{ type: "text", text }] : [];
}

function contentOf(text: string, images: readonly AgentImage[] = []): string | JsonObject[] {
  const pictures = images.map(({ mime, base64 }) => ({
    type: "image",
    source: { type: "base64", media_type: mime, data: base64 },
  }));
  if (pictures.length === 0) return text.trim() ? text : NO_CONTENT;
  return [...textBlocks(text), ...pictures];
}
