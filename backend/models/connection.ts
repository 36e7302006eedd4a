/** The way to a person's own model, which may be on any address, loopback included. */
import { setTimeout } from "node:timers/promises";
import {
  type AgentTransport,
  asObject,
  asText,
  createModelTransport,
  type HttpClient,
  type ModelConnection,
  publicAiError,
  streamModel,
} from "../../ai-core/index.ts";
import type { ModelTestResult } from "../../shared/conversation/index.ts";
import { errorCode, errorMessage } from "../../shared/index.ts";
import type { Backend } from "../base/index.ts";
import { fetchModel, givingUpAfterSleep, goesDirect, ProxyError } from "../network/index.ts";
import { keyOf, type StoredModel } from "./models.ts";

/** Errors reach a turn as texts, and are known by these. */
export const MODEL_MISSING = "No model is configured";
export const KEY_MISSING = "The model's key has not been kept";
export const UNREACHABLE = "The AI provider cannot be reached";

const TEST_TIMEOUT_MS = 30_000;
const TEST_MAX_TOKENS = 256;
const MAX_REASON_LENGTH = 4000;

/** Too many requests, or too much to do. The last one is no standard, but common. */
const BUSY = [429, 503, 529];
/** Some providers say the same when the money has run out, which no pause mends. */
const OUT_OF_CREDIT = /insufficient_quota/;
const FIRST_PAUSE_MS = 500;
const LONGEST_PAUSE_MS = 15_000;

class ProviderError extends Error {
  readonly status: number;
  /** When to ask again. Nothing where the provider doesn't say. */
  readonly pauseMs: number;

  constructor({ status, headers }: Response, reason: string) {
    super(`AI provider returned HTTP ${status}${reason && `: ${reason}`}`);
    this.status = status;
    this.pauseMs = Number(headers.get("retry-after") ?? 0) * 1000 || 0;
  }
}

/** Keeps the provider's reason for a refusal, which people need in order to mend it. */
function httpClient(backend: Backend): HttpClient {
  return async (url, init) => {
    const request = (signal: AbortSignal) => fetchModel(backend, url, { ...init, signal });
    // A model on this computer has slept too, and may think on in silence.
    const send = async () =>
      goesDirect(new URL(url), []) ? request(init.signal) : givingUpAfterSleep(init.signal, request);
    const response = await send().catch((error: Error) => {
      if (error instanceof ProxyError) throw error;
      throw new Error(`${UNREACHABLE}: ${errorCode(error.cause) ?? errorMessage(error.cause ?? error)}`);
    });
    if (response.ok) return response;
    throw new ProviderError(response, reasonIn(await response.text().catch(() => "")));
  };
}

/** Asks again while the provider is busy, unless that would take longer than `patienceMs`. */
function patient(http: HttpClient, patienceMs: number): HttpClient {
  return async (url, init) => {
    const deadline = Date.now() + patienceMs;
    for (let pause = FIRST_PAUSE_MS; ; pause = Math.min(2 * pause, LONGEST_PAUSE_MS)) {
      try {
        return await http(url, init);
      } catch (error) {
        const isBusy = error instanceof ProviderError && BUSY.includes(error.status);
        if (!isBusy || OUT_OF_CREDIT.test(error.message)) throw error;
        // Requests that were refused together don't come back together.
        const wait = Math.max(error.pauseMs, pause) * (1 + Math.random() / 4);
        if (Date.now() + wait > deadline) throw error;
        await setTimeout(wait, undefined, { signal: init.signal });
      }
    }
  };
}

export function transportFor(
  backend: Backend,
  model: StoredModel | undefined,
  { patienceMs }: { readonly patienceMs: number },
): AgentTransport {
  return createModelTransport(patient(httpClient(backend), patienceMs), async () => {
    if (!model) throw new Error(MODEL_MISSING);
    const apiKey = keyOf(await backend.keys.unlock(), model);
    if (apiKey === undefined) throw new Error(KEY_MISSING);
    return {
      protocol: model.protocol,
      baseUrl: model.baseUrl,
      model: model.name,
      apiKey,
      usage: true,
      fullSchemas: true,
    };
  });
}

/** Asks for one word. */
export async function testConnection(backend: Backend, connection: ModelConnection): Promise<ModelTestResult> {
  const signal = AbortSignal.timeout(TEST_TIMEOUT_MS);
  const request = {
    system: "Answer with one word.",
    messages: [{ role: "user" as const, text: "Say OK." }],
    tools: [],
  };
  try {
    for await (const _ of streamModel(
      httpClient(backend),
      { ...connection, maxTokens: TEST_MAX_TOKENS },
      request,
      signal,
    ));
    return { ok: true, status: 200, message: "" };
  } catch (error) {
    if (signal.aborted) return { ok: false, status: 504, message: "The request timed out" };
    const status = error instanceof ProviderError ? error.status : 0;
    return { ok: false, status, message: publicAiError(error, [connection.apiKey]) };
  }
}

/** A text that is too long is left out whole: cut, it could hold half a key that no mask would find. */
function reasonIn(body: string): string {
  const reason = reasonInJson(body) || body.trim();
  return reason.length <= MAX_REASON_LENGTH ? reason : "";
}

function reasonInJson(body: string): string {
  try {
    const answer = asObject(JSON.parse(body));
    const { code, message } = asObject(answer.error);
    return [asText(code), asText(message)].filter(Boolean).join(" ");
  } catch {
    return "";
  }
}
