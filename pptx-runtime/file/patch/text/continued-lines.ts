/** Finds out which old line each line of a new text continues, by their words or else by their order. */
import { maxOf, sumOf } from "../../../../shared/index.ts";
import { amountsIn } from "./amounts.ts";
import { withoutMark } from "./line-start.ts";

/** The value of matching a line at all, relative to the similarity of its words. */
const PAIRED = 0.2;
/** The minimum similarity of two lines that count as the same, wherever they are. */
const SAME = 0.75;
/** The similarity below which two lines only have a common word by chance. */
const ALIKE = 0.2;
/** The minimum difference in similarity for a line to count as moved. */
const MOVED = 0.5;

interface Places {
  /** The old line that additional lines continue. By default, this is the last one with a text. */
  readonly further?: number;
  /** The list levels of the old lines. */
  readonly levels?: readonly (number | undefined)[];
  /** The formats of the old lines. Equal formats have the same value. */
  readonly looks?: readonly string[];
  /** The list levels that an edit names for the new lines. */
  readonly newLevels?: readonly (number | undefined)[];
  /** Whether the old lines begin after a soft break. */
  readonly areSoft?: readonly boolean[];
}

export interface ContinuedLine {
  /** The index of the old line whose format this one gets. */
  readonly source: number;
  /** Whether the line was added, and only looks like the old one. */
  readonly isAdded: boolean;
}

/**
 * The old line that each new line continues. Bullets, levels and sizes stay with their words if lines were removed,
 * added or moved. A translation has no words in common, so its nth line continues the old text's nth line. Empty lines
 * continue empty ones.
 */
export function continuedLines(old: readonly string[], lines: readonly string[], places: Places = {}): ContinuedLine[] {
  const written = [...old.keys()].filter((index) => isWritten(old[index]));
  const beyond = places.further ?? written.at(-1) ?? Math.max(0, old.length - 1);
  const inPlace = lines.map((_, index) =>
    index < old.length ? { source: index, isAdded: false } : { source: beyond, isAdded: true },
  );
  if (written.length === 0) return inPlace;

  const oldWords = written.map((index) => old[index] ?? "");
  const newWords = lines.filter(isWritten);
  const likeness = likenessOf(oldWords, newWords);
  const { matched, stillThere, shared } = matchedLines(likeness, written.length);
  const oldLevel = (index: number) => places.levels?.[index] ?? 0;
  const keepsLevel = (index: number) => (places.newLevels?.[index] ?? oldLevel(index)) === oldLevel(index);
  const keepsPlaces =
    lines.length === old.length &&
    lines.every((line, index) => !isWritten(line) || (isWritten(old[index]) && keepsLevel(index)));
  if (keepsPlaces) {
    const stayed = lines.flatMap((line, index) => (isWritten(line) ? written.indexOf(index) : []));
    if (sumOf(matched.map(shared)) < sumOf(stayed.map(shared)) + MOVED) return inPlace;
  }

  const alike = matched.map((place, line) => (shared(place, line) >= ALIKE ? place : undefined));
  const found = stillThere.size > 0 ? withReplaced(alike, matched) : matched;
  const levelOf = (place: number) => oldLevel(written[place] ?? beyond);
  const levels = written.map((_, place) => levelOf(place));
  const looks = written.map((index) => places.looks?.[index]);
  const byUsualness = (after: number, before: number) =>
    levelOf(after) - levelOf(before) || countOf(looks, looks[after]) - countOf(looks, looks[before]);
  const kinds = written.map((index, place) => ({
    look: JSON.stringify([looks[place], levelOf(place)]),
    level: levelOf(place),
    isSoft: places.areSoft?.[index] ?? false,
  }));
  const usualMainAbove = (place: number) => {
    const above = levels.slice(0, place).findLastIndex((level) => level < levelOf(place));
    return countOf(levels, levels[above]) > countOf(levels, levels[place]) ? above : undefined;
  };
  const grouped = belowHeadings(inGroups(found, kinds), newWords, oldWords, levels);
  const kept = withoutOrphans(besideOthers(grouped, byUsualness, usualMainAbove), levelOf);
  const atLevel = (level: number | undefined, place = levels.length - 1) => {
    if (level === undefined || level === levels[place]) return undefined;
    const above = levels.slice(0, place).lastIndexOf(level);
    return [above, levels.indexOf(level)].find((other) => other >= 0);
  };
  let next = 0;
  let latest = -1;
  return lines.map((line, index) => {
    const isSpacerNext = latest + 1 < old.length && !isWritten(old[latest + 1]);
    if (!isWritten(line)) {
      if (isSpacerNext) return { source: ++latest, isAdded: false };
      // Empty lines between paragraphs are often smaller than these.
      const spacer = old.findLastIndex((other, at) => at > (written[0] ?? 0) && at <= latest && !isWritten(other));
      return { source: Math.max(0, spacer < 0 ? latest : spacer), isAdded: true };
    }
    const place = kept[next];
    const asNamed = alike[next] === undefined ? atLevel(places.newLevels?.[index], place) : undefined;
    const isAdded = found[next++] === undefined || asNamed !== undefined;
    latest = written[asNamed ?? place ?? written.length] ?? beyond;
    return { source: latest, isAdded };
  });
}

