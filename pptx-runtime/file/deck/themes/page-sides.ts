/** Makes the pages of a dark deck light, or those of a light deck dark, and gives them back as they were made. */
import {
  ACCENTS,
  chromaOf,
  luminance,
  parseChartClrMap,
  parseClrMap,
  parseTheme,
  resolveSchemeColor,
  schemeSlot,
  type ThemeModel,
  withPlainRgb,
} from "../../../../ooxml/drawing/portable.ts";
import { patchAttrs, resolveTarget, rewriteElement } from "../../../../ooxml/index.ts";
import { compact } from "../../../../shared/index.ts";
import type { DeckModel, OpenedPptx } from "../../model/index.ts";
import {
  CHART_PART_RE,
  LAYOUT_PART_RE,
  MASTER_PART_RE,
  type PackageArchive,
  THEME_OVERRIDE_RE,
  THEME_PART_RE,
} from "../../package/index.ts";
import { srgbHex } from "../../patch/index.ts";
import { slideInheritanceCtx, TABLE_STYLES_PATH, templateThemeCtx } from "../../slides/index.ts";
import { defineBuiltinStyles, restoreBuiltinStyles } from "./builtin-table-styles.ts";
import { groundOf } from "./color-areas.ts";
import { firstColorIn, withoutAddedColors } from "./color-elements.ts";
import { COLOR_MAP, exchangedSlot, type NewAccents, newAccents, themesByPart, turnedMap } from "./color-remap.ts";
import { rewriteStoredScheme, storedScheme, withoutStoredScheme, withStoredScheme } from "./stored-schemes.ts";
import { patchThemeXml, rewriteParts, type ThemeSpec, withColors } from "./theme-parts.ts";
import { isDim, isSame, type PageColors, turnedColors, visibleOn } from "./turned-colors.ts";
import {
  fillTurns,
  statedBackground,
  type Turning,
  turnedChart,
  turnedPage,
  turnedTableStyles,
} from "./turned-parts.ts";

/** Slides and layouts on the usual side of a deck have no use for a colour map of their own. */
const OWN_MAP = /<a:overrideClrMapping\s[^>]*\/>/;
const MASTER_MAP = "<a:masterClrMapping/>";
/** Matches the slots that are named without a colour map. */
const SLOT_REFERENCE = /(?<=<a:schemeClr val=")(?:dk|lt)[12](?=")/g;
/** The chroma below which light and dark pages are plain, and so are text and cards on them. */
const PLAIN = { lt1: 12, dk1: 40, text: 60 };
/** The colours that diagrams of a kind take from any theme. */
const DIAGRAM_COLORS = /^ppt\/diagrams\/colors\d*\.xml$/;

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
 * Stores accents that were sent, for the time when the pages are on the other side: dark pages may have lighter ones now,
 * and pages that were turned have other colours when they are turned back.
 */
export function rememberAccents({ archive }: OpenedPptx, colors: ThemeSpec["colors"]): void {
  const accents = Object.fromEntries(ACCENTS.flatMap((slot) => (colors[slot] ? [[slot, colors[slot]]] : [])));
  if (Object.keys(accents).length === 0) return;
  const recolor = (scheme: string) => withColors(scheme, accents);
  rewriteParts(archive, archive.pathsMatching(THEME_PART_RE), (theme) =>
    rewriteStoredScheme(
      rewriteStoredScheme(withStoredScheme(theme, "Accents as sent"), "Accents as sent", recolor),
      "Pages as made",
      recolor,
    ),
  );
}

/**
 * Gives pages and text the colours `dk1` and `lt1` of a theme, and makes the pages dark or light. Its other colours are
 * only for pages that are turned, and go when these are turned back. Returns whether anything has changed. This changes
 * the package, so pending edits must be committed before, and the deck must be read again afterwards.
 */
