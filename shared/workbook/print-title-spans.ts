import { columnOfLabel } from "./addresses.ts";
import { FORMULA_MAX_COLUMN, FORMULA_MAX_ROW } from "./values.ts";

interface PrintTitleSpans {
  rows?: string;
  columns?: string;
}

/**
 * Parses the rows and columns that every printed page repeats, into absolute references: "a:c,1:2" becomes $A:$C and
 * $1:$2.
 */
export function parsePrintTitleSpans(text: string): PrintTitleSpans {
  const parts = text.split(",");
  if (parts.length > 2) throw new Error("Invalid print titles.");
  const spans: PrintTitleSpans = {};
  for (const part of parts) {
    const [, top, bottom] = /^\$?(\d{1,7}):\$?(\d{1,7})$/.exec(part) ?? [];
    const [, left, right] = /^\$?([A-Za-z]{1,3}):\$?([A-Za-z]{1,3})$/.exec(part) ?? [];
    if (top && bottom) {
      const [first, last] = [Number(top), Number(bottom)];
      if (spans.rows || first < 1 || last > FORMULA_MAX_ROW + 1 || first > last)
        throw new Error("Invalid print title rows.");
      spans.rows = `$${first}:$${last}`;
    } else if (left && right) {
      const last = columnOfLabel(right);
      if (spans.columns || last > FORMULA_MAX_COLUMN || columnOfLabel(left) > last)
        throw new Error("Invalid print title columns.");
      spans.columns = `$${left}:$${right}`.toUpperCase();
    } else throw new Error("Invalid print titles.");
  }
  return spans;
}
