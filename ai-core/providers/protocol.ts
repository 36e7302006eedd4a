/** The interface of a protocol: writing a request, and reading its answer. */
import type { AgentToolCall, JsonObject, ModelRequest, Thought, TokenUsage } from "../messages.ts";
import type { Dialect } from "./dialects.ts";
import type { Endpoint } from "./provider-table.ts";

export interface ModelConnection extends Endpoint {
  readonly model: string;
  /** The key. It may be empty for a model on the person's own computer. */
  readonly apiKey: string;
  /** The limit for an answer with its thoughts. By default, the maximum that the provider is known to allow. */
  readonly maxTokens?: number | undefined;
}

export type ModelEvent =
  /** The provider is busy, and the request will be repeated after a pause. */
  | { readonly type: "waiting" }
  | { readonly type: "delta"; readonly text: string }
  | { readonly type: "thinking"; readonly text: string }
  | { readonly type: "thought"; readonly thought: Thought }
  | { readonly type: "tool-call"; readonly toolCall: AgentToolCall }
  /** Sent at most once, after all content. */
  | { readonly type: "usage"; readonly usage: TokenUsage }
  /** If it is sent repeatedly, the last one counts. */
  | { readonly type: "stop"; readonly reason: string };

export interface ProtocolRequest {
  /** The path that is added to the base URL. */
  readonly path: string;
  /** The body. Fields that are `undefined` are not sent. */
  readonly body: object;
}

export interface Protocol {
  write(connection: ModelConnection, request: ModelRequest, dialect: Dialect): ProtocolRequest;
  read(events: AsyncIterable<JsonObject>): AsyncGenerator<ModelEvent>;
}

/** The text for an empty message, which providers would refuse. */
export const NO_CONTENT = "(no content)";
