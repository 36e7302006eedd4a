/** Conditional formats that compare cells with their average, and the rows that they colour. */
const VALUES = [2, 4, 4, 4, 5, 5, 7, 9, null, "x"];

export const AVERAGE_RULES: readonly [
  attributes: string,
  values: readonly (string | number | null)[],
  rows: number[],
][] = [
  ["", VALUES, [7, 8]],
  ['equalAverage="1"', VALUES, [5, 6, 7, 8]],
  ['aboveAverage="0"', VALUES, [1, 2, 3, 4]],
  ['aboveAverage="0" equalAverage="1"', VALUES, [1, 2, 3, 4, 5, 6]],
  ['stdDev="1"', VALUES, [8]],
  ['stdDev="1" aboveAverage="0"', VALUES, [1]],
  ['stdDev="2"', VALUES, []],
  // The values are a sample, whose deviation is 2 here.
  ['stdDev="1"', [1, 1, 3, 5, 5], []],
  // Only a rule without the average itself can have a distance from it.
  ['stdDev="1" equalAverage="1"', VALUES, [5, 6, 7, 8]],
  ['stdDev="0"', VALUES, [7, 8]],
];
