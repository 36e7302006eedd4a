/** Replaces the colours of SVG images that use the theme. They name the colour of each part in a CSS class. */

import { parseClrMap, parseTheme, resolveSchemeColor, type ThemeModel } from "../../../ooxml/drawing/portable.ts";
import { orElse } from "../../../shared/index.ts";
import type { OpenedPptx, PackageArchive } from "../../file/index.ts";

export const THEME_CLASS_PREFIX = "MsftOfcThm_";

/**
 * Matches a rule up to the next brace of either kind. Otherwise, each unclosed one would be searched up to the end of
 * the file.
 */
const THEMED_RULE_RE = /\.MsftOfcThm_([A-Za-z\d]+)_(Fill|Stroke)\w*\s*\{[^{}]*\}/g;
const FILL_RE = /(?<![\w-])fill\s*:[^;}]*/g;
const STROKE_RE = /(?<![\w-])stroke\s*:[^;}]*/g;

const SVG_THEME_SLOTS = new Map([
  ["background1", "bg1"],
  ["text1", "tx1"],
  ["background2", "bg2"],
  ["text2", "tx2"],
  ["accent1", "accent1"],
  ["accent2", "accent2"],
  ["accent3", "accent3"],
  ["accent4", "accent4"],
  ["accent5", "accent5"],
  ["accent6", "accent6"],
  ["hyperlink", "hlink"],
  ["followedhyperlink", "folHlink"],
]);

/**
 * Recolours an SVG image by a slide's theme. Without a slide, the deck's first one counts; without a readable theme,
 * the image stays as it is.
 */
export function retintThemedSvg(svg: string, { deck, archive }: OpenedPptx, slidePath = deck.slides[0]?.path): string {
  const theme = slidePath === undefined ? undefined : orElse(() => slideTheme(archive, slidePath), undefined);
  if (!theme) return svg;
  return svg.replace(THEMED_RULE_RE, (rule, slot: string, kind: string) => {
    const name = SVG_THEME_SLOTS.get(slot.toLowerCase());
    const color = name && resolveSchemeColor(name, theme);
    if (!color) return rule;
    return rule.replace(kind === "Fill" ? FILL_RE : STROKE_RE, () => `${kind.toLowerCase()}:${color.slice(0, 7)}`);
  });
}

function slideTheme(archive: PackageArchive, slidePath: string): ThemeModel | undefined {
  const { layoutPath, masterPath, themePath } = archive.resolveSlideChain(slidePath);
  const theme = themePath === undefined ? undefined : archive.derive(themePath, parseTheme);
  if (!theme) return undefined;
  const clrMap = parseClrMap(...[masterPath, layoutPath, slidePath].map((path) => path && archive.readText(path)));
  return clrMap ? { ...theme, clrMap } : theme;
}
