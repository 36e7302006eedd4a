/** Converts colours that are written as RGB to a new palette, so that the whole deck changes. */
import {
  ACCENTS,
  collectExplicitColors,
  type Hsl,
  hexToRgb,
  hslToRgb,
  hueDist,
  isNeutral,
  linkAccentShades,
  linkThemeColors,
  luminance,
  NEAR_SHADE,
  recolorXml,
  resolveSchemeColor,
  rgbToHex,
  rgbToHsl,
  type ThemeLinks,
  type ThemeModel,
  tableThemeLinks,
  themeLinks,
  withPlainRgb,
} from "../../../../ooxml/drawing/portable.ts";
import { resolveTarget, rewriteElement } from "../../../../ooxml/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import {
  CHART_PART_RE,
  LAYOUT_PART_RE,
  MASTER_PART_RE,
  type PackageArchive,
  PRESENTATION_PATH,
} from "../../package/index.ts";
import { srgbHex } from "../../patch/index.ts";
import { slideInheritanceCtx, TABLE_STYLES_PATH, templateThemeCtx } from "../../slides/index.ts";
import { relatedParts } from "../part-relations.ts";
import { textDefaults } from "../text-defaults.ts";
import { besidesCodings, withDistinctColors, withoutCodings } from "./color-codings.ts";
import { darkEnough, withSteadyShades } from "./steady-shades.ts";
import { rewriteParts, type ThemeSpec } from "./theme-parts.ts";

/** The distance in degrees within which hues count as shades of the same colour. */
const CLUSTER_RADIUS = 35;
/**
 * The lightness from which on a grey counts as white. Darker ones belong to panels, which would disappear in the page's
 * own colour.
 */
const WHITE = 0.985;
/**
 * The lightness of a template's small print. It is darker than text on a dark background, and too light to become dark.
 */
const FAINT = { least: 0.55, most: 0.8 };
const TEXT_LOOKS = /(<a:(?:rPr|defRPr)(?:\s[^>]*[^/])?>.*?<\/a:(?:rPr|defRPr)>)/s;
/** The steps of the search for a lightness. They are enough for the 256 values of a colour channel. */
const BRIGHTNESS_STEPS = 9;
const DIAGRAM_PART = /\/diagram(?:Data|Drawing|Colors)$/;

/**
 * Replaces the colours and returns how many there were. This works on the package, so pending edits must be written
 * before, and the deck read again afterwards. The old theme's colours are replaced by references to the theme, so it
 * must still be there; the others are distributed to the accents.
 */
export function remapDeckColors({ deck, archive }: OpenedPptx, spec: ThemeSpec): number {
  // Layouts and masters are changed, too. Otherwise, new slides would have the old colours.
  const shared = [CHART_PART_RE, LAYOUT_PART_RE, MASTER_PART_RE].flatMap((parts) => archive.pathsMatching(parts));
  const diagrams = [...new Set(deck.slides.flatMap(({ path }) => diagramParts(archive, path)))];
  const paths = [...deck.slides.map(({ path }) => path), ...shared, TABLE_STYLES_PATH];
  const explicitColors = () =>
    collectExplicitColors([
      ...[...paths, ...diagrams].map((path) => withoutCodings(archive.sharedText(path) ?? "")),
      textDefaults(archive),
    ]);
  rewriteParts(archive, [...paths, ...diagrams], withPlainRgb);
  const before = explicitColors().size;
  linkDeckColors({ deck, archive });
  const [first] = deck.slides;
  const theme = first && slideInheritanceCtx(archive, first.path).theme;
  rewriteParts(archive, paths, (xml) => besidesCodings(xml, (rest) => withSteadyShades(rest, theme, spec)));
  const others = explicitColors();
  const onPages = collectExplicitColors(deck.slides.map(({ path }) => archive.sharedText(path) ?? ""));
  const usual = Math.max(2, deck.slides.length);
  const ofDeck = new Set([...onPages].flatMap(([color, count]) => (count >= usual ? color : [])));
  const colorMap = buildColorMap(others, spec);
  if (colorMap.size > 0) {
    const recolor = (parts: readonly string[], recolored: typeof recolorXml) =>
      rewriteParts(archive, parts, (xml) =>
        besidesCodings(xml, (rest) => recolored(rest, withDistinctColors(rest, colorMap, spec.colors, ofDeck))),
      );
    const isTemplate = (path: string) => LAYOUT_PART_RE.test(path) || MASTER_PART_RE.test(path);
    recolor(paths.filter(isTemplate), recolorTemplate);
    recolor(
      paths.filter((path) => !isTemplate(path)),
      recolorXml,
    );
    const recolorDiagram = diagramRecoloring(colorMap);
    rewriteParts(archive, diagrams, (xml) => besidesCodings(xml, recolorDiagram));
    // The presentation part has the default text colours of drawn shapes. Its other colours don't affect any slides.
    rewriteParts(archive, [PRESENTATION_PATH], (xml) =>
      rewriteElement(xml, "p:defaultTextStyle", (defaults) => recolorXml(defaults, colorMap)),
    );
  }
  return before - others.size + colorMap.size;
}

/**
 * Changes the colours of a template. Its small print keeps its lightness, since it could become unreadable without
 * anybody noticing.
 */
function recolorTemplate(xml: string, colorMap: ReadonlyMap<string, string>): string {
  const isFaint = (color: string) => {
    const hsl = hexToHsl(color);
    return isNeutral(hsl) && hsl[2] > FAINT.least && hsl[2] <= FAINT.most;
  };
  const words = new Map([...colorMap].filter(([old]) => !isFaint(old)));
  return recolorText(xml, colorMap, words);
}

