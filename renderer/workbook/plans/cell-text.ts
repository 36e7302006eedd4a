import type { CellScalar } from "../../../shared/workbook/index.ts";
import { numberForAgents } from "../../../xlsx-runtime/numbers/index.ts";
import type { CellRecord } from "../reading/index.ts";

function scalarText(value: CellScalar): string {
  if (value === null) return "(empty)";
  if (typeof value === "number") return numberForAgents(value);
  // Quotes distinguish the text "5" from the number.
  return typeof value === "string" ? JSON.stringify(value) : String(value).toUpperCase();
}

/** A cell as agents read it: its value, or its formula followed by the result. */
export function cellText({ value, formula, date, time, isCut, isOfShownRows }: CellRecord): string {
  const text = date ?? time ?? scalarText(value);
  const part = isOfShownRows ? `${text} (without the rows that a filter hides)` : text;
  const shown = isCut ? `${part} (people see ####: the column is too narrow)` : part;
  if (formula === undefined) return shown;
  return value === null ? formula : `${formula} [${shown}]`;
}

/** The cell's content when the plan was made. It may have changed since. */
interface Expected {
  readonly expectedValue?: CellScalar | undefined;
  readonly expectedFormula?: string | undefined;
}

export function assertExpected(address: string, cell: CellRecord, { expectedValue, expectedFormula }: Expected): void {
  const otherValue = expectedValue !== undefined && ![cell.value, cell.date, cell.time].includes(expectedValue);
  const otherFormula = expectedFormula !== undefined && (cell.formula ?? "") !== expectedFormula;
  if (!otherValue && !otherFormula) return;
  const expected = otherValue ? cellText({ value: expectedValue }) : `formula ${expectedFormula}`;
  throw new Error(
    `${address} holds ${cellText(cell)} instead of the expected ${expected} — read it again before changing it.`,
  );
}