export function turnPages(opened: OpenedPptx, spec: ThemeSpec, isToBeDark: boolean): boolean {
  const { archive } = opened;
  const before = colorsOf(opened);
  if (!before) return false;
  const { theme, page } = before;
  const isTurned = isDim(page) !== isToBeDark;
  if (!isTurned && isPlain(page, theme)) return false;

  const [dk1, lt1] = byLight(slotColor(theme, "bg1"), slotColor(theme, "tx1"));
  const ends = { dk1, lt1, ...spec.colors };
  const [dark, light] = [`#${srgbHex(ends.dk1)}`, `#${srgbHex(ends.lt1)}`];
  const now = isToBeDark ? { page: dark, text: light } : { page: light, text: dark };
  const { dk1: _, lt1: __, dk2, lt2, ...others } = spec.colors;
  const seconds = isToBeDark ? { bg2: dk2, tx2: lt2 } : { bg2: lt2, tx2: dk2 };
  const accents = isTurned ? newAccents(opened, others) : undefined;
  const sent = accents?.colors ?? others;
  const [slide] = opened.deck.slides;
  const usualThemePath = slide && archive.resolveSlideChain(slide.path).themePath;
  for (const path of archive.pathsMatching(MASTER_PART_RE)) {
    const { theme: own, masterXml } = templateThemeCtx(archive, path);
    const themePath = archive.relatedPath(path, "/theme");
    if (!own || !themePath) continue;
    const isOnThisSide = isDim(slotColor(own, "bg1")) === isDim(page);
    // Masters for pages that were on the other side already stay as they are.
    if (!isOnThisSide && themePath !== usualThemePath) continue;
    const clrMap = isTurned && isOnThisSide ? turnedMap(own) : own.clrMap;
    const roles = Object.entries({ bg1: now.page, tx1: now.text, ...compact(seconds) });
    const slots = Object.fromEntries(roles.map(([name, color]) => [schemeSlot(name, { clrMap }), color]));
    rewriteParts(archive, [themePath], (xml) => {
      const visible = accentsOn(now.page, { ...own.colors, ...sentAccents(xml, own, page), ...sent });
      const stored = isTurned ? withStoredScheme(xml, "Pages as made", masterXml) : xml;
      const turned = patchThemeXml(stored, { name: spec.name, colors: { ...sent, ...visible, ...slots } });
      return isTurned ? withStoredScheme(turned, "Pages as turned") : turned;
    });
    rewriteParts(archive, [path], (xml) => xml.replace(COLOR_MAP, (tag) => patchAttrs(tag, clrMap ?? {})));
  }
  if (isTurned)
    for (const [path, own] of before.themes)
      if (own && isDim(slotColor(own, "bg1")) === isDim(page))
        rewriteParts(archive, [path], (xml) => xml.replace(OWN_MAP, MASTER_MAP));
  if (isTurned) {
    const parts = turnedParts(opened);
    defineBuiltinStyles(archive, parts, theme);
    recolorParts(opened, before, now, "turned", parts, accents);
  } else recolorParts(opened, before, now, "staying", new Set(before.themes.keys()));
  return true;
}

/**
 * Gives pages that are dark instead of light, or light instead of dark, the colours with which they were made. Returns the
 * colours that pages and text had until now, or undefined if the pages are as they were made.
 */
export function turnPagesBack(opened: OpenedPptx): ThemeSpec["colors"] | undefined {
  const { archive, deck } = opened;
  const before = colorsOf(opened);
  const masters = archive.pathsMatching(MASTER_PART_RE).flatMap((path) => {
    const themePath = archive.relatedPath(path, "/theme");
    const stored = themePath && storedScheme(archive.sharedText(themePath) ?? "", "Pages as made");
    return stored ? [{ path, themePath, stored }] : [];
  });
  const [slide] = deck.slides;
  const usual = masters.find(({ themePath }) => slide && themePath === archive.resolveSlideChain(slide.path).themePath);
  // A single slide from a deck with turned pages stays as it came.
  if (!before || !usual) return undefined;
  const turned = turnedParts(opened);
  restoreBuiltinStyles(archive, turned);
  const ground = slotColor(before.theme, "bg1");
  const { whenTurned } = otherAccents(archive.sharedText(usual.themePath) ?? "", usual.stored.colors, ground);
  for (const { path, themePath, stored } of masters) {
    rewriteParts(archive, [themePath], (xml) => {
      const { since } = otherAccents(xml, stored.colors, ground);
      const made = withoutStoredScheme(stored.themeXml, "Pages as turned");
      return rewriteElement(made, "a:clrScheme", (scheme) => withColors(scheme, since));
    });
    rewriteParts(archive, [path], stored.withMap);
  }
  const theme = (slide && slideInheritanceCtx(archive, slide.path).theme) ?? before.theme;
  recolorParts(opened, before, { page: slotColor(theme, "bg1"), text: slotColor(theme, "tx1") }, "turned back", turned);
  const [dk1, lt1] = byLight(ground, slotColor(before.theme, "tx1"));
  const ofRole = (name: string) => {
    const slot = schemeSlot(name, before.theme);
    const color = before.theme.colors[slot];
    return color === usual.stored.colors[slot] ? undefined : color;
  };
  const [second, secondText] = [ofRole("bg2"), ofRole("tx2")];
  const [dk2, lt2] = isDim(ground) ? [second, secondText] : [secondText, second];
  return { ...whenTurned, ...compact({ dk1, lt1, dk2, lt2 }) };
}

/**
 * The accents that aren't those of the pages as they were made: those that came when the pages were turned, and those that
 * were chosen since.
 */
