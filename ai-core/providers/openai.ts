/** The protocol of OpenAI's chat completions, which most other providers also use. */
import { getOrCreate, orElse } from "../../shared/index.ts";
import {
  type AgentImage,
  type AgentMessage,
  type AssistantMessage,
  type JsonObject,
  type JsonValue,
  OUTPUT_LIMIT_REACHED,
  type Thought,
  type TokenUsage,
} from "../messages.ts";
import { alternatingMessages } from "./alternating-messages.ts";
import { type Dialect, temperatureFor } from "./dialects.ts";
import { asCount, asObject, asObjects, asText, isJsonObject, parseToolInput } from "./foreign-json.ts";
import { InlineThinking } from "./inline-thinking.ts";
import { failureIn, interruptedAnswer, refusal } from "./model-error.ts";
import { type ModelEvent, NO_CONTENT, type Protocol } from "./protocol.ts";

const LIMIT_REASONS = ["length", "max_tokens", "model_context_window_exceeded"];
const REFUSAL_REASONS = ["content_filter", "sensitive", "refusal", "safety"];
const FAILURE_REASONS = ["error", "network_error", "insufficient_system_resource", "malformed_function_call"];

export const OPENAI: Protocol = {
  write({ model, maxTokens }, { system, messages, tools }, dialect) {
    const said = messages.flatMap((message) => openAiMessages(message, dialect));
    return {
      path: "/chat/completions",
      body: {
        model,
        [dialect.maxTokensField]: maxTokens ?? dialect.maxTokens,
        messages: [
          ...(system ? [{ role: "system", content: system }] : []),
          ...(dialect.takesTurns ? alternatingMessages(said) : said),
        ],
        ...(tools.length > 0 && {
          tools: tools.map(({ name, description, inputSchema }) => ({
            type: "function",
            function: { name, description, parameters: inputSchema },
          })),
          ...dialect.fieldsWithTools,
        }),
        temperature: temperatureFor(model),
        ...dialect.fields,
        stream: true,
        ...(!dialect.countsUnasked && { stream_options: { include_usage: true } }),
      },
    };
  },

  async *read(events) {
    const calls = new PartialCalls();
    const inlineThinking = new InlineThinking();
    const reasoning = new Reasoning();
    let refused = "";
    let isStreamed = false;
    let usage: TokenUsage | undefined;
    for await (const event of events) {
      const failure = failureIn(event);
      if (failure) throw failure;
      const [choice = {}] = asObjects(event.choices);
      // Some providers repeat the whole answer at the end.
      const content = asObject(choice.delta ?? (isStreamed ? undefined : choice.message));
      isStreamed ||= choice.delta !== undefined;
      const parts = contentParts(content.content);
      yield* reasoning.take(content, parts.thinking);
      if (parts.text) yield* reasoning.noting(inlineThinking.take(parts.text));
      refused += asText(content.refusal);
      calls.take(content.tool_calls, choice.delta !== undefined);
      const reason = asText(choice.finish_reason);
      if (reason) yield { type: "stop", reason: stopReason(reason, choice, refused) };
      const counts = event.usage ?? choice.usage ?? asObject(event.x_groq).usage;
      if (isJsonObject(counts)) usage = usageOf(counts);
    }
    if (refused) throw refusal("refusal", refused);
    yield* reasoning.noting(inlineThinking.end());
    yield* reasoning.end();
    yield* calls.end();
    if (usage) yield { type: "usage", usage };
  },
};

function stopReason(reason: string, choice: JsonObject, words: string): string {
  const named = reason.toLowerCase();
  if (REFUSAL_REASONS.includes(named)) throw refusal(reason, words);
  if (FAILURE_REASONS.includes(named)) {
    throw failureIn(choice) ?? interruptedAnswer(asText(choice.native_finish_reason) || reason);
  }
  return LIMIT_REASONS.includes(named) ? OUTPUT_LIMIT_REACHED : reason;
}

