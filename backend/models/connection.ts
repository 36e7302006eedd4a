/** The way to a person's own model, which may be on any address, loopback included. */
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
import type { Backend } from "../state.ts";
import { keyOf, type StoredModel } from "./models.ts";

/** Errors reach a turn as texts, and are known by these. */
export const MODEL_MISSING = "No model is configured";
export const KEY_MISSING = "The model's key has not been kept";
export const UNREACHABLE = "The AI provider cannot be reached";

const TEST_TIMEOUT_MS = 30_000;
const TEST_MAX_TOKENS = 256;
const MAX_REASON_LENGTH = 4000;

class ProviderError extends Error {
  readonly status: number;

  constructor(status: number, reason: string) {
    super(`AI provider returned HTTP ${status}${reason && `: ${reason}`}`);
    this.status = status;
  }
}

/** Keeps the provider's reason for a refusal, which people need in order to mend it. */
const http: HttpClient = async (url, init) => {
  const response = await fetch(url, init).catch((error: Error) => {
    throw new Error(`${UNREACHABLE}: ${errorCode(error.cause) ?? errorMessage(error.cause ?? error)}`);
  });
  if (response.ok) return response;
  throw new ProviderError(response.status, reasonIn(await response.text().catch(() => "")));
};

export function transportFor(backend: Backend, model: StoredModel | undefined): AgentTransport {
  return createModelTransport(http, async () => {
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
export async function testConnection(connection: ModelConnection): Promise<ModelTestResult> {
  const signal = AbortSignal.timeout(TEST_TIMEOUT_MS);
  const request = {
    system: "Answer with one word.",
    messages: [{ role: "user" as const, text: "Say OK." }],
    tools: [],
  };
  try {
    for await (const _ of streamModel(http, { ...connection, maxTokens: TEST_MAX_TOKENS }, request, signal));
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
