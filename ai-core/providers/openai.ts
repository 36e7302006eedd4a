/** OpenAI-compatible chat completions. */
import { getOrCreate } from "../../shared/index.ts";
import {
  type AgentImage,
  type AgentMessage,
  type AssistantMessage,
  type JsonObject,
  OUTPUT_LIMIT_REACHED,
  type TokenUsage,
} from "../messages.ts";
import { asCount, asObject, asObjects, asText, isJsonObject, parseToolInput } from "./foreign-json.ts";
import { InlineThinking } from "./inline-thinking.ts";
import { NO_CONTENT, type Protocol, TEMPERATURE } from "./protocol.ts";

const REFUSES_TEMPERATURE = /(^|\/)(kimi-k3|gpt-5)/;

export const OPENAI: Protocol = {
  write: ({ apiKey, baseUrl, model, maxTokens, thinking, usage }, { system, messages, tools }) => ({
    path: "/chat/completions",
    headers: { ...(apiKey && { Authorization: `Bearer ${apiKey}` }) },
    body: {
      model,
      max_tokens: maxTokens,
      messages: [{ role: "system", content: system }, ...messages.flatMap(openAiMessages)],
      ...(tools.length > 0 && {
        tools: tools.map(({ name, description, inputSchema }) => ({
          type: "function",
          function: { name, description, parameters: inputSchema },
        })),
      }),
      ...(!REFUSES_TEMPERATURE.test(model) && { temperature: TEMPERATURE }),
      ...(baseUrl.includes("deepseek") && !thinking && { thinking: { type: "disabled" } }),
      stream: true,
      ...(usage && { stream_options: { include_usage: true } }),
    },
  }),

  async *read(events) {
    const calls = new Map<number, PartialCall>();
    const inlineThinking = new InlineThinking();
    let thought = "";
    let usage: TokenUsage | undefined;
    for await (const event of events) {
      if (event.error) throw new Error(failureText(event));
      const [choice = {}] = asObjects(event.choices);
      const content = { ...asObject(choice.message), ...asObject(choice.delta) };
      const thinking = asText(content.reasoning_content) || asText(content.reasoning);
      thought += thinking;
      if (thinking) yield { type: "thinking", text: thinking };
      const text = asText(content.content);
      if (text) yield* inlineThinking.take(text);
      for (const [position, fragment] of asObjects(content.tool_calls).entries()) {
        // The calls of a whole answer carry no index.
        const index = asCount(fragment.index ?? (choice.delta ? 0 : position));
        addFragment(getOrCreate(calls, index, newCall), fragment);
      }
      const reason = asText(choice.finish_reason);
      if (reason) yield { type: "stop", reason: reason === "length" ? OUTPUT_LIMIT_REACHED : reason };
      if (isJsonObject(event.usage)) {
        usage = {
          inputTokens: asCount(event.usage.prompt_tokens),
          outputTokens: asCount(event.usage.completion_tokens),
        };
      }
    }
    yield* inlineThinking.end();
    if (thought) yield { type: "thought", thought: { text: thought } };
    for (const [, { id, name, input }] of [...calls].sort(([left], [right]) => left - right)) {
      yield { type: "tool-call", toolCall: { id, name, ...parseToolInput(input) } };
    }
    if (usage) yield { type: "usage", usage };
  },
};

interface PartialCall {
  id: string;
  name: string;
  input: string;
}

function newCall(): PartialCall {
  return { id: crypto.randomUUID(), name: "", input: "" };
}

function addFragment(call: PartialCall, fragment: JsonObject): void {
  const piece = asObject(fragment.function);
  call.id = asText(fragment.id) || call.id;
  call.name += asText(piece.name);
  call.input += asText(piece.arguments);
}

function failureText({ error }: JsonObject): string {
  return asText(asObject(error).message) || asText(error) || JSON.stringify(error);
}

function openAiMessages(message: AgentMessage): object[] {
  if (message.role === "user") return [userMessage(message.text, message.images)];
  if (message.role === "assistant") return [assistantMessage(message)];
  // A tool's message can hold text only, so its pictures follow the last of them.
  return [
    ...message.results.map(({ id, output }) => ({ role: "tool", tool_call_id: id, content: output })),
    ...message.results.flatMap(({ name, images }) =>
      images?.length ? [userMessage(`Returned by ${name}:`, images)] : [],
    ),
  ];
}

function userMessage(text: string, images: readonly AgentImage[] = []) {
  if (images.length === 0) return { role: "user", content: text };
  const pictures = images.map(({ mime, base64 }) => ({
    type: "image_url",
    image_url: { url: `data:${mime};base64,${base64}` },
  }));
  return { role: "user", content: [...(text ? [{ type: "text", text }] : []), ...pictures] };
}

function assistantMessage({ text, toolCalls = [], thoughts }: AssistantMessage) {
  if (toolCalls.length === 0) return { role: "assistant", content: text || NO_CONTENT };
  return {
    role: "assistant",
    content: text || null,
    reasoning_content: thoughts?.map((thought) => thought.text).join(""),
    tool_calls: toolCalls.map(({ id, name, input }) => ({
      id: id || crypto.randomUUID(),
      type: "function",
      function: { name, arguments: JSON.stringify(input) },
    })),
  };
}
