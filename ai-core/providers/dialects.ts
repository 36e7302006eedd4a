/**
 * The differences between providers with the same protocol. Conversations, the editor's panel and the test of a new
 * model all use this table for their requests.
 */
import { compact } from "../../shared/index.ts";
import type { JsonObject } from "../messages.ts";
import { isOwnServer } from "./addresses.ts";
import type { SchemaReading } from "./plain-schema.ts";
import type { Endpoint, ProtocolName } from "./provider-table.ts";

export interface Dialect {
  /**
   * The protocol. OpenAI has two, and its newer models can only think and use tools at the same time with the second
   * one.
   */
  readonly wording: ProtocolName | "responses";
  /** The limit for an answer with its thoughts. If there is none, the provider allows the model's maximum. */
  readonly maxTokens?: number | undefined;
  readonly maxTokensField: "max_tokens" | "max_completion_tokens";
  /** The provider always reports the usage, and refuses requests that ask for it. */
  readonly countsUnasked: boolean;
  /** Whether earlier thoughts are returned unchanged, every message with calls must have some, or none are allowed. */
  readonly reasoning: "returned" | "required" | "refused";
  /**
   * The messages of the person and the model must alternate. A message of the person can't follow another one or the
   * result of a tool.
   */
  readonly takesTurns?: true;
  readonly callIds: RegExp;
  /** The maximum number of pictures in a request. */
  readonly pictures: number;
  /** The supported schemas for tools, if the usual ones are not accepted. */
  readonly schemas?: SchemaReading;
  /** A message with calls must have a text, even if it is empty. Other providers misinterpret or refuse that. */
  readonly textBesideCalls?: true;
  /** An answer only ends at its limit if the model's whole context is full. */
  readonly fillsContext?: true;
  /** Additional fields for all requests, and for those with tools. */
  readonly fields?: JsonObject;
  readonly fieldsWithTools?: JsonObject;
}

const ANY_ID = /^.{1,64}$/;
/** The default limit for pictures. More are refused by some providers, or reduced in size. */
const PICTURES = 20;

const PROTOCOLS: Record<ProtocolName, Dialect> = {
  openai: {
    wording: "openai",
    maxTokens: 32_000,
    maxTokensField: "max_tokens",
    countsUnasked: false,
    reasoning: "returned",
    callIds: ANY_ID,
    pictures: PICTURES,
  },
  anthropic: {
    wording: "anthropic",
    maxTokens: 64_000,
    maxTokensField: "max_tokens",
    countsUnasked: true,
    reasoning: "returned",
    callIds: /^[\w-]{1,64}$/,
    pictures: PICTURES,
  },
  gemini: {
    wording: "gemini",
    maxTokensField: "max_tokens",
    countsUnasked: true,
    reasoning: "returned",
    callIds: ANY_ID,
    pictures: PICTURES,
  },
};

/** Mistral's models are trained with this order, so other servers with these models also refuse any other. */
const MISTRAL = { reasoning: "refused", takesTurns: true, callIds: /^[a-zA-Z\d]{9}$/, pictures: 8 } as const;

const KIMI = { reasoning: "required", schemas: "explicit" } as const;
const XAI = { schemas: "unbounded", textBesideCalls: true } as const;

/**
 * Differences for providers with OpenAI's protocol. The first pattern that matches "host model" is used. This finds a
 * provider by its host, and behind another company's gateway the maker of the model.
 */
const DIALECTS: readonly (readonly [pattern: RegExp, dialect: Partial<Dialect>])[] = [
  [/^openrouter\.ai .*kimi/, { schemas: "explicit" }],
  [/^openrouter\.ai (x-ai\/|openrouter\/auto)/, { schemas: "unbounded" }],
  [/^openrouter\.ai /, {}],
  [/^api\.openai\.com (?!.*-chat)(gpt-[5-9]|o\d|codex)/, { wording: "responses", maxTokens: undefined }],
  [/^api\.openai\.com /, { maxTokens: undefined, callIds: /^.{1,40}$/ }],
  [/^[\w.-]*deepseek/, { maxTokens: 64_000, fields: { thinking: { type: "disabled" } } }],
  [/^[\w.-]*(bigmodel\.cn|z\.ai|minimaxi?\.\w+) /, { maxTokens: 64_000 }],
  [/^[\w.-]*dashscope[\w.-]* /, { maxTokens: undefined }],
  [/^[\w.-]*x\.ai /, { ...XAI, maxTokens: undefined }],
  [/[ /]grok-/, XAI],
  [/^[\w.-]*(moonshot|kimi)\.\w+ /, { ...KIMI, maxTokens: 64_000 }],
  [/[ /]kimi/, KIMI],
  // LiteLLM stores the signatures of thoughts in the ids, and Gemini refuses to continue without them.
  [/[ /]gemini/, { callIds: /^.+$/ }],
  [/[ /]deepseek-v[4-9]/, { reasoning: "required" }],
  [/^api\.mistral\.ai /, { ...MISTRAL, maxTokens: undefined, countsUnasked: true }],
  [/[ /](open-)?(mi[ns]tral|magistral|devstral|codestral|mixtral|pixtral)/, MISTRAL],
  [
    /[ /](?!.*-chat)(gpt-[5-9]|o\d)/,
    { maxTokensField: "max_completion_tokens", fieldsWithTools: { reasoning_effort: "none" } },
  ],
];

/**
 * Servers that people run themselves use the model's whole context, and refuse a higher limit. They compile the tools'
 * schemas to a grammar, and refuse requests if a schema has a pattern or the limit of a long text.
 */
const OWN = { maxTokens: undefined, schemas: "unbounded", fillsContext: true } as const;

export function dialectOf({ protocol, baseUrl, model }: Endpoint & { readonly model: string }): Dialect {
  const spoken = PROTOCOLS[protocol];
  if (protocol !== "openai") return spoken;
  const host = URL.canParse(baseUrl) ? new URL(baseUrl).hostname : "";
  const [, dialect] = DIALECTS.find(([pattern]) => pattern.test(`${host} ${model.toLowerCase()}`)) ?? [];
  return compact({ ...spoken, ...dialect, ...(isOwnServer(host) && OWN) });
}

/**
 * Models that set the temperature themselves, and refuse any other. Automatic model selection may also choose one of
 * them.
 */
const OWN_TEMPERATURE = /(^|\/)(gpt-[5-9]|o\d|codex|kimi|k\d|claude|gemini-([3-9]|\w+-latest)|auto$)/i;

export function temperatureFor(model: string): number | undefined {
  return OWN_TEMPERATURE.test(model) ? undefined : 0.3;
}
