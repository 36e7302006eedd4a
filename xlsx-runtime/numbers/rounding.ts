/** Rounds numbers for display. */
import { getFormatInfo } from "numfmt";
import { LruCache } from "../../shared/index.ts";

const SIGNIFICANT_DIGITS = 15;
const MAX_DECIMALS = 14;
const ROUNDED_TYPES = new Set(["number", "grouped", "percent"]);

interface Rounding {
  readonly decimals: number;
  readonly scale: number;
}

/** The rounding for each pattern. Null if the pattern isn't rounded to decimals. */
const roundings = new LruCache<string, Rounding | null>(500);

function roundingOf(pattern: string): Rounding | null {
  const known = roundings.get(pattern);
  if (known !== undefined) return known;
  let rounding: Rounding | null = null;
  try {
    const { type, maxDecimals, scale } = getFormatInfo(pattern);
    if (!pattern.includes(";") && ROUNDED_TYPES.has(type) && maxDecimals >= 0 && maxDecimals <= MAX_DECIMALS)
      rounding = { decimals: maxDecimals, scale };
  } catch {
    // Numbers in an invalid pattern aren't rounded.
  }
  roundings.set(pattern, rounding);
  return rounding;
}

/**
 * Rounds a number for its pattern. Halves are rounded away from zero, based on the displayed digits and not on the
 * binary number.
 */
export function displayRoundedValue(pattern: string, value: number): number | undefined {
  const rounding = Number.isFinite(value) ? roundingOf(pattern) : null;
  if (!rounding) return undefined;
  const { decimals, scale } = rounding;
  const digits = (value * scale).toPrecision(SIGNIFICANT_DIGITS);
  const point = digits.indexOf(".");
  if (digits.includes("e") || point < 0) return undefined;
  const next = digits[point + 1 + decimals];
  if (next === undefined) return undefined;
  const cut = Number(digits.slice(0, point + 1 + decimals));
  const unit = next >= "5" ? Math.sign(value) * 10 ** -decimals : 0;
  return Number((cut + unit).toFixed(decimals)) / scale;
}