/**
 * Whether a text replaces the old one, instead of changing or translating it. Most old lines are gone, and the new ones
 * are neither as many nor all taken from the old text.
 */
export function isRewritten(old: readonly string[], lines: readonly string[]): boolean {
  const [before, after] = [old.filter(isWritten), lines.filter(isWritten)];
  const { matched, shared } = matchedLines(likenessOf(before, after), before.length);
  const likeness = matched.map(shared);
  const returning = likeness.filter((value) => value >= ALIKE).length;
  return after.length !== before.length && returning <= before.length / 2 && likeness.some((value) => value < SAME);
}

/** How many words new lines have in common with the old ones, in their order. */
export function likenessInOrder(old: readonly string[], lines: readonly string[]): number {
  const likeness = likenessOf(old, lines);
  return sumOf(alignedLines(likeness, old.length).map((place, line) => likeness[line]?.[place ?? -1] ?? 0));
}

/** The empty lines around a text. They aren't visible, and therefore aren't sent with a new text. */
export function outerBlanks(old: readonly string[], lines: readonly string[]): Record<"before" | "after", string[]> {
  const [from, to] = [old.findIndex(isWritten), old.findLastIndex(isWritten)];
  const isKept = from >= 0 && lines.some(isWritten);
  return {
    before: isKept && isWritten(lines[0]) ? old.slice(0, from) : [],
    after: isKept && isWritten(lines.at(-1)) ? old.slice(to + 1) : [],
  };
}

/** The old line that each new one resembles most: in their order, or else wherever the same line was. */
function matchedLines(likeness: readonly (readonly number[])[], oldCount: number) {
  const shared = (place: number | undefined, line: number) => likeness[line]?.[place ?? -1] ?? 0;
  const inOrder = alignedLines(likeness, oldCount);
  // A new line can resemble an old one that still exists, as two e-mail addresses do. It wasn't moved then.
  const stillThere = new Set(inOrder.filter((place, line) => shared(place, line) >= SAME));
  const matched = inOrder.map((place, line) =>
    shared(place, line) < SAME ? (sameLine(likeness[line], stillThere) ?? place) : place,
  );
  return { matched, stillThere, shared };
}

/**
 * Adds the lines without common words that replace old ones, above a line that stayed. If they are more than the old
 * ones there, all are new: unlike in a translation, their place says nothing.
 */
