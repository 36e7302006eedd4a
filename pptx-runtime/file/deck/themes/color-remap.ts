/** Carries the colours that slides and charts spell as RGB over to a new palette, so that a deck restyles as a whole. */
import {
  ACCENTS,
  collectExplicitColors,
  type Hsl,
  hexToRgb,
  hslToRgb,
  hueDist,
  isNeutral,
  type OpenedPptx,
  recolorXml,
  rgbToHex,
  rgbToHsl,
} from "../../model/index.ts";
import { CHART_PART_RE } from "../../package/index.ts";
import { srgbHex } from "../../patch/index.ts";
import { rewriteParts, type ThemeSpec } from "./theme-parts.ts";

/** In degrees. Hues this close count as shades of one colour. */
const CLUSTER_RADIUS = 35;

/** Gives the number of distinct colours replaced. It works on the package: commit before, and read the deck again after. */
export function remapDeckColors({ deck, archive }: OpenedPptx, spec: ThemeSpec): number {
  const paths = [...deck.slides.map(({ path }) => path), ...archive.pathsMatching(CHART_PART_RE)];
  const colorMap = buildColorMap(collectExplicitColors(paths.map((path) => archive.readText(path) ?? "")), spec);
  if (colorMap.size > 0) rewriteParts(archive, paths, (xml) => recolorXml(xml, colorMap));
  return colorMap.size;
}

/** The most used hue gets the first accent. Only colours that change are in the map. */
function buildColorMap(counts: ReadonlyMap<string, number>, spec: ThemeSpec): Map<string, string> {
  const accentShade = accentAssigner(spec);
  const ranked = [...counts].sort(([a, aCount], [b, bCount]) => bCount - aCount || (a < b ? -1 : 1));
  const colorMap = new Map<string, string>();
  for (const [color] of ranked) {
    const hsl = hexToHsl(color);
    const replacement = isNeutral(hsl) ? neutralTarget(hsl, spec) : accentShade(hsl);
    if (replacement && replacement !== color) colorMap.set(color, replacement);
  }
  return colorMap;
}

function neutralTarget([, , lightness]: Hsl, { colors }: ThemeSpec): string {
  const band = lightness > 0.85 ? "lt1" : lightness > 0.55 ? "lt2" : lightness > 0.28 ? "dk2" : "dk1";
  return srgbHex(colors[band] || (lightness > 0.5 ? "FFFFFF" : "000000"));
}

/** Deals the accents out to hue clusters as these turn up, round and round; a colour keeps its own lightness. */
function accentAssigner({ colors }: ThemeSpec): (color: Hsl) => string | undefined {
  const accents = ACCENTS.flatMap((key) => colors[key] || []).map(hexToHsl);
  const clusterHues: number[] = [];
  return ([turns, , lightness]) => {
    const hue = turns * 360;
    const known = clusterHues.findIndex((clusterHue) => hueDist(clusterHue, hue) <= CLUSTER_RADIUS);
    const cluster = known >= 0 ? known : clusterHues.push(hue) - 1;
    const accent = accents[cluster % accents.length];
    return accent && srgbHex(rgbToHex(...hslToRgb(accent[0], accent[1], lightness)));
  };
}

function hexToHsl(color: string): Hsl {
  return rgbToHsl(...hexToRgb(color));
}
