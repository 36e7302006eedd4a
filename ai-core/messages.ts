/** The messages of a conversation with a model. Each protocol converts them to its own form. */

export type JsonValue = null | boolean | number | string | JsonValue[] | JsonObject;
export type JsonObject = { [key: string]: JsonValue };

export interface AgentImage {
  base64: string;
  mime: string;
}

export interface AgentToolDef {
  name: string;
  description: string;
  inputSchema: JsonObject;
}

export interface AgentToolCall {
  id: string;
  name: string;
  input: JsonObject;
  /** The arguments could not be parsed. */
  inputError?: string;
  /** The arguments were cut off at the model's output limit. */
  truncated?: boolean;
  /** An opaque value of the provider, which refuses the call in later requests of the same run without it. */
  signature?: string;
}

export interface AgentToolResult {
  id: string;
  name: string;
  output: string;
  isError?: boolean;
  images?: AgentImage[];
}

/** A completed thought. Within a run, it is returned to the provider together with the calls that followed. */
export interface Thought {
  /** Empty if the provider hides the text. */
  text: string;
  /** The provider's own record, which it needs back unchanged. */
  asSent: JsonObject;
  /** The position of the thought in the message, for providers that need the original order. */
  place?: { characters: number; calls: number };
}

export interface UserMessage {
  role: "user";
  text: string;
  images?: AgentImage[];
}

export interface AssistantMessage {
  role: "assistant";
  text: string;
  toolCalls?: AgentToolCall[];
  thoughts?: Thought[];
}

/**
 * The results of calls. The message directly follows the assistant's message with these calls, and has the same order.
 */
interface ToolMessage {
  role: "tool";
  results: AgentToolResult[];
}

export type AgentMessage = UserMessage | AssistantMessage | ToolMessage;

export interface ModelRequest {
  system: string;
  messages: AgentMessage[];
  tools: AgentToolDef[];
}

/** The usage of a single request. */
export interface TokenUsage {
  inputTokens: number;
  outputTokens: number;
}

/** The stop reason of an answer that was cut off at the output limit, whatever its provider calls that. */
export const OUTPUT_LIMIT_REACHED = "max_tokens";

/** A part of the error message for an answer without any content. Repeating the request may help. */
export const EMPTY_STREAM_MARK = "(empty stream)";
