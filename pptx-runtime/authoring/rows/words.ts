/** Distributes the words that an agent has sent for a new entry over the texts that the other entries have. */
import { groupBy } from "../../../shared/index.ts";
import { hasText, type NodeInfo, nodeIndex, surroundings, unionRect, wordsBox } from "../../analysis/index.ts";
import { inReadingOrder } from "../../deck-text/index.ts";
import type { OpRecord } from "../../ops/portable.ts";
import { paragraphsOf, runsOf, textOf, withBullets } from "../drawn/sent-texts.ts";
import type { Batch } from "./batch.ts";
import { type Drawn, type Leaf, leavesOf } from "./joining.ts";
import type { NewRow } from "./layout.ts";
import { areUsual, placesOf } from "./line-places.ts";
import type { EntryNumbers } from "./numbers.ts";
import type { Row } from "./row.ts";
import { isContent } from "./shown-values.ts";

type Paragraph = Record<string, unknown>;

export interface EntryWords {
  /** The paragraphs for the elements of the new entry, in the looks of the entry that is copied. */
  readonly words: ReadonlyMap<NodeInfo, readonly Paragraph[]>;
  /** Tells the agent where its lines are if they could also be distributed otherwise, and which have no place. */
  readonly notice: string;
}

export function wordsFor(
  { row, batch, numbers }: Pick<NewRow, "row" | "batch" | "numbers">,
  drawn: readonly Drawn[],
  leaves: readonly Leaf[],
  place: number,
): EntryWords {
  const number = leaves.find(({ info }) => numbers?.infos.includes(info));
  // Words don't go where the others have a symbol, unless they are drawn there.
  const isText = (leaf: Leaf) => isContent(leaf, row, batch) || drawn.some((own) => own.role === leaf.role);
  const texts = leaves.filter((leaf) => hasText(leaf.info) && leaf !== number && isText(leaf));
  const written = drawn.flatMap(({ op, role, isWhole }) => {
    const lines = number && numbers ? withoutNumber(linesOf(op), numbers, place) : linesOf(op);
    return lines.length > 0 ? [{ lines, own: isWhole ? undefined : role, role }] : [];
  });
  const words = new Map<NodeInfo, Paragraph[]>();
  if (number && numbers) words.set(number.info, [{ runs: [{ text: numbers.textAt(place) }] }]);
  // An agent that draws several texts has chosen a place for each. A single one may have the lines of all.
  const open = written.filter(({ lines, role }) => {
    const own = written.length > 1 ? texts.find((text) => text.role === role && !words.has(text.info)) : undefined;
    if (own) words.set(own.info, lines);
    return !own;
  });
  const lines = open.flatMap((text) => text.lines);
  const entries = entriesWith(
    texts.filter(({ info }) => !words.has(info)),
    row,
    batch,
  );
  const left = (entries[0] ?? []).flatMap(({ role }) => texts.find((text) => text.role === role) ?? []);
  const known = entries.map((entry) => entry.map(({ info }) => info.text.split("\n").filter(isWritten)));
  const start = left.findIndex(({ role }) => open.some(({ own }) => own === role));
  const places = placesOf(lines.map((line) => textOf([line])).filter(isWritten), known, start);
  let next = 0;
  for (const line of lines) {
    // An empty line between two texts isn't needed.
    const isNeeded = isWritten(textOf([line])) || places[next - 1] === places[next];
    const info = isNeeded ? left[places[next] ?? -1]?.info : undefined;
    if (info) words.set(info, [...(words.get(info) ?? []), line]);
    if (isWritten(textOf([line]))) next++;
  }
  if (left.length === 0 && lines.length > 0)
    return { words, notice: ` It has no text for these words: ${JSON.stringify(textOf(lines))}.` };
  const told = left.map(({ info }) => JSON.stringify(textOf(words.get(info))));
  const isSure = places.length < 2 || areUsual(places, known);
  return { words, notice: isSure ? "" : ` Check which of its texts has which line: ${told.join(", ")}.` };
}

function isWritten(line: string): boolean {
  return line.trim() !== "";
}

/** The same texts of each entry that has them all, in the order in which those of the first one are read. */
function entriesWith(texts: readonly Leaf[], row: Row, batch: Batch): Leaf[][] {
  const entries = row.entries.flatMap((_, at) => {
    const leaves = leavesOf(row, at, batch).filter(({ info }) => hasText(info));
    const own = texts.flatMap(({ role }) => leaves.find((leaf) => leaf.role === role) ?? []);
    return own.length === texts.length ? [own] : [];
  });
  const order = asRead(entries[0] ?? [], row, batch).map(({ role }) => role);
  return entries.map((own) => own.toSorted((a, b) => order.indexOf(a.role) - order.indexOf(b.role)));
}

/**
 * The texts in the order in which they are read, those of a group together. What counts is the height of their words,
 * since the frame of a card begins above the heading that lies on it.
 */
function asRead(texts: readonly Leaf[], row: Row, batch: Batch): Leaf[] {
  const around = surroundings(batch.page);
  const nodes = nodeIndex(batch.page);
  const boxOf = ({ info }: Leaf) => {
    const { y, h } = wordsBox(around, nodes.get(info.id)?.sourceId ?? "") ?? info;
    return { x: info.x, w: info.w, y, h };
  };
  const inOrder = <Item>(items: readonly Item[], leavesIn: (item: Item) => readonly Leaf[]) => {
    const placed = items.map((item) => {
      const { x, y, w, h } = unionRect(leavesIn(item).map(boxOf)) ?? { x: 0, y: 0, w: 0, h: 0 };
      return { item, box: { x, y, cx: w, cy: h } };
    });
    return inReadingOrder(placed, row.axis.fromRightPx !== undefined).map(({ item }) => item);
  };
  const parts = [...groupBy(texts, ({ part }) => part).values()];
  return inOrder(parts, (leaves) => leaves).flatMap((leaves) => inOrder(leaves, (leaf) => [leaf]));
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

/**
 * The lines of an op, each as a paragraph. Their looks are those of the copied text, except for words that the agent has
 * set off from the others.
 */
export function linesOf(op: OpRecord): Paragraph[] {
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
