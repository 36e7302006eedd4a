/** The nine points of a rectangle, row by row. */
const ALIGNMENTS = ["tl", "t", "tr", "l", "ctr", "r", "bl", "b", "br"];

/** The position of a named point, in fractions of the rectangle. Undefined for an unknown name. */
export function alignmentOf(name: string | undefined): { x: number; y: number } | undefined {
  const index = ALIGNMENTS.indexOf(name ?? "");
  return index < 0 ? undefined : { x: (index % 3) / 2, y: Math.floor(index / 3) / 2 };
}