/** Some providers count thoughts separately from the answer, and only in the total. */
function usageOf({ prompt_tokens, completion_tokens, total_tokens }: JsonObject): TokenUsage {
  const inputTokens = asCount(prompt_tokens);
  return { inputTokens, outputTokens: Math.max(asCount(completion_tokens), asCount(total_tokens) - inputTokens) };
}

/** The content is a text or a list of parts, which may include thoughts. */
function contentParts(content: JsonValue | undefined): { text: string; thinking: string } {
  const parts = asObjects(content);
  const textOf = (part: JsonObject): string =>
    asText(part.text) || asText(part.thinking) || asObjects(part.thinking).map(textOf).join("");
  const join = (isThinking: boolean) =>
    parts
      .filter(({ type }) => (type === "thinking") === isThinking)
      .map(textOf)
      .join("");
  return { text: asText(content) || join(false), thinking: join(true) };
}

/** Collects thoughts, whose field has several names, in the form in which they have to be returned. */
class Reasoning {
  #text = "";
  #inline = "";
  #field = "";
  readonly #details: JsonObject[] = [];

  *take(content: JsonObject, fromParts: string): Generator<ModelEvent> {
    const details = asObjects(content.reasoning_details);
    for (const detail of details) this.#addDetail(detail);
    const field = ["reasoning_content", "reasoning"].find((name) => asText(content[name]));
    this.#field ||= field ?? "";
    const inDetails = details.map(({ text, summary }) => asText(text) || asText(summary)).join("");
    const text = fromParts || (field ? asText(content[field]) : inDetails);
    this.#text += text;
    if (text) yield { type: "thinking", text };
  }

  *noting(said: readonly ModelEvent[]): Generator<ModelEvent> {
    for (const event of said) {
      if (event.type === "thinking") this.#inline += event.text;
      yield event;
    }
  }

