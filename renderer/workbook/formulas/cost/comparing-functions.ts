/** The functions that look for values in a range, and which of their arguments are which. */

/** The place of the looked-for values, and that of the range. */
type Pair = readonly [element: number, range: number];
type PairsOfCall = (argumentCount: number) => readonly Pair[];

const always =
  (...pairs: Pair[]): PairsOfCall =>
  () =>
    pairs;

/** Ranges with their criteria, one after another. */
const repeatedFrom =
  (first: number): PairsOfCall =>
  (count) =>
    Array.from({ length: Math.floor((count - first) / 2) }, (_, at) => [first + 2 * at + 1, first + 2 * at]);

const CRITERIA = always([1, 0]);
const LOOKUP = always([0, 1]);

const COMPARING = new Map<string, PairsOfCall>([
  ...["COUNTIF", "SUMIF", "AVERAGEIF", "PERCENTRANK", "PERCENTRANK.INC", "PERCENTRANK.EXC", "FREQUENCY"].map(
    (name) => [name, CRITERIA] as const,
  ),
  ...["MATCH", "XMATCH", "LOOKUP", "VLOOKUP", "HLOOKUP", "XLOOKUP", "RANK", "RANK.EQ", "RANK.AVG"].map(
    (name) => [name, LOOKUP] as const,
  ),
  ["COUNTIFS", repeatedFrom(0)],
  ...["SUMIFS", "AVERAGEIFS", "MAXIFS", "MINIFS"].map((name) => [name, repeatedFrom(1)] as const),
]);

export function comparedArguments(functionName: string): PairsOfCall | undefined {
  return COMPARING.get(functionName.toUpperCase());
}
