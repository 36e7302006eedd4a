/** Connects to the person's models, which can have any address, including those on this computer. */
import {
  type AgentTransport,
  contextTooSmall,
  createModelTransport,
  type HttpClient,
  isOwnServer,
  type ModelConnection,
  ModelError,
  type ModelRequest,
  probableAddress,
  publicAiError,
  type StreamOptions,
  streamModel,
} from "../../ai-core/index.ts";
import type { ModelTestResult } from "../../shared/conversation/index.ts";
import { errorCode, errorMessage } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";
import { bypassesProxy, failingAfterSleep, fetchModel, ProxyError } from "../network/index.ts";
import { contextGiven } from "./context.ts";
import { keyOf, type StoredModel } from "./models.ts";

/** The text by which this error is recognised, since turns only get the texts of errors. */
export const MODEL_MISSING = "No model is configured";
export const KEY_MISSING = "The model's key has not been kept";
export const UNREACHABLE = "The AI provider cannot be reached";

const TEST_TIMEOUT_MS = 30_000;
/** How long a test is retried while the person waits at the form. */
const TEST_PATIENCE_MS = 5000;
/** The time limit for tests of a person's own model. It has to be loaded first, and may be slow. */
const OWN_TEST_TIMEOUT_MS = 240_000;
/** The status codes of addresses without a model: there is nothing, or a page for people. */
const ELSEWHERE = [200, 404, 405];

export function httpClient(backend: Backend): HttpClient {
  return async (url, init) => {
    const request = (signal: AbortSignal) => fetchModel(backend, url, { ...init, signal });
    // A model on this computer was asleep as well and may take long to answer, so there is no time limit after sleep.
    const send = async () =>
      bypassesProxy(new URL(url), []) ? request(init.signal) : failingAfterSleep(init.signal, request);
    return send().catch((error: Error) => {
      if (error instanceof ProxyError) throw error;
      const reason = errorCode(error.cause) ?? errorMessage(error.cause ?? error);
      // A redirect means that the server was reached.
      throw new Error(reason === "unexpected redirect" ? reason : `${UNREACHABLE}: ${reason}`);
    });
  };
}

export function transportFor(backend: Backend, model: StoredModel | undefined, options: StreamOptions): AgentTransport {
  return createModelTransport(httpClient(backend), () => connectionTo(backend, model), options);
}

async function connectionTo(backend: Backend, model: StoredModel | undefined): Promise<ModelConnection> {
  if (!model) throw new Error(MODEL_MISSING);
  const apiKey = keyOf(await backend.keys.unlock(), model);
  if (apiKey === undefined) throw new Error(KEY_MISSING);
  return { protocol: model.protocol, baseUrl: model.baseUrl, model: model.name, apiKey };
}

/** The model's present context length in its program, but no more than the person has entered. */
export async function contextOf(
  backend: Backend,
  model: StoredModel | undefined,
  signal: AbortSignal,
): Promise<number | undefined> {
  const given = await contextGiven(backend, await connectionTo(backend, model), signal);
  const known = [given, model?.contextWindow].filter((tokens) => tokens !== undefined);
  return known.length > 0 ? Math.min(...known) : undefined;
}

/**
 * A test request like those in the middle of a conversation, which providers refuse most often: a tool has answered,
 * and the person writes again.
 */
const TEST_REQUEST: ModelRequest = {
  system: "Answer with one word.",
  messages: [
    { role: "user", text: "Which day is it?" },
    { role: "assistant", text: "", toolCalls: [{ id: "call_1", name: "read_calendar", input: { field: "weekday" } }] },
    { role: "tool", results: [{ id: "call_1", name: "read_calendar", output: "Monday" }] },
    { role: "user", text: "Don't use any tool. Just say OK." },
  ],
  tools: [
    {
      name: "read_calendar",
      description: "Reads a field of today's date.",
      inputSchema: { type: "object", properties: { field: { type: "string" } }, required: ["field"] },
    },
  ],
};

/** A sentence of about six tokens, whatever the model's tokenizer. */
const FILLING = "Nothing in this line matters. ";
const FILLING_COUNT = 1500;
/** The least number of tokens in the long test, with a reserve for tokenizers that need fewer. */
const LONG_TEST_TOKENS = FILLING_COUNT * 5.7;

/**
 * A test request as long as a first message with an open presentation. Programs on people's own machines only accept
 * the context length that they are set to, which is often less; for other providers it would only cost money. It begins
 * differently each time, since some don't count text that they have cached.
 */
function longTestRequest(): ModelRequest {
  return { ...TEST_REQUEST, system: `${Date.now()}. ${TEST_REQUEST.system}\n${FILLING.repeat(FILLING_COUNT)}` };
}

/**
 * Tests a connection with requests like those of a conversation. If an address has no answer, it is tried again with
 * its usual end.
 */
export async function testConnection(backend: Backend, connection: ModelConnection): Promise<ModelTestResult> {
  const given = await testAt(backend, connection);
  const likelier = probableAddress(connection.protocol, connection.baseUrl);
  if (given.ok || !likelier || !ELSEWHERE.includes(given.status)) return given;
  const result = await testAt(backend, { ...connection, baseUrl: likelier });
  return result.status === 404 ? given : { ...result, baseUrl: likelier };
}

async function testAt(backend: Backend, connection: ModelConnection): Promise<ModelTestResult> {
  const isOwn = isOwnServer(new URL(connection.baseUrl).hostname);
  const signal = AbortSignal.timeout(isOwn ? OWN_TEST_TIMEOUT_MS : TEST_TIMEOUT_MS);
  const request = isOwn ? longTestRequest() : TEST_REQUEST;
  let read = 0;
  let isAnswering = false;
  try {
    const patience = { patienceMs: TEST_PATIENCE_MS };
    for await (const event of streamModel(httpClient(backend), connection, request, signal, patience)) {
      isAnswering = true;
      if (event.type === "usage") read = event.usage.inputTokens;
    }
    const isCut = isOwn && read > 0 && read < LONG_TEST_TOKENS;
    if (!isCut) return { ok: true, status: 200, message: "" };
    const context = (await contextGiven(backend, connection, signal)) ?? read;
    return { ok: false, status: 200, message: contextTooSmall(context) };
  } catch (error) {
    // Some models think for a minute before they answer. Refusals arrive earlier.
    if (signal.aborted && isAnswering) return { ok: true, status: 200, message: "" };
    if (signal.aborted) return { ok: false, status: 504, message: "The request timed out" };
    const message = publicAiError(error, [connection.apiKey]);
    if (error instanceof ModelError) return { ok: false, status: error.status || 200, message };
    return { ok: false, status: message.startsWith(UNREACHABLE) || error instanceof ProxyError ? 0 : 200, message };
  }
}
