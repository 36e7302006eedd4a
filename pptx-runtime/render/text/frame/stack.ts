/** Arranges paragraphs in a column, with their margins, bullets, spacing and alignment. */
import { clamp, compact, minOf } from "../../../../shared/index.ts";
import type { ParagraphModel, RunModel, TextAlign } from "../../../file/index.ts";
import { emuToPx, type GlyphRun, type TextLine } from "../../tree/index.ts";
import type { TextMetrics } from "../metrics.ts";
import { alignOffset, justifyLine } from "../paragraph/alignment.ts";
import { paraBaseRtl } from "../paragraph/bidi.ts";
import { type Bullet, paragraphBullets } from "../paragraph/bullets.ts";
import { layoutParagraph, type ParagraphLine } from "../paragraph/layout-paragraph.ts";
import { leftMarginEmu, paragraphSpacing } from "../paragraph/line-box.ts";
import { glyphRun } from "../paragraph/run-look.ts";
import { tabRuler } from "../paragraph/tabs.ts";
import type { Typesetting } from "../paragraph/tokens.ts";

interface StackOptions {
  /** Whether the space after the last paragraph is left out. */
  trimEdgeSpacing?: boolean | undefined;
  /** Whether the lines are aligned with each other, and centred in the column as a block. */
  isCentered?: boolean | undefined;
}

export interface TextStack {
  lines: TextLine[];
  contentHeight: number;
  /** The lowest baseline plus descent; absent once the lines are spread over columns. */
  inkBottom?: number;
}

/** The format's deepest level. The page refuses a whole deck if a line has a deeper one. */
const MAX_LEVEL = 8;
/** The height of a picture bullet, in font sizes. It is on the baseline, and as high as a letter with an ascender. */
const PICTURE_BULLET_EM = 0.8;

export function stackParagraphs(
  paragraphs: readonly ParagraphModel[],
  columnWidth: number,
  setting: Typesetting,
  { trimEdgeSpacing, isCentered }: StackOptions = {},
): TextStack {
  const bullets = paragraphBullets(paragraphs, setting);
  const lines: TextLine[] = [];
  const places: Pick<AlignedLine, "free" | "align">[] = [];
  let y = 0;
  let inkBottom = 0;
  for (const [index, paragraph] of paragraphs.entries()) {
    const margins = paragraphMargins(paragraph, bullets[index], columnWidth, setting);
    const aligned = alignedLines(paragraph, margins, setting);
    const spacing = paragraphSpacing(paragraph, aligned[0]?.singleH ?? 0, setting.scale);
    if (index > 0) y += spacing.before;
    for (const line of aligned) {
      lines.push(placeLine(line, y, line === aligned[0], paragraph, margins));
      places.push(line);
      inkBottom = Math.max(inkBottom, y + line.baseline + line.descent);
      y += line.height;
    }
    if (!trimEdgeSpacing || index < paragraphs.length - 1) y += spacing.after;
  }
  return { lines: isCentered ? centerBlock(lines, places) : lines, contentHeight: y, inkBottom };
}

/** Centres a block of lines. The free space beside the longest line is divided evenly. */
function centerBlock(lines: readonly TextLine[], places: readonly Pick<AlignedLine, "free" | "align">[]): TextLine[] {
  const free = minOf(
    places.map((place) => place.free),
    Infinity,
  );
  return lines.map((line, at) => moveLine(line, free / 2 - alignOffset(places[at]?.align, free), 0));
}

export function bottomOf(lines: readonly TextLine[]): number {
  return lines.reduce((bottom, { top, height }) => Math.max(bottom, top + height), 0);
}

export function moveLine(line: TextLine, dx: number, dy: number): TextLine {
  if (dx === 0 && dy === 0) return line;
  const runs = line.runs.map((run) => ({ ...run, x: run.x + dx, baselineY: run.baselineY + dy }));
  return { ...line, runs, top: line.top + dy };
}

interface Margins {
  marL: number;
  indent: number;
  /** The width from the margin to the column's right edge. */
  width: number;
  /** The additional indent of the first line. */
  firstLineShift: number;
  bullet?: GlyphRun;
}

/**
 * A paragraph's margins. The indent of a paragraph with a bullet is the position of the bullet. The text begins at the
 * margin, unless the bullet reaches beyond it.
 */
