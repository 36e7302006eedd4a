import {
  type CellScalar,
  cellAddress,
  cellCountOf,
  columnOfLabel,
  type WorkbookOperationOf,
} from "../../../shared/workbook/index.ts";
import { areaOf, MAX_WRITTEN_CELLS } from "./range-checks.ts";
import type { CellReader } from "./workbook-plan.ts";

export interface SortSpec {
  readonly range: string;
  /** Letters. */
  readonly byColumn: string;
  readonly hasHeader: boolean;
  readonly ascending: boolean;
}

export function sortSpecOf({ range, byColumn, hasHeader, order }: WorkbookOperationOf<"sort_range">): SortSpec {
  return { range, byColumn, hasHeader: hasHeader ?? false, ascending: order === "asc" };
}

interface SortChange {
  readonly address: string;
  readonly before: CellScalar;
  readonly after: CellScalar;
}

/** Chinese by its sound, on every machine. */
const BY_TEXT = new Intl.Collator("zh", { numeric: true, sensitivity: "base" });

function rankOf(key: CellScalar): number {
  return typeof key === "number" ? 0 : typeof key === "string" ? 1 : 2;
}

/** Numbers, texts, booleans, and then what is empty. */
export function compareSortKeys(a: CellScalar, b: CellScalar): number {
  if (a === null || b === null) return Number(a === null) - Number(b === null);
  if (rankOf(a) !== rankOf(b)) return rankOf(a) - rankOf(b);
  if (typeof a === "string" || typeof b === "string") return BY_TEXT.compare(String(a), String(b));
  return Number(a) - Number(b);
}

/** The cells that a sort changes. It moves values only, so that no formula is left with other cells than it had. */
export function planSortRange({ range, byColumn, hasHeader, ascending }: SortSpec, readCell: CellReader): SortChange[] {
  const area = areaOf(range);
  const keyColumn = columnOfLabel(byColumn);
  if (keyColumn < area.startColumn || keyColumn > area.endColumn)
    throw new Error(`Sort column ${byColumn} is outside the range ${range}.`);
  const firstRow = area.startRow + (hasHeader ? 1 : 0);
  if (firstRow >= area.endRow) throw new Error("The sort range needs at least two data rows.");
  if (cellCountOf(area) > MAX_WRITTEN_CELLS)
    throw new Error(`The sort range ${range} covers more than 200,000 cells — sort only the rows that hold data.`);
  const rows: { key: CellScalar; values: CellScalar[] }[] = [];
  for (let row = firstRow; row <= area.endRow; row++) {
    const values: CellScalar[] = [];
    for (let column = area.startColumn; column <= area.endColumn; column++) {
      const address = cellAddress(row, column);
      const cell = readCell(address);
      if (cell.formula)
        throw new Error(
          `The sort range contains a formula at ${address} — sorting would silently re-target its references. Sort values only, or convert formulas to values first.`,
        );
      values.push(cell.value);
    }
    rows.push({ key: values[keyColumn - area.startColumn] ?? null, values });
  }
  const sorted = rows.toSorted((a, b) => {
    const order = compareSortKeys(a.key, b.key);
    return ascending || a.key === null || b.key === null ? order : -order;
  });
  return sorted.flatMap(({ values }, at) =>
    values.flatMap((after, column) => {
      const before = rows[at]?.values[column] ?? null;
      return after === before ? [] : { address: cellAddress(firstRow + at, area.startColumn + column), before, after };
    }),
  );
}
