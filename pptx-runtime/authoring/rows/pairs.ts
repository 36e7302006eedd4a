/** Finds the pairs of a comparison whose two sides are joined by arrows, such as what was before and what comes after. */
import { partsOf, type Row } from "./row.ts";

/**
 * The lines of a row in which an arrow leads from each element to the one beside it. One more pair is a new line, and not a
 * new side. `rows` are all rows of the page. Undefined for other rows.
 */
export function pairsIn(row: Row, rows: readonly Row[]): Row | undefined {
  const { links, entries, columns } = row;
  if (links.length < 2 || entries.length !== 2 || columns !== 2) return undefined;
  const sides = entries.map((_, at) => partsOf(row, at).map(({ info }) => info));
  return rows.find(
    (other) =>
      !other.isDoubtful &&
      other.axis.isColumn !== row.axis.isColumn &&
      other.columns === other.entries.length &&
      other.entries.length === links.length &&
      other.entries.every((_, at) => sides.every((side) => partsOf(other, at).some(({ info }) => side.includes(info)))),
  );
}
