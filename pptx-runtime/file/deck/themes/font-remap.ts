/**
 * Replaces the names of fonts by references to the theme if they are the same. Many programs write the names, and these
 * texts would not change with the theme.
 */
import type { ThemeModel } from "../../../../ooxml/drawing/portable.ts";
import { getAttr, removeAttr, setAttr } from "../../../../ooxml/index.ts";
import type { OpenedPptx } from "../../model/index.ts";
import { slideInheritanceCtx } from "../../slides/index.ts";
import { relatedParts } from "../part-relations.ts";
import { rewriteParts, type ThemeSpec } from "./theme-parts.ts";

const LATIN = /<a:latin\s[^>]*>/g;
const TITLE =
  /<p:sp>(?:(?!<\/p:sp>).)*<p:ph[^>]* type="(?:title|ctrTitle)".*?<\/p:sp>|<p:titleStyle>.*?<\/p:titleStyle>/gs;
/** The attributes that describe the old font, and don't apply to the new one. */
const DESCRIPTION = ["panose", "pitchFamily", "charset"];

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
  for (const [part, theme] of themes) rewriteParts(archive, [part], (xml) => withLinkedFonts(xml, theme));
}

function withLinkedFonts(xml: string, { majorFont, minorFont }: ThemeModel): string {
  const fonts = [
    { typeface: majorFont, link: "+mj-lt" },
    { typeface: minorFont, link: "+mn-lt" },
  ];
  const linked = (text: string, order: typeof fonts) =>
    text.replace(LATIN, (tag) => {
      const font = order.find(({ typeface }) => typeface && typeface === getAttr(tag, "typeface"));
      if (!font) return tag;
      const bare = DESCRIPTION.reduce((rest, name) => removeAttr(rest, name), tag);
      return setAttr(bare, "typeface", font.link);
    });
  // Most themes use the same font for headings and texts.
  return linked(
    xml.replace(TITLE, (title) => linked(title, fonts)),
    fonts.toReversed(),
  );
}
