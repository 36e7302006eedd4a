import type { CellScalar } from "../../../shared/workbook/index.ts";
import type { CellRecord } from "../reading/index.ts";

/** Without the noise that binary fractions leave behind the fifteenth digit. */
export function numberText(value: number): string {
  return String(Number(value.toPrecision(15)));
}

function scalarText(value: CellScalar): string {
  if (value === null) return "(empty)";
  if (typeof value === "number") return numberText(value);
  // Quotes tell the text 5 from the number.
  return typeof value === "string" ? JSON.stringify(value) : String(value).toUpperCase();
}

/** A cell as agents read it: its value, and behind a formula what that gives. */
export function cellText({ value, formula, date }: CellRecord): string {
  const shown = date ?? scalarText(value);
  if (formula === undefined) return shown;
  return value === null ? formula : `${formula} [${shown}]`;
}
