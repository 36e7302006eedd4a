/**
 * Right-to-left text. Only whole tokens are reordered here. Within a token, the canvas orders and mirrors the
 * characters.
 */

import type { Bidi } from "bidi-js";
import bidiFactory from "bidi-js/dist/bidi.mjs";
import { maxOf, minOf } from "../../../../shared/index.ts";
import type { ParagraphModel } from "../../../file/index.ts";
import type { LayoutToken } from "./tokens.ts";

/**
 * Matches right-to-left characters. The last block ends before the byte order mark, which pasted text can contain and
 * which has no direction.
 */
const RTL_RE = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefe]/;
const STRONG_RE = /[A-Za-z\u00c0-\ud7ff\uf900-\ufdff\ufe70-\ufefe]/;

let bidi: Bidi | undefined;

/** Whether the first character that has a direction is written from right to left. */
export function paraBaseRtl({ runs }: ParagraphModel): boolean {
  for (const { text } of runs) {
    const strong = STRONG_RE.exec(text);
    if (strong) return RTL_RE.test(strong[0]);
  }
  return false;
}

/**
 * Divides the tokens of a paragraph where the embedding level changes. Without `rtl`, the first letter determines the
 * paragraph's direction.
 */
export function applyBidi(tokens: LayoutToken[], rtl = false): LayoutToken[] {
  const paragraph = tokens.map(({ text }) => text).join("");
  if (!RTL_RE.test(paragraph)) return tokens;
  bidi ??= bidiFactory();
  const levels = embeddingLevels(paragraph, rtl, bidi);
  const pieces: LayoutToken[] = [];
  const addPiece = (piece: LayoutToken) => {
    const before = pieces.at(-1);
    const isJoined = before !== undefined && joins(before, piece);
    if (isJoined) pieces[pieces.length - 1] = { ...before, text: before.text + JOINER };
    pieces.push(isJoined ? { ...piece, text: JOINER + piece.text } : piece);
  };
  let start = 0;
  let tokenEnd = 0;
  for (const token of tokens) {
    tokenEnd += token.text.length;
    for (let end = start + 1; end <= tokenEnd; end++) {
      if (end < tokenEnd && levels[end] === levels[start]) continue;
      addPiece({ ...token, text: paragraph.slice(start, end), level: levels[start] ?? 0 });
      start = end;
    }
  }
  return pieces;
}

/**
 * The zero-width joiner. Pieces of a word are drawn separately, and Arabic letters only keep their joined forms beside
 * this character.
 */
const JOINER = "\u200d";
/** Matches an Arabic letter that connects to the next one, with its diacritics. */
const JOINING_END_RE =
  /[\u0620\u0626\u0628\u062a-\u062e\u0633-\u0647\u0649\u064a\u066e\u066f\u0678-\u0687\u069a-\u06bf\u06c1\u06c2\u06cc\u06ce\u06d0\u06d1\u06fa-\u06fc]\p{M}*$/u;
/** Matches an Arabic letter that connects to the one before it. */
const JOINING_START_RE = /^[\u0620\u0622-\u064a\u066e-\u06d3\u06d5\u06ee\u06ef\u06fa-\u06fc]/;

/** Whether a change of run divides a word between connected letters. */
function joins(before: LayoutToken, after: LayoutToken): boolean {
  return before.srcRun !== after.srcRun && JOINING_END_RE.test(before.text) && JOINING_START_RE.test(after.text);
}

/**
 * The embedding level of each code unit. Both halves of a surrogate pair have the same, so that no cut comes between
 * them.
 */
function embeddingLevels(text: string, rtl: boolean, algorithm: Bidi): Uint8Array {
  const { levels } = algorithm.getEmbeddingLevels(text, rtl ? "rtl" : undefined);
  for (const { index } of text.matchAll(/[\u{10000}-\u{10ffff}]/gu)) levels.copyWithin(index + 1, index, index + 1);
  return levels;
}

/** The tokens of one line from left to right. */
export function visualOrder<Token extends LayoutToken>(tokens: readonly Token[]): readonly Token[] {
  const levels = tokens.map(({ level }) => level);
  const oddLevels = levels.filter((level) => level % 2 === 1);
  if (oddLevels.length === 0) return tokens;
  const lowestOdd = minOf(oddLevels, Infinity);
  const highest = maxOf(levels, 0);
  let ordered = tokens;
  for (let level = highest; level >= lowestOdd; level--) ordered = reverseFromLevel(ordered, level);
  return ordered;
}

function reverseFromLevel<Token extends LayoutToken>(tokens: readonly Token[], level: number): Token[] {
  const result: Token[] = [];
  const stretch: Token[] = [];
  const endStretch = () => {
    for (let token = stretch.pop(); token; token = stretch.pop()) result.push(token);
  };
  for (const token of tokens) {
    if (token.level < level) endStretch();
    (token.level < level ? result : stretch).push(token);
  }
  endStretch();
  return result;
}
