/** Generates pictures and reads media, unless the settings switch that off. */
import { asObject, asObjects, asText, type JsonValue } from "../../../../ai-core/index.ts";
import type { SlidesArgs } from "../../../../pptx-runtime/contract/index.ts";
import { boundedText } from "../bounded-text.ts";
import { requirePublicUrls } from "../network/public-urls.ts";
import type { AiCall, AiService } from "../service/state.ts";
import { readSnapshot } from "../settings/settings.ts";
import { asValue, GENERATE_TIMEOUT_MS, type RestrictedBrwRunner, SEARCH_TIMEOUT_MS } from "./brw-runner.ts";
import { dataOf, textOf, toolFailure } from "./results.ts";
import { withStagedMedia } from "./staging.ts";

const MAX_PROMPT_LENGTH = 100_000;
const ANSWER_FIELDS = ["analysis", "analysis_result", "result", "content", "text", "answer", "transcript"];

export async function generateImage({ service }: AiCall, request: SlidesArgs<"generateImage">[0]) {
  const { options } = service;
  const { prompt, model, referenceImageUrls: urls = [], aspectRatio, imageSize } = request;
  try {
    await requireCloudTools(service, "Sign in to Brellow before generating images");
    boundedText(prompt, "Image prompt", MAX_PROMPT_LENGTH);
    await requirePublicUrls(options.networkEgress, urls, "Reference image URL", 8);
    const before = ["img", asValue(prompt), ...option("-m", model, "Image model", 256)];
    const after = [
      ...option("--aspect_ratio", aspectRatio, "Aspect ratio", 32),
      ...option("--image_size", imageSize, "Image size", 32),
    ];
    const draw = (references: string[]) => options.brw.run([...before, ...references, ...after], GENERATE_TIMEOUT_MS);
    const result = await (urls.length === 0
      ? draw([])
      : withStagedMedia(options, urls, "image", (paths) => draw(["--image_urls", ...paths])));
    return { url: await downloadAddress(options.brw, generatedAddress(result)) };
  } catch (error) {
    return { error: toolFailure(service, error) };
  }
}

export async function analyzeMedia({ service }: AiCall, { mediaUrls, requirements }: SlidesArgs<"analyzeMedia">[0]) {
  const { options } = service;
  try {
    await requireCloudTools(service, "Sign in to Brellow before analyzing media");
    await requirePublicUrls(options.networkEgress, mediaUrls, "Media URL", 16);
    const wanted = asValue(boundedText(requirements, "Media requirements", MAX_PROMPT_LENGTH, { allowEmpty: true }));
    const result = await withStagedMedia(options, mediaUrls, "media", (paths) =>
      options.brw.run(["media-analyze", "--media_urls", ...paths, "--requirements", wanted], GENERATE_TIMEOUT_MS),
    );
    return { text: analysisText(dataOf(result)) };
  } catch (error) {
    return { error: toolFailure(service, error) };
  }
}

async function requireCloudTools(service: AiService, signedOut: string): Promise<void> {
  if (!service.options.brw.available()) throw new Error(signedOut);
  if (!(await readSnapshot(service)).settings.brwToolsEnabled) throw new Error("Brellow cloud tools are disabled");
}

function option(flag: string, value: string | undefined, label: string, maxLength: number): string[] {
  return value ? [flag, asValue(boundedText(value, label, maxLength))] : [];
}

function generatedAddress(result: JsonValue): string {
  const [image = {}] = asObjects(asObject(dataOf(result)).generated_images);
  const listed = [image.image_urls_nowatermark, image.image_urls].find((urls) => Array.isArray(urls));
  const address = textOf(listed?.[0] ?? image.url);
  if (!address) throw new Error("Brellow returned no generated image");
  return address;
}

/** The address for a download. The service's own files need a link that the service issues. */
async function downloadAddress(brw: RestrictedBrwRunner, address: string): Promise<string> {
  if (!address.includes("/api/files/")) return address;
  const link = asObject(await brw.run(["download", asValue(address)], SEARCH_TIMEOUT_MS));
  return textOf(asObject(link.data).download_url ?? link.download_url) || address;
}

function analysisText(data: JsonValue): string {
  if (typeof data === "string") return data;
  return ANSWER_FIELDS.map((field) => asText(asObject(data)[field])).find(Boolean) ?? JSON.stringify(data);
}
