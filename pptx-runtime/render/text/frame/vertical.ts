/**
 * Lays out East Asian vertical text, whose columns run from right to left, and stacked letters, whose columns can begin
 * on either side.
 */

import { compact, maxOf, sumOf } from "../../../../shared/index.ts";
import type { ParagraphModel, TextAlign } from "../../../file/index.ts";
import { type GlyphRun, type TextLayout, type TextLine, TURN_PIVOT_EM } from "../../tree/index.ts";
import { graphemes } from "../characters.ts";
import type { TextMetrics, TextRunStyle } from "../metrics.ts";
import { alignOffset, justifyLine } from "../paragraph/alignment.ts";
import { type Bullet, paragraphBullets } from "../paragraph/bullets.ts";
import { lineH, paragraphSpacing } from "../paragraph/line-box.ts";
import { breakLines, type MeasuredToken } from "../paragraph/line-breaking.ts";
import { glyphRun } from "../paragraph/run-look.ts";
import { tabRuler } from "../paragraph/tabs.ts";
import {
  type LayoutToken,
  startsWithWideCharacter,
  type Typesetting,
  tokenizeParagraph,
  tokenWidth,
} from "../paragraph/tokens.ts";
import { runStyle } from "../run-style.ts";
import { anchorShift } from "./anchor.ts";
import { contentArea, type TextLayoutInput } from "./content-area.ts";
import { storedShrinkage } from "./shrink.ts";
import { bottomOf, bulletRun } from "./stack.ts";

/** Matches marks that are rotated in a column, like Latin words. */
const TURNED_MARK_RE = /^[（）《》〈〉「」『』【】〔〕［］｛｝—…～“”‘’：；]/;
/** Matches marks that are moved from the bottom left of their square to its top right. */
const RAISED_MARK_RE = /^[，。、．]/;
const RAISED_MARK_SHIFT = 0.6;

/**
 * The height of an ideograph above the baseline, in font sizes. It doesn't include the space that the font leaves
 * above.
 */
const IDEOGRAPH_ASCENT = 0.88;

type VerticalMode = "eaVert" | "wordArtVert" | "wordArtVertRtl";

interface CellStack {
  /** The runs, with baselines from the column's top. */
  runs: GlyphRun[];
  /** The largest font size, including that of dropped spaces. */
  sizePx: number;
  usedH: number;
  trailingSpace?: true;
  softBreakAfter?: number;
}

interface VerticalColumn extends CellStack {
  colW: number;
  paraStart: boolean;
  gapBefore: number;
  gapAfter: number;
  align: TextAlign | undefined;
}

/** Lays out vertical text. Mongolian is like East Asian text, but its columns run from left to right. */
export function layoutTextVertical(input: TextLayoutInput, mode: VerticalMode | "mongolianVert"): TextLayout {
  const vert = mode === "mongolianVert" ? "eaVert" : mode;
  const runsRight = mode === "mongolianVert" || mode === "wordArtVert";
  const { body, metrics, media, vp } = input;
  const { anchor = "top", wrap = true, autofit = "none" } = body;
  const { insets, width, height } = contentArea(input);
  const { fontScale } = storedShrinkage(body);
  const setting = { metrics, media, scale: vp.scale, fontScale, lnSpcReduction: 0, wrap };
  const bullets = paragraphBullets(body.paragraphs, setting);
  const columns = body.paragraphs.flatMap((paragraph, index) =>
    paragraphColumns(stackCells(paragraph, bullets[index], vert, height, setting), paragraph, setting),
  );

  const contentWidth = columns.reduce((sum, { gapBefore, colW, gapAfter }) => sum + gapBefore + colW + gapAfter, 0);
  const free = body.isCentered ? freeLength(columns, height) : 0;
  let position = anchorShift(anchor, width - contentWidth);
  const lines = columns.map((column) => {
    const start = position + column.gapBefore;
    position = start + column.colW + column.gapAfter;
    const line = placeColumn(column, runsRight ? start : width - start - column.colW, height, free);
    return vert === "eaVert" ? { ...line, runs: line.runs.map(withRaisedMark) } : line;
  });
  return {
    lines,
    insets,
    anchor,
    fontScale,
    contentHeight: bottomOf(lines),
    contentWidth,
    wrap,
    autofit,
    vert,
    ...(body.isCentered && { isCentered: true }),
  };
}

