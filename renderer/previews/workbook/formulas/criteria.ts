/** Parses criteria such as ">=10", "<>" and "A*", which COUNTIFS and similar functions take. */
import type { CellContent, Scalar } from "fast-formula-parser";
import { escapeRegExp } from "../../../../shared/index.ts";
import { compareTextValues } from "../../../../shared/workbook/index.ts";
import { compareNumbers } from "../../../../xlsx-runtime/numbers/index.ts";
import { ORDERS } from "./operators.ts";

const COMPARISON = /^(<=|>=|<>|=|<|>)?(.*)$/s;

/** Converts a text with wildcards to a regular expression. */
export function wildcards(pattern: string): string {
  return pattern.replace(/~?(.)/gs, (found, character: string) => {
    if (found === "*") return "[^]*";
    return found === "?" ? "[^]" : escapeRegExp(character);
  });
}

const isSameNumber = (value: CellContent, number: number) =>
  typeof value === "number" && compareNumbers(value, number) === 0;

export function condition(criterion: Scalar): (value: CellContent) => boolean {
  if (typeof criterion === "boolean") return (value) => value === criterion;
  if (typeof criterion !== "string") return (value) => isSameNumber(value, criterion ?? 0);
  const [, operator = "=", operand = ""] = COMPARISON.exec(criterion) ?? [];
  const number = operand.trim() === "" ? Number.NaN : Number(operand);
  const isInOrder = /^[<>]=?$/.test(operator) ? ORDERS.get(operator) : undefined;
  if (isInOrder && Number.isNaN(number)) {
    return (value) => typeof value === "string" && value !== "" && isInOrder(compareTextValues(value, operand));
  }
  if (isInOrder) return (value) => typeof value === "number" && isInOrder(compareNumbers(value, number));
  const pattern = new RegExp(`^${wildcards(operand)}$`, "i");
  const equals = (value: CellContent) =>
    operand === ""
      ? value === null || value === ""
      : isSameNumber(value, number) ||
        (typeof value === "string" ? pattern.test(value) : String(value).toUpperCase() === operand.toUpperCase());
  return operator === "<>" ? (value) => !equals(value) : equals;
}