function paragraphMargins(
  paragraph: ParagraphModel,
  bullet: Bullet | undefined,
  columnWidth: number,
  { metrics, scale }: Typesetting,
): Margins {
  const marL = emuToPx(leftMarginEmu(paragraph), scale);
  const indent = emuToPx(paragraph.indent ?? 0, scale);
  const width = Math.max(columnWidth - marL, 1);
  // A first line can extend into the margin, but not beyond it.
  if (!bullet) return { marL, indent, width, firstLineShift: Math.max(indent, Math.min(-marL, 0)) };
  const run = bulletRun(bullet, Math.max(marL + indent, 0), metrics);
  return { marL, indent, width, firstLineShift: Math.max(run.x + run.widthPx - marL, 0), bullet: run };
}

export function bulletRun({ text, style, look }: Bullet, x: number, metrics: TextMetrics): GlyphRun {
  const width = look.dataUrl ? PICTURE_BULLET_EM * style.fontSizePx : metrics.measure(text, style);
  return { ...glyphRun(text, width, style, look, metrics), x, italic: false, isBullet: true };
}

interface AlignedLine extends ParagraphLine {
  /** The alignment, which is never justified, since such a line leaves nothing free. */
  align: TextAlign;
  /** The free width. Zero if the text wraps, since it uses its full width then. */
  free: number;
}

/** The paragraph's lines with their runs at their final x. From right to left, margin and bullet change sides. */
function alignedLines(paragraph: ParagraphModel, margins: Margins, setting: Typesetting): AlignedLine[] {
  const { marL, width, firstLineShift, bullet } = margins;
  const rtl = paragraph.rtl || (!paragraph.align && paraBaseRtl(paragraph));
  const start = rtl ? "right" : "left";
  const align = paragraph.align ?? start;
  const ruler = tabRuler(paragraph, marL, marL + firstLineShift, setting.scale);
  const lines = layoutParagraph(paragraph, { first: width - firstLineShift, rest: width }, ruler, setting);
  return lines.map((line, index) => {
    const shift = index === 0 ? firstLineShift : 0;
    const free = width - shift - line.runs.reduce((sum, run) => sum + (run.hangs ? 0 : run.widthPx), 0);
    const wrapped = index < lines.length - 1 && line.softBreakAfter === undefined;
    const distributed = align === "distribute";
    const justified = distributed || (align === "justify" && wrapped);
    if (justified) line.runs = justifyLine(line.runs, free, setting.metrics, distributed);
    const unused = justified ? 0 : free;
    const side = distributed || align === "justify" ? start : align;
    const offset = alignOffset(side, unused);
    for (const run of line.runs) run.x += rtl ? offset : marL + shift + offset;
    if (bullet && index === 0) {
      const mirroredX = marL + width - bullet.x - bullet.widthPx - (unused - offset);
      line.runs.unshift(rtl ? { ...bullet, x: mirroredX, rtl: true } : { ...bullet, x: bullet.x + offset });
    }
    return Object.assign(line, { align: side, free: wrapped ? 0 : unused });
  });
}

function lookOf(run: RunModel | undefined): TextLine["emptyLook"] {
  return run && compact({ bold: run.bold, italic: run.italic, color: run.color });
}

function placeLine(
  line: ParagraphLine,
  top: number,
  paraStart: boolean,
  paragraph: ParagraphModel,
  margins: Margins,
): TextLine {
  for (const run of line.runs) run.baselineY = top + line.baseline - (run.baselineShiftPx ?? 0);
  return compact<TextLine>({
    runs: line.runs,
    emptyLook: paragraph.runs.length === 0 ? lookOf(paragraph.emptyRun) : undefined,
    top,
    height: line.height,
    inkBottomOffset: line.baseline + line.descent,
    leadAbove: line.baseline - line.ascent || undefined,
    paraStart,
    trailingSpace: line.trailingSpace,
    softBreakAfter: line.softBreakAfter,
    align: paragraph.align,
    level: clamp(paragraph.level ?? 0, 0, MAX_LEVEL) || undefined,
    marLPx: margins.marL || undefined,
    indentPx: margins.indent || undefined,
  });
}
