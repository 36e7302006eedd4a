/** Choosing among several. Throughout, a tie goes to the one met first. */

export function bestBy<Item>(items: Iterable<Item>, scoreOf: (item: Item) => number): Item | undefined {
  let best: { item: Item; score: number } | undefined;
  for (const item of items) {
    const score = scoreOf(item);
    if (!best || score > best.score) best = { item, score };
  }
  return best?.item;
}

/** Adds up weights by key, heaviest first. Undefined keys are skipped. */
export function tally<Key>(weighted: Iterable<readonly [Key | undefined, number]>): [Key, number][] {
  const totals = new Map<Key, number>();
  for (const [key, weight] of weighted) {
    if (key !== undefined) totals.set(key, (totals.get(key) ?? 0) + weight);
  }
  return [...totals].sort(([, a], [, b]) => b - a);
}

/** The distinct values, most frequent first. */
export function orderedUnique(values: readonly (string | undefined)[], limit = 4): string[] {
  return tally(values.map((value) => [value, 1]))
    .slice(0, limit)
    .map(([value]) => value);
}

/** The median. Of an even number of values, it is the upper of the two in the middle. */
export function median(values: readonly number[]): number | undefined {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];
}

/** All pairs of items. The earlier item is the first one. */
export function* pairsOf<Item>(items: readonly Item[]): Generator<[Item, Item]> {
  for (const [index, first] of items.entries()) {
    for (const second of items.slice(index + 1)) yield [first, second];
  }
}

/** Pairs each item with the one that follows it. */
export function neighbours<Item>(items: readonly Item[]): [Item, Item][] {
  return items.flatMap((item, index): [Item, Item][] => {
    const next = items[index + 1];
    return next === undefined ? [] : [[item, next]];
  });
}