function withReplaced(
  places: readonly (number | undefined)[],
  matched: readonly (number | undefined)[],
): (number | undefined)[] {
  return places.map((place, line) => {
    if (place !== undefined) return place;
    const before = places.slice(0, line).findLastIndex((other) => other !== undefined);
    const after = places.findIndex((other, at) => at > line && other !== undefined);
    const areReplaced = after >= 0 && !matched.slice(before + 1, after).includes(undefined);
    return areReplaced ? matched[line] : undefined;
  });
}

/**
 * The formats for lines that were added to a text of repeated groups, such as headings that are each followed by a
 * description. They are those of the group above or else below, if that one is repeated there.
 */
function inGroups(
  places: readonly (number | undefined)[],
  kinds: readonly { readonly look: string; readonly level: number; readonly isSoft: boolean }[],
): (number | undefined)[] {
  const isAlike = (place: number, other: number) =>
    kinds[place]?.look === kinds[other]?.look && (!place || !other || kinds[place]?.isSoft === kinds[other]?.isSoft);
  const isGroup = (start: number, size: number) => {
    const group = Array.from({ length: size }, (_, at) => start + at);
    const isRepeatedAt = (other: number) =>
      other >= 0 && other + size <= kinds.length && group.every((place) => isAlike(place, place - start + other));
    const isBelowStart = (place: number) => (kinds[place]?.level ?? 0) >= (kinds[start]?.level ?? 0);
    return (
      group.every(isBelowStart) &&
      group.some((place) => !isAlike(place, start)) &&
      (isRepeatedAt(start - size) || isRepeatedAt(start + size))
    );
  };
  const grouped = [...places];
  for (let line = 0; line < places.length; line++) {
    if (places[line] !== undefined) continue;
    const end = places.findIndex((place, at) => at > line && place !== undefined);
    const count = (end < 0 ? places.length : end) - line;
    const next = (places[line - 1] ?? -1) + 1;
    const sizes = Array.from({ length: count - 1 }, (_, at) => at + 2).filter((size) => count % size === 0);
    const groups = sizes.flatMap((size) => [next - size, next].map((start) => ({ start, size })));
    const group = groups.find(({ start, size }) => start >= 0 && start + size <= kinds.length && isGroup(start, size));
    for (let at = 0; group && at < count; at++) grouped[line + at] = group.start + (at % group.size);
    line += count;
  }
  return grouped;
}

/**
 * The formats for a heading that was added together with points below it, in a list in which each main point is a
 * heading. It is as short as the others, and shorter than the point that follows.
 */
function belowHeadings(
  places: readonly (number | undefined)[],
  lines: readonly string[],
  old: readonly string[],
  levels: readonly number[],
): (number | undefined)[] {
  const top = levels[0] ?? 0;
  const headings = [...levels.keys()].filter((place) => levels[place] === top);
  const latest = headings.at(-1) ?? 0;
  if (!headings.every((place) => (levels[place + 1] ?? top) > top)) return [...places];
  const longest = maxOf(
    headings.map((place) => old[place]?.length ?? 0),
    0,
  );
  let heading = Number.NaN;
  return places.map((place, at) => {
    const [length = 0, next = 0] = [lines[at]?.length, lines[at + 1]?.length];
    const following = places.slice(at).find((other) => other !== undefined);
    const endsGroup = following === undefined || levels[following] === top;
    const isHeading = places[at + 1] === undefined && length <= longest && length < next;
    if (place !== undefined) heading = Number.NaN;
    else if (endsGroup && isHeading && heading !== at - 1) heading = at;
    if (place !== undefined || Number.isNaN(heading)) return place;
    return heading === at ? latest : latest + 1;
  });
}

/**
 * The format for an added line: the deeper or more frequent one of its neighbours, such as that of the points below a
 * heading. At the end, it can also be the next main point, if most lines are main points.
 */
function besideOthers(
  places: readonly (number | undefined)[],
  compare: (after: number, before: number) => number,
  usualMainAbove: (place: number) => number | undefined,
): (number | undefined)[] {
  return places.map((place, line) => {
    if (place !== undefined) return place;
    const before = places.slice(0, line).findLast((other) => other !== undefined);
    const next = places.slice(line).find((other) => other !== undefined);
    if (before === undefined) return next;
    if (next === undefined) return usualMainAbove(before);
    return compare(next, before) > 0 ? next : before;
  });
}

