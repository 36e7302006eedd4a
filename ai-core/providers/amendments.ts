/**
 * Behind a gateway or on a server of one's own may be any model, and what it refuses is known only from its refusal.
 * Most such refusals name a field that the request can do without, or the value that it should have.
 */
import { LruCache } from "../../shared/index.ts";
import type { JsonObject, JsonValue } from "../messages.ts";
import { asObject, asObjects, asText, isJsonObject } from "./foreign-json.ts";
import type { ModelError } from "./model-error.ts";
import { depthOf, noDeeperThan } from "./plain-schema.ts";
import { NO_CONTENT } from "./protocol.ts";
import { inTurns, oneCallAtATime } from "./turn-taking.ts";

export interface Amendment {
  (body: JsonObject): JsonObject;
  /** It is about this conversation alone. */
  readonly isPassing?: true;
}

const LIMITS = ["max_tokens", "max_completion_tokens", "max_output_tokens"];
const OPTIONAL = ["temperature", "stream_options", "reasoning_effort", "thinking", "include"];
const SMALLEST_LIMIT = 256;
/** With less room for the answer, a shorter conversation helps more. */
const MIN_ANSWER = 2048;
/** Some want the thoughts of earlier models too, and take no empty ones. */
const FORGOTTEN = "(no longer known)";
/** Servers on people's own machines refuse with a failure of theirs, or in what should be the answer. */
const REFUSED_AS_SENT = [0, 400, 402, 404, 422, 500];

const WANTS_TEXT =
  /'content' field must be|content type: <nil>|expected a string, got null|at least one content element/i;

/** By address and model, so that a later request is right at once. */
const learned = new LruCache<string, Amendment[]>(64);

export function learnedFor(model: string): readonly Amendment[] {
  return learned.get(model) ?? [];
}

export function learn(model: string, amendments: readonly Amendment[]): void {
  const lasting = amendments.filter(({ isPassing }) => !isPassing);
  if (lasting.length > 0) learned.set(model, [...learnedFor(model), ...lasting]);
}

/** What would put the refused request right, given as it was sent. Nothing when the refusal is about something else. */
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
  // The next request has another length.
  if (limit && left >= MIN_ANSWER) return Object.assign(setting(limit, left), { isPassing: true as const });
  // Only a shorter conversation would help here.
  if (/input length and .?max_tokens/.test(message)) return undefined;
  if (limit && /max_(completion_|output_)?tokens|maximum.*tokens|can only afford/i.test(message)) {
    // Where the context is the limit, the provider knows best what the request has left of it.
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

/** Others' models think at their Anthropic addresses without being asked, and want each thought back, also old ones. */
function isAnthropic({ tools }: JsonObject): boolean {
  return asObjects(tools).some(({ input_schema }) => input_schema !== undefined);
}

/** OpenAI streams its newer models only to those who have shown it their papers, and answers all others at once. */
const asWhole: Amendment = ({ stream_options: _, ...rest }) => ({ ...rest, stream: false });

function setting(name: string, value: JsonValue | undefined): Amendment {
  return ({ [name]: _, ...rest }) => (value === undefined ? rest : { ...rest, [name]: value });
}

function renaming(from: string, to: string): Amendment {
  return ({ [from]: value = null, ...rest }) => ({ ...rest, [to]: value });
}

/** To what the refusal names, or else to whatever the provider does unasked. */
function lowering(limit: string, message: string, asked: number): Amendment {
  const named = Array.from(message.matchAll(/\d+/g), ([digits]) => Number(digits));
  const allowed = Math.max(0, ...named.filter((number) => number >= SMALLEST_LIMIT && number < asked));
  return setting(limit, allowed || undefined);
}

/** In each of the model's messages that has none, or in no message at all. */
function withReasoning(text: string | undefined): Amendment {
  return (body) => {
    const messages = asObjects(body.messages).map(({ reasoning_content: given, ...message }) => {
      if (text === undefined || message.role !== "assistant") return message;
      return { ...message, reasoning_content: asText(given) || text };
    });
    return { ...body, messages };
  };
}

/** Some want a text even where a message has only calls. Others read more into an empty one. */
const withoutNull: Amendment = (body) => {
  const messages = asObjects(body.messages).map((message) => ({ ...message, content: message.content ?? "" }));
  return { ...body, messages };
};

/** Few say which of the two they mean, and take neither. */
const withoutEmpty: Amendment = (body) => {
  const messages = asObjects(body.messages).map((message) => ({ ...message, content: message.content || NO_CONTENT }));
  return { ...body, messages };
};

const takingTurns: Amendment = (body) => ({ ...body, messages: inTurns(oneCallAtATime(asObjects(body.messages))) });

function schemasOf(body: JsonObject): JsonObject[] {
  return asObjects(body.tools).map((tool) => asObject(asObject(tool.function).parameters));
}

/** How they count is anybody's guess, so a further refusal takes one more level off. */
function withShallowSchemas(depth: number): Amendment {
  return (body) => {
    const tools = asObjects(body.tools).map((tool) => {
      const definition = asObject(tool.function);
      const parameters = noDeeperThan(depth, asObject(definition.parameters));
      return { ...tool, function: { ...definition, parameters } };
    });
    return { ...body, tools };
  };
}

/** What a tool's description has no room for stands in the instructions. */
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

/** The provider can no longer open them: its keys have changed, or the person's. */
const withoutSealedThoughts: Amendment = Object.assign(
  (body: JsonObject) => ({ ...body, input: asObjects(body.input).filter(({ type }) => type !== "reasoning") }),
  { isPassing: true as const },
);

/** Some are good only behind the very same tools and messages, and a tool may bring others with it. */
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
