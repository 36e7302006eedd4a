/** What a protocol is: a way to write a request, and a way to read its answer. */
import type { AgentToolCall, JsonObject, ModelRequest, Thought, TokenUsage } from "../messages.ts";
import type { Endpoint } from "./provider-table.ts";

export interface ModelConnection extends Endpoint {
  readonly model: string;
  /** May be empty for a model on one's own machine. */
  readonly apiKey: string;
  /** 8,192 unless stated. */
  readonly maxTokens?: number | undefined;
  /** Asks the model to think aloud: within a budget, or as much as it sees fit. */
  readonly thinking?: { readonly budgetTokens?: number } | undefined;
  /** Asks for token counts where a provider gives them only when asked. */
  readonly usage?: boolean | undefined;
  /** The tools use all of JSON Schema, which Gemini takes only under another name than its own subset. */
  readonly fullSchemas?: boolean | undefined;
}

export type ModelEvent =
  | { readonly type: "delta"; readonly text: string }
  | { readonly type: "thinking"; readonly text: string }
  | { readonly type: "thought"; readonly thought: Thought }
  | { readonly type: "tool-call"; readonly toolCall: AgentToolCall }
  /** At most once, and after all content. */
  | { readonly type: "usage"; readonly usage: TokenUsage }
  /** A later one replaces an earlier one. */
  | { readonly type: "stop"; readonly reason: string };

export interface ProtocolRequest {
  /** Follows the base URL. */
  readonly path: string;
  readonly headers: Readonly<Record<string, string>>;
  /** Fields that are `undefined` are not sent. */
  readonly body: object;
}

export interface Protocol {
  write(connection: ModelConnection & { readonly maxTokens: number }, request: ModelRequest): ProtocolRequest;
  read(events: AsyncIterable<JsonObject>): AsyncGenerator<ModelEvent>;
}

export const TEMPERATURE = 0.3;

/** Providers refuse an assistant message that holds nothing. */
export const NO_CONTENT = "(no content)";
