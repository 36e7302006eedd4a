/** Decides which tokens share a line. */
import { graphemes } from "../characters.ts";
import type { TextMetrics } from "../metrics.ts";
import { kinsokuForbidsBreak, mayHang } from "./kinsoku.ts";
import { type TabRuler, tabWidth } from "./tabs.ts";
import { continuesWord, type LayoutToken, tokenWidth } from "./tokens.ts";

export interface MeasuredToken extends LayoutToken {
  readonly width: number;
  /** The position in the paragraph, in reading order. */
  readonly logicalOrder: number;
}

export interface TokenLine {
  tokens: MeasuredToken[];
  /** The run that holds the line break which ended the line. */
  softBreakAfter?: number;
  /** Whether the last token is a mark beyond the end of the line. */
  hangs: boolean;
}

/** The widths of a paragraph's lines. They are infinite if the text doesn't wrap. */
export interface LineWidths {
  readonly first: number;
  readonly rest: number;
}

/**
 * Fills each line as far as possible. Spaces stay on the line before them, even beyond its edge. A word that is wider
 * than a line begins a new one and is divided, and the text continues after its last part. If punctuation can be beyond
 * the edge, a mark that doesn't fit still ends its line.
 */
export function breakLines(
  tokens: readonly MeasuredToken[],
  widths: LineWidths,
  ruler: TabRuler,
  metrics: TextMetrics,
  marksHang = false,
): TokenLine[] {
  const lines: TokenLine[] = [];
  let current: MeasuredToken[] = [];
  let used = 0;
  let hangs = false;
  const available = () => (lines.length === 0 ? widths.first : widths.rest);
  const overflows = (word: MeasuredToken) => used + word.width > available();
  const endLine = (line: Omit<TokenLine, "hangs">, carried: MeasuredToken[] = []) => {
    lines.push({ ...line, hangs });
    hangs = false;
    current = carried;
    used = carried.reduce((sum, { width }) => sum + width, 0);
  };
  const append = (token: MeasuredToken) => {
    current.push(token);
    used += token.width;
  };
  const appendWord = (word: MeasuredToken, next: MeasuredToken | undefined) => {
    if (marksHang && current.length > 0 && overflows(word) && used <= available() && mayHang(word, next)) {
      hangs = true;
      return append(word);
    }
    while (current.length > 0 && overflows(word)) {
      const cut = breakPosition(current, word);
      endLine({ tokens: current.slice(0, cut) }, current.slice(cut));
    }
    if (!overflows(word)) return append(word);
    for (const piece of hardBreak(word, available(), metrics)) {
      if (current.length > 0) endLine({ tokens: current });
      append(piece);
    }
  };

  for (const [index, token] of tokens.entries()) {
    if (token.text === "\t") {
      const width = tabWidth(ruler, lines.length === 0, used, () => widthUpToTab(tokens, index + 1));
      append({ ...token, width });
    } else if (token.kind === "break") endLine({ tokens: current, softBreakAfter: token.srcRun });
    else if (token.kind === "space") append(token);
    else appendWord(token, tokens[index + 1]);
  }
  lines.push({ tokens: current, hangs });
  return lines;
}

function widthUpToTab(tokens: readonly MeasuredToken[], start: number): number {
  let width = 0;
  for (let at = start; at < tokens.length; at++) {
    const token = tokens[at];
    if (!token || token.text === "\t" || token.kind === "break") break;
    width += token.width;
  }
  return width;
}

/** The number of tokens that stay on a full line if `next` would follow; all of them if no better place is allowed. */
function breakPosition(line: readonly MeasuredToken[], next: MeasuredToken): number {
  let after = next;
  for (let cut = line.length; cut > 0; cut--) {
    const before = line[cut - 1];
    if (!before || !(kinsokuForbidsBreak(before, after) || continuesWord(before, after))) return cut;
    after = before;
  }
  return line.length;
}

/** Cuts a word that is wider than a line into pieces that fit, each of at least one grapheme cluster. */
function hardBreak(token: MeasuredToken, lineWidth: number, metrics: TextMetrics): MeasuredToken[] {
  const clusters = graphemes(token.text);
  const pieces: MeasuredToken[] = [];
  let count = 1;
  for (let start = 0; start < clusters.length; start += count) {
    const pieceOf = (length: number) => {
      const text = clusters.slice(start, start + length).join("");
      return { ...token, text, width: tokenWidth({ ...token, text }, metrics) };
    };
    const fits = (tried: number) => start + tried <= clusters.length && pieceOf(tried).width <= lineWidth;
    count = mostThatFit(fits(count) ? count : 1, fits);
    pieces.push(pieceOf(count));
  }
  return pieces;
}

/**
 * The largest number that fits. The search first doubles its steps and then halves them, since a line can contain any
 * number of characters without width.
 */
function mostThatFit(least: number, fits: (count: number) => boolean): number {
  let [fitting, step] = [least, 1];
  for (; fits(fitting + step); step *= 2) fitting += step;
  for (step /= 2; step >= 1; step /= 2) {
    if (fits(fitting + step)) fitting += step;
  }
  return fitting;
}
