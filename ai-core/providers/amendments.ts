/**
 * Corrects requests after a refusal. Behind a gateway or on a person's own server there may be any model, and only its
 * refusals tell what it doesn't accept. Most of them name a field that isn't necessary, or the value that it should
 * have.
 */
import { LruCache } from "../../shared/index.ts";
import type { JsonObject, JsonValue } from "../messages.ts";
import { alternatingMessages, oneCallAtATime } from "./alternating-messages.ts";
import { asObject, asObjects, asText, isJsonObject } from "./foreign-json.ts";
import type { ModelError } from "./model-error.ts";
import { depthOf, withMaxDepth } from "./plain-schema.ts";
import { NO_CONTENT } from "./protocol.ts";

export interface Amendment {
  (body: JsonObject): JsonObject;
  /** The correction is only for this conversation. */
  readonly isPassing?: true;
}

const LIMITS = ["max_tokens", "max_completion_tokens", "max_output_tokens"];
const OPTIONAL = ["temperature", "stream_options", "reasoning_effort", "thinking", "include"];
const MIN_LIMIT = 256;
/** The minimum size of an answer in tokens. If there is less space, shortening the conversation is better. */
const MIN_ANSWER = 2048;
/** Replaces thoughts of earlier models for providers that need them, since these can't be empty. */
const FORGOTTEN = "(no longer known)";
/**
 * The status codes of refusals. Servers on a person's own computer also return errors of their own, or the refusal as
 * an answer.
 */
const REFUSED_AS_SENT = [0, 400, 402, 404, 422, 500];

const WANTS_TEXT =
  /'content' field must be|content type: <nil>|expected a string, got null|at least one content element/i;

/** The corrections by address and model, so that later requests are right at once. */
const learned = new LruCache<string, Amendment[]>(64);

export function learnedFor(model: string): readonly Amendment[] {
  return learned.get(model) ?? [];
}

export function learn(model: string, amendments: readonly Amendment[]): void {
  const lasting = amendments.filter(({ isPassing }) => !isPassing);
  if (lasting.length > 0) learned.set(model, [...learnedFor(model), ...lasting]);
}

/** The correction of a refused request. Undefined if the refusal has another reason. */
export function amendmentFor({ message, status }: ModelError, sent: string): Amendment | undefined {
  if (!REFUSED_AS_SENT.includes(status)) return undefined;
  const body = asObject(JSON.parse(sent));
  const limit = LIMITS.find((name) => name in body);
  if (/verified to stream/i.test(message)) return asWhole;
  if (/reasoning_effort.*'none'/.test(message) && body.reasoning_effort !== "none")
    return setting("reasoning_effort", "none");
  if (limit === "max_tokens" && message.includes("max_completion_tokens") && /instead|not supported/.test(message)) {
    return renaming(limit, "max_completion_tokens");
  }
  const [, total, most] = /max_total_tokens \((\d+)\).*max_seq_len \((\d+)\)/.exec(message) ?? [];
  const left = limit ? Number(body[limit]) - Number(total) + Number(most) : 0;
  // The correction isn't kept, since the next request has another length.
  if (limit && left >= MIN_ANSWER) return Object.assign(setting(limit, left), { isPassing: true as const });
  // Only a shorter conversation would help in this case.
  if (/input length and .?max_tokens/.test(message)) return undefined;
  if (limit && /max_(completion_|output_)?tokens|maximum.*tokens|can only afford/i.test(message)) {
    // If the context is the limit, the provider itself knows best how much space is left.
    return /context/i.test(message) ? setting(limit, undefined) : lowering(limit, message, Number(body[limit]));
  }
  if (/thinking.*(missing|must be passed back)/.test(message) && body.thinking === undefined && isAnthropic(body))
    return setting("thinking", { type: "disabled" });
  if (/reasoning_content.*(missing|must be passed back)/.test(message)) return withReasoning(FORGOTTEN);
  if (/reasoning_content/.test(message)) return withReasoning(undefined);
  if (/encrypted content.*could not be verified/i.test(message)) return withoutSealedThoughts;
  if (/bound to a different|`signature` in `thinking`|`thinking`.*cannot be modified/.test(message))
    return withoutThinking;
  if (WANTS_TEXT.test(message)) return withoutNull;
  if (/content.{0,3}不能为空/.test(message)) return withoutEmpty;
  if (/roles must alternate|交替出现|odd index.*must be/i.test(message)) return takingTurns;
  const [, longest] = /description.*too long.*maximum length (\d+)/i.exec(message) ?? [];
  if (longest) return withShortDescriptions(Number(longest));
  const [, deepest] = /schema depth exceeds\D*(\d+)/i.exec(message) ?? [];
  if (deepest) return withShallowSchemas(Math.min(Number(deepest), Math.max(...schemasOf(body).map(depthOf)) - 1));
  const field = OPTIONAL.find((name) => name in body && new RegExp(`\\b${name}\\b`, "i").test(message));
  if (field) return setting(field, undefined);
  return /encrypted content is not supported/i.test(message) && "include" in body
    ? setting("include", undefined)
    : undefined;
}

