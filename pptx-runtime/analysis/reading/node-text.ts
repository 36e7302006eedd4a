/** The text of a rendered node, as agents get it. */
import { compact, maxOf, roundTo, sumOf } from "../../../shared/index.ts";
import type { GlyphRun, RenderNode, TextLayout, TextLine } from "../../render/index.ts";
import { inReadingOrder, isBlank, lineText } from "../../render/portable.ts";
import { isShapeNode, visibleRuns } from "../../text-fit/portable.ts";
import { bestBy } from "../tally.ts";

/** The scripts that are written from the right. */
export const RIGHT_TO_LEFT = /\p{Script=Arabic}|\p{Script=Hebrew}/u;

const HAN = /\p{Script=Han}/gu;

/** The width of a space in ems. A wrapped line doesn't have the one at its end. */
const SPACE_EM = 0.28;

export interface ParagraphSummary {
  text: string;
  /** The size of its largest run. */
  px: number;
  color?: string;
}

/** The text of a shape or text box. */
export function layoutOf(node: RenderNode | undefined): TextLayout | undefined {
  return node && isShapeNode(node) ? node.text : undefined;
}

export function runsOf(layout: TextLayout | undefined): GlyphRun[] {
  return layout?.lines.flatMap(({ runs }) => runs) ?? [];
}

/** The visible runs of a text, without the bullets. */
export function wordsOf({ lines }: TextLayout): GlyphRun[] {
  return visibleRuns(lines).filter(({ isBullet }) => !isBullet);
}

/** Whether most letters are bold. */
export function isMostlyBold(layout: TextLayout): boolean {
  const lengths = wordsOf(layout).map(({ bold, text }) => (bold ? text.length : -text.length));
  return sumOf(lengths) > 0;
}

/** The words and spaces between two places where a line has to end, without bullets. */
export function unwrappedLines(lines: readonly TextLine[]): Pick<GlyphRun, "text" | "widthPx">[][] {
  const unwrapped: Pick<GlyphRun, "text" | "widthPx">[][] = [];
  let endsHere = true;
  for (const { runs, paraStart, softBreakAfter, trailingSpace } of lines) {
    if (paraStart || endsHere) unwrapped.push([]);
    const words = inReadingOrder(runs).filter(({ isBullet }) => !isBullet);
    const space = trailingSpace ? [{ text: " ", widthPx: SPACE_EM * (words[0]?.fontSizePx ?? 0) }] : [];
    unwrapped.at(-1)?.push(...words, ...space);
    endsHere = softBreakAfter !== undefined;
  }
  return unwrapped;
}

export function nonSpaceLength(text: string): number {
  return text.replace(/\s/g, "").length;
}

/** How long a text is in Latin letters. A Chinese character says as much as two of them. */
export function latinLength(text: string): number {
  return text.replace(HAN, "$&$&").length;
}

/** The text without bullets. Wrapped lines are joined, and paragraphs and line breaks become line feeds. */
export function layoutTextForAi(layout: TextLayout | undefined): string {
  const lines = layout?.lines ?? [];
  return lines
    .map(({ runs, trailingSpace, softBreakAfter }, index) => {
      const words = lineText({ runs: runs.filter(({ isBullet }) => !isBullet) });
      const isBroken = softBreakAfter !== undefined || lines[index + 1]?.paraStart;
      return words + (trailingSpace ? " " : "") + (isBroken ? "\n" : "");
    })
    .join("");
}

/**
 * The text of a table, with a line for each row and tabs between the cells. Cells that are covered by a merged one are
 * empty, so that the number of columns is correct.
 */
export function nodeText(node: RenderNode): string {
  if (node.type !== "table") return layoutTextForAi(layoutOf(node));
  const rows: string[][] = [];
  for (const { row, col, text } of node.cells) {
    const cells = rows[row] ?? [];
    cells[col] = layoutTextForAi(text);
    rows[row] = cells;
  }
  const columns = maxOf(
    node.cells.map(({ col }) => col + 1),
    0,
  );
  return Array.from(rows, (cells = []) =>
    Array.from({ length: columns }, (_, col) => cells[col] ?? "").join("\t"),
  ).join("\n");
}

/** The paragraphs that aren't blank. */
export function paragraphs(node: RenderNode): ParagraphSummary[] {
  const summaries: ParagraphSummary[] = [];
  for (const line of layoutOf(node)?.lines ?? []) {
    const lead = bestBy(line.runs, ({ fontSizePx }) => fontSizePx);
    const px = roundTo(lead?.fontSizePx ?? 0, 1);
    const text = lineText(line) + (line.trailingSpace ? " " : "");
    const open = line.paraStart ? undefined : summaries.at(-1);
    if (open) Object.assign(open, { text: open.text + text, px: Math.max(open.px, px) });
    else summaries.push(compact({ text, px, color: lead?.color }));
  }
  return summaries.filter(({ text }) => !isBlank(text));
}
