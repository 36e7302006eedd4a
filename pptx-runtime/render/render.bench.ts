/**
 * Measures which part of a frame's time is needed to render a slide of a real presentation, with real fonts and filled
 * caches.
 */
import { median, percentile, printRatio, sideBySide } from "../../scripts/measure.ts";
import { openPptx } from "../file/index.ts";
import { NodeSlidesRenderResources } from "../host-services/index.ts";
import { corpusDecks } from "../testing/index.ts";
import { buildRenderSlide } from "./index.ts";

const FRAME_MS = 1000 / 60;
const ROUNDS = 9;

const resources = new NodeSlidesRenderResources();
await resources.ready();
const slides: { name: string; withFonts: number; estimated: number }[] = [];
for (const { name, bytes } of corpusDecks()) {
  const opened = await openPptx(bytes).catch(() => undefined);
  if (!opened) continue;
  const metrics = resources.metrics(opened);
  for (const [index, slide] of opened.deck.slides.entries()) {
    const options = { fitWidthPx: 1280, slideNo: index + 1 };
    const times = await sideBySide(ROUNDS, {
      withFonts: () =>
        buildRenderSlide(slide, opened.deck.size, { ...options, metrics, media: resources.media(opened, slide.path) }),
      estimated: () => buildRenderSlide(slide, opened.deck.size, options),
    });
    slides.push({ name: `${name}, slide ${index + 1}`, ...times });
  }
}

const [slowest] = slides.toSorted((a, b) => b.withFonts - a.withFonts);
if (slowest) {
  const times = slides.map(({ withFonts }) => withFonts);
  const total = (way: "withFonts" | "estimated") => slides.reduce((sum, slide) => sum + slide[way], 0);
  printRatio(`median of ${slides.length} slides`, median(times), "a frame", FRAME_MS);
  printRatio("95th percentile", percentile(times, 0.95), "a frame", FRAME_MS);
  printRatio(`slowest (${slowest.name})`, slowest.withFonts, "a frame", FRAME_MS);
  printRatio("all slides", total("withFonts"), "without fonts and images", total("estimated"));
} else {
  console.log("There is no corpus of presentations to render.");
}
