/** Displays a number in its format. This is used for cells, dialogs, exports, and the texts in formulas. */
import { format, formatColor } from "numfmt";
import { FORMAT_COLORS, orElse, withCommonDigits } from "../../shared/index.ts";
import { DAYS_FROM_1900, showsDays } from "../formulas/index.ts";
import { chineseDisplay, plainFormat, storedFormat } from "./chinese-display.ts";
import { displayRoundedValue } from "./rounding.ts";

const FIXED_DECIMALS = /^(#,##)?0\.(0{1,20})(%?)$/;

/** Displays very small and very large numbers, for which the library would use an exponent. */
function fixedDecimals(pattern: string, value: number): string | undefined {
  const [, grouping, decimals = "", percent = ""] = FIXED_DECIMALS.exec(pattern) ?? [];
  if (!decimals || !Number.isFinite(value) || !String(value).includes("e")) return undefined;
  const digits = { minimumFractionDigits: decimals.length, maximumFractionDigits: decimals.length };
  const shown = percent ? value * 100 : value;
  return shown.toLocaleString("en-US", { ...digits, useGrouping: grouping !== undefined }) + percent;
}

/** Whether this is a negative duration. The library would round the days before it computes the hours. */
const isNegativeDuration = (pattern: string, value: number) => value < 0 && /^\[[hms]+\][^;]*$/i.test(pattern);

/** Matches the codes for the long date and the time in the format of the system. The rest of the pattern is ignored. */
const SYSTEM_FORM = /^\[\$-F(800|400)\]/i;
const DAYS_TO_1970 = 25_569;
const DAY_MS = 86_400_000;

function systemForm(pattern: string, days: number): string | undefined {
  const [, code] = SYSTEM_FORM.exec(pattern) ?? [];
  if (!code || days < 0) return undefined;
  const style = code === "800" ? ({ dateStyle: "long" } as const) : ({ timeStyle: "medium" } as const);
  const moment = Math.round((days - DAYS_TO_1970) * DAY_MS);
  return new Intl.DateTimeFormat(undefined, { ...style, timeZone: "UTC" }).format(moment);
}

/** Undefined if the format is invalid. */
export function shownNumber(code: string, value: number, date1904 = false): string | undefined {
  const pattern = withCommonDigits(code);
  if (isNegativeDuration(pattern, value)) return `-${shownNumber(pattern, -value)}`;
  return orElse(() => {
    const number = date1904 && showsDays(pattern) ? value + DAYS_FROM_1900 : value;
    return (
      systemForm(pattern, number) ??
      chineseDisplay(pattern, number) ??
      fixedDecimals(pattern, number) ??
      format(pattern, displayRoundedValue(pattern, number) ?? number)
    );
  }, undefined);
}

/** Matches formats that change texts. A single "@" doesn't. */
const SAYS_TEXT = /@.|.@|(?:;.*){3}/;

/** A text in its format: `@"部"` adds a unit, and `;;;` hides the text. Undefined if the format only adds spaces. */
export function formattedText(pattern: string, text: string): string | undefined {
  if (!SAYS_TEXT.test(pattern)) return undefined;
  const shown = orElse(() => format(storedFormat(pattern), text), text);
  return shown.trim() === text.trim() ? undefined : shown;
}

const COLOR_TAG =
  /\[\s*(?:black|blue|cyan|green|magenta|red|white|yellow|color\s*\d+|颜色\s*\d+|[\u4e00-\u9fff]+色)\s*\]/i;

/** The colour in the format, which has priority over that of the cell. */
export function numberColor(pattern: string, value: number): string | undefined {
  if (!COLOR_TAG.test(pattern)) return undefined;
  const color = orElse(() => formatColor(plainFormat(pattern, value), value), undefined);
  return typeof color === "string" ? (FORMAT_COLORS[color.toLowerCase()] ?? color) : undefined;
}
