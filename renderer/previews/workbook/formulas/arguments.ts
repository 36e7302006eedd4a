/** Converts the arguments of functions to the needed types. */
import FormulaParser, { type Argument, type CellContent, type Scalar } from "fast-formula-parser";
import { numberInText } from "../../../../xlsx-runtime/numbers/index.ts";

const { FormulaError } = FormulaParser;

export const cellsOf = ({ value }: Argument): CellContent[] => (Array.isArray(value) ? value.flat() : [value]);
export const given = (args: readonly Argument[]) => args.filter(({ omitted }) => !omitted);

export function scalar(argument: Argument | undefined, fallback: Scalar = null): Scalar {
  const value = argument && !argument.omitted ? cellsOf(argument)[0] : undefined;
  if (value instanceof Error) throw value;
  return value ?? fallback;
}

export function number(argument: Argument | undefined, fallback = 0): number {
  const value = scalar(argument, fallback);
  const read = typeof value === "string" ? numberInText(value) : Number(value);
  if (read === undefined) throw FormulaError.VALUE;
  return read;
}

export const text = (argument: Argument | undefined): string => {
  const value = scalar(argument, "");
  return typeof value === "boolean" ? String(value).toUpperCase() : String(value);
};

/** Texts and Booleans only count if they are written in the formula itself. */
export function numbers(args: readonly Argument[]): number[] {
  return given(args).flatMap((one) => {
    if (!Array.isArray(one.value)) return [number(one)];
    const cells = cellsOf(one);
    const error = cells.find((value) => value instanceof Error);
    if (error) throw error;
    return cells.filter((value) => typeof value === "number");
  });
}