/**
 * The models of other providers with Anthropic's protocol think without being asked, and need all thoughts back,
 * including old ones.
 */
function isAnthropic({ tools }: JsonObject): boolean {
  return asObjects(tools).some(({ input_schema }) => input_schema !== undefined);
}

/** OpenAI only streams its newer models to verified customers, and returns complete answers to all others. */
const asWhole: Amendment = ({ stream_options: _, ...rest }) => ({ ...rest, stream: false });

function setting(name: string, value: JsonValue | undefined): Amendment {
  return ({ [name]: _, ...rest }) => (value === undefined ? rest : { ...rest, [name]: value });
}

function renaming(from: string, to: string): Amendment {
  return ({ [from]: value = null, ...rest }) => ({ ...rest, [to]: value });
}

/** Uses the limit in the refusal, or the provider's default if there is none. */
function lowering(limit: string, message: string, asked: number): Amendment {
  const named = Array.from(message.matchAll(/\d+/g), ([digits]) => Number(digits));
  const allowed = Math.max(0, ...named.filter((number) => number >= MIN_LIMIT && number < asked));
  return setting(limit, allowed || undefined);
}

/** Adds a text to all messages of the model without reasoning, or removes the reasoning from all messages. */
function withReasoning(text: string | undefined): Amendment {
  return (body) => {
    const messages = asObjects(body.messages).map(({ reasoning_content: given, ...message }) => {
      if (text === undefined || message.role !== "assistant") return message;
      return { ...message, reasoning_content: asText(given) || text };
    });
    return { ...body, messages };
  };
}

/** Some providers need a text even in messages with calls only. Others misinterpret an empty one. */
const withoutNull: Amendment = (body) => {
  const messages = asObjects(body.messages).map((message) => ({ ...message, content: message.content ?? "" }));
  return { ...body, messages };
};

/** Few providers tell which of the two they mean, and they accept neither. */
const withoutEmpty: Amendment = (body) => {
  const messages = asObjects(body.messages).map((message) => ({ ...message, content: message.content || NO_CONTENT }));
  return { ...body, messages };
};

const takingTurns: Amendment = (body) => ({
  ...body,
  messages: alternatingMessages(oneCallAtATime(asObjects(body.messages))),
});

function schemasOf(body: JsonObject): JsonObject[] {
  return asObjects(body.tools).map((tool) => asObject(asObject(tool.function).parameters));
}

/** Providers count the depth in different ways, so each further refusal removes one more level. */
function withShallowSchemas(depth: number): Amendment {
  return (body) => {
    const tools = asObjects(body.tools).map((tool) => {
      const definition = asObject(tool.function);
      const parameters = withMaxDepth(depth, asObject(definition.parameters));
      return { ...tool, function: { ...definition, parameters } };
    });
    return { ...body, tools };
  };
}

/** Moves the parts of tools' descriptions that are too long to the instructions. */
function withShortDescriptions(longest: number): Amendment {
  return (body) => {
    const whole: string[] = [];
    const shortened = (tool: JsonObject): JsonObject => {
      if (isJsonObject(tool.function)) return { ...tool, function: shortened(tool.function) };
      const description = asText(tool.description);
      if (description.length <= longest) return tool;
      whole.push(`How to use ${asText(tool.name)}:\n${description}`);
      const [beginning = ""] = description.split("\n");
      return { ...tool, description: `${beginning.slice(0, longest - 50)} Your instructions say more.` };
    };
    const tools = asObjects(body.tools).map(shortened);
    if (whole.length === 0) return body;
    const instructions = (given: JsonValue | undefined) => [asText(given), ...whole].filter(Boolean).join("\n\n");
    if (body.input) return { ...body, tools, instructions: instructions(body.instructions) };
    const messages = asObjects(body.messages);
    const given = messages[0]?.role === "system" ? messages.shift() : undefined;
    return { ...body, tools, messages: [{ role: "system", content: instructions(given?.content) }, ...messages] };
  };
}

/** The provider can't decrypt the thoughts any more, because its keys or the person's have changed. */
const withoutSealedThoughts: Amendment = Object.assign(
  (body: JsonObject) => ({ ...body, input: asObjects(body.input).filter(({ type }) => type !== "reasoning") }),
  { isPassing: true as const },
);

/** Some thoughts are only valid with exactly the same tools and messages, which a tool may have changed. */
const withoutThinking: Amendment = Object.assign(
  (body: JsonObject) => {
    const messages = asObjects(body.messages).map(({ content, ...message }) => ({
      ...message,
      content: Array.isArray(content) ? asObjects(content).filter(({ type }) => !/thinking$/.test(`${type}`)) : content,
    }));
    return { ...body, messages: messages as JsonObject[] };
  },
  { isPassing: true as const },
);