  *end(): Generator<ModelEvent> {
    const text = this.#text || this.#inline;
    if (!text && this.#details.length === 0) return;
    const asSent: JsonObject = {
      ...(this.#field && { [this.#field]: this.#text }),
      ...(this.#details.length > 0 && { reasoning_details: this.#details }),
      ...(this.#inline && { content: `<think>\n${this.#inline}\n</think>\n\n` }),
    };
    yield { type: "thought", thought: { text, asSent } };
  }

  /** A detail is sent in pieces. The last one may have its signature. */
  #addDetail(detail: JsonObject): void {
    const last = this.#details.at(-1);
    const isMore = last && detail.type === last.type && detail.index === last.index && !detail.data;
    if (!isMore) return void this.#details.push({ ...detail });
    for (const [name, value] of Object.entries(detail)) {
      const isPiece = name === "text" || name === "summary";
      if (value !== null) last[name] = isPiece ? asText(last[name]) + asText(value) : value;
    }
  }
}

interface PartialCall {
  id: string;
  name: string;
  input: string;
  signature?: string;
}

class PartialCalls {
  readonly #calls = new Map<number, PartialCall>();
  /** New positions for parallel calls that were all sent with the same one. */
  readonly #places = new Map<number, number>();

  take(fragments: JsonValue | undefined, isStreamed: boolean): void {
    for (const [position, fragment] of asObjects(fragments).entries()) {
      // The calls of a complete answer have no index.
      const index = asCount(fragment.index ?? (isStreamed ? 0 : position));
      const call = getOrCreate(this.#calls, this.#placeOf(index, fragment), newCall);
      const piece = asObject(fragment.function);
      call.id = asText(fragment.id) || call.id;
      // The name is sent once, in pieces, or as a whole with each piece of the arguments.
      if (piece.name !== call.name) call.name += asText(piece.name);
      // Some providers send parsed arguments.
      const more = isJsonObject(piece.arguments) ? JSON.stringify(piece.arguments) : asText(piece.arguments);
      // Some providers send an empty object before the arguments, or repeat them at the end.
      const isRestart = more.startsWith("{") && call.input.endsWith("}") && isWhole(call.input);
      call.input = isRestart ? more : call.input + more;
      // This is where Gemini models have their signature.
      if (fragment.extra_content) call.signature = JSON.stringify(fragment.extra_content);
    }
  }

  *end(): Generator<ModelEvent> {
    for (const [, { input, ...call }] of [...this.#calls].sort(([left], [right]) => left - right)) {
      yield { type: "tool-call", toolCall: { ...call, ...parseToolInput(input) } };
    }
  }

  #placeOf(index: number, fragment: JsonObject): number {
    const id = asText(fragment.id);
    const [own] = fragment.index === undefined && id ? ([...this.#calls].find(([, call]) => call.id === id) ?? []) : [];
    if (own !== undefined) return own;
    const place = this.#places.get(index) ?? index;
    const known = this.#calls.get(place);
    if (!known?.name || !asText(asObject(fragment.function).name)) return place;
    // Without ids, a call must be complete before the next one begins.
    const isAnother = id ? id !== known.id : isWhole(known.input);
    if (!isAnother) return place;
    const next = Math.max(...this.#calls.keys()) + 1;
    this.#places.set(index, next);
    return next;
  }
}

function isWhole(input: string): boolean {
  return input !== "" && !parseToolInput(input).inputError;
}

function newCall(): PartialCall {
  return { id: crypto.randomUUID(), name: "", input: "" };
}

function openAiMessages(message: AgentMessage, dialect: Dialect): JsonObject[] {
  if (message.role === "user") return [userMessage(message.text, message.images)];
  if (message.role === "assistant") return [assistantMessage(message, dialect)];
  // The result of a tool can only contain text, so the pictures follow after the last result.
  return [
    ...message.results.map(({ id, output }) => ({ role: "tool", tool_call_id: id, content: output || NO_CONTENT })),
    ...message.results.flatMap(({ name, images }) =>
      images?.length ? [userMessage(`Returned by ${name}:`, images)] : [],
    ),
  ];
}

function userMessage(text: string, images: readonly AgentImage[] = []): JsonObject {
  if (images.length === 0) return { role: "user", content: text || NO_CONTENT };
  const pictures = images.map(({ mime, base64 }) => ({
    type: "image_url",
    image_url: { url: `data:${mime};base64,${base64}` },
  }));
  return { role: "user", content: [...(text ? [{ type: "text", text }] : []), ...pictures] };
}

function assistantMessage({ text, toolCalls = [], thoughts = [] }: AssistantMessage, dialect: Dialect): JsonObject {
  if (toolCalls.length === 0) {
    const required = dialect.reasoning === "required" && reasoningOf(thoughts, dialect);
    return { role: "assistant", content: text || NO_CONTENT, ...required };
  }
  const { content: inline = "", ...reasoning } = reasoningOf(thoughts, dialect);
  return {
    role: "assistant",
    content: `${inline}${text}` || (dialect.textBesideCalls ? "" : null),
    ...reasoning,
    tool_calls: toolCalls.map(({ id, name, input, signature }) => ({
      id,
      type: "function",
      function: { name, arguments: JSON.stringify(input) },
      ...extraContent(signature),
    })),
  };
}

function reasoningOf(thoughts: readonly Thought[], { reasoning }: Dialect): JsonObject {
  if (reasoning === "refused") return {};
  if (reasoning === "required") return { reasoning_content: thoughts.map(({ text }) => text).join("") };
  // Only thoughts of other protocols have a type.
  return Object.assign({}, ...thoughts.map(({ asSent }) => (asSent.type ? {} : asSent)));
}

function extraContent(signature = ""): JsonObject {
  const content = orElse<JsonValue>(() => JSON.parse(signature), null);
  return isJsonObject(content) ? { extra_content: content } : {};
}
