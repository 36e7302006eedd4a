import { clamp } from "../../shared/index.ts";
import { EMPTY_STREAM_MARK, type ModelRequest } from "../messages.ts";
import { ANTHROPIC } from "./anthropic.ts";
import { GEMINI } from "./gemini.ts";
import { OPENAI } from "./openai.ts";
import type { ModelConnection, ModelEvent, Protocol } from "./protocol.ts";
import type { ProtocolName } from "./provider-table.ts";
import { sseEvents } from "./sse.ts";

const PROTOCOLS: Record<ProtocolName, Protocol> = { openai: OPENAI, anthropic: ANTHROPIC, gemini: GEMINI };

const DEFAULT_MAX_TOKENS = 8192;
const MOST_MAX_TOKENS = 131_072;

/** As much of `fetch` as is needed. Which addresses may be reached is its owner's to decide. */
export type HttpClient = (
  url: string,
  init: { method: "POST"; headers: Record<string, string>; body: string; signal: AbortSignal; redirect: "error" },
) => Promise<Response>;

/** One request to a model. Every failure is thrown, an abort of the signal too. */
export async function* streamModel(
  http: HttpClient,
  connection: ModelConnection,
  request: ModelRequest,
  signal: AbortSignal,
): AsyncGenerator<ModelEvent> {
  const protocol = PROTOCOLS[connection.protocol];
  const maxTokens = clamp(connection.maxTokens ?? DEFAULT_MAX_TOKENS, 1, MOST_MAX_TOKENS);
  const { path, headers, body } = protocol.write({ ...connection, maxTokens }, request);
  const response = await http(connection.baseUrl.replace(/\/$/, "") + path, {
    method: "POST",
    headers: { "Content-Type": "application/json", ...headers, ...connection.headers },
    body: JSON.stringify(body),
    signal,
    redirect: "error",
  });
  if (!response.ok) {
    await response.body?.cancel().catch(() => {});
    throw new Error(`AI provider returned HTTP ${response.status}`);
  }
  let isEmpty = true;
  for await (const event of protocol.read(sseEvents(response))) {
    signal.throwIfAborted();
    isEmpty &&= event.type === "usage";
    yield event;
  }
  signal.throwIfAborted();
  if (isEmpty) throw new Error(`The AI provider sent no answer ${EMPTY_STREAM_MARK}`);
}
