import { MAX_DIGITS } from "./typed-numbers.ts";

/** The longest number that is written without a power of ten. */
const MAX_LENGTH = 20;

/** The text that a number becomes in a formula, as with `=1E-7&""`. The format of its cell doesn't matter. */
export function textOfNumber(number: number): string {
  const rounded = Number(number.toPrecision(MAX_DIGITS));
  const text = String(rounded);
  if (text.length <= MAX_LENGTH && !text.includes("e")) return text;
  const [digits = "", power = ""] = rounded.toExponential().split("e");
  const decimals = digits.replace(/\D/g, "").length - 1 - Number(power);
  const plain = Number(power) < 0 ? rounded.toFixed(Math.min(decimals, MAX_LENGTH)) : text;
  if (decimals <= MAX_LENGTH && !plain.includes("e") && plain.replace("-", "").length <= MAX_LENGTH) return plain;
  return `${digits}E${power.slice(0, 1)}${power.slice(1).padStart(2, "0")}`;
}
