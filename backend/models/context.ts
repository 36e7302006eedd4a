/**
 * Finds a model's context length. Programs on people's own machines often set it far below the model's limit, and some
 * truncate longer texts silently. Each of them reports it in its own way.
 */
import {
  asObject,
  asObjects,
  credentialsFor,
  isOwnServer,
  type JsonObject,
  type ModelConnection,
} from "../../ai-core/index.ts";
import type { Backend } from "../base/index.ts";
import { fetchModel } from "../network/index.ts";

/** The time limit for an answer that needs no model. */
const TIMEOUT_MS = 3000;

/**
 * Requests a path below the server's root. Undefined if there is no such page. A request with a body may take as long
 * as a model takes to load.
 */
type Ask = (path: string, body?: JsonObject) => Promise<JsonObject>;

const PROGRAMS: readonly ((ask: Ask, model: string) => Promise<unknown>)[] = [
  async function ollama(ask, model) {
    const name = model.includes(":") ? model : `${model}:latest`;
    const running = async () => {
      const { models } = await ask("/api/ps");
      return { isOllama: models !== undefined, found: asObjects(models).find((one) => one.name === name) };
    };
    const { isOllama, found } = await running();
    if (!isOllama || found) return found?.context_length;
    // Loads the model, as the next message would do anyway.
    await ask("/api/generate", { model });
    return (await running()).found?.context_length;
  },
  async function lmStudio(ask, model) {
    const { data } = await ask("/api/v0/models");
    return asObjects(data).find(({ id }) => id === model)?.loaded_context_length;
  },
  async function llamaCpp(ask, model) {
    const { default_generation_settings: settings } = await ask(`/props?model=${encodeURIComponent(model)}`);
    return asObject(settings).n_ctx;
  },
  async function vllm(ask, model) {
    const { data } = await ask("/v1/models");
    return asObjects(data).find(({ id }) => id === model)?.max_model_len;
  },
];

/**
 * The context length that the program running the model has set. Undefined if the program doesn't report it, as with
 * providers.
 */
export async function contextGiven(
  backend: Backend,
  { protocol, baseUrl, model, apiKey }: ModelConnection,
  signal: AbortSignal,
): Promise<number | undefined> {
  const url = new URL(baseUrl);
  if (!isOwnServer(url.hostname)) return undefined;
  const root = baseUrl.replace(/(\/v\d+)?\/*$/, "");
  const ask: Ask = async (path, body) => {
    try {
      const response = await fetchModel(backend, root + path, {
        method: body ? "POST" : "GET",
        headers: { "Content-Type": "application/json", ...credentialsFor(protocol, apiKey) },
        ...(body && { body: JSON.stringify(body) }),
        signal: body ? signal : AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]),
        redirect: "error",
      });
      return response.ok ? asObject(JSON.parse(await response.text())) : {};
    } catch {
      return {};
    }
  };
  const answers = await Promise.all(PROGRAMS.map((program) => program(ask, model)));
  return answers.find((tokens): tokens is number => typeof tokens === "number" && tokens > 0);
}
