/**
 * Models emphasise words with two asterisks on each side, as in Markdown. On a slide, the asterisks would be visible.
 */
import { isPlainRecord, isRecord, mapValues } from "./records.ts";

const WORD = String.raw`[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{N}]`;
const INNER = String.raw`(?:(?!\*\*)[^\n])+?`;
/**
 * Matches emphasised text. Asterisks also have other meanings: four or more hide a part of a number, and footnote marks
 * are followed by a space, punctuation or nothing. In powers such as x**2 + y**2, both marks are within words, while of
 * a pair of emphasis marks at most one is.
 */
const STRESSED = new RegExp(
  String.raw`(?<!\*)(?:(?<!${WORD})|(?=\*{2,3}${INNER}\*{2,3}(?!\*|${WORD})))` +
    String.raw`\*{2,3}(?=[^\s*,.;:!?)，。；：！？、）])(${INNER}(?<=[^\s*]))\*{2,3}(?!\*)`,
  "gu",
);

export interface MarkedPart {
  readonly text: string;
  readonly isStressed: boolean;
}

export function markedParts(text: string): MarkedPart[] {
  // Splitting by a pattern with a group puts the captured text at every second index.
  const parts = text.split(STRESSED).map((part, index) => ({ text: part, isStressed: index % 2 === 1 }));
  const written = parts.filter((part) => part.text);
  return written.length > 0 ? written : [{ text, isStressed: false }];
}

export function withoutMarks(text: string): string {
  return text.replace(STRESSED, "$1");
}

/** Removes the marks from all texts in a tree of lists and plain records. */
export function withoutMarksIn<Value>(value: Value): Value;
export function withoutMarksIn(value: unknown): unknown {
  if (typeof value === "string") return withoutMarks(value);
  if (Array.isArray(value)) return value.map(withoutMarksIn);
  return isPlainRecord(value) ? mapValues(value, withoutMarksIn) : value;
}

/**
 * Replaces the marks in paragraphs by bold runs, and returns whether there were any. The paragraphs are changed in
 * place. "placed" and "rewritten" texts take the format of their place. If such a text is emphasised as a whole, it
 * gets no bold. "rewritten" texts also take the formats of earlier runs, so each new run only says whether it stands out:
 * the words that it replaces may have done so by their colour.
 */
export function resolveStressMarks(
  paragraphs: readonly Record<string, unknown>[],
  text: "placed" | "rewritten" | "new",
): boolean {
  const runsOf = ({ runs }: Record<string, unknown>): unknown[] => (Array.isArray(runs) ? runs : []);
  const partsOf = (run: unknown) => (isRecord(run) && typeof run.text === "string" ? markedParts(run.text) : []);
  const parts = paragraphs.flatMap(runsOf).flatMap(partsOf);
  if (!parts.some(({ isStressed }) => isStressed)) return false;
  const isAllStressed = text !== "new" && parts.every((part) => part.isStressed || !part.text.trim());
  const looksOf = (isStressed: boolean) => {
    if (isAllStressed) return {};
    return text === "rewritten" ? { stressed: isStressed } : isStressed && { bold: true };
  };
  for (const paragraph of paragraphs) {
    if (!Array.isArray(paragraph.runs)) continue;
    paragraph.runs = paragraph.runs.flatMap((run: unknown) => {
      const marked = partsOf(run);
      if (!isRecord(run) || !marked.some(({ isStressed }) => isStressed)) return [run];
      return marked.map((part) => ({ ...looksOf(part.isStressed), ...run, text: part.text }));
    });
  }
  return true;
}
