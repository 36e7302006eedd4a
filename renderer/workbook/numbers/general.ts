import { format } from "numfmt";
import { clamp } from "../../../shared/index.ts";

const MAX_DECIMALS = 10;

/** The most characters of a number without a format in a column that is fitted to its content. */
export const GENERAL_CHARACTERS = 11;

/** The text of a number without a format, shortened to the given number of characters. */
export function generalDisplayWithin(value: number, width: number): string {
  if (!Number.isFinite(value)) return String(value);
  const full = format("General", value);
  if (full.length <= width) return full;
  const magnitude = Math.abs(value);
  const whole = (magnitude < 1 ? 1 : Math.floor(Math.log10(magnitude)) + 1) + (value < 0 ? 1 : 0);
  for (let decimals = clamp(width - whole - 1, 0, MAX_DECIMALS); decimals >= 0; decimals--) {
    const text = value
      .toFixed(decimals)
      .replace(/(\.\d*?)0+$/, "$1")
      .replace(/\.$/, "");
    if (Number(text) === 0 && value !== 0) break;
    if (text.length <= width) return text;
  }
  const exponent = (decimals: number) => format(`0${decimals > 0 ? `.${"#".repeat(decimals)}` : ""}E+00`, value);
  for (let decimals = 5; decimals > 0; decimals--) {
    const text = exponent(decimals).replace(".E", "E");
    if (text.length <= width) return text;
  }
  return exponent(0);
}
