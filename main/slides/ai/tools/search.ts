import { asObject, asObjects, asText, type JsonObject, type JsonValue } from "../../../../ai-core/index.ts";
import type { SlidesResult } from "../../../../pptx-runtime/contract/index.ts";
import { clamp, compact } from "../../../../shared/index.ts";
import { boundedText } from "../bounded-text.ts";
import type { AiCall } from "../service/state.ts";
import { asValue, SEARCH_TIMEOUT_MS } from "./brw-runner.ts";
import { dataOf, textOf, toolFailure } from "./results.ts";

export async function webSearch({ service }: AiCall, query: string, count = 6): Promise<SlidesResult<"webSearch">> {
  const { brw } = service.options;
  boundedText(query, "Search query", 2000);
  try {
    if (!brw.available()) throw new Error("Sign in to Brellow to search");
    const found = asObject(dataOf(await brw.run(["search", asValue(query)], SEARCH_TIMEOUT_MS)));
    const results = asObjects(found.organic_results)
      .slice(0, clamp(count, 1, 10))
      .map(({ title, link, snippet }) => ({ title: textOf(title), url: textOf(link), snippet: textOf(snippet) }));
    return compact({ results, answer: asText(found.answer) || undefined, method: "brw" });
  } catch (error) {
    return { results: [], method: "error", error: toolFailure(service, error) };
  }
}

export async function imageSearch({ service }: AiCall, query: string, count = 8): Promise<SlidesResult<"imageSearch">> {
  const { brw } = service.options;
  boundedText(query, "Image search query", 2000);
  try {
    if (!brw.available()) throw new Error("Sign in to Brellow to search images");
    const found = asObjects(asObject(await brw.run(["img-search", asValue(query)], SEARCH_TIMEOUT_MS)).data);
    const images = found.slice(0, clamp(count, 1, 20)).map(foundImage);
    return { images: images.filter(({ imageUrl }) => imageUrl), method: "brw" };
  } catch (error) {
    return { images: [], method: "error", error: toolFailure(service, error) };
  }
}

function foundImage({ title, image_url, imageUrl, link, source, width, height }: JsonObject) {
  return compact({
    title: textOf(title),
    imageUrl: textOf(image_url ?? imageUrl),
    sourceUrl: textOf(link),
    source: textOf(source),
    width: side(width),
    height: side(height),
  });
}

function side(value: JsonValue | undefined): number | undefined {
  const length = Number(value);
  return Number.isFinite(length) && length > 0 ? length : undefined;
}
