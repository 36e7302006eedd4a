/** Makes the pages of a dark deck light, or those of a light deck dark. */
import {
  ACCENTS,
  luminance,
  resolveSchemeColor,
  schemeSlot,
  type ThemeModel,
  withPlainRgb,
} from "../../../../ooxml/drawing/portable.ts";
import { patchAttrs, resolveTarget } from "../../../../ooxml/index.ts";
import type { DeckModel, OpenedPptx } from "../../model/index.ts";
import { CHART_PART_RE } from "../../package/index.ts";
import { srgbHex } from "../../patch/index.ts";
import { TABLE_STYLES_PATH } from "../../slides/index.ts";
import { groundOf } from "./color-areas.ts";
import { COLOR_MAP, themesByPart } from "./color-remap.ts";
import { earlierAccents, forgetAccents, rememberAccents } from "./earlier-accents.ts";
import { applyThemeToArchive, rewriteParts, type ThemeSpec } from "./theme-parts.ts";
import { isDim, isSame, turnedColors, visibleOn } from "./turned-colors.ts";
import { statedBackground, turnedChart, turnedPage, turnedTableStyles } from "./turned-parts.ts";

const LIGHT_MAP = { bg1: "lt1", tx1: "dk1", bg2: "lt2", tx2: "dk2" };
const DARK_MAP = { bg1: "dk1", tx1: "lt1", bg2: "dk2", tx2: "lt2" };

export function hasDarkPages(deck: DeckModel): boolean {
  const grounds = groundsOf(deck);
  return 2 * grounds.filter(isDim).length > grounds.length;
}

/** Whether a theme asks for dark pages, given the colours of pages and of text. Undefined if it doesn't say. */
export function wantsDarkPages({ lt1: page, dk1: text }: ThemeSpec["colors"]): boolean | undefined {
  if (!page) return undefined;
  return text ? lightOf(page) < lightOf(text) : isDim(`#${srgbHex(page)}`);
}

/** The accents of a theme as they can be seen on the deck's pages, if these are dark. */
export function visibleAccents(deck: DeckModel, colors: ThemeSpec["colors"]): ThemeSpec["colors"] {
  const page = usualGround(deck);
  return page && isDim(page) ? { ...colors, ...accentsOn(page, colors) } : colors;
}

/**
 * Gives pages and text the colours `dk1` and `lt1` of a theme, and makes the pages dark or light. Returns whether anything
 * has changed. This changes the package, so pending edits must be committed before, and the deck must be read again
 * afterwards.
 */
export function turnPages(opened: OpenedPptx, spec: ThemeSpec, isToBeDark: boolean): boolean {
  const { deck, archive } = opened;
  const themes = themesByPart(opened);
  const [first] = deck.slides;
  const theme = first && themes.get(first.path);
  if (!theme) return false;
  const clrMap = isToBeDark ? DARK_MAP : LIGHT_MAP;
  const page = usualGround(deck) ?? slotColor(theme, "bg1");
  if (isDim(page) === isToBeDark && schemeSlot("bg1", theme) === clrMap.bg1 && isPlain(page, theme)) return false;

  const [dk1, lt1] = byLight(slotColor(theme, "bg1"), slotColor(theme, "tx1"));
  const [dk2, lt2] = byLight(slotColor(theme, "bg2"), slotColor(theme, "tx2"));
  const sent = Object.fromEntries(Object.entries(spec.colors).map(([slot, color]) => [slot, `#${srgbHex(color)}`]));
  const ends = { dk1, lt1, dk2, lt2, ...sent };
  const now = isToBeDark ? { page: ends.dk1, text: ends.lt1 } : { page: ends.lt1, text: ends.dk1 };
  const accents = { ...theme.colors, ...earlierAccents(archive, theme, page) };
  const colors = { ...accentsOn(now.page, accents), ...ends };
  const turned = turnedColors(
    { page, text: isDim(page) ? lt1 : dk1 },
    now,
    ACCENTS.flatMap((slot) => theme.colors[slot] ?? []),
  );
  const turningOf = (old: ThemeModel) => {
    const next = { ...old, colors: { ...old.colors, ...colors }, clrMap: { ...old.clrMap, ...clrMap } };
    return { colors: turned, page, old, next };
  };

  const slides = new Map(deck.slides.map((slide) => [slide.path, slide]));
  const chartGrounds = new Map<string, boolean>();
  const parts = [...themes].filter(([path]) => path !== TABLE_STYLES_PATH);
  // Only the pages tell on which backgrounds their charts are.
  for (const [path, own = theme] of parts.filter(([path]) => !CHART_PART_RE.test(path))) {
    const turning = turningOf(own);
    const slide = slides.get(path);
    const onFrame = (relId: string, groundTurns: boolean) => {
      const target = archive.readRels(path).get(relId)?.target;
      if (target) chartGrounds.set(resolveTarget(path, target), groundTurns);
    };
    rewriteParts(archive, [path], (original) => {
      const xml = withPlainRgb(original);
      const grounds = slide ? groundOf(slide, deck.size) : [statedBackground(xml, turning) ?? page];
      const isTurned = grounds.length > 0 && grounds.every((ground) => turned.turnsPage(ground));
      return turnedPage(xml, turning, isTurned, onFrame).replace(COLOR_MAP, (tag) => patchAttrs(tag, clrMap));
    });
  }
  for (const [path, own = theme] of parts.filter(([path]) => CHART_PART_RE.test(path)))
    rewriteParts(archive, [path], (xml) =>
      turnedChart(withPlainRgb(xml), turningOf(own), chartGrounds.get(path) ?? true),
    );
  rewriteParts(archive, [TABLE_STYLES_PATH], (xml) => turnedTableStyles(withPlainRgb(xml), turningOf(theme)));
  if (!isToBeDark) forgetAccents(archive);
  else if (!isDim(page)) rememberAccents(archive);
  applyThemeToArchive(opened, { name: spec.name, colors });
  return true;
}

function accentsOn(page: string, colors: ThemeSpec["colors"]): ThemeSpec["colors"] {
  const accents = ACCENTS.flatMap((slot) => {
    const color = colors[slot];
    return color ? [[slot, visibleOn(page, `#${srgbHex(color)}`)] as const] : [];
  });
  return Object.fromEntries(accents);
}

function groundsOf({ slides, size }: DeckModel): string[] {
  return slides.flatMap((slide) => groundOf(slide, size).slice(0, 1));
}

/** The most frequent background among the dark pages of a dark deck, or among the light ones of a light deck. */
function usualGround(deck: DeckModel): string | undefined {
  const isDark = hasDarkPages(deck);
  const grounds = groundsOf(deck).filter((ground) => isDim(ground) === isDark);
  const countOf = (color: string) => grounds.filter((other) => other === color).length;
  return grounds.toSorted((a, b) => countOf(b) - countOf(a))[0];
}

/** Whether pages have the theme's first colour for backgrounds. If the second is the same, they may have that one. */
function isPlain(page: string, theme: ThemeModel): boolean {
  return isSame(page, slotColor(theme, "bg1")) && !isSame(page, slotColor(theme, "bg2"));
}

function slotColor(theme: ThemeModel, name: string): string {
  return resolveSchemeColor(name, theme) ?? (name.startsWith("bg") ? "#FFFFFF" : "#000000");
}

function byLight(one: string, other: string): readonly [string, string] {
  return lightOf(one) <= lightOf(other) ? [one, other] : [other, one];
}

function lightOf(color: string): number {
  return luminance(`#${srgbHex(color)}`) ?? 1;
}
