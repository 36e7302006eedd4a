import { sumOf } from "../../../../shared/index.ts";
import type { TextAlign } from "../../../file/index.ts";
import type { GlyphRun } from "../../tree/index.ts";
import { codePointCount, isWideChar } from "../characters.ts";
import type { TextMetrics } from "../metrics.ts";

/** How far a line is moved into the free space. Negative if it overflows. */
export function alignOffset(align: TextAlign | undefined, free: number): number {
  if (align === "center") return free / 2;
  return align === "right" ? free : 0;
}

/**
 * Widens a line by `extra`: after its spaces, and where there is a full-width character on either side. Words and
 * numbers aren't widened, except in a line that runs from right to left or is `distributed`, which is widened between
 * all characters. A mark beyond the end of the line is moved with it.
 */
export function justifyLine(runs: GlyphRun[], extra: number, metrics: TextMetrics, distributed = false): GlyphRun[] {
  if (extra <= 0) return runs;
  const last = runs.at(-1);
  if (last?.hangs) {
    return [...justifyLine(runs.slice(0, -1), extra, metrics, distributed), { ...last, x: last.x + extra }];
  }
  const lineText = runs.map(({ text }) => text).join("");
  if (distributed || runs.some(({ rtl }) => rtl)) {
    const gaps = codePointCount(lineText) - 1;
    return gaps > 0 ? widenCharacters(runs, extra / gaps) : runs;
  }
  const visible = lineText.replace(/ +$/, "").length;
  const pieces = runs.flatMap((run) => cutAtGaps(run, metrics));
  let end = 0;
  const counted = pieces.map((piece, at) => {
    end += piece.text.length;
    return { piece, gaps: gapsIn(piece.text, pieces[at + 1]?.text, end - visible) };
  });
  const gaps = sumOf(counted.map((one) => one.gaps));
  return gaps > 0 ? widenPieces(counted, extra / gaps) : runs;
}

interface CountedPiece {
  readonly piece: GlyphRun;
  /** The number of gaps that are widened. */
  readonly gaps: number;
}

const isWide = (text: string | undefined) => text !== undefined && isWideChar(text.codePointAt(0) ?? 0);

/**
 * Counts the gaps of a piece that can be widened. `beyond` is the number of characters from the last visible one to the
 * end of the piece, and negative if that one comes later.
 */
function gapsIn(text: string, next: string | undefined, beyond: number): number {
  if (isWide(text)) return codePointCount(text) - Number(beyond >= 0);
  const spaces = trailingSpaces(text);
  if (beyond >= 0) return Math.max(spaces - beyond, 0);
  return spaces > 0 ? spaces : Number(isWide(next));
}

function widenPieces(counted: readonly CountedPiece[], perGap: number): GlyphRun[] {
  let shift = 0;
  return counted.map(({ piece, gaps }) => {
    const growth = gaps * perGap;
    const moved = { ...piece, x: piece.x + shift, widthPx: piece.widthPx + growth };
    shift += growth;
    return isWide(piece.text) && gaps > 0 ? { ...moved, justifyExtraPx: perGap } : moved;
  });
}

/**
 * Divides a run into parts of full-width characters and words with the spaces after them. They share the run's width.
 */
function cutAtGaps(run: GlyphRun, metrics: TextMetrics): GlyphRun[] {
  const { fontFamily, fontSizePx, bold, italic, letterSpacingPx = 0 } = run;
  const texts: string[] = [];
  for (const character of run.text) {
    const last = texts.at(-1);
    const isNew = last === undefined || isWide(character) !== isWide(last) || (character !== " " && last.endsWith(" "));
    if (isNew) texts.push(character);
    else texts[texts.length - 1] = last + character;
  }
  if (texts.length <= 1) return [run];
  const fragments = texts.map((text) => ({
    text,
    width: metrics.measure(text, { fontFamily, fontSizePx, bold, italic }) + letterSpacingPx * codePointCount(text),
  }));
  const total = sumOf(fragments.map(({ width }) => width));
  const factor = total === 0 ? 1 : run.widthPx / total;
  let x = run.x;
  return fragments.map(({ text, width }) => {
    const fragment = { ...run, text, x, widthPx: width * factor };
    x += fragment.widthPx;
    return fragment;
  });
}

function widenCharacters(runs: GlyphRun[], justifyExtraPx: number): GlyphRun[] {
  let shift = 0;
  return runs.map((run) => {
    const x = run.x + shift;
    const growth = justifyExtraPx * codePointCount(run.text);
    shift += growth;
    return { ...run, x, widthPx: run.widthPx + growth, justifyExtraPx };
  });
}

function trailingSpaces(text: string): number {
  let count = 0;
  while (text[text.length - 1 - count] === " ") count++;
  return count;
}
