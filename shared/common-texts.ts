/** The limit for comparing every pair of texts. The comparison must not interrupt people while they type. */
const MAX_PAIRS = 4_000_000;

/**
 * For each of the later texts, the index of the same earlier text. This is a longest common subsequence, in which texts
 * count by their length.
 */
export function commonTexts(earlier: readonly string[], later: readonly string[]): (number | undefined)[] {
  const shorter = Math.min(earlier.length, later.length);
  let start = 0;
  while (start < shorter && earlier[start] === later[start]) start++;
  let end = 0;
  while (end < shorter - start && earlier.at(-1 - end) === later.at(-1 - end)) end++;
  const kept = later.map((_, at) => {
    if (at < start) return at;
    return at >= later.length - end ? at + earlier.length - later.length : undefined;
  });
  const [rows, columns] = [earlier.length - start - end, later.length - start - end];
  if (rows * columns > MAX_PAIRS) return kept;
  const width = columns + 1;
  /** The length of the longest common subsequence from each pair on. */
  const most = new Uint32Array((rows + 1) * width);
  const withPair = (row: number, column: number) => {
    const text = earlier[start + row] ?? "";
    return text === later[start + column] ? (most[(row + 1) * width + column + 1] ?? 0) + text.length : -1;
  };
  for (let row = rows - 1; row >= 0; row--) {
    for (let column = columns - 1; column >= 0; column--) {
      const at = row * width + column;
      most[at] = Math.max(most[at + width] ?? 0, most[at + 1] ?? 0, withPair(row, column));
    }
  }
  let [row, column] = [0, 0];
  while (row < rows && column < columns) {
    const at = row * width + column;
    if (withPair(row, column) === most[at]) kept[start + column++] = start + row++;
    else if (most[at + 1] === most[at]) column++;
    else row++;
  }
  return kept;
}
