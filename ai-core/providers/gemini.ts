/** The protocol of Gemini's streaming content generation. */
import { compact } from "../../shared/index.ts";
import {
  type AgentImage,
  type AgentMessage,
  type AgentToolCall,
  type JsonObject,
  type JsonValue,
  OUTPUT_LIMIT_REACHED,
  type TokenUsage,
} from "../messages.ts";
import { temperatureFor } from "./dialects.ts";
import { asCount, asObject, asObjects, asText, isJsonObject } from "./foreign-json.ts";
import { failureIn, interruptedAnswer, refusal } from "./model-error.ts";
import { type ModelEvent, NO_CONTENT, type Protocol } from "./protocol.ts";

/** The models that refuse a call without its signature, except for this value. */
const UNSIGNED = "skip_thought_signature_validator";
/** The newer models, which also need ids for parallel calls. The older ones refuse these. */
const NEWER = /gemini-([3-9]|\w+-latest)/;

const WHOLE_REASONS = ["STOP", "FINISH_REASON_UNSPECIFIED"];
/** Reasons that mean an error of the model. All others are refusals. */
const SLIPS = /MALFORMED|UNEXPECTED|MISSING|TOO_MANY|OTHER/;

export const GEMINI: Protocol = {
  write({ model, maxTokens }, { system, messages, tools }) {
    // The alternative field `parameters` only supports a part of JSON Schema, and refuses the rest.
    const functionDeclarations = tools.map(({ name, description, inputSchema }) => ({
      name,
      description,
      parametersJsonSchema: inputSchema,
    }));
    return {
      path: `/models/${encodeURIComponent(model)}:streamGenerateContent?alt=sse`,
      body: {
        ...(system && { systemInstruction: { parts: [{ text: system }] } }),
        contents: messages.map((message) => geminiContent(message, NEWER.test(model))),
        ...(tools.length > 0 && { tools: [{ functionDeclarations }] }),
        generationConfig: { temperature: temperatureFor(model), maxOutputTokens: maxTokens },
      },
    };
  },

  async *read(events) {
    let usage: TokenUsage | undefined;
    const pending = new PendingCall();
    for await (const event of events) {
      const failure = failureIn(event, "Gemini stream error");
      if (failure) throw failure;
      const { blockReason, blockReasonMessage } = asObject(event.promptFeedback);
      if (blockReason) throw refusal(asText(blockReason), asText(blockReasonMessage));
      const [candidate = {}] = asObjects(event.candidates);
      for (const part of asObjects(asObject(candidate.content).parts)) {
        const text = asText(part.text);
        if (text) yield { type: part.thought ? "thinking" : "delta", text };
        if (isJsonObject(part.functionCall)) yield* pending.take(part.functionCall, asText(part.thoughtSignature));
      }
      const reason = asText(candidate.finishReason);
      if (reason) {
        yield* pending.end();
        yield { type: "stop", reason: stopReason(reason, asText(candidate.finishMessage)) };
      }
      const counts = event.usageMetadata;
      if (isJsonObject(counts)) {
        const outputTokens = asCount(counts.candidatesTokenCount) + asCount(counts.thoughtsTokenCount);
        usage = { inputTokens: asCount(counts.promptTokenCount), outputTokens };
      }
    }
    if (usage) yield { type: "usage", usage };
  },
};

function stopReason(reason: string, words: string): string {
  if (reason === "MAX_TOKENS") return OUTPUT_LIMIT_REACHED;
  if (WHOLE_REASONS.includes(reason)) return reason;
  throw SLIPS.test(reason) ? interruptedAnswer(reason, words) : refusal(reason, words);
}

/** A call, whose arguments are sent as a whole or in pieces with their paths. */
class PendingCall {
  #call: AgentToolCall | undefined;

  *take(piece: JsonObject, signature: string): Generator<ModelEvent> {
    const name = asText(piece.name);
    if (name) {
      yield* this.end();
      this.#call = { id: asText(piece.id) || crypto.randomUUID(), name, input: { ...asObject(piece.args) } };
    }
    if (!this.#call) return;
    if (signature) this.#call.signature = signature;
    for (const argument of asObjects(piece.partialArgs)) addArgument(this.#call.input, argument);
    if (!piece.willContinue) yield* this.end();
  }

  *end(): Generator<ModelEvent> {
    if (this.#call) yield { type: "tool-call", toolCall: this.#call };
    this.#call = undefined;
  }
}

/** Adds an argument. Its path has the form `$.rows[0].name`, and long texts are sent in several pieces. */
function addArgument(input: JsonObject, { jsonPath, stringValue, numberValue, boolValue }: JsonObject): void {
  const steps = Array.from(
    asText(jsonPath).matchAll(/\[(\d+)\]|\[['"](.+?)['"]\]|\.([^.[]+)/g),
    ([, index, quoted, name]) => (index === undefined ? (quoted ?? name ?? "") : Number(index)),
  );
  const last = steps.pop();
  if (last === undefined) return;
  let holder: JsonValue = input;
  for (const [at, step] of steps.entries()) {
    const next = steps[at + 1] ?? last;
    holder = fieldOf(holder, step) ?? setField(holder, step, typeof next === "number" ? [] : {});
  }
  const before = fieldOf(holder, last);
  const value = stringValue === undefined ? (numberValue ?? boolValue ?? null) : asText(before) + asText(stringValue);
  setField(holder, last, value);
}

function fieldOf(holder: JsonValue, step: string | number): JsonValue | undefined {
  if (Array.isArray(holder)) return holder[Number(step)];
  return isJsonObject(holder) && Object.hasOwn(holder, step) ? holder[step] : undefined;
}

function setField(holder: JsonValue, step: string | number, value: JsonValue): JsonValue {
  if (Array.isArray(holder)) holder[Number(step)] = value;
  // The property is defined instead of assigned, since a model can choose any name.
  else if (isJsonObject(holder)) {
    Object.defineProperty(holder, step, { value, configurable: true, enumerable: true, writable: true });
  }
  return value;
}

function geminiContent(message: AgentMessage, isNewer: boolean): object {
  if (message.role === "user") {
    const parts = [...textParts(message.text), ...imageParts(message.images)];
    return { role: "user", parts: parts.length > 0 ? parts : textParts(NO_CONTENT) };
  }
  if (message.role === "tool") {
    const responses = message.results.map(({ id, name, output, isError, images = [] }) => ({
      functionResponse: {
        ...(isNewer && { id }),
        name,
        response: isError ? { error: output } : { result: output },
        ...(isNewer && images.length > 0 && { parts: imageParts(images) }),
      },
    }));
    // Newer models accept pictures only within results, and older ones only beside them.
    const beside = isNewer ? [] : message.results.flatMap(({ images }) => imageParts(images));
    return { role: "user", parts: [...responses, ...beside] };
  }
  const { text, toolCalls = [] } = message;
  // Only the first of several parallel calls has a signature.
  const isUnsigned = isNewer && !toolCalls.some(({ signature }) => signature);
  const calls = toolCalls.map(({ id, name, input, signature }, index) =>
    compact({
      functionCall: { ...(isNewer && { id }), name, args: input },
      thoughtSignature: signature ?? (isUnsigned && index === 0 ? UNSIGNED : undefined),
    }),
  );
  const parts = [...textParts(text), ...calls];
  return { role: "model", parts: parts.length > 0 ? parts : textParts(NO_CONTENT) };
}

function textParts(text: string): object[] {
  return text ? [{ text }] : [];
}

function imageParts(images: readonly AgentImage[] = []): object[] {
  return images.map(({ mime, base64 }) => ({ inline_data: { mime_type: mime, data: base64 } }));
}
