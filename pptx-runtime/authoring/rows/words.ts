/** Distributes the words that an agent has sent for a new entry over the texts that the other entries have. */
import { hasText, type NodeInfo } from "../../analysis/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import { isFigure } from "../drawn/fitted-texts.ts";
import { paragraphsOf, runsOf, textOf, withBullets } from "../drawn/sent-texts.ts";
import type { Drawn, Leaf } from "./joining.ts";
import type { EntryNumbers } from "./numbers.ts";
import { isNear } from "./series.ts";

type Paragraph = Record<string, unknown>;

/** The paragraphs for the elements of a new entry, in the looks of the entry that is copied. */
export function wordsFor(
  drawn: readonly Drawn[],
  leaves: readonly Leaf[],
  numbers: EntryNumbers | undefined,
  place: number,
): Map<NodeInfo, Paragraph[]> {
  const model = leaves.map(({ info }) => info);
  const number = model.find((info) => numbers?.infos.includes(info));
  const texts = model.filter((info) => hasText(info) && info !== number).sort(asRead);
  const written = drawn.flatMap(({ op, role }) => {
    const lines = number && numbers ? withoutNumber(linesOf(op), numbers, place) : linesOf(op);
    return lines.length > 0 ? [{ lines, info: leaves.find((leaf) => leaf.role === role)?.info }] : [];
  });
  const words = new Map<NodeInfo, Paragraph[]>();
  if (number && numbers) words.set(number, [{ runs: [{ text: numbers.textAt(place) }] }]);
  const [only, another] = written;
  if (!only) return words;
  if (!another) {
    for (const [info, lines] of distributed(only.lines, texts)) words.set(info, lines);
    return words;
  }
  const open = written.filter(({ info, lines }) => {
    const isFound = info !== undefined && texts.includes(info) && !words.has(info);
    if (isFound) words.set(info, lines);
    return !isFound;
  });
  for (const { lines } of open) {
    const info = texts.find((text) => !words.has(text));
    if (info) words.set(info, lines);
  }
  return words;
}

/** The order in which texts are read. A heading's strip may begin in the same corner as the card that has the text. */
function asRead(one: NodeInfo, other: NodeInfo): number {
  const isSameCorner = isNear(one.x, other.x) && isNear(one.y, other.y);
  return isSameCorner ? one.h - other.h : one.y - other.y || one.x - other.x;
}

/** An agent may also have written the number that the entry gets by itself: as a line of its own, or in front. */
function withoutNumber(lines: readonly Paragraph[], numbers: EntryNumbers, place: number): Paragraph[] {
  const [first, ...others] = lines;
  if (!first) return [];
  const text = textOf([first]);
  const isNumber = (words: string) => words.replace(/\s/g, "") === numbers.textAt(place).replace(/\s/g, "");
  // A line break ends a number as a colon does.
  if (isNumber(text) || (others.length > 0 && numbers.withoutNumber(`${text}: `, place) === "")) return others;
  const start = text.slice(0, text.length - numbers.withoutNumber(text, place).length);
  const [run, ...runs] = runsOf(first);
  const words = String(run?.text ?? "");
  return start && words.startsWith(start)
    ? [{ ...first, runs: [{ ...run, text: words.slice(start.length) }, ...runs] }, ...others]
    : [...lines];
}

/** One line for each text, and the rest for the last one. A figure goes where the others have theirs. */
function distributed(lines: readonly Paragraph[], texts: readonly NodeInfo[]): [NodeInfo, Paragraph[]][] {
  const isNumeric = (text: string) => isFigure(text.trim());
  const [figure, anotherFigure] = lines.filter((line) => isNumeric(textOf([line])));
  const [place, anotherPlace] = texts.filter(({ text }) => isNumeric(text));
  const isPaired = texts.length > 1 && figure && place && !anotherFigure && !anotherPlace;
  const [rest, places] = isPaired
    ? [lines.filter((line) => line !== figure), texts.filter((text) => text !== place)]
    : [lines, texts];
  const filled = places.flatMap((info, at): [NodeInfo, Paragraph[]][] => {
    const own = at < places.length - 1 ? rest.slice(at, at + 1) : rest.slice(at);
    return own.length > 0 ? [[info, own]] : [];
  });
  return isPaired ? [[place, [figure]], ...filled] : filled;
}

/**
 * The lines of an op, each as a paragraph. Their looks are those of the copied text, except for words that the agent has
 * set off from the others.
 */
function linesOf(op: OpRecord): Paragraph[] {
  return paragraphsOf(withBullets(op)).flatMap((paragraph): Paragraph[] => {
    const runs = runsOf(paragraph);
    const [run, another] = runs;
    const level = paragraph.level === undefined ? {} : { level: paragraph.level };
    if (!another) {
      const texts = String(run?.text ?? "").split("\n");
      return texts.map((text) => ({ ...level, runs: [{ text }] }));
    }
    const isSetOff = runs.some(({ bold }) => bold !== run?.bold);
    return [
      { ...level, runs: runs.map(({ text, bold }) => (isSetOff ? { text, stressed: bold === true } : { text })) },
    ];
  });
}
