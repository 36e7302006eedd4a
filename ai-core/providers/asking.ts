/** Sends requests to models. They are written as the provider needs them, and corrected after refusals. */
import { clamp, LruCache } from "../../shared/index.ts";
import type { AgentMessage, JsonObject, ModelRequest, TokenUsage } from "../messages.ts";
import { utf8Size } from "../text-size.ts";
import { type Amendment, amendmentFor, learn, learnedFor } from "./amendments.ts";
import { dialectOf } from "./dialects.ts";
import { CONTEXT_CUT, contextTooSmall, httpError, ModelError } from "./model-error.ts";
import { countPictures, keepingPictures, PICTURE_DROPPED, PICTURE_REFUSED, picturesAfter } from "./pictures.ts";
import { schemaFor } from "./plain-schema.ts";
import type { ModelConnection, ModelEvent, ProtocolRequest } from "./protocol.ts";
import { protocolOf } from "./protocols.ts";
import { credentialsFor } from "./provider-table.ts";
import type { Silence } from "./silence.ts";
import { wholeAnswer } from "./whole-answer.ts";

const MAX_NAME_LENGTH = 64;

const MAX_TOKENS = 131_072;
const MAX_AMENDMENTS = 6;

/** The maximum numbers of pictures by address and model, as learned from refusals. */
const pictureLimits = new LruCache<string, number>(64);

const MIN_CUT_TOKENS = 1000;
/** The maximum size of an average token. In a whole conversation, it is four or five bytes in any language. */
const MAX_BYTES_OF_TOKEN = 7;

/** The required part of `fetch`. The caller decides which addresses are allowed. */
export type HttpClient = (
  url: string,
  init: { method: "POST"; headers: Record<string, string>; body: string; signal: AbortSignal; redirect: "error" },
) => Promise<Response>;

/** Returns the answer as it arrives. A refusal that can't be corrected is thrown, even if it was sent as an answer. */
export async function* ask(
  http: HttpClient,
  connection: ModelConnection,
  request: ModelRequest,
  { signal, heard }: Pick<Silence, "signal" | "heard">,
): AsyncGenerator<ModelEvent> {
  const { protocol, baseUrl, model, apiKey, headers } = connection;
  const modelKey = `${baseUrl} ${model}`;
  const amendments: Amendment[] = [];
  let pictureLimit = pictureLimits.get(modelKey) ?? dialectOf(connection).pictures;
  for (let hasBegun = false; ; ) {
    const note = pictureLimit > 0 ? PICTURE_DROPPED : PICTURE_REFUSED;
    const messages = keepingPictures(request.messages, pictureLimit, note);
    const shown = countPictures(messages);
    const { path, body } = write(connection, { ...request, messages });
    const sent = amended(body, [...learnedFor(modelKey), ...amendments]);
    try {
      const response = await http(baseUrl.replace(/\/$/, "") + path, {
        method: "POST",
        headers: { "Content-Type": "application/json", ...credentialsFor(protocol, apiKey), ...headers },
        body: sent,
        signal,
        redirect: "error",
      });
      if (!response.ok) throw httpError(response, await response.text().catch(() => ""));
      for await (const event of wholeAnswer(response, connection, heard)) {
        if (!hasBegun) learn(modelKey, amendments);
        hasBegun = true;
        yield event;
        if (event.type === "usage" && shown === 0 && isCut(connection, sent, event.usage))
          throw new ModelError(`${CONTEXT_CUT}: ${contextTooSmall(event.usage.inputTokens)}`);
      }
      return;
    } catch (error) {
      if (hasBegun || !(error instanceof ModelError)) throw error;
      const amendment = amendments.length < MAX_AMENDMENTS ? amendmentFor(error, sent) : undefined;
      if (amendment && amended(body, [...learnedFor(modelKey), ...amendments, amendment]) !== sent)
        amendments.push(amendment);
      else {
        const limit = shown > 0 ? picturesAfter(error, messages, shown) : undefined;
        if (limit === undefined) throw error;
        pictureLimit = limit.pictures;
        if (limit.isKnown) pictureLimits.set(modelKey, pictureLimit);
      }
    }
  }
}

/**
 * Whether the request was cut off. Programs on a person's own computer do that without an error, so only the number of
 * tokens shows it.
 */
function isCut(connection: ModelConnection, sent: string, { inputTokens }: TokenUsage): boolean {
  if (!dialectOf(connection).fillsContext || inputTokens < MIN_CUT_TOKENS) return false;
  return utf8Size(sent) > inputTokens * MAX_BYTES_OF_TOKEN;
}

function write(connection: ModelConnection, { messages, tools, ...request }: ModelRequest): ProtocolRequest {
  const { maxTokens } = connection;
  const dialect = dialectOf(connection);
  const limit = maxTokens === undefined ? undefined : clamp(maxTokens, 1, MAX_TOKENS);
  const fitting = {
    ...request,
    messages: fittingCalls(messages, dialect.callIds),
    // The schemas are always converted, since some providers refuse the whole conversation for a single schema that
    // they can't parse.
    tools: tools.map((tool) => ({ ...tool, inputSchema: schemaFor(dialect.schemas, tool.inputSchema) })),
  };
  return protocolOf(connection).write({ ...connection, maxTokens: limit }, fitting, dialect);
}

/** The request as JSON, with all corrections. */
function amended(body: object, amendments: readonly Amendment[]): string {
  const text = JSON.stringify(body, (_, value) => (typeof value === "string" ? wellFormed(value) : value));
  if (amendments.length === 0) return text;
  return JSON.stringify(amendments.reduce((given: JsonObject, amend) => amend(given), JSON.parse(text)));
}

/** Replaces halves of surrogate pairs, which remain when a text is cut and make the whole request invalid. */
function wellFormed(text: string): string {
  return text.replace(/\p{Surrogate}/gu, "\ufffd");
}

/**
 * Replaces the ids and names of calls that this provider would refuse, since a conversation may have begun with other
 * models. Each call and its result get a unique id in the required form. Valid ones are kept.
 */
function fittingCalls(messages: readonly AgentMessage[], ids: RegExp): AgentMessage[] {
  const taken = new Set<string>();
  let current = new Map<string, string>();
  let count = 0;
  const ownId = (id: string) => {
    let own = id;
    while (taken.has(own) || !ids.test(own)) own = `call${String(++count).padStart(5, "0")}`;
    taken.add(own);
    current.set(id, own);
    return own;
  };
  return messages.map((message) => {
    if (message.role === "assistant" && message.toolCalls) {
      current = new Map();
      const toolCalls = message.toolCalls.map((call) => ({
        ...call,
        id: ownId(call.id),
        name: fittingName(call.name),
      }));
      return { ...message, toolCalls };
    }
    if (message.role !== "tool") return message;
    const results = message.results.map((result) => ({
      ...result,
      id: current.get(result.id) ?? result.id,
      name: fittingName(result.name),
    }));
    return { ...message, results };
  });
}

/** Models may invent names of tools, which are only refused when they are sent back. */
function fittingName(name: string): string {
  return name.replace(/[^\w-]/g, "_").slice(0, MAX_NAME_LENGTH) || "unnamed";
}
