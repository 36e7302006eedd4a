/** Explains to people why a server can't be reached. */
import { redactSensitiveText } from "../../ai-core/index.ts";
import { MCP_CONNECTOR_ERROR_MESSAGES as TEXTS } from "../../shared/conversation/index.ts";
import { errorCode, errorMessage } from "../../shared/index.ts";
import { firstCause } from "../network/index.ts";
import { RemoteAddressError } from "./remote-fetch.ts";

const DETAIL_LENGTH = 400;
const REQUEST_TIMED_OUT = -32001;
const CONNECTION_CLOSED = -32000;

export class ConnectionFailure extends Error {
  /** Whether the server may only support the first version of the protocol. */
  readonly mayBeOlderServer: boolean;
  /** The server requires a login. */
  readonly isUnauthorized: boolean;

  private constructor(message: string, status: number | undefined) {
    super(message);
    this.mayBeOlderServer = status !== undefined && status >= 400 && status < 500 && status !== 401 && status !== 403;
    this.isUnauthorized = status === 401;
  }

  /**
   * Creates a failure. `complaint` is the error output of the server's program. The message contains none of the
   * `secrets`.
   */
  static of(error: unknown, complaint: string, secrets: readonly string[]): ConnectionFailure {
    const status = errorStatus(error);
    const told = tidied(complaint || detailOf(error), secrets);
    return new ConnectionFailure(sentenceFor(firstCause(error), status, told), status);
  }
}

function sentenceFor(error: unknown, status: number | undefined, told: string): string {
  if (error instanceof RemoteAddressError) return error.message;
  const code = errorCode(error);
  if (code === "ENOENT") return TEXTS.commandNotFound;
  if (code === "ENOTFOUND" || code === "EAI_AGAIN") return TEXTS.remoteUrlResolutionFailed;
  const isLate = status === REQUEST_TIMED_OUT || /TIMEOUT|ETIMEDOUT/.test(code ?? "");
  if (isLate) return withDetail(TEXTS.connectionTimedOut, told);
  if (status === 401 || status === 403) return TEXTS.authenticationFailed;
  const isOther = status === undefined || status === CONNECTION_CLOSED || status > 0;
  return withDetail(isOther ? TEXTS.mcpConnectionFailed : TEXTS.mcpProtocolError, told);
}

function withDetail(sentence: string, told: string): string {
  return told ? `${sentence}：${told}` : sentence;
}

/** The HTTP status, or a negative number for an error of the protocol. */
function errorStatus(error: unknown): number | undefined {
  if (!(error instanceof Error)) return undefined;
  if (error.constructor.name === "UnauthorizedError") return 401;
  return "code" in error && typeof error.code === "number" ? error.code : undefined;
}

/**
 * Whether a server doesn't know the session after a restart, and so hasn't done anything. Some report this with status
 * 400.
 */
export function isForgotten(error: unknown): boolean {
  const status = errorStatus(error);
  return status === 404 || (status === 400 && /session/i.test(errorMessage(error)));
}

/** Whether the server is no longer there, as opposed to one that refuses, is slow or gives invalid answers. */
export function isBroken(error: unknown): boolean {
  const status = errorStatus(error);
  if (status === undefined) return !(error instanceof Error && error.name.endsWith("ZodError"));
  return status === CONNECTION_CLOSED || status === 401 || status >= 500 || isForgotten(error);
}

/** Tells whether a call has exceeded its time limit. It may still be running. */
export function isLate(error: unknown): boolean {
  return errorStatus(error) === REQUEST_TIMED_OUT;
}

/** Whether the server requires a login, or more permissions than the person has given. */
export function isUnauthorized(error: unknown): boolean {
  const status = errorStatus(error);
  return status === 401 || status === 403;
}

function detailOf(error: unknown): string {
  const first = firstCause(error);
  return errorMessage(first) || (errorCode(first) ?? "");
}

/** The end of an output, where programs usually report errors. */
function tidied(text: string, secrets: readonly string[]): string {
  const hidden = secrets.reduce((shown, secret) => shown.replaceAll(secret, "••••"), text);
  // biome-ignore lint/suspicious/noControlCharactersInRegex: programs colour what they write.
  const plain = redactSensitiveText(hidden.replace(/\x1b\[[\d;]*m/g, "")).trim();
  return plain.length > DETAIL_LENGTH ? `…${plain.slice(-DETAIL_LENGTH)}` : plain;
}
