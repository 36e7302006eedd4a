/** The replies of a scripted model, and how they are written in each protocol. */
import type { JsonObject, TokenUsage } from "../index.ts";
import type { Wire } from "./received.ts";

export interface ScriptedCall {
  readonly name: string;
  /**
   * The arguments. A text is sent unchanged, even if it is invalid JSON. For Gemini, whose arguments aren't a text,
   * this makes the whole event invalid.
   */
  readonly input?: JsonObject | string;
}

export interface ScriptedReply {
  readonly thinking?: string;
  readonly text?: string;
  readonly toolCalls?: readonly ScriptedCall[];
  /** Further text, which is sent after the content as it arrives. */
  readonly more?: AsyncIterable<string>;
  readonly usage?: TokenUsage;
  /** The reply ends with the stop reason for the output limit. */
  readonly cutOff?: boolean;
  /** The HTTP status of an error that is sent instead of the reply. */
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string>>;
  /** The message of an error event, which is sent after the content. */
  readonly error?: string;
  /** Keeps the stream open after the content: until the promise is settled, or for ever. */
  readonly hold?: true | Promise<unknown>;
  /** The body that is sent instead of all other content. */
  readonly raw?: { readonly body: string; readonly contentType?: string };
}

/** An event of the stream. A text is sent unchanged. */
export type WireEvent = object | string;

interface Wording {
  /** `host` is the host name of the provider. Some providers have extensions of the protocol. */
  content(reply: ScriptedReply, newId: () => string, host: string): WireEvent[];
  ending(reply: ScriptedReply): WireEvent[];
}

/** The beginning of all signatures. The rest depends on the provider. */
export const SIGNATURE = "c2lnbmVk";

export function signatureOf(host: string): string {
  return SIGNATURE + Buffer.from(host.padEnd(30)).toString("base64");
}

const pieces = (text = "") => text.match(/[\s\S]{1,7}/gu) ?? [];
const argumentText = ({ input = {} }: ScriptedCall) => (typeof input === "string" ? input : JSON.stringify(input));
const choice = (delta: object, finish_reason: string | null = null) => ({ choices: [{ delta, finish_reason }] });
const candidate = (part: object) => ({ candidates: [{ content: { role: "model", parts: [part] } }] });

/** How providers send thoughts, and the record that they add to the calls that follow. */
const REASONING: Readonly<Record<string, { piece(text: string): object; sealed?(host: string): object }>> = {
  "openrouter.ai": {
    piece: (text) => ({ reasoning: text, reasoning_details: [{ type: "reasoning.text", text, index: 0 }] }),
    sealed: (host) => ({ reasoning_details: [{ type: "reasoning.encrypted", data: signatureOf(host), index: 1 }] }),
  },
  "api.mistral.ai": {
    piece: (text) => ({ content: [{ type: "thinking", thinking: [{ type: "text", text }] }] }),
  },
  "api.minimaxi.com": { piece: (text) => ({ content: text }) },
};

const openai: Wording = {
  content: ({ thinking, text, toolCalls = [] }, newId, host) => [
    choice({ role: "assistant", content: "" }),
    ...pieces(host === "api.minimaxi.com" && thinking ? `<think>${thinking}</think>` : thinking).map((piece) =>
      choice(REASONING[host]?.piece(piece) ?? { reasoning_content: piece }),
    ),
    ...(toolCalls.length > 0 ? [choice(REASONING[host]?.sealed?.(host) ?? {})] : []),
    ...pieces(text).map((content) => choice({ content })),
    ...toolCalls.flatMap((call, index) => [
      choice({ tool_calls: [{ index, id: newId(), type: "function", function: { name: call.name, arguments: "" } }] }),
      ...pieces(argumentText(call)).map((piece) => choice({ tool_calls: [{ index, function: { arguments: piece } }] })),
    ]),
  ],
  ending: ({ cutOff, toolCalls, usage }) => [
    choice({}, cutOff ? "length" : toolCalls ? "tool_calls" : "stop"),
    { choices: [], usage: usage && { prompt_tokens: usage.inputTokens, completion_tokens: usage.outputTokens } },
    "[DONE]",
  ],
};

