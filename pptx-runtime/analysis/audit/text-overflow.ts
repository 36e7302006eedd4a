/** Finds text that is larger than its frame. It is measured if its bounds are known, and estimated otherwise. */
import { minOf, sumOf } from "../../../shared/index.ts";
import type { PxRect, TextLayout } from "../../render/index.ts";
import { lineText, loneLineEnd } from "../../render/portable.ts";
import type { TextFrameBounds } from "../../text-fit/portable.ts";
import { unwrappedLines, wordsOf } from "../reading/node-text.ts";
import { bottomOf, liesWithin, overshoots } from "../rectangles.ts";
import { bestBy, neighbours } from "../tally.ts";
import { EDGE_TOLERANCE_PX } from "./bounds.ts";
import type { AuditEntry } from "./entries.ts";
import { type AuditIssue, EDGES, minorIssue, normalIssue, pastEdges } from "./issue.ts";
import { isTextOnCard, substantialOverlap } from "./overlap.ts";

const OVERFLOW_TOLERANCE_PX = 4;
/** Scripts that part their words by spaces, and so break a line only between words. */
const LETTERS = "\\p{Script=Latin}\\p{Script=Cyrillic}\\p{Script=Greek}\\p{M}";
/** The signs within a figure or beside it, as in "$18.4M" or "12,450". */
const SIGNS = "\\p{Sc}.,:%‰°";
const WORD = `[${LETTERS}${SIGNS}\\p{Nd}]*`;
const WHOLE_WORD = new RegExp(WORD.replace("*", "+"), "gu");
/** Matches a word or figure with the end of a line in it. */
const BROKEN_WORD = new RegExp(
  `${WORD}(?:[${LETTERS}]\n[${LETTERS}]|\\p{Nd}\n[${LETTERS}${SIGNS}\\p{Nd}]|[${LETTERS}${SIGNS}]\n\\p{Nd})${WORD}`,
  "u",
);
/** Matches a line that is only a figure with its unit, as in "12.84 亿元" or "-3.5 %". */
const FIGURE = new RegExp(`^[^\\p{L}\\p{Nd}]{0,3}\\p{Nd}[\\p{Nd}.,:]*\\s?[\\p{L}${SIGNS}]{1,4}$`, "u");

export function textOverflowIssues(entry: AuditEntry, content: readonly AuditEntry[], page: PxRect): AuditIssue[] {
  const { text, textBounds } = entry;
  if (!text) return [];
  // For rotated text, the sides of the frame are different ones.
  if (text.turned) return [];
  if (textBounds) return measuredOverflow(entry, text, textBounds);
  if (text.contentWidth !== undefined) {
    const pastSides = Math.round(text.contentWidth + text.insets.l + text.insets.r - entry.w);
    if (pastSides > OVERFLOW_TOLERANCE_PX)
      return [
        normalIssue("overflow", `Text overflow: ${entry.label} columns run ${pastSides}px past the sides of its box`),
      ];
  }

  const overflowPx = Math.round((text.inkBottom ?? text.contentHeight) + text.insets.t - entry.h);
  if (overflowPx <= OVERFLOW_TOLERANCE_PX) return [];
  const spill = { x: entry.x, y: bottomOf(entry), w: entry.w, h: overflowPx };
  const hit = content.find(
    (other) => other !== entry && substantialOverlap(spill, other) && !isTextOnCard(entry, other),
  );
  const past = Math.round(bottomOf(spill) - page.h - EDGE_TOLERANCE_PX);
  return [hit && `collides with ${hit.label}`, past > 0 && `${past}px past the bottom edge of the slide`]
    .filter(Boolean)
    .map((harm) =>
      normalIssue("overflow", `Text overflow: ${entry.label} text runs ${overflowPx}px past its box and ${harm}`),
    );
}

function measuredOverflow(
  { x, y, w, h, label }: AuditEntry,
  { insets, lines }: TextLayout,
  bounds: TextFrameBounds,
): AuditIssue[] {
  const { l, t, r, b } = insets;
  // Some fonts have empty space around a single line of full-width characters. It doesn't count here, as when texts
  // shrink to fit.
  const seen = { ...bounds, h: Math.min(bounds.h, y + t + loneLineEnd(lines) - bounds.y) };
  const amounts = overshoots(seen, { x: x + l, y: y + t, w: w - l - r, h: h - t - b });
  const edges = EDGES.filter((edge) => Math.round(amounts[edge] - bounds.epsilonPx) > OVERFLOW_TOLERANCE_PX);
  if (edges.length === 0) return [];
  const what = bounds.kind === "ink" ? "text ink" : "laid-out text";
  // Text that only runs into the margins of its frame doesn't leave it.
  const issue = liesWithin(seen, { x, y, w, h }, bounds.epsilonPx) ? minorIssue : normalIssue;
  return [
    issue("overflow", `Text overflow: ${label} ${what} runs ${pastEdges(edges, amounts, " of its content box")}`),
  ];
}

/** Finds broken words, and names one for each frame and each table. */
export function brokenWordIssues({ node, text, label }: AuditEntry): AuditIssue[] {
  const texts = node.type === "table" ? node.cells.map((cell) => cell.text) : [text];
  return texts.flatMap((each) => (each ? brokenWord(each, label) : [])).slice(0, 1);
}

function brokenWord(text: TextLayout, label: string): AuditIssue[] {
  return brokenWords(text).map(({ word }) =>
    normalIssue("overflow", `Broken word: ${label} is too narrow for "${word}", which goes on in the next line`),
  );
}

/**
 * The largest scale at which no word of the text is broken, relative to its present size. It is 1 if no word is broken
 * now.
 */
export function unbrokenScale(text: TextLayout, width: number): number {
  return minOf(
    brokenWords(text).map((broken) => width / broken.width),
    1,
  );
}

/** The widest word in scripts that separate words by spaces, judging by the number of letters. */
export function widestWord(text: TextLayout): { readonly word: string; readonly width: number } | undefined {
  const words = wordsOf(text).flatMap((run) =>
    Array.from(run.text.matchAll(WHOLE_WORD), ([word]) => ({
      word,
      width: (run.widthPx * word.length) / run.text.length,
    })),
  );
  return bestBy(words, ({ width }) => width);
}

function brokenWords(text: TextLayout): { readonly word: string; readonly width: number }[] {
  if (text.turned || text.vert) return [];
  const words = neighbours(text.lines).flatMap(([line, next]) => {
    if (line.trailingSpace || line.softBreakAfter !== undefined || next.paraStart) return [];
    const [broken] = BROKEN_WORD.exec(`${lineText(line)}\n${lineText(next)}`) ?? [];
    const width = (line.runs.at(-1)?.widthPx ?? 0) + (next.runs[0]?.widthPx ?? 0);
    return broken ? { word: broken.replace("\n", ""), width } : [];
  });
  return [...brokenFigures(text), ...words];
}

/**
 * Numbers that are separated from their unit by a line break, or broken themselves. In running text, this is normal.
 */
function brokenFigures({ lines }: TextLayout): { readonly word: string; readonly width: number }[] {
  const inOne = (parts: readonly { readonly text: string }[]) =>
    parts
      .map(({ text }) => text)
      .join("")
      .trim();
  const whole = unwrappedLines(lines);
  if (whole.length === lines.length) return [];
  const shown = lines.flatMap((line) => unwrappedLines([line]).map(inOne));
  return whole.flatMap((parts) => {
    const word = inOne(parts);
    return FIGURE.test(word) && !shown.includes(word)
      ? { word, width: sumOf(parts.map(({ widthPx }) => widthPx)) }
      : [];
  });
}
