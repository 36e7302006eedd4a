/** Conditions such as ">=10", "<>" or "A*", as COUNTIFS and its like take them. */
import type { CellContent, Scalar } from "fast-formula-parser";

const COMPARISON = /^(<=|>=|<>|=|<|>)?(.*)$/s;

const COMPARE: Readonly<Record<string, (a: number, b: number) => boolean>> = {
  "<": (a, b) => a < b,
  ">": (a, b) => a > b,
  "<=": (a, b) => a <= b,
  ">=": (a, b) => a >= b,
};

function wildcards(pattern: string): RegExp {
  const source = pattern.replace(/~([*?~])|([*?])|([.+^${}()|[\]\\])/g, (_, literal, wild, special) => {
    if (wild) return wild === "*" ? "[^]*" : "[^]";
    return `\\${literal ?? special}`;
  });
  return new RegExp(`^${source}$`, "i");
}

export function condition(criterion: Scalar): (value: CellContent) => boolean {
  if (typeof criterion !== "string") return (value) => value === (criterion ?? 0);
  const [, operator = "=", operand = ""] = COMPARISON.exec(criterion) ?? [];
  const number = operand.trim() === "" ? Number.NaN : Number(operand);
  const compare = COMPARE[operator];
  if (compare && Number.isNaN(number)) {
    return (value) =>
      typeof value === "string" &&
      value !== "" &&
      compare(value.localeCompare(operand, undefined, { sensitivity: "accent" }), 0);
  }
  if (compare) return (value) => typeof value === "number" && compare(value, number);
  const pattern = wildcards(operand);
  const equals = (value: CellContent) =>
    operand === ""
      ? value === null || value === ""
      : value === number ||
        (typeof value === "string" && pattern.test(value)) ||
        String(value).toUpperCase() === operand.toUpperCase();
  return operator === "<>" ? (value) => !equals(value) : equals;
}
