/** Text functions that the formula parser computes incorrectly. */
import FormulaParser, { type Argument, type SheetFunction } from "fast-formula-parser";
import { byteLength, sliceBytes } from "../../../../xlsx-runtime/formulas/index.ts";
import { roundedTo, shownNumber } from "../../../../xlsx-runtime/numbers/index.ts";
import { number, text } from "./arguments.ts";

const MAX_DECIMALS = 20;

function amount(value: Argument, decimals?: Argument): string {
  const places = Math.trunc(number(decimals, 2));
  if (places > MAX_DECIMALS) throw FormulaParser.FormulaError.VALUE;
  const format = places > 0 ? `0.${"0".repeat(places)}` : "0";
  return shownNumber(`¥#,##${format};-¥#,##${format}`, roundedTo(number(value), places)) ?? "";
}

/** The requested number of bytes. */
function count(value: Argument | undefined, fallback: number): number {
  const bytes = Math.floor(number(value, fallback));
  if (bytes < 0) throw FormulaParser.FormulaError.VALUE;
  return bytes;
}

export const TEXTS: Readonly<Record<string, SheetFunction>> = {
  TRIM: (value) => text(value).replace(/ +/g, " ").replace(/^ | $/g, ""),
  // biome-ignore lint/suspicious/noControlCharactersInRegex: CLEAN removes control characters
  CLEAN: (value) => text(value).replace(/[\0-\x1f]/g, ""),
  LENB: (value) => byteLength(text(value)),
  LEFTB: (value, bytes) => sliceBytes(text(value), 0, count(bytes, 1)),
  RIGHTB: (value, bytes) => sliceBytes(text(value), byteLength(text(value)) - count(bytes, 1)),
  MIDB: (value, start, bytes) => {
    const from = count(start, 1) - 1;
    return sliceBytes(text(value), from, from + count(bytes, 0));
  },
  DOLLAR: amount,
  RMB: amount,
};
