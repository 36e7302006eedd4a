/** Finds the colours of pages and presentations, and describes them in words. */
import { chromaOf, hexToRgb, hslOf } from "../../../ooxml/drawing/portable.ts";
import type { RenderNode, RenderSlide } from "../../render/index.ts";
import { isShapeNode } from "../../text-fit/portable.ts";
import { depthFirst } from "../reading/node-ids.ts";
import type { NodeInfo } from "../reading/node-infos.ts";
import { runsOf } from "../reading/node-text.ts";
import { areaOf } from "../rectangles.ts";
import { bestBy, tally } from "../tally.ts";

const PALETTE_SIZE = 8;
/** The weight of an element's text and outline, in shares of its area. */
const TEXT_WEIGHT = 0.35;
const STROKE_WEIGHT = 0.15;
const ACCENT_MIN_CHROMA = 60;
/** The minimum value of all channels in a pale tint. */
const TINT_CHANNEL = 225;
const FALLBACK_ACCENT = "#2563EB";
const NEUTRAL_CHROMA = 0.08 * 255;
const OPAQUE_HEX = /^#[0-9a-f]{6}$/i;

/** The names of greys, each with the lightness above which it begins. */
const GREYS = [
  [0.92, "white"],
  [0.6, "light grey"],
  [0.25, "grey"],
] as const;

/** The names of hues, each with the angle in degrees at which it ends. */
// biome-ignore format: a table
const HUES = [
  [20, "red"], [45, "orange"], [70, "yellow"], [160, "green"], [200, "teal"], [255, "blue"], [290, "violet"], [340, "pink"],
] as const;

/** The colours of a page by weighted area, heaviest first. */
export function donorPalette(infos: readonly NodeInfo[]): string[] {
  const weighted = infos
    .filter(({ locked }) => !locked)
    .flatMap((info) => {
      const area = Math.max(1, areaOf(info));
      return [
        [info.fill, area],
        [info.textColor, TEXT_WEIGHT * area],
        [info.strokeColor, STROKE_WEIGHT * area],
      ] as const;
    });
  return tally(weighted)
    .slice(0, PALETTE_SIZE)
    .map(([color]) => color);
}

/**
 * The most frequent vivid colour of shapes and texts that isn't in `except`. Colours that occur on several pages are
 * preferred. The colour of links is ignored, since it comes from the program.
 */
export function inferDeckAccent(
  slides: readonly RenderSlide[],
  fallback = FALLBACK_ACCENT,
  except?: ReadonlySet<string>,
): string {
  const usedOn = slides.map(({ nodes }) => depthFirst(nodes).flatMap(colorsOf));
  const shownOn = slides.map(
    ({ nodes }, at) => new Set([...(usedOn[at] ?? []), ...depthFirst(nodes).flatMap(markColors)]),
  );
  const pages = new Map(tally(shownOn.flatMap((colors) => [...colors].map((color) => [color, 1] as const))));
  const candidates = tally(usedOn.flat().map((color) => [color, 1])).filter(
    ([color]) =>
      !except?.has(color) &&
      OPAQUE_HEX.test(color) &&
      chromaOf(color) >= ACCENT_MIN_CHROMA &&
      Math.min(...hexToRgb(color)) < TINT_CHANNEL,
  );
  const shared = candidates.filter(([color]) => (pages.get(color) ?? 0) > 1);
  const weight = ([color, count]: readonly [string, number]) => count * (1 + chromaOf(color) / 255);
  return bestBy(shared.length > 0 ? shared : candidates, weight)?.[0] ?? fallback;
}

/** The colours of a chart's marks. */
function markColors(node: RenderNode): string[] {
  if (node.type !== "chart") return [];
  const { bars, polylines, wedges = [] } = node;
  return [...bars, ...polylines, ...wedges].map(({ color }) => color.toUpperCase());
}

function colorsOf(node: RenderNode): string[] {
  if (!isShapeNode(node)) return [];
  const { fill, stroke, text } = node;
  const written = runsOf(text).flatMap(({ color, link }) => (link ? [] : color));
  const colors = [fill.kind === "solid" ? fill.color : undefined, stroke?.color, ...written];
  return colors.flatMap((color) => color?.toUpperCase() ?? []);
}

/** A colour's name, such as "dark blue". A translucent colour has none. */
export function colorName(color: string | undefined): string | undefined {
  if (!color || !OPAQUE_HEX.test(color)) return undefined;
  const [hue, , lightness] = hslOf(color);
  if (chromaOf(color) < NEUTRAL_CHROMA) return GREYS.find(([from]) => lightness > from)?.[1] ?? "near-black";
  const family = HUES.find(([until]) => hue * 360 < until)?.[1] ?? "red";
  if (lightness < 0.3) return `dark ${family}`;
  return lightness > 0.8 ? `pale ${family}` : family;
}