const responses: Wording = {
  content({ thinking, text, toolCalls = [] }, newId, host) {
    const items = [
      { type: "reasoning", id: `rs_${newId()}`, summary: [], encrypted_content: signatureOf(host) },
      ...toolCalls.map((call) => ({
        type: "function_call",
        id: `fc_${newId()}`,
        call_id: newId(),
        name: call.name,
        arguments: argumentText(call),
      })),
    ];
    return [
      { type: "response.created", response: { object: "response", status: "in_progress", error: null, output: [] } },
      ...pieces(thinking).map((delta) => ({ type: "response.reasoning_summary_text.delta", delta })),
      ...pieces(text).map((delta) => ({ type: "response.output_text.delta", delta })),
      ...items.map((item, output_index) => ({ type: "response.output_item.done", output_index, item })),
    ];
  },
  ending({ cutOff, usage }) {
    const status = cutOff ? "incomplete" : "completed";
    const counts = usage && { input_tokens: usage.inputTokens, output_tokens: usage.outputTokens };
    const incomplete_details = cutOff ? { reason: "max_output_tokens" } : null;
    return [{ type: `response.${status}`, response: { status, error: null, incomplete_details, usage: counts } }];
  },
};

const anthropic: Wording = {
  content({ thinking, text, toolCalls = [], usage }, newId, host) {
    const blocks: [start: object, deltas: object[]][] = [];
    // The signature of a block, which is only valid at this position.
    const seal = () => `${signatureOf(host)}${blocks.length}`;
    if (thinking) {
      const deltas = pieces(thinking).map((piece) => ({ type: "thinking_delta", thinking: piece }));
      blocks.push([{ type: "thinking", thinking: "" }, [...deltas, { type: "signature_delta", signature: seal() }]]);
    }
    if (text) blocks.push([{ type: "text", text: "" }, pieces(text).map((text) => ({ type: "text_delta", text }))]);
    for (const [index, call] of toolCalls.entries()) {
      if (thinking && index > 0) blocks.push([{ type: "redacted_thinking", data: seal() }, []]);
      const deltas = pieces(argumentText(call)).map((partial_json) => ({ type: "input_json_delta", partial_json }));
      blocks.push([{ type: "tool_use", id: newId(), name: call.name, input: {} }, deltas]);
    }
    return [
      { type: "message_start", message: { content: [], usage: usage && { input_tokens: usage.inputTokens } } },
      ...blocks.flatMap(([content_block, deltas], index) => [
        { type: "content_block_start", index, content_block },
        ...deltas.map((delta) => ({ type: "content_block_delta", index, delta })),
        { type: "content_block_stop", index },
      ]),
    ];
  },
  ending: ({ cutOff, toolCalls, usage }) => [
    {
      type: "message_delta",
      delta: { stop_reason: cutOff ? "max_tokens" : toolCalls ? "tool_use" : "end_turn" },
      usage: usage && { output_tokens: usage.outputTokens },
    },
    { type: "message_stop" },
  ],
};

const gemini: Wording = {
  content: ({ thinking, text, toolCalls = [] }, newId, host) => [
    ...pieces(thinking).map((piece) => candidate({ text: piece, thought: true })),
    ...pieces(text).map((piece) => candidate({ text: piece })),
    ...toolCalls.map((call, index) => {
      // Only the first of several parallel calls has a signature.
      const thoughtSignature = index === 0 ? signatureOf(host) : undefined;
      const event = JSON.stringify(
        candidate({ functionCall: { id: newId(), name: call.name, args: 0 }, thoughtSignature }),
      );
      return event.replace('"args":0', () => `"args":${argumentText(call)}`);
    }),
  ],
  ending: ({ cutOff, usage }) => [
    {
      candidates: [{ finishReason: cutOff ? "MAX_TOKENS" : "STOP" }],
      usageMetadata: usage && { promptTokenCount: usage.inputTokens, candidatesTokenCount: usage.outputTokens },
    },
  ],
};

export const WORDINGS: Record<Wire, Wording> = { openai, responses, anthropic, gemini };