function otherAccents(themeXml: string, made: ThemeModel["colors"], page: string) {
  const { colors: shown } = parseTheme(themeXml);
  const [turned, sent] = (["Pages as turned", "Accents as sent"] as const).map(
    (name) => storedScheme(themeXml, name)?.colors,
  );
  const others = ACCENTS.flatMap((slot) => {
    const color = shown[slot];
    const isOld = [made[slot], sent?.[slot]].some((old) => old && color && isSame(visibleOn(page, old), color));
    return color && !isOld ? [[slot, color] as const] : [];
  });
  const cameThen = ([slot, color]: readonly [string, string]) => color === turned?.[slot];
  return {
    whenTurned: Object.fromEntries(others.filter(cameThen)),
    since: Object.fromEntries(others.filter((accent) => !cameThen(accent))),
  };
}

/** The slides that are turned, with their layouts, masters, charts and diagrams, and the parts that all slides share. */
function turnedParts({ archive, deck }: OpenedPptx): ReadonlySet<string> {
  const isTurnedMaster = (path = "") =>
    storedScheme(archive.sharedText(archive.relatedPath(path, "/theme")) ?? "", "Pages as made") !== undefined;
  const slides = deck.slides.map(({ path }) => path).filter((path) => isTurnedSlide(archive, path));
  const drawn = slides.flatMap((path) =>
    [...archive.readRels(path).values()].map(({ target }) => resolveTarget(path, target)),
  );
  const masters = archive.pathsMatching(MASTER_PART_RE).filter(isTurnedMaster);
  const layouts = archive
    .pathsMatching(LAYOUT_PART_RE)
    .filter((path) => isTurnedMaster(archive.relatedPath(path, "/slideMaster")));
  return new Set([...slides, ...drawn, ...masters, ...layouts, TABLE_STYLES_PATH]);
}

/** Whether a slide is dark now that was made light, or light now that was made dark. */
export function isTurnedSlide(archive: PackageArchive, slidePath: string): boolean {
  const { themePath } = archive.resolveSlideChain(slidePath);
  return storedScheme(archive.sharedText(themePath) ?? "", "Pages as made") !== undefined;
}

interface DeckColors {
  readonly themes: ReadonlyMap<string, ThemeModel | undefined>;
  /** The theme of the first slide. */
  readonly theme: ThemeModel;
  /** The colour of plain pages. */
  readonly page: string;
}

function colorsOf(opened: OpenedPptx): DeckColors | undefined {
  const themes = themesByPart(opened);
  const [first] = opened.deck.slides;
  const theme = first && themes.get(first.path);
  return theme && { themes, theme, page: usualGround(opened.deck) ?? slotColor(theme, "bg1") };
}

/** Rewrites the colours of parts for new themes, which these must have already. */
function recolorParts(
  opened: OpenedPptx,
  before: DeckColors,
  now: PageColors,
  kind: Turning["kind"],
  parts: ReadonlySet<string>,
  accents?: NewAccents,
): void {
  const { deck, archive } = opened;
  const { themes, theme, page } = before;
  const [dark, light] = byLight(slotColor(theme, "bg1"), slotColor(theme, "tx1"));
  const colors = turnedColors(
    { page, text: isDim(page) ? light : dark },
    now,
    ACCENTS.flatMap((slot) => [theme.colors[slot] ?? [], accents?.colors[slot] ?? []].flat()),
  );
  const charts = [...parts].filter((path) => CHART_PART_RE.test(path));
  if (kind !== "staying")
    for (const path of charts) {
      const own = themes.get(path);
      if (own && isDim(slotColor(own, "bg1")) === isDim(page))
        rewriteParts(archive, [path], (xml) => xml.replace(COLOR_MAP, (tag) => patchAttrs(tag, turnedMap(own))));
    }
  const nexts = themesByPart(opened);
  const turningOf = (path: string): Turning => {
    const old = themes.get(path) ?? theme;
    return { colors, page, nextPage: now.page, old, next: nexts.get(path) ?? old, kind, size: deck.size, accents };
  };

  const slides = new Map(deck.slides.map((slide) => [slide.path, slide]));
  const chartGrounds = new Map<string, boolean>();
  const backgrounds = new Map(
    [...themes.keys()].map((path) => [path, statedBackground(archive.sharedText(path) ?? "")]),
  );
  const pageTurns = (path: string, turning: Turning) => {
    const slide = slides.get(path);
    const chain = [path, archive.relatedPath(path, "/slideLayout"), archive.resolveSlideChain(path).masterPath];
    const background = chain.map((part) => part && backgrounds.get(part)).find(Boolean);
    const color = background && firstColorIn(background, turning.old);
    const grounds = slide ? groundOf(slide, deck.size) : [color ?? page];
    if (kind === "turned back" && background && color && color === grounds[0]) return fillTurns(background, turning);
    const [first] = grounds;
    return first !== undefined && (isSame(first, page) || grounds.every((ground) => colors.turnsPage(ground)));
  };
  // Only the pages tell on which backgrounds their charts are.
  for (const path of themes.keys()) {
    if (!parts.has(path) || path === TABLE_STYLES_PATH || charts.includes(path) || DIAGRAM_COLORS.test(path)) continue;
    const turning = turningOf(path);
    const onFrame = (relId: string, groundTurns: boolean) => {
      const target = archive.readRels(path).get(relId)?.target;
      if (target) chartGrounds.set(resolveTarget(path, target), groundTurns);
    };
    rewriteParts(archive, [path], (original) => {
      const xml = withPlainRgb(kind === "staying" ? original : withoutAddedColors(original));
      return turnedPage(xml, turning, pageTurns(path, turning), onFrame);
    });
  }
  for (const path of charts)
    rewriteParts(archive, [path], (xml) =>
      turnedChart(withPlainRgb(xml), turningOf(path), chartGrounds.get(path) ?? true),
    );
  rewriteParts(archive, [TABLE_STYLES_PATH], (xml) =>
    turnedTableStyles(withPlainRgb(xml), turningOf(TABLE_STYLES_PATH)),
  );
}

