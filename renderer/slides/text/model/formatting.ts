/** Applies changes of format, and summarises the formats that the ribbon shows. It doesn't matter where the text is. */
import type { ParagraphPatch } from "../../../../pptx-runtime/contract/index.ts";
import { applyParagraphFormat } from "../../../../pptx-runtime/file/portable.ts";
import { compact, isSameJson } from "../../../../shared/index.ts";
import { NO_ORIGIN, type ParagraphFormat, type RunLook, type RunStyle, WIDE_RE } from "./paragraphs.ts";

export type Font = Pick<
  RunLook,
  "fontFamily" | "latinFamily" | "fontSize" | "bold" | "italic" | "underline" | "strike" | "color" | "baseline"
>;
export type LookPatch = Partial<Font & Pick<RunLook, "link">>;
/** A change of a run's format. "clear" removes all formats that the run doesn't inherit, but keeps its link. */
export type FontChange = LookPatch | ((look: RunLook, isWide: boolean) => LookPatch) | "clear";

const LATIN_RE = /\p{Script=Latin}/u;
const PLAIN = { bold: false, italic: false, underline: false, strike: false, baseline: 0 };

export function restyled({ origin, look }: RunStyle, change: FontChange, text = ""): RunStyle {
  if (change === "clear") return { origin: NO_ORIGIN, look: { ...look, ...PLAIN } };
  const patch = typeof change === "function" ? change(look, WIDE_RE.test(text)) : change;
  const { latinFamily: ofLatin, ...rest } = patch;
  const { fontFamily } = rest;
  const latinFamily = LATIN_RE.test(text) ? ofLatin : undefined;
  const isOther = fontFamily && (fontFamily !== look.fontFamily || (latinFamily && latinFamily !== look.latinFamily));
  const faces = isOther && { latinFamily, latinFace: latinFamily ?? fontFamily, wideFace: fontFamily };
  // A colour replaces any other fill of the letters.
  const effects = patch.color &&
    look.effects && { effects: { ...look.effects, isHollow: undefined, gradient: undefined } };
  return { origin, look: { ...look, ...rest, ...faces, ...effects } };
}

export function reformatted(format: ParagraphFormat, patch: ParagraphPatch): ParagraphFormat {
  const paragraph = { ...format, runs: [] };
  applyParagraphFormat([paragraph], patch);
  const { runs: _, ...changed } = paragraph;
  return changed;
}

/** The value that all items share. Undefined if they differ, or if there are none. */
export function common<Item, Value>(items: readonly Item[], read: (item: Item) => Value): Value | undefined {
  const values = items.map(read);
  return values.every((value) => isSameJson(value, values[0])) ? values[0] : undefined;
}

/** The font of a piece of text, and whether it has wide characters such as Chinese ones. */
export interface Written<Look = LookPatch> {
  readonly font: Look;
  readonly isWide: boolean;
}

/**
 * The typeface that all texts have in common. If there is Chinese text, only that counts, since numbers and Latin words
 * in it may have another font.
 */
function commonFamily(texts: readonly Written[]): string | undefined {
  const wide = texts.filter(({ isWide }) => isWide);
  return common(wide.length > 0 ? wide : texts, ({ font }) => font.fontFamily);
}

/**
 * The typefaces to copy to other text. If Latin words have the same font as the Chinese text around them, no Latin
 * typeface is returned, and Latin words in the other text keep their own.
 */
export function familiesByScript(texts: readonly Written[]): { wideFamily?: string; latinFamily?: string } {
  const familyOf = (wanted: boolean) => texts.find(({ isWide }) => isWide === wanted)?.font.fontFamily;
  const wideFamily = familyOf(true);
  const latinFamily = familyOf(false) ?? texts.find(({ font }) => font.latinFamily)?.font.latinFamily;
  return compact({ wideFamily, latinFamily: latinFamily === wideFamily ? undefined : latinFamily });
}

/** The formats of a text that the ribbon shows. A field is undefined if it differs within the text. */
export type TextSummary = ReturnType<typeof summarize>;

export function summarize(texts: readonly Written[], formats: readonly ParagraphFormat[]) {
  const fonts = texts.map(({ font }) => font);
  return {
    fontFamily: commonFamily(texts),
    families: familiesByScript(texts),
    fontSize: common(fonts, (font) => font.fontSize),
    bold: common(fonts, (font) => font.bold),
    italic: common(fonts, (font) => font.italic),
    underline: common(fonts, (font) => font.underline),
    strike: common(fonts, (font) => font.strike),
    color: common(fonts, (font) => font.color),
    raised: common(fonts, ({ baseline = 0 }) => Math.sign(baseline)),
    link: common(fonts, (font) => font.link),
    align: common(formats, ({ align, rtl }) => align ?? (rtl ? "right" : "left")),
    bullet: common(formats, ({ bullet }) => bullet?.type ?? "none"),
    bulletChar: common(formats, ({ bullet }) => (bullet?.type === "char" ? bullet.char : undefined)),
    lineSpacingPct: common(formats, ({ lineHeight = 100, lineExact }) =>
      lineExact === undefined ? lineHeight : undefined,
    ),
    spaceBeforePt: common(formats, ({ spaceBefore = 0, spaceBeforePct }) => (spaceBeforePct ? undefined : spaceBefore)),
    spaceAfterPt: common(formats, ({ spaceAfter = 0, spaceAfterPct }) => (spaceAfterPct ? undefined : spaceAfter)),
  };
}

export const FONT_SIZES = [
  8, 9, 10, 10.5, 11, 12, 14, 16, 18, 20, 24, 28, 32, 36, 40, 44, 48, 54, 60, 66, 72, 80, 88, 96,
];
export const SIZE_RANGE = { min: 1, max: 4000 };

/**
 * The next larger or smaller font size. Outside the list of sizes, small ones change by a point, and large ones by a
 * fifth.
 */
export function steppedSize(size: number, step: 1 | -1): number {
  const listed = step > 0 ? FONT_SIZES.find((at) => at > size) : FONT_SIZES.findLast((at) => at < size);
  const unlisted =
    size < 9 ? Math.max(size + step, SIZE_RANGE.min) : Math.min(Math.round(size * 1.2 ** step), SIZE_RANGE.max);
  if (listed === undefined) return unlisted;
  const isOffTheList = step > 0 ? size < 7 : unlisted > 96;
  return isOffTheList ? unlisted : listed;
}
