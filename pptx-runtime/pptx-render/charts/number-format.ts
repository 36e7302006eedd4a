/** Numbers as tick and data labels show them. Of the format codes only digits, grouping and percent are understood. */
import { roundTo } from "../../../shared/index.ts";

const FORMAT_CODE = /^([#,0]*0)(?:\.(0+))?(%)?(?:;.*)?$/s;
const QUOTED_LITERAL = /"[^"]*"/g;
/** The most that `toFixed` writes. */
const MAX_DECIMALS = 100;

/** Takes off the noise of binary fractions. A number too large to have twelve decimals would only gain some. */
export function round12(value: number): number {
  return Math.abs(value) * 1e12 > Number.MAX_SAFE_INTEGER ? value : roundTo(value, 12);
}

/** Whole numbers with thousands separators, others as they are. */
export function fmtNum(value: number): string {
  return Number.isInteger(value) ? groupThousands(BigInt(value).toString()) : String(value);
}

export function fmtDataLabel(value: number, code?: string): string {
  const match = code && FORMAT_CODE.exec(code.replace(QUOTED_LITERAL, "").trim());
  if (!match) return fmtNum(round12(value));
  const [, integerPart = "", decimals = "", percent = ""] = match;
  const fixed = (percent ? value * 100 : value).toFixed(Math.min(decimals.length, MAX_DECIMALS));
  const text = Number(fixed) === 0 ? fixed.replace("-", "") : fixed;
  return (integerPart.includes(",") ? groupThousands(text) : text) + percent;
}

function groupThousands(number: string): string {
  return number.replace(/\d+/, (whole) => whole.replace(/\B(?=(?:\d{3})+$)/g, ","));
}
