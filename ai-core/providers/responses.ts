/** OpenAI's own protocol for models that think between calling tools. The provider doesn't store anything. */
import { compact, orElse } from "../../shared/index.ts";
import {
  type AgentImage,
  type AgentMessage,
  type AssistantMessage,
  type JsonObject,
  type JsonValue,
  OUTPUT_LIMIT_REACHED,
  type TokenUsage,
} from "../messages.ts";
import { asCount, asObject, asObjects, asText, isJsonObject, parseToolInput } from "./foreign-json.ts";
import { failureIn, refusal } from "./model-error.ts";
import { type ModelEvent, NO_CONTENT, type Protocol } from "./protocol.ts";

const THINKING = /^response\.reasoning(_summary)?_text\.delta$/;
const ENDING = /^response\.(completed|incomplete|failed)$/;

export const RESPONSES: Protocol = {
  write: ({ model, maxTokens }, { system, messages, tools }) => ({
    path: "/responses",
    body: {
      model,
      max_output_tokens: maxTokens,
      instructions: system || undefined,
      input: messages.flatMap(inputItems),
      ...(tools.length > 0 && {
        tools: tools.map(({ name, description, inputSchema }) => ({
          type: "function",
          name,
          description,
          parameters: inputSchema,
          // Strict schemas would require every field.
          strict: false,
        })),
      }),
      store: false,
      include: ["reasoning.encrypted_content"],
      stream: true,
    },
  }),

  async *read(events) {
    const items = new OutputItems();
    let refused = "";
    let usage: TokenUsage | undefined;
    for await (const event of events) {
      const type = asText(event.type);
      const failure = failureIn(type === "error" && !event.error ? { error: event } : event);
      if (failure) throw failure;
      if (type === "response.output_text.delta") yield { type: "delta", text: asText(event.delta) };
      if (THINKING.test(type)) yield { type: "thinking", text: asText(event.delta) };
      if (type === "response.refusal.delta") refused += asText(event.delta);
      if (type === "response.output_item.done") yield* items.take(asObject(event.item));
      const isWhole = event.object === "response";
      for (const item of asObjects(isWhole ? event.output : [])) {
        yield* messageText(item);
        yield* items.take(item);
      }
      const response = isWhole ? event : asObject(event.response);
      if (isJsonObject(response.usage)) {
        const { input_tokens, output_tokens } = response.usage;
        usage = { inputTokens: asCount(input_tokens), outputTokens: asCount(output_tokens) };
      }
      if (isWhole || ENDING.test(type)) yield { type: "stop", reason: stopReason(response, refused) };
    }
    if (usage) yield { type: "usage", usage };
  },
};

function stopReason({ status, error, incomplete_details }: JsonObject, refused: string): string {
  if (status === "failed") throw failureIn({ error: error ?? "failed" });
  if (refused) throw refusal("refusal", refused);
  const reason = asText(asObject(incomplete_details).reason);
  if (reason === "max_output_tokens") return OUTPUT_LIMIT_REACHED;
  if (reason) throw refusal(reason);
  return asText(status) || "completed";
}

/**
 * Collects the output. Thoughts must be returned before the call that followed them, so they are stored as its
 * signature.
 */
class OutputItems {
  #thoughts: JsonObject[] = [];

  *take(item: JsonObject): Generator<ModelEvent> {
    const { type, id = "", summary = [], encrypted_content } = item;
    // Thoughts without encrypted content would be searched at the provider, which hasn't stored them.
    if (type === "reasoning" && encrypted_content) this.#thoughts.push({ type, id, summary, encrypted_content });
    if (type !== "function_call") return;
    const signature = this.#thoughts.length > 0 ? JSON.stringify(this.#thoughts) : undefined;
    this.#thoughts = [];
    const call = { id: asText(item.call_id) || crypto.randomUUID(), name: asText(item.name), signature };
    yield { type: "tool-call", toolCall: compact({ ...call, ...parseToolInput(asText(item.arguments)) }) };
  }
}

function thoughtsIn(signature = ""): JsonObject[] {
  const thoughts = orElse<JsonValue>(() => JSON.parse(signature), null);
  return asObjects(thoughts).filter(({ type }) => type === "reasoning");
}

function* messageText({ type, content }: JsonObject): Generator<ModelEvent> {
  for (const part of asObjects(type === "message" ? content : [])) {
    if (part.type === "refusal") throw refusal("refusal", asText(part.refusal));
    if (asText(part.text)) yield { type: "delta", text: asText(part.text) };
  }
}

function inputItems(message: AgentMessage): object[] {
  if (message.role === "user") return [userItem(message.text, message.images)];
  if (message.role === "assistant") return assistantItems(message);
  return [
    ...message.results.map(({ id, output }) => ({ type: "function_call_output", call_id: id, output })),
    ...message.results.flatMap(({ name, images }) =>
      images?.length ? [userItem(`Returned by ${name}:`, images)] : [],
    ),
  ];
}

function userItem(text: string, images: readonly AgentImage[] = []): object {
  if (images.length === 0) return { role: "user", content: text || NO_CONTENT };
  const pictures = images.map(({ mime, base64 }) => ({
    type: "input_image",
    image_url: `data:${mime};base64,${base64}`,
  }));
  return { role: "user", content: [...(text ? [{ type: "input_text", text }] : []), ...pictures] };
}

function assistantItems({ text, toolCalls = [] }: AssistantMessage): object[] {
  const calls = toolCalls.flatMap(({ id, name, input, signature }) => [
    ...thoughtsIn(signature),
    { type: "function_call", call_id: id, name, arguments: JSON.stringify(input) },
  ]);
  const said = text || (toolCalls.length === 0 ? NO_CONTENT : "");
  return [...(said ? [{ role: "assistant", content: said }] : []), ...calls];
}
