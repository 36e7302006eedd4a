/** Provides the conversations' model to the desktop's editors. They write their own requests, but never see the key. */
import { contextTooLong, credentialsFor, publicAiError } from "../../ai-core/index.ts";
import { DEFAULT_AGENT_ID, type LentModel } from "../../shared/conversation/index.ts";
import { agentById } from "../agents/index.ts";
import type { Handlers } from "../base/index.ts";
import { contextOf, httpClient, KEY_MISSING } from "./connection.ts";
import { keyOf, modelById, modelFor } from "./models.ts";

/** The number of bytes for a token, which is similar for words in all languages. */
const BYTES_PER_TOKEN = 4;
/** The part of the context for the request. The rest is for the answer. */
const SHARE_OF_REQUEST = 0.9;

export const LENDING_ROUTES = {
  lentModel(backend) {
    const model: LentModel | undefined = modelFor(backend, {}, agentById(backend, DEFAULT_AGENT_ID));
    return model ? { model } : {};
  },

  async askLentModel(backend, { params, body: { path, request } }, http) {
    const model = modelById(backend, params.id);
    const apiKey = keyOf(await backend.keys.unlock(), model);
    if (apiKey === undefined) return unanswered(401, KEY_MISSING);
    const { signal } = http.req.raw;
    const question = await request.text();
    const context = await contextOf(backend, model, signal);
    if (context !== undefined && tokensIn(question) > context * SHARE_OF_REQUEST) {
      // Requests that are too long are refused, since some programs would cut them off silently.
      return unanswered(400, contextTooLong(context));
    }
    const answer = await httpClient(backend)(model.baseUrl + path, {
      method: "POST",
      headers: { "Content-Type": "application/json", ...credentialsFor(model.protocol, apiKey) },
      body: question,
      signal,
      redirect: "error",
    }).catch((error) => unanswered(502, publicAiError(error, [apiKey])));
    return new Response(answer.body, { status: answer.status, headers: keptHeaders(answer.headers) });
  },
} satisfies Partial<Handlers>;

/** Estimates a question's tokens without its pictures, whose files are far larger than what a model reads of them. */
function tokensIn(question: string): number {
  return Buffer.byteLength(question.replace(/;base64,[^"]*/g, "")) / BYTES_PER_TOKEN;
}

/** An error in the form of a provider's, if there is no answer. */
function unanswered(status: number, message: string): Response {
  return Response.json({ error: { message } }, { status });
}

/** The headers to pass on. The others concern a connection that ends here. */
function keptHeaders(headers: Headers): [string, string][] {
  return ["content-type", "retry-after"].flatMap((name) => {
    const value = headers.get(name);
    return value === null ? [] : [[name, value]];
  });
}
