/**
 * The error of an answer that is missing or incomplete. Its text includes the provider's own message, so that people
 * can react to it.
 */
import type { JsonObject, JsonValue } from "../messages.ts";
import { asObject, asObjects, asText, isJsonObject } from "./foreign-json.ts";

const MAX_REASON_LENGTH = 4000;

export class ModelError extends Error {
  /** The HTTP status. An error within an answer gets the status that matches it, or 0. */
  readonly status: number;
  /** The pause that the provider asks for before the next request. 0 if it doesn't. */
  readonly pauseMs: number;

  constructor(message: string, status = 0, pauseMs = 0) {
    super(message);
    this.status = status;
    this.pauseMs = pauseMs;
  }
}

export function httpError({ status, headers }: Response, body: string): ModelError {
  const reason = reasonIn(body);
  return new ModelError(`AI provider returned HTTP ${status}${reason && `: ${reason}`}`, status, pauseIn(headers));
}

/** The pause is given in seconds or as a date. */
function pauseIn(headers: Headers): number {
  const given = headers.get("retry-after") ?? "";
  const pause = /^[\d.]+$/.test(given) ? Number(given) * 1000 : Date.parse(given) - Date.now();
  return Math.max(0, pause || 0);
}

/**
 * The reason in an error response. A text that is too long is left out completely, since a part of a key at its end
 * could not be recognised and masked.
 */
export function reasonIn(body: string): string {
  const text = body.trim();
  const reason = isWebPage(text) ? WEB_PAGE : reasonInJson(text) || text;
  return reason.length <= MAX_REASON_LENGTH ? reason : "";
}

function reasonInJson(body: string): string {
  try {
    const answer: JsonValue = JSON.parse(body);
    return wordsOf(Array.isArray(answer) ? answer[0] : answer);
  } catch {
    return "";
  }
}

/** A proxy, a gateway or a login page has answered instead of the provider. */
export const WEB_PAGE = "A web page came in place of an answer";

function isWebPage(text: string): boolean {
  return /^\s*<[!?a-z]/i.test(text);
}

/**
 * Finds the message in a refusal, which each provider puts in another place. An error code is added, since it tells
 * more than the status.
 */
export function wordsOf(answer: JsonValue | undefined): string {
  if (!isJsonObject(answer)) return asText(answer);
  const { error, detail, message, msg, code, metadata, base_resp: minimax } = answer;
  if (error) return wordsOf(error);
  if (isJsonObject(minimax)) return asText(minimax.status_msg);
  // The message of the provider behind a gateway.
  const behind = asText(asObject(metadata).raw);
  const fields = asObjects(detail).map(({ loc, msg }) => `${[loc].flat().join(".")}: ${asText(msg)}`);
  const text =
    (isJsonObject(message) ? wordsOf(message) : asText(message)) || asText(msg) || asText(detail) || fields.join("; ");
  return [/\D/.test(asText(code)) && asText(code), text, behind].filter(Boolean).join(" ");
}

const STATUS_OF: Readonly<Record<string, number>> = {
  overloaded_error: 529,
  rate_limit_error: 429,
  api_error: 500,
  server_error: 500,
  rate_limit_exceeded: 429,
};

/** The error that an event of the answer contains, if any. `unnamed` is used for one without a message. */
export function failureIn(event: JsonObject, unnamed?: string): ModelError | undefined {
  const { error, base_resp: minimax, success, message, msg, choices } = event;
  const isFailed =
    error ||
    (isJsonObject(minimax) && minimax.status_code) ||
    event.object === "error" ||
    success === false ||
    // A message instead of an answer. Some servers add "Success" to an answer.
    (!choices && (asText(message) || asText(msg)));
  if (!isFailed) return undefined;
  const { code, type } = isJsonObject(error) ? error : event;
  const status = Number(code) || STATUS_OF[asText(type)] || STATUS_OF[asText(code)];
  return new ModelError(wordsOf(event) || unnamed || JSON.stringify(error), status);
}

/** The error if the provider or a filter refuses to answer. */
export function refusal(reason: string, words = ""): ModelError {
  return new ModelError(`The AI provider refused to answer (${reason})${words && `: ${words}`}`);
}

/** The error if the provider fails during an answer. Repeating the request may help. */
export function interruptedAnswer(reason: string, words = ""): ModelError {
  return new ModelError(`The AI provider broke off its answer (${reason})${words && `: ${words}`}`, 500);
}

/**
 * The error if a request has filled the context. Some programs cut it off without an error, and then have no space for
 * the answer.
 */
export const CONTEXT_FULL = "The model's context was full before it could answer";

/** The error if there is an answer, but the model can't have received the whole question. */
export const CONTEXT_CUT = "The model has seen only the end of what it was sent";

export function contextTooSmall(tokens: number): string {
  return `The model's context length of ${tokens} tokens is too small for what it has to know`;
}

export function contextTooLong(tokens: number): string {
  return `This is too long for the model's context length of ${tokens} tokens`;
}

export const CONNECTION_LOST = "The connection to the AI provider was lost before its answer was complete";
