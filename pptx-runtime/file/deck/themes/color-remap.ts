/** Changes the colours of slides, layouts, masters and charts to those of a new theme. */
import {
  ACCENTS,
  type ColorMap,
  collectExplicitColors,
  colorDistance,
  luminance,
  parseChartClrMap,
  parseClrMap,
  parseTheme,
  resolveSchemeColor,
  type SchemeColorName,
  schemeSlot,
  type ThemeModel,
  withPlainRgb,
} from "../../../../ooxml/drawing/portable.ts";
import { patchAttrs, resolveTarget, rewriteElement, xmlTag } from "../../../../ooxml/index.ts";
import { getOrCreate, mapValues, sumOf } from "../../../../shared/index.ts";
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
import { colorAreas } from "./color-areas.ts";
import { codedColors } from "./color-codings.ts";
import { COLOR, colorOf, mendedReference, OPACITY, referenceXml, withoutMending } from "./color-elements.ts";
import { keepingWords } from "./diagram-words.ts";
import { type Palette, paletteFor } from "./palette.ts";
import { withStatedColors } from "./stated-colors.ts";
import { applyThemeToArchive, rewriteParts, type ThemeSpec } from "./theme-parts.ts";

/** The distance between two shades that look different. That of a mended reference only matters if it is larger. */
const STRAYING = { usual: 40, mended: 260 };
/** The area, in numbers of pages, for colours that only the template or a diagram has. */
const UNSEEN = 0.0001;
/** The cached drawing of a diagram, whose words can't be edited one by one. */
const DRAWING_PART = /^ppt\/diagrams\/drawing\d*\.xml$/;
const DIAGRAM_PART = /\/diagram(?:Data|Drawing|Colors)$/;
export const COLOR_MAP = /<(?:p:clrMap|a:overrideClrMapping|c:clrMapOvr)\s[^>]*>/g;
const TURNED: Readonly<Record<string, string>> = { dk1: "lt1", lt1: "dk1", dk2: "lt2", lt2: "dk2" };
const STANDARD_MAP = { bg1: "lt1", tx1: "dk1", bg2: "lt2", tx2: "dk2" };
const PAPER_AND_INK = ["bg1", "tx1"] as const;

/**
 * Returns the number of distinct colours that were replaced. This changes the package, so pending edits must be
 * committed before, and the deck must be read again afterwards. The package must still have the old theme, by which its
 * references are resolved.
 */
export function remapDeckColors(opened: OpenedPptx, spec: ThemeSpec): number {
  const { archive } = opened;
  const { palette, sent, themes, texts, usual } = restylingOf(opened, spec.colors);
  const colors = { ...palette.derived, ...sent };
  const followsWholly = ACCENTS.every((slot) => palette.follows(slot));
  const changed = new Set<string>();
  const recolor = (xml: string, theme: ThemeModel | undefined) => recolored(xml, theme, colors, palette, changed);
  for (const [path, xml] of texts) {
    const theme = themes.get(path);
    const needsColors = CHART_PART_RE.test(path) && !followsWholly;
    const stated = needsColors ? withStatedColors(xml, theme) : xml;
    const restyle = () => withMapOf(recolor(stated, theme), theme, colors);
    rewriteParts(archive, [path], () =>
      theme && DRAWING_PART.test(path) ? keepingWords([xml, theme], [restyle(), restyled(theme, colors)]) : restyle(),
    );
  }
  // These are the default text colours of shapes. The other colours in this part aren't used by slides.
  rewriteParts(archive, [PRESENTATION_PATH], (xml) =>
    rewriteElement(xml, "p:defaultTextStyle", (style) => recolor(style, usual)),
  );
  applyThemeToArchive(opened, { name: spec.name, colors: palette.derived });
  return changed.size;
}

/** New accents, with the other accents that change with them. */
export interface NewAccents {
  readonly colors: ThemeSpec["colors"];
  /** The colour of an element if a part's theme only had these accents. */
  colorOf(element: string, theme: ThemeModel | undefined): string | undefined;
}

export function newAccents(opened: OpenedPptx, accents: ThemeSpec["colors"]): NewAccents | undefined {
  if (Object.keys(accents).length === 0) return undefined;
  const { palette, sent } = restylingOf(opened, accents);
  const { dk2: _, lt2: __, ...derived } = palette.derived;
  const colors = { ...derived, ...sent };
  return {
    colors,
    colorOf(element, theme) {
      const name = /^<a:schemeClr val="(\w+)"/.exec(element)?.[1];
      const isFollowed = name && palette.follows(schemeSlot(name, theme) as SchemeColorName);
      const color = colorOf(element, theme);
      const shade = color && !isFollowed ? palette.shadeFor(color) : undefined;
      return shade?.color ?? colorOf(element, theme && { ...theme, colors: { ...theme.colors, ...colors } });
    },
  };
}

