export function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}

/** Rounds to a number of decimals, halves toward positive infinity. */
export function roundTo(value: number, decimals: number): number {
  const scale = 10 ** decimals;
  return Math.floor(value * scale + 0.5) / scale;
}

export function sumOf(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0);
}

/** The largest of `floor` and the values, however many: spreading a long list into `Math.max` overflows the stack. */
export function maxOf(values: readonly number[], floor: number): number {
  return values.reduce((most, value) => Math.max(most, value), floor);
}

/** The smallest of `ceiling` and the values. */
export function minOf(values: readonly number[], ceiling: number): number {
  return values.reduce((least, value) => Math.min(least, value), ceiling);
}

/** The whole numbers from `first` to `last`, including both. */
export function wholeNumbers(first: number, last: number): number[] {
  return Array.from({ length: last - first + 1 }, (_, at) => first + at);
}

/** Writes a number with at least two digits, as in dates and times. */
export function twoDigits(number: number): string {
  return String(number).padStart(2, "0");
}

/** Compares version numbers: 1.10 is greater than 1.9, and 1.2 equals 1.2.0. */
export function compareVersionNumbers(a: readonly number[], b: readonly number[]): number {
  for (let place = 0; place < Math.max(a.length, b.length); place++) {
    const difference = (a[place] ?? 0) - (b[place] ?? 0);
    if (difference !== 0) return Math.sign(difference);
  }
  return 0;
}

/**
 * The first index at which a condition holds, or `length` if there is none. This is a binary search, so the condition
 * must hold for all later indexes, too.
 */
export function firstIndex(length: number, isReached: (index: number) => boolean): number {
  let [low, high] = [0, length];
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (isReached(middle)) high = middle;
    else low = middle + 1;
  }
  return low;
}
