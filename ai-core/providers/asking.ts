/** A request on its way: written as its provider wants it, and put right where only a refusal tells how. */
import { clamp, LruCache } from "../../shared/index.ts";
import type { JsonObject, ModelRequest } from "../messages.ts";
import { type Amendment, amendmentFor, learn, learnedFor } from "./amendments.ts";
import { dialectOf } from "./dialects.ts";
import { fittingCalls, withoutLimits } from "./fitting.ts";
import { httpError } from "./model-error.ts";
import { countPictures, keepingPictures, PICTURE_DROPPED, PICTURE_REFUSED } from "./pictures.ts";
import type { ModelConnection, ProtocolRequest } from "./protocol.ts";
import { protocolOf } from "./protocols.ts";
import { credentialsFor } from "./provider-table.ts";

const MOST_MAX_TOKENS = 131_072;
const MOST_AMENDMENTS = 6;

/** Nothing says beforehand whether a model sees. A request that was refused with pictures is made again without. */
const REFUSED_WITH_PICTURES = [400, 404, 413, 415, 422];
const SEES_NONE =
  /unknown variant .?image_url|content\.type|support (image|vision|multi-?modal)|image\w*( inputs?)? (is|are) not supported|不支持.*图/i;
const TOO_MANY = /(?:at most|up to|max(?:imum)?(?: of| is|:)?) (\d+)|(\d+) images? (?:is|are) allowed/i;
/** How many a model takes, by address and model, where it has said so. */
const pictureLimits = new LruCache<string, number>(64);

/** As much of `fetch` as is needed. Which addresses may be reached is its owner's to decide. */
export type HttpClient = (
  url: string,
  init: { method: "POST"; headers: Record<string, string>; body: string; signal: AbortSignal; redirect: "error" },
) => Promise<Response>;

/** A refusal that stands is thrown. */
export async function ask(
  http: HttpClient,
  connection: ModelConnection,
  request: ModelRequest,
  signal: AbortSignal,
): Promise<Response> {
  const { protocol, baseUrl, model, apiKey, headers } = connection;
  const known = `${baseUrl} ${model}`;
  const amendments: Amendment[] = [];
  let pictureLimit = pictureLimits.get(known) ?? dialectOf(connection).pictures;
  for (;;) {
    const note = pictureLimit > 0 ? PICTURE_DROPPED : PICTURE_REFUSED;
    const messages = keepingPictures(request.messages, pictureLimit, note);
    const shown = countPictures(messages);
    const { path, body } = write(connection, { ...request, messages });
    const sent = amended(body, [...learnedFor(known), ...amendments]);
    const response = await http(baseUrl.replace(/\/$/, "") + path, {
      method: "POST",
      headers: { "Content-Type": "application/json", ...credentialsFor(protocol, apiKey), ...headers },
      body: sent,
      signal,
      redirect: "error",
    });
    if (response.ok) {
      learn(known, amendments);
      return response;
    }
    const error = httpError(response, await response.text().catch(() => ""));
    const amendment = amendments.length < MOST_AMENDMENTS ? amendmentFor(error, sent) : undefined;
    if (amendment && amended(body, [...learnedFor(known), ...amendments, amendment]) !== sent)
      amendments.push(amendment);
    else if (REFUSED_WITH_PICTURES.includes(error.status) && shown > 0) {
      const [, most, allowed] = (/image/i.test(error.message) && TOO_MANY.exec(error.message)) || [];
      const named = Number(most ?? allowed ?? 0);
      pictureLimit = named < shown ? named : 0;
      if (pictureLimit > 0 || SEES_NONE.test(error.message)) pictureLimits.set(known, pictureLimit);
    } else throw error;
  }
}

function write(connection: ModelConnection, { messages, tools, ...request }: ModelRequest): ProtocolRequest {
  const { maxTokens } = connection;
  const dialect = dialectOf(connection);
  const limit = maxTokens === undefined ? undefined : clamp(maxTokens, 1, MOST_MAX_TOKENS);
  const fitting = {
    ...request,
    messages: fittingCalls(messages, dialect.callIds),
    tools: dialect.readsSchemasStrictly ? withoutLimits(tools) : tools,
  };
  return protocolOf(connection).write({ ...connection, maxTokens: limit }, fitting, dialect);
}

/** Without the halves of characters that a cut leaves behind, which make the whole request invalid. */
function amended(body: object, amendments: readonly Amendment[]): string {
  const text = JSON.stringify(body, (_, value) => (typeof value === "string" ? wellFormed(value) : value));
  if (amendments.length === 0) return text;
  return JSON.stringify(amendments.reduce((given: JsonObject, amend) => amend(given), JSON.parse(text)));
}

function wellFormed(text: string): string {
  return text.replace(/\p{Surrogate}/gu, "\ufffd");
}