function recolorText(xml: string, grounds: ReadonlyMap<string, string>, words: ReadonlyMap<string, string>): string {
  return xml
    .split(TEXT_LOOKS)
    .map((part, at) => recolorXml(part, at % 2 === 0 ? grounds : words))
    .join("");
}

/** The parts with a diagram's colours: its data, and the picture that was last drawn of it. */
function diagramParts(archive: PackageArchive, slidePath: string): string[] {
  const links = [...archive.readRels(slidePath).values()].filter(({ type }) => DIAGRAM_PART.test(type));
  return links.map(({ target }) => resolveTarget(slidePath, target));
}

function linkDeckColors({ deck, archive }: Pick<OpenedPptx, "deck" | "archive">): void {
  const link = (parts: readonly string[], theme: ThemeModel | undefined, links: ThemeLinks) =>
    rewriteParts(archive, parts, (xml) =>
      besidesCodings(xml, (rest) => linkAccentShades(linkThemeColors(rest, links), theme)),
    );
  const templates = [LAYOUT_PART_RE, MASTER_PART_RE].flatMap((parts) => archive.pathsMatching(parts));
  for (const path of templates) {
    const { theme } = templateThemeCtx(archive, path);
    link([path], theme, themeLinks(theme, { greyAccents: false }));
  }
  for (const { path } of deck.slides) {
    const { theme, layoutPath, masterPath } = slideInheritanceCtx(archive, path);
    const charts = relatedParts(archive, path, "chart").map((chart) => chart.path);
    // In texts, a grey that equals a grey accent is just plain text, whereas in a series it is the accent.
    link([path, ...diagramParts(archive, path)], theme, themeLinks(theme, { greyAccents: false }));
    link(charts, theme, themeLinks(theme));
    // If a series has a paler version of another one's colour, both get the same accent.
    rewriteParts(archive, charts, (xml) => besidesCodings(xml, (rest) => linkAccentShades(rest, theme, NEAR_SHADE)));
    const shared = [path, layoutPath, masterPath].flatMap((part) => part ?? []);
    if (hasOneGround(theme)) rewriteParts(archive, shared, (xml) => xml.replaceAll(SECOND_GROUND, FIRST_GROUND));
  }
  const [first] = deck.slides;
  const links = first && tableThemeLinks(slideInheritanceCtx(archive, first.path).theme);
  if (links) rewriteParts(archive, [TABLE_STYLES_PATH], (xml) => linkThemeColors(xml, links));
}

const [FIRST_GROUND, SECOND_GROUND] = ['<a:schemeClr val="bg1"', '<a:schemeClr val="bg2"'];

/**
 * Tells whether a theme has the same colour for both backgrounds. Shapes that are hidden by painting them in one on the
 * other would become visible under a theme with two.
 */
function hasOneGround(theme: ThemeModel | undefined): boolean {
  const color = resolveSchemeColor("bg1", theme);
  return color !== undefined && color === resolveSchemeColor("bg2", theme);
}

/** Maps the old colours to new ones. The most frequent hue gets the first accent. Unchanged colours aren't included. */
function buildColorMap(counts: ReadonlyMap<string, number>, spec: ThemeSpec): Map<string, string> {
  const accentShade = accentAssigner(spec);
  const ranked = [...counts].sort(([a, aCount], [b, bCount]) => bCount - aCount || (a < b ? -1 : 1));
  const colorMap = new Map<string, string>();
  for (const [color] of ranked) {
    const hsl = hexToHsl(color);
    const shade = isNeutral(hsl) ? undefined : accentShade(hsl);
    const replacement = isNeutral(hsl) ? neutralTarget(hsl, spec) : shade && srgbHex(darkEnough(color, shade));
    if (replacement && replacement !== color) colorMap.set(color, replacement);
  }
  return colorMap;
}

function neutralTarget([, , lightness]: Hsl, { colors }: ThemeSpec): string {
  const band = lightness > WHITE ? "lt1" : lightness > 0.55 ? "lt2" : lightness > 0.28 ? "dk2" : "dk1";
  return srgbHex(colors[band] || (lightness > 0.5 ? "FFFFFF" : "000000"));
}

/**
 * Assigns accents to groups of similar hues in the order of their appearance, beginning again after the last accent.
 * Each colour keeps its lightness.
 */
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

/**
 * The colours of a diagram. Its texts can't be changed to another colour if they become unreadable, so backgrounds keep
 * their brightness, and highlighted text keeps a readable colour.
 */
function diagramRecoloring(colorMap: ReadonlyMap<string, string>): (xml: string) => string {
  const changes = [...colorMap].map(([old, color]) => [old, asBrightAs(old, color)] as const);
  const grounds = new Map(changes);
  const words = new Map(changes.filter(([old]) => isNeutral(hexToHsl(old))));
  return (xml) => recolorText(xml, grounds, words);
}

function asBrightAs(old: string, color: string): string {
  const [hue, saturation] = hexToHsl(color);
  if (isNeutral(hexToHsl(old))) return color;
  let [low, high, found] = [0, 1, color];
  for (let step = 0; step < BRIGHTNESS_STEPS; step++) {
    const lightness = (low + high) / 2;
    found = srgbHex(rgbToHex(...hslToRgb(hue, saturation, lightness)));
    if ((luminance(found) ?? 0) < (luminance(old) ?? 0)) low = lightness;
    else high = lightness;
  }
  return found;
}

function hexToHsl(color: string): Hsl {
  return rgbToHsl(...hexToRgb(color));
}
