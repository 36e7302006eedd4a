/** Divides a paragraph's runs into the units between which a line can break. */
import { SYMBOL_FONT_RE, symbolRunText } from "../../../../ooxml/symbols/portable.ts";
import type { ParagraphModel, RunModel } from "../../../file/index.ts";
import { type MediaResolver, ptToPx, RAISED_TEXT_SCALE, SMALL_CAPITAL_SCALE, statedSizePx } from "../../tree/index.ts";
import {
  applyCap,
  codePointCount,
  cutAtSharedMarks,
  graphemes,
  isWideChar,
  segmenterBy,
  segments,
} from "../characters.ts";
import type { TextMetrics, TextRunStyle } from "../metrics.ts";
import { latinStyle, runStyle } from "../run-style.ts";
import { type RunLook, runLook } from "./run-look.ts";

/** The typesetting options of a whole frame. */
export interface Typesetting {
  readonly metrics: TextMetrics;
  readonly media?: MediaResolver | undefined;
  /** The scale of the viewport. */
  readonly scale: number;
  /** The scale of shrunk text, relative to its own size. */
  readonly fontScale: number;
  /** The amount by which shrunk text reduces its line spacing, as a fraction. */
  readonly lnSpcReduction: number;
  readonly wrap: boolean;
}

export interface LayoutToken {
  /** A word, a space or tab, one full-width character, or "\n". */
  readonly text: string;
  readonly kind: "word" | "space" | "break";
  readonly style: TextRunStyle;
  readonly look: RunLook;
  /** The index of the paragraph's run. */
  readonly srcRun: number;
  /** Letter spacing in pixels. */
  readonly ls: number;
  /** The distance by which the text is raised, in percent of its size. */
  readonly blPct: number;
  /** The token continues the word of the one before, and only differs in its format. */
  readonly inWord?: true;
  /** The embedding level; 0 throughout a paragraph without right-to-left text. */
  readonly level: number;
}

/**
 * Matches Thai, Lao, Myanmar and Khmer, which are written without spaces. Only a dictionary can tell where their words
 * end.
 */
const SEA_RE = /[\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff]/;
const CUT_WORD_RE = /[-\u2010\u2013]|[“”‘’]{2}/;
/**
 * Matches the places where a word is cut: after a hyphen or dash between two words, but not after a sign or before a
 * number, and between adjacent quotes: a canvas that draws these as one text moves those of a Chinese font closer than
 * they measure.
 */
const CUT_RE = /(?<=[\p{L}\p{N}][-\u2010\u2013])(?=\p{L})|(?<=[“”‘’])(?=[“”‘’])/u;
const NO_BREAK_SPACE = "\u00a0";

export function tokenizeParagraph({ runs }: ParagraphModel, setting: Typesetting): LayoutToken[] {
  return runs.flatMap((run, index) => tokenizeRun(run, index, setting));
}

export function tokenWidth({ text, style, ls }: LayoutToken, metrics: TextMetrics): number {
  return metrics.measure(text, style) + (ls && ls * codePointCount(text));
}

/**
 * Whether two adjacent tokens are parts of one word, which is only divided by a change of run. Parts separated by a
 * hyphen don't count.
 */
export function continuesWord(before: LayoutToken, after: LayoutToken): boolean {
  if (after.inWord) return true;
  if (before.srcRun === after.srcRun || before.kind !== "word" || after.kind !== "word") return false;
  return !before.text.endsWith("-") && (cutText(before.text + after.text)[0]?.text.length ?? 0) > before.text.length;
}

/**
 * The style in the size that the document states. Raised text is raised relative to that size, and gets the line height
 * for it.
 */
export function fullStyle({ style, look, blPct }: LayoutToken): TextRunStyle {
  const { smallCapital } = look;
  if (!blPct && !smallCapital) return style;
  return { ...style, fontSizePx: statedSizePx({ ...style, baselinePct: blPct, smallCapital }) };
}

export function startsWithWideCharacter(text: string): boolean {
  return isWideChar(text.codePointAt(0) ?? 0);
}

