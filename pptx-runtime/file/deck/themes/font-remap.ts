/**
 * Replaces the names of fonts by references to the theme if they are the same. Many programs write the names, and these
 * texts would not change with the theme.
 */
import type { ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { getAttr } from "../../../../ooxml/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import { isCjkFontFamily } from "../../patch/index.ts";
import { slideInheritanceCtx } from "../../slides/index.ts";
import { relatedParts } from "../part-relations.ts";
import { withTypeface } from "./theme-fonts.ts";
import { rewriteParts, type ThemeSpec } from "./theme-parts.ts";

const FONT = /<a:(latin|ea)\s[^>]*>/g;
const TITLE =
  /<p:sp>(?:(?!<\/p:sp>).)*<p:ph[^>]* type="(?:title|ctrTitle)".*?<\/p:sp>|<p:titleStyle>.*?<\/p:titleStyle>/gs;

/**
 * Replaces fonts by references to the theme. Called while the deck still has its old theme. It works on the package:
 * commit before, and read the deck again after.
 */
export function linkThemeFonts({ deck, archive }: OpenedPptx, { majorFont, minorFont }: ThemeSpec): void {
  if (!majorFont && !minorFont) return;
  const themes = new Map<string, ThemeModel>();
  for (const { path } of deck.slides) {
    const { theme, layoutPath, masterPath } = slideInheritanceCtx(archive, path);
    const charts = relatedParts(archive, path, "chart").map((chart) => chart.path);
    for (const part of [path, layoutPath, masterPath, ...charts]) if (part && theme) themes.set(part, theme);
  }
  const hasEastAsian = isCjkFontFamily(majorFont) || isCjkFontFamily(minorFont);
  for (const [part, theme] of themes) rewriteParts(archive, [part], (xml) => withLinkedFonts(xml, theme, hasEastAsian));
}

function withLinkedFonts(xml: string, theme: ThemeModel, hasEastAsian: boolean): string {
  const { majorFont, minorFont, majorEaFont, minorEaFont, majorScriptFonts = {}, minorScriptFonts = {} } = theme;
  const fonts = [
    { latin: [majorFont], ea: [majorEaFont, ...Object.values(majorScriptFonts)], link: "+mj" },
    { latin: [minorFont], ea: [minorEaFont, ...Object.values(minorScriptFonts)], link: "+mn" },
  ];
  const linked = (text: string, order: typeof fonts) =>
    text.replace(FONT, (tag, slot: "latin" | "ea") => {
      const typeface = getAttr(tag, "typeface");
      const font = typeface && order.find((each) => each[slot].includes(typeface));
      if (!font || (slot === "ea" && !hasEastAsian)) return tag;
      return withTypeface(tag, `${font.link}-${slot === "ea" ? "ea" : "lt"}`);
    });
  // Most themes use the same font for headings and texts.
  return linked(
    xml.replace(TITLE, (title) => linked(title, fonts)),
    fonts.toReversed(),
  );
}