/** The space that the longest column leaves free. Zero if the text wraps. */
function freeLength(columns: readonly VerticalColumn[], height: number): number {
  const wraps = columns.some(
    ({ softBreakAfter }, at) => softBreakAfter === undefined && columns[at + 1]?.paraStart === false,
  );
  const lengths = columns.map(({ usedH }) => usedH);
  return wraps ? 0 : height - maxOf(lengths, 0);
}

/**
 * Divides text into columns, at least one. They break like lines do, with cells as wide as these will be high. The free
 * length of a justified column is divided between its cells, and so never within a Latin word.
 */
function stackCells(
  paragraph: ParagraphModel,
  bullet: Bullet | undefined,
  vert: VerticalMode,
  height: number,
  setting: Typesetting,
): CellStack[] {
  const { metrics, scale, wrap } = setting;
  const bulletH = bullet ? squareHeight(bullet.style, vert, metrics) : 0;
  const widths = wrap ? { first: height - bulletH, rest: height } : { first: Infinity, rest: Infinity };
  const tokens = tokenizeParagraph(paragraph, setting)
    .flatMap((token) => cellTokens(token, vert, metrics))
    .map((token, logicalOrder) => ({ ...token, logicalOrder }));
  const lines = breakLines(tokens, widths, tabRuler(paragraph, 0, bulletH, scale), metrics, paragraph.hangingPunct);
  // A line break at the end doesn't begin a new column.
  if (lines.length > 1 && lines.at(-1)?.tokens.length === 0) lines.pop();

  return lines.map((line, index) => {
    const { softBreakAfter, hangs } = line;
    const cells = line.tokens.slice(0, line.tokens.findLastIndex(({ kind }) => kind !== "space") + 1);
    const start = index === 0 ? bulletH : 0;
    const standing = hangs ? cells.slice(0, -1) : cells;
    const used = start + sumOf(standing.map(({ width }) => width));
    const distributed = paragraph.align === "distribute";
    const wrapped = index < lines.length - 1 && softBreakAfter === undefined;
    const free = distributed || (paragraph.align === "justify" && wrapped) ? Math.max(height - used, 0) : 0;
    const gap = distributed || standing.length < 2 ? 0 : free / (standing.length - 1);
    const lying = lyingRuns(cells, start, gap, metrics);
    const last = lying.at(-1);
    if (hangs && last) Object.assign(last, { hangs, x: last.x - gap });
    const runs = (distributed ? justifyLine(lying, free, metrics, true) : lying).map((run, at) => {
      const style = cells[at]?.style;
      return !style || isTurned(run.text, vert) ? turnedRun(run) : uprightRun(run, style, vert, metrics);
    });
    if (bullet && index === 0) {
      runs.unshift(uprightRun(bulletRun(bullet, 0, metrics), bullet.style, vert, metrics));
    }
    return compact<CellStack>({
      runs,
      sizePx: maxOf(
        [...runs, ...line.tokens.map(({ style }) => style)].map(({ fontSizePx }) => fontSizePx),
        0,
      ),
      usedH: used + free,
      trailingSpace: cells.length < line.tokens.length || undefined,
      softBreakAfter,
    });
  });
}

/** The height of an upright character, without the space above and below it in a horizontal line. */
function squareHeight(style: TextRunStyle, vert: VerticalMode, metrics: TextMetrics): number {
  const { ascent, descent } = metrics.metrics(style);
  return vert === "eaVert" ? Math.min(ascent + descent, style.fontSizePx) : ascent + descent;
}