/** The accents as they were sent that the theme still has, but for what was changed to make them visible on `page`. */
function sentAccents(themeXml: string, theme: ThemeModel, page: string): ThemeSpec["colors"] {
  const sent = storedScheme(themeXml, "Accents as sent")?.colors ?? {};
  const accents = ACCENTS.flatMap((slot) => {
    const [color, shown] = [sent[slot], theme.colors[slot]];
    return color && shown && isSame(visibleOn(page, color), shown) ? [[slot, color] as const] : [];
  });
  return Object.fromEntries(accents);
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

/** Those of the colours that a deck doesn't have for its pages or in its theme yet. */
export function newColors(opened: OpenedPptx, colors: ThemeSpec["colors"]): ThemeSpec["colors"] {
  const { theme, page } = colorsOf(opened) ?? {};
  const isKnown = ([slot, color]: readonly [string, string]) =>
    [theme?.colors[slot], slot === pageSlotOf(page) ? page : undefined].includes(`#${srgbHex(color)}`);
  return Object.fromEntries(Object.entries(colors).filter((entry) => !isKnown(entry)));
}

/**
 * Those of the new colours that are meant for a deck which has been given back as it was made. Agents don't know its
 * colours, so plain pages with grey text and cards only mean that the pages are to be light again, or dark again.
 */
export function meantColors(opened: OpenedPptx, news: ThemeSpec["colors"]): ThemeSpec["colors"] {
  const pageSlot = pageSlotOf(colorsOf(opened)?.page);
  const entries = Object.entries(news);
  const isPlain = ([slot, color]: readonly [string, string]) =>
    chromaOf(`#${srgbHex(color)}`) < (slot === pageSlot ? PLAIN[pageSlot] : PLAIN.text);
  const isNewLook = entries.some(
    (entry) => ACCENTS.some((slot) => slot === entry[0]) || (entry[0] === pageSlot && !isPlain(entry)),
  );
  return isNewLook ? news : Object.fromEntries(entries.filter((entry) => !isPlain(entry)));
}

/**
 * Gives light colours that the themes call dark their usual names, and the other way round. Nothing looks different
 * afterwards. Returns whether anything has changed. The deck must be read again then.
 */
export function nameSlotsAsUsual(opened: OpenedPptx): boolean {
  const { archive } = opened;
  const isOdd = (path: string) => {
    const { theme } = templateThemeCtx(archive, path);
    return theme !== undefined && schemeSlot("bg1", theme).startsWith("dk") !== isDim(slotColor(theme, "bg1"));
  };
  if (!archive.pathsMatching(MASTER_PART_RE).every(isOdd)) return false;
  for (const path of themesByPart(opened).keys())
    rewriteParts(archive, [path], (xml) =>
      xml
        .replace(COLOR_MAP, (tag) =>
          patchAttrs(tag, turnedMap({ clrMap: parseClrMap(tag, tag) ?? parseChartClrMap(tag) })),
        )
        .replace(SLOT_REFERENCE, exchangedSlot),
    );
  const themes = [THEME_PART_RE, THEME_OVERRIDE_RE].flatMap((parts) => archive.pathsMatching(parts));
  rewriteParts(archive, themes, (xml) => {
    const { dk1, lt1, dk2, lt2 } = parseTheme(xml).colors;
    const exchanged = compact({ dk1: lt1, lt1: dk1, dk2: lt2, lt2: dk2 });
    return rewriteElement(xml, "a:clrScheme", (scheme) => withColors(scheme, exchanged));
  });
  return true;
}

function pageSlotOf(page: string | undefined): "dk1" | "lt1" {
  return page && isDim(page) ? "dk1" : "lt1";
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