function restylingOf({ deck, archive }: OpenedPptx, colors: ThemeSpec["colors"]) {
  const sent = Object.fromEntries(Object.entries(colors).map(([slot, color]) => [slot, `#${srgbHex(color)}`]));
  const themes = themesByPart({ deck, archive });
  const texts = new Map([...themes.keys()].map((path) => [path, withPlainRgb(archive.sharedText(path) ?? "")]));
  const [first] = deck.slides;
  const usual = first && themes.get(first.path);
  const explicit = collectExplicitColors([...texts.values(), textDefaults(archive)]);
  const unseen = Array.from(explicit.keys(), (color) => [`#${color}`, UNSEEN] as const);
  const palette = paletteFor({
    old: usual?.colors ?? {},
    colors: sent,
    fixed: new Map([...themes.values()].flatMap((theme) => paperAndInk(theme, sent))),
    codings: codingShares([...texts.values()]),
    areas: new Map([...unseen, ...colorAreas(deck)]),
    darkPage: isDarkPaper(usual) ? resolveSchemeColor("bg1", usual) : undefined,
  });
  return { palette, sent, themes, texts, usual };
}

/** The parts with colours, each with the theme that applies to it. */
export function themesByPart({
  deck,
  archive,
}: Pick<OpenedPptx, "deck" | "archive">): Map<string, ThemeModel | undefined> {
  const themes = new Map<string, ThemeModel | undefined>();
  // Otherwise, new slides would have the old colours.
  for (const path of [LAYOUT_PART_RE, MASTER_PART_RE].flatMap((parts) => archive.pathsMatching(parts)))
    themes.set(path, templateThemeCtx(archive, path).theme);
  for (const { path } of deck.slides) {
    const { theme } = slideInheritanceCtx(archive, path);
    for (const part of [path, ...drawnParts(archive, path)]) themes.set(part, ownTheme(archive, part, theme));
  }
  const [first] = deck.slides;
  const usual = first && themes.get(first.path);
  for (const path of [...archive.pathsMatching(CHART_PART_RE), TABLE_STYLES_PATH])
    if (!themes.has(path)) themes.set(path, usual);
  return themes;
}

/** The theme of a part. Charts from other decks may have brought colours of their own. */
function ownTheme(archive: PackageArchive, path: string, theme: ThemeModel | undefined): ThemeModel | undefined {
  const [override] = relatedParts(archive, path, "themeOverride");
  const { colors } = parseTheme((override && archive.sharedText(override.path)) || "");
  const clrMap = CHART_PART_RE.test(path) ? parseChartClrMap(archive.sharedText(path) ?? "") : undefined;
  return theme && { ...theme, colors: { ...theme.colors, ...colors }, ...(clrMap && { clrMap }) };
}

/** The parts of a slide's charts and diagrams. A diagram has its colours both in its data and in a cached drawing. */
function drawnParts(archive: PackageArchive, slidePath: string): string[] {
  const diagrams = [...archive.readRels(slidePath).values()].filter(({ type }) => DIAGRAM_PART.test(type));
  return [
    ...relatedParts(archive, slidePath, "chart").map(({ path }) => path),
    ...diagrams.map(({ target }) => resolveTarget(slidePath, target)),
  ];
}

/** The colours that mark values as good or bad, each with the share of its uses that do. */
function codingShares(xmls: readonly string[]): Map<string, number> {
  const all = collectExplicitColors(xmls);
  const coded = xmls.flatMap((xml) => [...codedColors(xml)]);
  const shareOf = (color: string) =>
    sumOf(coded.map(([other, count]) => (other === color ? count : 0))) / (all.get(color) ?? 1);
  return new Map(coded.map(([color]) => [`#${color}`, shareOf(color)]));
}

/** Pairs the old default colours of pages and text with the new theme's slots for these. */
function paperAndInk(theme: ThemeModel | undefined, colors: ThemeSpec["colors"]): [string, SchemeColorName][] {
  const isDark = isDarkPaper(theme);
  return PAPER_AND_INK.flatMap((name): [string, SchemeColorName][] => {
    const color = resolveSchemeColor(name, theme);
    const slot = (name === "bg1") === isDark ? "dk1" : "lt1";
    // A dark background keeps its luminance: on a lighter one, faint text would be even harder to read.
    return color && colors[slot] && !(isDark && name === "bg1") ? [[color, slot]] : [];
  });
}

