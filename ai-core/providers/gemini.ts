/** Gemini's streaming content generation. */
import { compact } from "../../shared/index.ts";
import {
  type AgentImage,
  type AgentMessage,
  type JsonObject,
  OUTPUT_LIMIT_REACHED,
  type TokenUsage,
} from "../messages.ts";
import { asCount, asObject, asObjects, asText, isJsonObject } from "./foreign-json.ts";
import { type ModelEvent, NO_CONTENT, type Protocol, TEMPERATURE } from "./protocol.ts";

export const GEMINI: Protocol = {
  write({ apiKey, model, maxTokens, thinking, fullSchemas }, { system, messages, tools }) {
    const functionDeclarations = tools.map(({ name, description, inputSchema }) => ({
      name,
      description,
      [fullSchemas ? "parametersJsonSchema" : "parameters"]: inputSchema,
    }));
    return {
      path: `/models/${encodeURIComponent(model)}:streamGenerateContent?alt=sse`,
      headers: { "x-goog-api-key": apiKey },
      body: {
        systemInstruction: { parts: [{ text: system }] },
        contents: messages.map(geminiContent),
        ...(tools.length > 0 && { tools: [{ functionDeclarations }] }),
        generationConfig: {
          temperature: TEMPERATURE,
          maxOutputTokens: maxTokens,
          thinkingConfig: thinking && { includeThoughts: true, thinkingBudget: thinking.budgetTokens },
        },
      },
    };
  },

  async *read(events) {
    let usage: TokenUsage | undefined;
    for await (const event of events) {
      if (event.error) throw new Error(asText(asObject(event.error).message) || "Gemini stream error");
      const [candidate = {}] = asObjects(event.candidates);
      for (const part of asObjects(asObject(candidate.content).parts)) yield* readPart(part);
      const reason = asText(candidate.finishReason);
      if (reason) yield { type: "stop", reason: reason === "MAX_TOKENS" ? OUTPUT_LIMIT_REACHED : reason };
      const counts = event.usageMetadata;
      if (isJsonObject(counts)) {
        const outputTokens = asCount(counts.candidatesTokenCount) + asCount(counts.thoughtsTokenCount);
        usage = { inputTokens: asCount(counts.promptTokenCount), outputTokens };
      }
    }
    if (usage) yield { type: "usage", usage };
  },
};

function* readPart(part: JsonObject): Generator<ModelEvent> {
  const text = asText(part.text);
  if (text) yield { type: part.thought ? "thinking" : "delta", text };
  const call = asObject(part.functionCall);
  const name = asText(call.name);
  if (!name) return;
  const signature = asText(part.thoughtSignature) || undefined;
  yield {
    type: "tool-call",
    toolCall: compact({ id: crypto.randomUUID(), name, input: asObject(call.args), signature }),
  };
}

function geminiContent(message: AgentMessage): object {
  if (message.role === "user")
    return { role: "user", parts: [...textParts(message.text), ...imageParts(message.images)] };
  if (message.role === "tool") {
    const responses = message.results.map(({ name, output, isError }) => ({
      functionResponse: { name, response: isError ? { error: output } : { result: output } },
    }));
    return { role: "user", parts: [...responses, ...message.results.flatMap(({ images }) => imageParts(images))] };
  }
  const calls = (message.toolCalls ?? []).map(({ name, input, signature }) => ({
    functionCall: { name, args: input },
    thoughtSignature: signature,
  }));
  const parts = [...textParts(message.text), ...calls];
  return { role: "model", parts: parts.length > 0 ? parts : textParts(NO_CONTENT) };
}

function textParts(text: string): object[] {
  return text ? [{ text }] : [];
}

function imageParts(images: readonly AgentImage[] = []): object[] {
  return images.map(({ mime, base64 }) => ({ inline_data: { mime_type: mime, data: base64 } }));
}
