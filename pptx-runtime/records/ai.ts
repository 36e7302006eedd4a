/** The settings of the AI panel and its conversations with a model. */
import { z } from "zod";
import {
  boundedString,
  encodedBytes,
  failureText,
  flag,
  hugeText,
  jsonValue,
  label,
  list,
  longText,
  map,
  record,
  shortText,
  url,
} from "./scalars.ts";

// biome-ignore format: a list of names
export const aiProviderId = z.enum([
  "brellow", "anthropic", "gemini", "deepseek", "openai", "kimi", "glm", "qwen", "doubao", "minimax", "xai", "mistral",
  "openrouter", "custom",
]);

/** The prefix of the text that replaces a stored key. The text ends with the key's last four characters. */
export const CREDENTIAL_SENTINEL_PREFIX = "__QUORVEL_CREDENTIAL_V1__:";

export const aiProviderConfig = record({
  /** The key. A page gets a placeholder for a stored key, and sends it back to keep the key. */
  apiKey: boundedString(65_536),
  model: label,
  baseUrl: url.optional(),
});

export const aiSettings = record({
  provider: aiProviderId,
  providers: z.record(aiProviderId, aiProviderConfig),
  /** Whether the cloud tools are available, such as image generation and media analysis. True by default. */
  brwToolsEnabled: flag.optional(),
});

const jsonObject = map(jsonValue, 100_000);

export const agentToolCall = record({
  id: label,
  name: label,
  input: jsonObject,
  /** The error if the input couldn't be parsed. */
  inputError: failureText.optional(),
  /** Whether the input was cut off at the model's output limit. */
  truncated: flag.optional(),
});

const pictures = list(record({ base64: encodedBytes, mime: shortText }), 1000);

export const agentMessage = z.discriminatedUnion("role", [
  record({
    role: z.literal("user"),
    text: hugeText,
    images: pictures.optional(),
  }),
  record({ role: z.literal("assistant"), text: hugeText, toolCalls: list(agentToolCall).optional() }),
  record({
    role: z.literal("tool"),
    results: list(
      record({ id: label, name: label, output: hugeText, isError: flag.optional(), images: pictures.optional() }),
    ),
  }),
]);

export const agentToolDef = record({ name: label, description: longText, inputSchema: jsonObject });

export const aiStreamChunk = record({
  requestId: label,
  type: z.enum(["delta", "tool-call", "done", "error", "ping"]),
  text: hugeText.optional(),
  toolCall: agentToolCall.optional(),
  error: failureText.optional(),
  errorCode: z.enum(["timeout", "credits", "network", "settings-changed"]).optional(),
  stopReason: shortText.optional(),
});

export type AiProviderId = z.infer<typeof aiProviderId>;
export type AiProviderConfig = z.infer<typeof aiProviderConfig>;
export type AiSettings = z.infer<typeof aiSettings>;
export type AgentToolCall = z.infer<typeof agentToolCall>;
export type AgentMessage = z.infer<typeof agentMessage>;
export type AgentToolDef = z.infer<typeof agentToolDef>;
export type AiStreamChunk = z.infer<typeof aiStreamChunk>;
