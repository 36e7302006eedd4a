/** Generates pages. Each is a deck with one slide. The view gets a marker for it, and never its content. */
import { asObject, asText, type JsonObject, type JsonValue, SERVICE_HEADERS } from "../../../../ai-core/index.ts";
import type { SlidesArgs, SlidesResult } from "../../../../pptx-runtime/contract/index.ts";
import { MIB, orElse } from "../../../../shared/index.ts";
import { boundedText } from "../bounded-text.ts";
import { MAX_URL_LENGTH, requirePublicUrls } from "../network/public-urls.ts";
import type { AiCall, AiHostOptions } from "../service/state.ts";
import { toolFailure } from "./results.ts";

const GENERATION_DEADLINE_MS = 240_000;
const MAX_IMAGES = 16;

type PageBrief = SlidesArgs<"cloudGeneratePage">[0];

/** Builds a page on this computer, without Brellow's command-line tool and its key. */
export async function localGeneratePage(
  { service, viewId, accessToken }: AiCall,
  { specJson }: SlidesArgs<"localGeneratePage">[0],
): Promise<SlidesResult<"localGeneratePage">> {
  boundedText(specJson, "Generated page spec", 4 * MIB);
  try {
    const built = await service.options.buildLocalPage(specJson);
    if (!built.ok) return { ok: false, error: built.error };
    const marker = await service.options.issueGeneratedPage(built.bytes, viewId, accessToken);
    const [imageFailures, warnings] = [[...built.imageFailures], [...built.warnings]];
    return {
      ok: true,
      marker,
      ...(imageFailures.length > 0 && { imageFailures }),
      ...(warnings.length > 0 && { warnings }),
    };
  } catch (error) {
    return { ok: false, error: toolFailure(service, error) };
  }
}

export function cloudGenStatus({ service: { options } }: AiCall) {
  return { enabled: Boolean(options.serviceOrigin) && options.brw.available() };
}

export async function cloudGeneratePage(call: AiCall, brief: PageBrief): Promise<SlidesResult<"cloudGeneratePage">> {
  const { service, viewId, accessToken } = call;
  const { options } = service;
  try {
    if (!cloudGenStatus(call).enabled) throw new Error("Cloud slide generation is disabled");
    const deck = await download(options, await linkTo(options, await generate(options, brief)));
    return { ok: true, marker: await options.issueGeneratedPage(deck, viewId, accessToken) };
  } catch (error) {
    return { ok: false, error: toolFailure(service, error) };
  }
}

/** Generates a page. Returns the service's reference to the deck. */
async function generate(options: AiHostOptions, request: PageBrief): Promise<string> {
  const { brief, title, styleSkill, deckContext, width, height } = request;
  const images = request.images
    ?.slice(0, MAX_IMAGES)
    .map(({ url, caption }) => ({ url, caption: caption?.slice(0, 10_000) }));
  const body = {
    brief: boundedText(brief, "Slide brief", 200_000),
    tier: options.brw.options.env.QUORVEL_CLOUD_SLIDE_TIER === "standard" ? "standard" : "ultra",
    ...(title && { title: boundedText(title, "Slide title", 10_000) }),
    ...(styleSkill && { style_skill: boundedText(styleSkill, "Style skill", 2_000_000) }),
    deck_context: deckContext,
    images,
    width,
    height,
  };
  await requirePublicUrls(options.networkEgress, images?.map(({ url }) => url) ?? [], "Slide image URL", MAX_IMAGES);
  const { ok, status, text } = await post(options, "slide_generate", body, AbortSignal.timeout(GENERATION_DEADLINE_MS));
  if (!ok) throw new Error(`slide_generate HTTP ${status}: ${text.slice(0, 500)}`);
  const answer = lastStatusLine(text);
  if (answer.status !== "ok") throw new Error(`slide_generate failed: ${asText(answer.message) || "no result"}`);
  return boundedText(asObject(answer.data).pptx_url, "Generated PPTX URL", MAX_URL_LENGTH);
}

async function linkTo(options: AiHostOptions, reference: string): Promise<string> {
  const { ok, status, text } = await post(options, "file/download", { file_wrapper_url: reference });
  if (!ok) throw new Error(`Generated PPTX link failed: HTTP ${status}`);
  const url = boundedText(
    asObject(lastStatusLine(text).data).download_url,
    "Generated PPTX download URL",
    MAX_URL_LENGTH,
  );
  if (await options.networkEgress.isPublicHttps(url)) return url;
  throw new Error("Generated PPTX URL is not a public HTTPS resource");
}

/** Downloads the deck. No limit is given, since the default one is that for decks. */
async function download({ networkEgress }: AiHostOptions, url: string): Promise<Uint8Array> {
  const response = await networkEgress.request({ url, init: { redirect: "error" } });
  const bytes = new Uint8Array(await response.arrayBuffer());
  if (!response.ok) throw new Error(`Generated PPTX download failed: HTTP ${response.status}`);
  if (bytes.length === 0) throw new Error("Generated PPTX size is invalid");
  return bytes;
}

async function post(
  { networkEgress, serviceOrigin, brw }: AiHostOptions,
  path: string,
  body: object,
  signal?: AbortSignal,
) {
  const headers = { "X-Api-Key": brw.apiKey(), ...SERVICE_HEADERS, "Content-Type": "application/json" };
  const response = await networkEgress.request({
    url: `${serviceOrigin}/api/tool_cli/${path}`,
    init: { method: "POST", headers, body: JSON.stringify(body), redirect: "error", signal },
  });
  return { ok: response.ok, status: response.status, text: await response.text() };
}

/** The last record of a response, which consists of lines of JSON with the progress before the result. */
function lastStatusLine(text: string): JsonObject {
  const lines = text.split("\n").map((line) => asObject(orElse<JsonValue>(() => JSON.parse(line), null)));
  return lines.findLast(({ status }) => status) ?? {};
}