function isDarkPaper(theme: ThemeModel | undefined): boolean {
  const [paper = 1, ink = 0] = PAPER_AND_INK.map((name) => luminance(resolveSchemeColor(name, theme) ?? ""));
  return paper < ink;
}

/**
 * The theme's colour map, with the dark and light slots exchanged if the theme has them the other way round from most
 * themes.
 */
function steadyMap(theme: ThemeModel): ColorMap {
  const map = { ...STANDARD_MAP, ...theme.clrMap };
  return isDarkPaper(theme) === /^dk/.test(map.bg1) ? map : turnedMap(theme);
}

/** The theme's colour map with the dark and light slots exchanged. */
export function turnedMap({ clrMap }: Pick<ThemeModel, "clrMap">): ColorMap {
  return mapValues({ ...STANDARD_MAP, ...clrMap }, exchangedSlot);
}

export function exchangedSlot(slot: string): string {
  return TURNED[slot] ?? slot;
}

function restyled(theme: ThemeModel, colors: ThemeSpec["colors"]): ThemeModel {
  const clrMap = colors.dk1 && colors.lt1 ? steadyMap(theme) : theme.clrMap;
  return { ...theme, colors: { ...theme.colors, ...colors }, ...(clrMap && { clrMap }) };
}

function withMapOf(xml: string, theme: ThemeModel | undefined, colors: ThemeSpec["colors"]): string {
  return xml.replace(COLOR_MAP, (tag) => {
    const clrMap = parseClrMap(tag, tag) ?? parseChartClrMap(tag);
    return theme && clrMap ? patchAttrs(tag, restyled({ ...theme, clrMap }, colors).clrMap ?? {}) : tag;
  });
}

function recolored(
  xml: string,
  old: ThemeModel | undefined,
  colors: ThemeSpec["colors"],
  palette: Palette,
  changed: Set<string>,
): string {
  const next = old && restyled(old, colors);
  const known = new Map<string, string>();
  /**
   * The same modifiers make a light green out of a dark green that is far brighter than the light blue of a dark blue.
   */
  const strayingTint = (element: string, slot: SchemeColorName, color: string, most: number) => {
    const shade = palette.tintOf(slot, color);
    const plain = shade && colorOf(element, next);
    return plain && colorDistance(plain, shade.color) > (color === old?.colors[slot] ? 0 : most) ? shade : undefined;
  };
  return xml.replace(COLOR, (element: string, kind?: string, name = "", modifiers = "") => {
    if (!kind) return element;
    return getOrCreate(known, element, () => {
      const slot = kind === "schemeClr" ? (schemeSlot(name, old) as SchemeColorName) : undefined;
      const color = colorOf(element, old);
      // What was mended for a colour that stays is still needed.
      if (!color || (slot && (colors[slot] ?? old?.colors[slot]) === old?.colors[slot])) return element;
      const isFollowed = slot && palette.follows(slot);
      // References to the colours of pages and text are only mended while the pages are dark, or while they are light.
      const own = isFollowed && slot.startsWith("accent") ? withoutMending(element) : element;
      const isPlain = slot && colorOf(own, old) === old?.colors[slot];
      const shade = isFollowed
        ? strayingTint(
            own,
            slot,
            (isPlain && old?.colors[slot]) || color,
            own === element ? STRAYING.usual : STRAYING.mended,
          )
        : palette.shadeFor(color);
      if (!shade && isFollowed) return own;
      changed.add(color);
      const mended = slot && mendedReference(element, next, shade?.color ?? color);
      if (mended) return mended;
      const opacity = (modifiers.match(OPACITY) ?? []).join("");
      return shade
        ? referenceXml(nameOf(shade.slot, next), next, shade, opacity)
        : xmlTag("a:srgbClr", { val: color.slice(1) }, opacity);
    });
  });
}

/** The name by which a part refers to a slot of the theme, given its colour map. */
function nameOf(slot: SchemeColorName, theme: ThemeModel | undefined): string {
  const names = { dk1: ["tx1", "bg1"], lt1: ["bg1", "tx1"], dk2: ["tx2", "bg2"], lt2: ["bg2", "tx2"] } as const;
  const own = slot in names ? names[slot as keyof typeof names] : [slot];
  const color = theme?.colors[slot];
  return own.find((name) => resolveSchemeColor(name, theme) === color) ?? slot;
}
