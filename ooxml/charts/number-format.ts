/** Formats the numbers of tick labels and data labels. */
import { format, formatColor } from "numfmt";
import { FORMAT_COLORS, roundTo, withCommonDigits } from "../../shared/index.ts";

/** The maximum number of decimals in a cell's format. */
const MAX_CODE_LENGTH = 255;

/**
 * Removes the rounding errors of binary fractions. Numbers that are too large for twelve decimals are returned
 * unchanged.
 */
export function round12(value: number): number {
  return Math.abs(value) * 1e12 > Number.MAX_SAFE_INTEGER ? value : roundTo(value, 12);
}

/** Writes a number in the format "General", which has no thousands separators: the number may be a year. */
export function fmtNum(value: number): string {
  return Number.isInteger(value) ? BigInt(value).toString() : String(value);
}

/** Formats a number. An invalid code is ignored, and so is the padding for aligning cells. */
export function fmtDataLabel(value: number, code?: string): string {
  const isUsable = code && code !== "General";
  return (isUsable ? read(code, (plain) => format(plain, value).trim()) : undefined) ?? fmtNum(round12(value));
}

/** The colour in the number format, which has priority over that of the label. */
export function numberColor(value: number, code?: string): string | undefined {
  const color = code?.includes("[") ? read(code, (plain) => formatColor(plain, value)) : undefined;
  return typeof color === "string" ? (FORMAT_COLORS[color] ?? color) : undefined;
}

/** East Asian formats escape a character by "!", as in `0!.0,"万"`, which counts in tens of thousands. */
const ESCAPED_RE = /("[^"]*"|\\.|\[[^\]]*\])|!(.)/g;

function read<T>(code: string, use: (plain: string) => T): T | undefined {
  if (code.length > MAX_CODE_LENGTH) return undefined;
  const plain = withCommonDigits(code).replace(
    ESCAPED_RE,
    (_, kept?: string, escaped?: string) => kept ?? `\\${escaped}`,
  );
  try {
    return use(plain);
  } catch {
    return undefined;
  }
}
