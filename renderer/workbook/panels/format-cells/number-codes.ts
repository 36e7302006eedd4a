/** Number formats, from what people choose to the code that the file holds. */

export const NEGATIVE_STYLES = ["minus", "red", "parentheses", "redParentheses"] as const;
type NegativeStyle = (typeof NEGATIVE_STYLES)[number];

export type NumberFormatSpec =
  | { readonly category: "general" | "text" }
  | {
      readonly category: "number";
      readonly decimals: number;
      readonly thousands: boolean;
      readonly negative: NegativeStyle;
    }
  | {
      readonly category: "currency";
      readonly decimals: number;
      readonly symbol: string;
      readonly negative: NegativeStyle;
    }
  | { readonly category: "accounting"; readonly decimals: number; readonly symbol: string }
  | { readonly category: "date"; readonly datePattern: string }
  | { readonly category: "time"; readonly timePattern: string }
  | { readonly category: "percentage" | "scientific"; readonly decimals: number }
  | { readonly category: "fraction"; readonly fractionPattern: string }
  | { readonly category: "custom"; readonly custom: string };

export type NumberCategory = NumberFormatSpec["category"];

/** Quoted, so that no letter of it is read as part of the code. */
const literal = (symbol: string) => (symbol ? `"${symbol.replaceAll('"', "")}"` : "");

const decimalPart = (decimals: number) => (decimals > 0 ? `.${"0".repeat(decimals)}` : "");

function withNegative(positive: string, style: NegativeStyle): string {
  switch (style) {
    case "minus":
      return positive;
    case "red":
      return `${positive};[Red]-${positive}`;
    case "parentheses":
      return `${positive}_);(${positive})`;
    case "redParentheses":
      return `${positive}_);[Red](${positive})`;
  }
}

export function numberFormatCode(spec: NumberFormatSpec): string {
  switch (spec.category) {
    case "general":
      return "General";
    case "text":
      return "@";
    case "number":
      return withNegative((spec.thousands ? "#,##0" : "0") + decimalPart(spec.decimals), spec.negative);
    case "currency":
      return withNegative(`${literal(spec.symbol)}#,##0${decimalPart(spec.decimals)}`, spec.negative);
    case "accounting": {
      const symbol = literal(spec.symbol);
      const amount = `#,##0${decimalPart(spec.decimals)}`;
      const zero = `"-"${"?".repeat(spec.decimals)}`;
      return `_(${symbol}* ${amount}_);_(${symbol}* (${amount});_(${symbol}* ${zero}_);_(@_)`;
    }
    case "date":
      return spec.datePattern;
    case "time":
      return spec.timePattern;
    case "percentage":
      return `0${decimalPart(spec.decimals)}%`;
    case "scientific":
      return `0${decimalPart(spec.decimals)}E+00`;
    case "fraction":
      return spec.fractionPattern;
    case "custom":
      return spec.custom;
  }
}

export const CURRENCY_SYMBOLS = ["¥", "$", "€", "£", ""] as const;
const SHORT_DATE = "yyyy/m/d";
const LONG_DATE = "dddd, mmmm dd, yyyy";
export const DATE_PATTERNS = [
  SHORT_DATE,
  "yyyy-mm-dd",
  'yyyy"年"m"月"d"日"',
  'yyyy"年"m"月"',
  'm"月"d"日"',
  "m/d",
  "d-mmm-yy",
  "mmm-yy",
  LONG_DATE,
  "yyyy/m/d h:mm",
] as const;
export const TIME_PATTERNS = [
  "h:mm:ss AM/PM",
  "h:mm",
  "h:mm AM/PM",
  "h:mm:ss",
  "mm:ss",
  "[h]:mm:ss",
  'h"时"mm"分"',
] as const;
export const FRACTION_PATTERNS = ["# ?/?", "# ??/??", "# ???/???", "# ?/2", "# ?/4", "# ?/8", "# ??/100"] as const;

/** What a category starts from when it is chosen. */
export const FIRST_CHOICES: { readonly [Category in NumberCategory]: NumberFormatSpec & { category: Category } } = {
  general: { category: "general" },
  number: { category: "number", decimals: 2, thousands: false, negative: "minus" },
  currency: { category: "currency", decimals: 2, symbol: "¥", negative: "minus" },
  accounting: { category: "accounting", decimals: 2, symbol: "¥" },
  date: { category: "date", datePattern: SHORT_DATE },
  time: { category: "time", timePattern: TIME_PATTERNS[0] },
  percentage: { category: "percentage", decimals: 2 },
  fraction: { category: "fraction", fractionPattern: FRACTION_PATTERNS[0] },
  scientific: { category: "scientific", decimals: 2 },
  text: { category: "text" },
  custom: { category: "custom", custom: "General" },
};

interface NumberFormatPreset {
  readonly label: string;
  readonly pattern: string;
}

export const numberFormatPresets: readonly NumberFormatPreset[] = [
  { label: "General", pattern: numberFormatCode(FIRST_CHOICES.general) },
  { label: "Number", pattern: numberFormatCode(FIRST_CHOICES.number) },
  { label: "Currency", pattern: numberFormatCode(FIRST_CHOICES.currency) },
  { label: "Accounting", pattern: numberFormatCode(FIRST_CHOICES.accounting) },
  { label: "Short Date", pattern: numberFormatCode(FIRST_CHOICES.date) },
  { label: "Long Date", pattern: numberFormatCode({ category: "date", datePattern: LONG_DATE }) },
  { label: "Time", pattern: numberFormatCode(FIRST_CHOICES.time) },
  { label: "Percentage", pattern: numberFormatCode(FIRST_CHOICES.percentage) },
  { label: "Fraction", pattern: numberFormatCode(FIRST_CHOICES.fraction) },
  { label: "Scientific", pattern: numberFormatCode(FIRST_CHOICES.scientific) },
  { label: "Text", pattern: numberFormatCode(FIRST_CHOICES.text) },
];

/** The first number in a pattern's positive section tells its decimals. */
export function decimalsOf(pattern: string): number {
  return /\.(0+)/.exec(pattern.split(";")[0] ?? "")?.[1]?.length ?? 0;
}

/** One place more or less in every section. Dates, fractions and texts have none to give. */
export function withDecimals(pattern: string, step: 1 | -1): string {
  if (pattern === "" || pattern === "General") return step > 0 ? "0.0" : "0";
  // Quoted texts, bracketed codes and exponents hold digits of their own.
  const own = /"[^"]*"|\[[^\]]*\]|\\.|_.|E[+-]0+/gi;
  if (/[/@ymdhs]/i.test(pattern.replace(own, ""))) return pattern;
  const numbers = new RegExp(`${own.source}|([0#?])(?:\\.([0#?]+))?(?![0#?.]|,[0#?])`, "gi");
  return pattern.replace(numbers, (whole: string, digit?: string, places = "") => {
    if (digit === undefined) return whole;
    const next = places.length + step;
    return next > 0 ? `${digit}.${"0".repeat(Math.min(next, 30))}` : digit;
  });
}
