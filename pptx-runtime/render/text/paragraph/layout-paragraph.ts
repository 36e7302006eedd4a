/** Lays out one paragraph as lines of glyph runs that are not yet placed in a frame. */
import { compact } from "../../../../shared/index.ts";
import type { ParagraphModel } from "../../../file/index.ts";
import type { GlyphRun } from "../../tree/index.ts";
import type { TextMetrics, TextRunStyle } from "../metrics.ts";
import { runStyle } from "../run-style.ts";
import { applyBidi, visualOrder } from "./bidi.ts";
import { baselineOff, lineH, PPT_SINGLE } from "./line-box.ts";
import { breakLines, type LineWidths, type MeasuredToken, type TokenLine } from "./line-breaking.ts";
import { DEFAULT_TEXT_COLOR, glyphRun } from "./run-look.ts";
import type { TabRuler } from "./tabs.ts";
import { fullStyle, type Typesetting, tokenizeParagraph, tokenWidth } from "./tokens.ts";

export interface ParagraphLine {
  /** The runs in visual order, beginning at x 0, with the baseline at y 0. */
  runs: GlyphRun[];
  height: number;
  /** The baseline's distance from the top of the line. */
  baseline: number;
  ascent: number;
  descent: number;
  /** The height at single spacing. */
  singleH: number;
  trailingSpace?: true;
  softBreakAfter?: number;
}

const UNLIMITED: LineWidths = { first: Number.POSITIVE_INFINITY, rest: Number.POSITIVE_INFINITY };

/** Lays out a paragraph, which has at least one line. */
export function layoutParagraph(
  paragraph: ParagraphModel,
  widths: LineWidths,
  ruler: TabRuler,
  setting: Typesetting,
): ParagraphLine[] {
  const { metrics } = setting;
  const tokens = applyBidi(tokenizeParagraph(paragraph, setting), paragraph.rtl).map((token, logicalOrder) => ({
    width: token.kind === "break" ? 0 : tokenWidth(token, metrics),
    logicalOrder,
    ...token,
  }));
  // If a line has both text directions, its last character may not be at its end.
  const marksHang = paragraph.hangingPunct && tokens.every(({ level }) => level === 0);
  const lines = breakLines(tokens, setting.wrap ? widths : UNLIMITED, ruler, metrics, marksHang);
  return lines.map((line) => buildLine(line, paragraph, setting));
}

function buildLine(
  { tokens, softBreakAfter, hangs }: TokenLine,
  paragraph: ParagraphModel,
  setting: Typesetting,
): ParagraphLine {
  const shown = tokens.slice(0, tokens.findLastIndex(({ kind }) => kind !== "space") + 1);
  const { runs, styles } =
    shown.length > 0 ? lineContent(shown, setting.metrics) : emptyContent(paragraph, softBreakAfter, setting);
  const last = runs.at(-1);
  if (hangs && last) last.hangs = true;
  const { ascent, descent, sizePx } = largestOf(styles, setting.metrics);
  const height = lineH(paragraph, sizePx, setting);
  return compact<ParagraphLine>({
    runs,
    height,
    baseline: baselineOff(paragraph, height, descent),
    ascent,
    descent,
    singleH: PPT_SINGLE * sizePx,
    trailingSpace: shown.length < tokens.length || undefined,
    softBreakAfter,
  });
}

interface LineContent {
  runs: GlyphRun[];
  styles: Iterable<TextRunStyle>;
}

function lineContent(tokens: readonly MeasuredToken[], metrics: TextMetrics): LineContent {
  let x = 0;
  const runs = visualOrder(tokens).map((token) => {
    const run = tokenRun(token, metrics);
    run.x = x;
    x += token.width;
    return run;
  });
  return { runs, styles: new Set(tokens.map(fullStyle)) };
}

function tokenRun(token: MeasuredToken, metrics: TextMetrics): GlyphRun {
  const { style, ls, blPct } = token;
  const run = glyphRun(token.text, token.width, style, token.look, metrics);
  run.srcRunIdx = token.srcRun;
  run.logicalOrder = token.logicalOrder;
  if (ls) run.letterSpacingPx = ls;
  if (style.kerning === false) run.kerningOff = true;
  if (token.level % 2 === 1) run.rtl = true;
  if (blPct) {
    run.baselinePct = blPct;
    run.baselineShiftPx = (fullStyle(token).fontSizePx * blPct) / 100;
  }
  return run;
}

/**
 * The content of an empty line. It has the style of the paragraph's first run, and the size of the line break that ends
 * it, if specified. It also has an empty run for the editor.
 */
function emptyContent(
  { runs, emptyRun }: ParagraphModel,
  breakRun: number | undefined,
  { metrics, scale, fontScale }: Typesetting,
): LineContent {
  const [first] = runs;
  const ending = breakRun === undefined ? undefined : runs[breakRun];
  const sized = ending && !ending.fontSizeImplicit ? ending : first;
  const fontSize = sized ? sized.fontSize : emptyRun?.fontSize;
  const style = runStyle({ ...first, fontSize }, scale, fontScale);
  if (!first) return { runs: [], styles: [style] };
  const look = compact({
    srcFontFamily: first.fontFamily || undefined,
    color: first.color ?? DEFAULT_TEXT_COLOR,
    underline: first.underline ?? false,
  });
  const run = { ...glyphRun("", 0, style, look, metrics), fontFamily: style.fontFamily, srcRunIdx: 0 };
  return { runs: [run], styles: [style] };
}

function largestOf(styles: Iterable<TextRunStyle>, metrics: TextMetrics) {
  const largest = { ascent: 0, descent: 0, sizePx: 0 };
  for (const style of styles) {
    const { ascent, descent } = metrics.metrics(style);
    largest.ascent = Math.max(largest.ascent, ascent);
    largest.descent = Math.max(largest.descent, descent);
    largest.sizePx = Math.max(largest.sizePx, style.fontSizePx);
  }
  return largest;
}