/** Moves points to the main level if the point above them was removed, together with those beside them. */
function withoutOrphans(
  kept: readonly (number | undefined)[],
  levelOf: (place: number) => number,
): readonly (number | undefined)[] {
  const top = levelOf(0);
  if (levelOf(kept[0] ?? 0) <= top) return kept;
  return kept.map((place) => {
    let main = place;
    while (main !== undefined && levelOf(main) > top) main--;
    return main;
  });
}

/**
 * Matches the lines in their order so that they are as similar as possible to the old ones. If there is no similarity,
 * the first continues the first.
 */
function alignedLines(likeness: readonly (readonly number[])[], oldCount: number): (number | undefined)[] {
  // The maximum similarity of the lines from an index on to the old lines from another index on.
  const most = Array.from({ length: likeness.length + 1 }, () => Array<number>(oldCount + 1).fill(0));
  const pairing = (line: number, at: number) => PAIRED + (likeness[line]?.[at] ?? 0) + (most[line + 1]?.[at + 1] ?? 0);
  for (let line = likeness.length - 1; line >= 0; line--) {
    const row = most[line] ?? [];
    for (let at = oldCount - 1; at >= 0; at--)
      row[at] = Math.max(pairing(line, at), row[at + 1] ?? 0, most[line + 1]?.[at] ?? 0);
  }
  let at = 0;
  return likeness.map((_, line) => {
    const best = () => most[line]?.[at] ?? 0;
    while (at < oldCount && pairing(line, at) < best() && (most[line]?.[at + 1] ?? 0) === best()) at++;
    return at < oldCount && pairing(line, at) === best() ? at++ : undefined;
  });
}

function countOf<Item>(items: readonly Item[], sought: Item): number {
  return items.filter((item) => item === sought).length;
}

function sameLine(likeness: readonly number[] = [], taken: ReadonlySet<number | undefined>): number | undefined {
  const free = likeness.map((value, place) => (taken.has(place) ? 0 : value));
  const most = maxOf(free, 0);
  return most >= SAME ? free.indexOf(most) : undefined;
}

/**
 * The similarity of each line to each old one, from 0 to 1, by their common words. A word that many lines have counts
 * little.
 */
function likenessOf(old: readonly string[], lines: readonly string[]): number[][] {
  const olds = old.map(wordsOf);
  const counts = new Map<string, number>();
  for (const word of olds.flatMap((words) => [...words])) counts.set(word, (counts.get(word) ?? 0) + 1);
  const weightOf = (words: Iterable<string>) => sumOf([...words].map((word) => 1 / (counts.get(word) ?? 1)));
  const weights = olds.map(weightOf);
  return lines.map((line) => {
    const words = wordsOf(line);
    const weight = weightOf(words);
    return olds.map((others, at) => {
      const shared = weightOf([...words].filter((word) => others.has(word)));
      return shared && shared / Math.sqrt(weight * (weights[at] ?? weight));
    });
  });
}

/**
 * The words of a text. In Chinese, words aren't separated, so pairs of characters are used instead. Numbers are
 * included, since a translation keeps them.
 */
function wordsOf(marked: string): ReadonlySet<string> {
  const line = withoutMark(marked);
  const pairs = [...line.matchAll(/(?=([\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]{2}))/gu)];
  const words =
    line.toLowerCase().match(/(?:(?![\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}])[\p{L}\p{M}]){3,}/gu) ?? [];
  const figures = amountsIn(line).map(({ value }) => `${value}`);
  return new Set([...pairs.map(([, pair = ""]) => pair), ...words, ...figures]);
}

/** Whether a line has any visible characters. */
export function isWritten(line = ""): boolean {
  return line.trim() !== "";
}
