/** Anthropic messages. */
import type { AgentImage, AgentMessage, JsonObject, Thought, TokenUsage } from "../messages.ts";
import { asCount, asObject, asObjects, asText, isJsonObject, parseToolInput } from "./foreign-json.ts";
import { type ModelEvent, NO_CONTENT, type Protocol } from "./protocol.ts";

/** A content block between its start and its stop, with the pieces of its tool input. */
interface OpenBlock {
  readonly block: JsonObject;
  json: string;
}

export const ANTHROPIC: Protocol = {
  write: ({ apiKey, model, maxTokens, thinking }, { system, messages, tools }) => ({
    path: "/v1/messages",
    headers: {
      "x-api-key": apiKey,
      "anthropic-version": "2023-06-01",
      "anthropic-dangerous-direct-browser-access": "true",
    },
    body: {
      model,
      // The limit includes the thinking, and has to exceed its budget.
      max_tokens: maxTokens + (thinking?.budgetTokens ?? 0),
      system,
      messages: messages.map(anthropicMessage),
      ...(tools.length > 0 && {
        tools: tools.map(({ name, description, inputSchema }) => ({ name, description, input_schema: inputSchema })),
      }),
      thinking:
        thinking &&
        (thinking.budgetTokens ? { type: "enabled", budget_tokens: thinking.budgetTokens } : { type: "adaptive" }),
      stream: true,
    },
  }),

  async *read(events) {
    const open = new Map<number, OpenBlock>();
    let counts: JsonObject | undefined;
    for await (const event of events) {
      if (event.type === "error" || event.error) {
        throw new Error(asText(asObject(event.error).message) || "Claude stream error");
      }
      const index = asCount(event.index);
      const pending = open.get(index);
      const delta = asObject(event.delta);
      if (event.type === "content_block_start") open.set(index, { block: asObject(event.content_block), json: "" });
      if (event.type === "content_block_delta") yield* grow(pending, delta);
      if (event.type === "content_block_stop" && pending) {
        open.delete(index);
        yield* finish(pending.block, pending.json);
      }
      // An answer that came whole.
      for (const block of asObjects(event.content)) {
        yield* visibleText(block);
        yield* finish(block, JSON.stringify(block.input ?? {}));
      }
      const reason = asText(event.stop_reason) || asText(delta.stop_reason);
      if (reason) yield { type: "stop", reason };
      const usage = event.usage ?? asObject(event.message).usage;
      if (isJsonObject(usage)) counts = { ...counts, ...usage };
    }
    if (counts) yield { type: "usage", usage: usageOf(counts) };
  },
};

function* visibleText({ text, thinking }: JsonObject): Generator<ModelEvent> {
  if (asText(thinking)) yield { type: "thinking", text: asText(thinking) };
  if (asText(text)) yield { type: "delta", text: asText(text) };
}

function* grow(pending: OpenBlock | undefined, delta: JsonObject): Generator<ModelEvent> {
  yield* visibleText(delta);
  if (!pending) return;
  pending.json += asText(delta.partial_json);
  for (const field of ["thinking", "signature"]) {
    pending.block[field] = asText(pending.block[field]) + asText(delta[field]);
  }
}

function* finish(block: JsonObject, json: string): Generator<ModelEvent> {
  if (block.type === "tool_use") {
    const id = asText(block.id) || crypto.randomUUID();
    yield { type: "tool-call", toolCall: { id, name: asText(block.name), ...parseToolInput(json) } };
  } else if (block.type === "thinking") {
    yield { type: "thought", thought: { text: asText(block.thinking), signature: asText(block.signature) } };
  } else if (block.type === "redacted_thinking") {
    yield { type: "thought", thought: { text: "", sealed: asText(block.data) } };
  }
}

function usageOf(counts: JsonObject): TokenUsage {
  const cached = asCount(counts.cache_read_input_tokens) + asCount(counts.cache_creation_input_tokens);
  return { inputTokens: asCount(counts.input_tokens) + cached, outputTokens: asCount(counts.output_tokens) };
}

function anthropicMessage(message: AgentMessage): object {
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
  const { text, toolCalls = [], thoughts = [] } = message;
  const content = [
    ...thoughts.flatMap(thoughtBlocks),
    ...textBlocks(text || (toolCalls.length === 0 ? NO_CONTENT : "")),
    ...toolCalls.map(({ id, name, input }) => ({ type: "tool_use", id, name, input })),
  ];
  return { role: "assistant", content };
}

/** Thinking without a signature is another provider's, and would be refused. */
function thoughtBlocks({ text, signature, sealed }: Thought): object[] {
  if (sealed) return [{ type: "redacted_thinking", data: sealed }];
  return signature ? [{ type: "thinking", thinking: text, signature }] : [];
}

function textBlocks(text: string): object[] {
  return text ? [{ type: "text", text }] : [];
}

function contentOf(text: string, images: readonly AgentImage[] = []): string | object[] {
  const pictures = images.map(({ mime, base64 }) => ({
    type: "image",
    source: { type: "base64", media_type: mime, data: base64 },
  }));
  return pictures.length === 0 ? text : [...textBlocks(text), ...pictures];
}