function tokenizeRun(run: RunModel, srcRun: number, { metrics, media, scale, fontScale }: Typesetting): LayoutToken[] {
  const blPct = run.baseline ?? 0;
  const style = runStyle(run, scale, fontScale);
  if (blPct) style.fontSizePx *= RAISED_TEXT_SCALE;
  const narrowStyle = substituteKerning(latinStyle(style), metrics);
  let wideStyle: TextRunStyle | undefined;
  const styleOf = ({ text, isShared }: RunPiece) => {
    if (!isShared && !startsWithWideCharacter(text)) return narrowStyle;
    wideStyle ??= substituteKerning({ ...style, fontFamily: style.eaFont ?? style.fontFamily }, metrics);
    return wideStyle;
  };
  const look = runLook(run, scale * fontScale, media);
  const ls = ptToPx(run.letterSpacing ?? 0, scale) * fontScale;
  const isSymbols = SYMBOL_FONT_RE.test(style.fontFamily);
  const hasSmallCaps = run.cap === "small" && !isSymbols;
  const shown = isSymbols ? symbolRunText(run.text) : hasSmallCaps ? run.text : applyCap(run.text, run.cap);
  const pieces: RunPiece[] = cutText(shown);
  const isMixed =
    (style.latinFont ?? style.eaFont) !== undefined && pieces.some(({ text }) => startsWithWideCharacter(text));
  const tokens = (isMixed ? pieces.flatMap(withoutSharedMarks) : pieces).map((piece) => ({
    text: piece.text,
    kind: piece.kind,
    style: styleOf(piece),
    look,
    srcRun,
    ls,
    blPct,
    level: 0,
  }));
  return hasSmallCaps ? tokens.flatMap(withSmallCapitals) : tokens;
}

/** Splits a token with small capitals: its small letters become capitals of a smaller size, in tokens of their own. */
function withSmallCapitals(token: LayoutToken): LayoutToken[] {
  const { style, look } = token;
  const stretches = token.text.match(/\p{Ll}+|\P{Ll}+/gu) ?? [];
  return stretches.map((stretch, at) => {
    const text = applyCap(stretch, "small");
    const part: LayoutToken = at > 0 ? { ...token, text, inWord: true } : { ...token, text };
    if (text === stretch) return part;
    const smaller = { ...style, fontSizePx: SMALL_CAPITAL_SCALE * style.fontSizePx };
    return { ...part, style: smaller, look: { ...look, smallCapital: true } };
  });
}

interface RunPiece extends Piece {
  readonly isShared?: boolean;
}

function withoutSharedMarks({ text, kind }: Piece): RunPiece[] {
  const pieces = cutAtSharedMarks(text).map((part, place) => ({ text: part, kind, isShared: place % 2 === 1 }));
  return pieces.filter((piece) => piece.text !== "");
}

/** The style without kerning if the font's family is missing, so that measuring and drawing give the same result. */
function substituteKerning(style: TextRunStyle, metrics: TextMetrics): TextRunStyle {
  return style.kerning !== false && metrics.substituted?.(style) ? { ...style, kerning: false } : style;
}

export type Piece = Pick<LayoutToken, "text" | "kind">;

export function cutText(text: string): Piece[] {
  const pieces: Piece[] = [];
  let word = "";
  for (const cluster of graphemes(text)) {
    const piece = standalonePiece(cluster);
    if (piece) {
      for (const ended of wordPieces(word)) pieces.push(ended);
      pieces.push(piece);
      word = "";
    } else {
      word += cluster === NO_BREAK_SPACE ? " " : cluster;
    }
  }
  return pieces.concat(wordPieces(word));
}

function standalonePiece(cluster: string): Piece | undefined {
  if (cluster === "\n" || cluster === "\v" || cluster === "\r\n") return { text: "\n", kind: "break" };
  if (cluster === " " || cluster === "\t") return { text: cluster, kind: "space" };
  return startsWithWideCharacter(cluster) ? { text: cluster, kind: "word" } : undefined;
}

function wordPieces(word: string): Piece[] {
  if (word === "") return [];
  return cutWord(word).map((text) => ({ text, kind: "word" }));
}

function cutWord(word: string): string[] {
  if (SEA_RE.test(word)) return segments(word, segmenterBy("word"));
  return CUT_WORD_RE.test(word) ? word.split(CUT_RE) : [word];
}
