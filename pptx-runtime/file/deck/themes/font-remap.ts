/**
 * Replaces the names of fonts by references to the theme where they are its own, or those of the deck's running text.
 * Many programs write the names, and these texts would not change with the theme.
 */
import type { ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { getAttr } from "../../../../ooxml/index.ts";
import { type DeckModel, type OpenedPptx, type RunModel, textBodies } from "../../model/index.ts";
import { PRESENTATION_PATH } from "../../package/index.ts";
import { isCjkFontFamily, isMonospacedFont, isSymbolFont, isThemeFontReference } from "../../patch/index.ts";
import { slideInheritanceCtx } from "../../slides/index.ts";
import { relatedParts } from "../part-relations.ts";
import { withTypeface } from "./theme-fonts.ts";
import { rewriteParts, type ThemeSpec } from "./theme-parts.ts";

const FONT = /<a:(latin|ea)\s[^>]*>/g;
const TITLE =
  /(<p:sp>(?:(?!<\/p:sp>).)*<p:ph[^>]* type="(?:title|ctrTitle)".*?<\/p:sp>|<p:titleStyle>.*?<\/p:titleStyle>)/s;
const TITLE_PLACEHOLDERS = ["title", "ctrTitle"];

/** The minimum share of a deck's texts in a font of its running text. Logos and quotes in their own fonts have less. */
const RUNNING_SHARE = 0.05;

/** The fonts of a deck's running text. */
interface RunningFonts {
  readonly titles: ReadonlySet<string>;
  readonly texts: ReadonlySet<string>;
  /** The font of most texts besides titles. */
  readonly main: string | undefined;
}

/**
 * Replaces fonts by references to the theme. Called while the deck still has its old theme. It works on the package:
 * commit before, and read the deck again after.
 */
export function linkThemeFonts({ deck, archive }: OpenedPptx, spec: ThemeSpec): void {
  if (!spec.majorFont && !spec.minorFont) return;
  const themes = new Map<string, ThemeModel>();
  for (const { path } of deck.slides) {
    const { theme, layoutPath, masterPath } = slideInheritanceCtx(archive, path);
    const charts = relatedParts(archive, path, "chart").map((chart) => chart.path);
    const parts = [path, layoutPath, masterPath, ...charts, PRESENTATION_PATH];
    for (const part of parts) if (part && theme) themes.set(part, theme);
  }
  const running = runningFonts(deck);
  for (const [part, theme] of themes)
    rewriteParts(archive, [part], (xml) => withLinkedFonts(xml, theme, spec, running));
}

/** Code and symbols keep their fonts, however much of them there is. */
function runningFonts({ slides }: DeckModel): RunningFonts {
  const titles = new Set<string>();
  const uses = new Map<string, Set<string>>();
  const texts = new Set<string>();
  for (const element of slides.flatMap(({ elements }) => elements)) {
    const paragraphs = textBodies(element).flatMap((body) => body.paragraphs);
    const runs = paragraphs.flatMap((paragraph) => paragraph.runs).filter(({ text }) => text.trim());
    if ("placeholder" in element && TITLE_PLACEHOLDERS.includes(element.placeholder ?? "")) {
      const [first = [], ...others] = runs.map(fontsOf);
      for (const font of first) if (others.every((fonts) => fonts.includes(font))) titles.add(font);
      continue;
    }
    for (const run of runs) {
      texts.add(run.text);
      for (const font of fontsOf(run)) uses.set(font, (uses.get(font) ?? new Set()).add(run.text));
    }
  }
  const least = Math.max(2, RUNNING_SHARE * texts.size);
  const common = [...uses].filter(([, { size }]) => size >= least).toSorted(([, a], [, b]) => b.size - a.size);
  return { titles, texts: new Set(common.map(([font]) => font)), main: common[0]?.[0] };
}

function fontsOf({ latinFont, eaFont, fontFamily }: RunModel): string[] {
  return [...new Set([latinFont ?? [], eaFont ?? [], fontFamily ?? []].flat())].filter(
    (font) => !isThemeFontReference(font) && !isMonospacedFont(font) && !isSymbolFont(font),
  );
}

function withLinkedFonts(xml: string, theme: ThemeModel, spec: ThemeSpec, running: RunningFonts): string {
  const { majorFont, minorFont, majorEaFont, minorEaFont, majorScriptFonts = {}, minorScriptFonts = {} } = theme;
  const major = {
    latin: [majorFont],
    ea: [majorEaFont, ...Object.values(majorScriptFonts)],
    link: "+mj",
    next: spec.majorFont,
  };
  const minor = {
    latin: [minorFont],
    ea: [minorEaFont, ...Object.values(minorScriptFonts)],
    link: "+mn",
    next: spec.minorFont,
  };
  const hasEastAsian = isCjkFontFamily(spec.majorFont) || isCjkFontFamily(spec.minorFont);
  /** The theme's font that replaces one of the running text. Chinese text only follows a font with such characters. */
  const successorOf = (typeface: string, slot: "latin" | "ea", isTitle: boolean) => {
    const isOfTitles = running.titles.has(typeface);
    if (!isOfTitles && !running.texts.has(typeface)) return undefined;
    const font = isTitle || (isOfTitles && typeface !== running.main) ? major : minor;
    return font.next && (slot === "latin" || isCjkFontFamily(font.next)) ? font : undefined;
  };
  const linked = (text: string, isTitle: boolean) =>
    text.replace(FONT, (tag, slot: "latin" | "ea") => {
      const typeface = getAttr(tag, "typeface");
      if (!typeface || isThemeFontReference(typeface) || (slot === "ea" && !hasEastAsian)) return tag;
      // Most themes use the same font for headings and texts.
      const own = (isTitle ? [major, minor] : [minor, major]).find((font) => font[slot].includes(typeface));
      const font = own ?? successorOf(typeface, slot, isTitle);
      return font ? withTypeface(tag, `${font.link}-${slot === "ea" ? "ea" : "lt"}`) : tag;
    });
  // Splitting at a group keeps its matches, so that every second part is a title.
  return xml
    .split(TITLE)
    .map((part, at) => linked(part, at % 2 === 1))
    .join("");
}