/** Divides text into cells. Rotated words aren't divided, and all other text is divided into upright characters. */
function cellTokens(
  token: LayoutToken,
  vert: VerticalMode,
  metrics: TextMetrics,
): Omit<MeasuredToken, "logicalOrder">[] {
  if (token.kind === "break") return [{ ...token, width: 0 }];
  if (isTurned(token.text, vert)) return [{ ...token, width: tokenWidth(token, metrics) }];
  const width = squareHeight(token.style, vert, metrics) + token.ls;
  return graphemes(token.text).map((text) => ({ ...token, text, width }));
}

function isTurned(text: string, vert: VerticalMode): boolean {
  return vert === "eaVert" && (!startsWithWideCharacter(text) || TURNED_MARK_RE.test(text));
}

function lyingRuns(cells: readonly MeasuredToken[], start: number, gap: number, metrics: TextMetrics): GlyphRun[] {
  let x = start;
  return cells.map(({ text, width, style, look, srcRun, logicalOrder, ls, blPct }) => {
    const run: GlyphRun = { ...glyphRun(text, width, style, look, metrics), x, srcRunIdx: srcRun, logicalOrder };
    x += width + gap;
    if (ls) run.letterSpacingPx = ls;
    if (style.kerning === false) run.kerningOff = true;
    if (blPct) run.baselinePct = blPct;
    return run;
  });
}

function turnedRun(run: GlyphRun): GlyphRun {
  return { ...run, x: 0, baselineY: run.x + TURN_PIVOT_EM * run.fontSizePx, rotate90: true };
}

function uprightRun(run: GlyphRun, style: TextRunStyle, vert: VerticalMode, metrics: TextMetrics): GlyphRun {
  const { letterSpacingPx: _, justifyExtraPx: __, kerningOff: ___, ...upright } = run;
  const { ascent } = metrics.metrics(style);
  const isCropped = squareHeight(style, vert, metrics) < squareHeight(style, "wordArtVert", metrics);
  const widthPx = run.dataUrl ? run.widthPx : metrics.measure(run.text, style);
  return { ...upright, x: 0, baselineY: run.x + (isCropped ? IDEOGRAPH_ASCENT * style.fontSizePx : ascent), widthPx };
}

/** A column is as wide as a horizontal line of its text would be high. */
function paragraphColumns(stacks: CellStack[], paragraph: ParagraphModel, setting: Typesetting): VerticalColumn[] {
  const widthOf = (sizePx: number | undefined) =>
    lineH(paragraph, sizePx || runStyle({}, setting.scale, setting.fontScale).fontSizePx, setting);
  const spacing = paragraphSpacing(paragraph, widthOf(stacks[0]?.sizePx), setting.scale);
  return stacks.map((stack, index) => ({
    ...stack,
    colW: widthOf(stack.sizePx),
    paraStart: index === 0,
    gapBefore: index === 0 ? spacing.before : 0,
    gapAfter: index === stacks.length - 1 ? spacing.after : 0,
    align: paragraph.align,
  }));
}

function withRaisedMark(run: GlyphRun): GlyphRun {
  if (!RAISED_MARK_RE.test(run.text)) return run;
  const shift = RAISED_MARK_SHIFT * run.fontSizePx;
  return { ...run, x: run.x + shift, baselineY: run.baselineY - shift };
}

/**
 * Places the cells of a column. Each is centred; a rotated word is to the left of its `x`. Half of `around` stays free
 * at either end.
 */
function placeColumn(column: VerticalColumn, left: number, height: number, around: number): TextLine {
  const { colW, usedH, paraStart, trailingSpace, softBreakAfter, align } = column;
  const top = around / 2 + alignOffset(align, height - around - usedH);
  const runs = column.runs.map((run) => ({
    ...run,
    x: left + (run.rotate90 ? colW + run.fontSizePx : colW - run.widthPx) / 2,
    baselineY: run.baselineY + top,
  }));
  return compact<TextLine>({ runs, top, height: usedH, paraStart, trailingSpace, softBreakAfter, align });
}
