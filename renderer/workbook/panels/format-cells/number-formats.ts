/** Converts between the choices in the dialog and the format codes in files. */
import { storedFormat } from "../../../../xlsx-runtime/numbers/index.ts";
import { type NumberFormatCategory, numberFormatCategory } from "../../numbers/index.ts";
import { t } from "./texts.ts";

export const NEGATIVE_STYLES = ["minus", "red", "parentheses", "redParentheses"] as const;
type NegativeStyle = (typeof NEGATIVE_STYLES)[number];

export const CURRENCY_SYMBOLS = ["¥", "$", "€", "£", ""] as const;

interface Amount {
  readonly decimals: number;
}

/** The choices in each category. The dialog has a field for each of these names. */
interface Choices {
  readonly general: object;
  readonly number: Amount & { readonly thousands: boolean; readonly negative: NegativeStyle };
  readonly currency: Amount & { readonly symbol: string; readonly negative: NegativeStyle };
  readonly accounting: Amount & { readonly symbol: string };
  readonly date: { readonly datePattern: string };
  readonly time: { readonly timePattern: string };
  readonly percentage: Amount;
  readonly fraction: { readonly fractionPattern: string };
  readonly scientific: Amount;
  readonly text: object;
  readonly custom: { readonly custom: string };
}

type ChoiceName = { [Each in keyof Choices]: keyof Choices[Each] }[keyof Choices];
export type PatternFieldName = Extract<ChoiceName, `${string}Pattern`>;

type NumberCategory = Lowercase<NumberFormatCategory>;

export type NumberFormatSpec<Name extends NumberCategory = NumberCategory> = {
  readonly [Each in Name]: { readonly category: Each } & Choices[Each];
}[Name];

interface Category<Own> {
  readonly label: () => string;
  /** The choices that are preset in the category. */
  readonly first: Own;
  readonly code: (choices: Own) => string;
  /** All choices that could have made a code; `readPattern` tries them. */
  readonly guesses: (code: string) => readonly Own[];
}

/** Quotes a symbol, so that none of its letters is read as part of the code. */
const literal = (symbol: string) => (symbol ? `"${symbol.replaceAll('"', "")}"` : "");

const decimalPart = (decimals: number) => (decimals > 0 ? `.${"0".repeat(decimals)}` : "");

/** The number of decimals of a pattern, taken from the first number in its positive section. */
function decimalsOf(pattern: string): number {
  return /\.(0+)/.exec(pattern.split(";")[0] ?? "")?.[1]?.length ?? 0;
}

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

/** With the first code, dates have the system's long format. */
const LONG_DATE = "[$-F800]dddd, mmmm dd, yyyy";
const DATE_PATTERNS = [
  "yyyy/m/d",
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
const TIME_PATTERNS = ["h:mm:ss AM/PM", "h:mm", "h:mm AM/PM", "h:mm:ss", "mm:ss", "[h]:mm:ss", 'h"时"mm"分"'] as const;
const FRACTION_PATTERNS = ["# ?/?", "# ??/??", "# ???/???", "# ?/2", "# ?/4", "# ?/8", "# ??/100"] as const;

/** The date of the examples: the afternoon of the 2nd of January 2026. All its parts are different. */
const SAMPLE_DAY = 46_024.5678;

/** The fields whose code is one of a list, each with a number that shows the difference. */
export const PATTERN_FIELDS = {
  datePattern: { patterns: DATE_PATTERNS, sample: SAMPLE_DAY },
  timePattern: { patterns: TIME_PATTERNS, sample: SAMPLE_DAY },
  fractionPattern: { patterns: FRACTION_PATTERNS, sample: 5.25 },
} satisfies Record<PatternFieldName, { patterns: readonly string[]; sample: number }>;

export const PATTERN_FIELD_NAMES = Object.keys(PATTERN_FIELDS) as PatternFieldName[];

function fixed(code: string): Pick<Category<object>, "first" | "code" | "guesses"> {
  return { first: {}, code: () => code, guesses: () => [{}] };
}

/** In the order of the dialog's list. */
export const CATEGORIES: { readonly [Name in NumberCategory]: Category<Choices[Name]> } = {
  general: { label: t.dlgFcNumGeneral, ...fixed("General") },
  number: {
    label: t.dlgFcNumNumber,
    first: { decimals: 2, thousands: false, negative: "minus" },
    code: ({ decimals, thousands, negative }) =>
      withNegative((thousands ? "#,##0" : "0") + decimalPart(decimals), negative),
    guesses: (code) =>
      NEGATIVE_STYLES.flatMap((negative) =>
        [false, true].map((thousands) => ({ decimals: decimalsOf(code), thousands, negative })),
      ),
  },
  currency: {
    label: t.dlgFcNumCurrency,
    first: { decimals: 2, symbol: "¥", negative: "minus" },
    code: ({ decimals, symbol, negative }) => withNegative(`${literal(symbol)}#,##0${decimalPart(decimals)}`, negative),
    guesses: (code) =>
      NEGATIVE_STYLES.flatMap((negative) =>
        CURRENCY_SYMBOLS.map((symbol) => ({ decimals: decimalsOf(code), symbol, negative })),
      ),
  },
  accounting: {
    label: t.dlgFcNumAccounting,
    first: { decimals: 2, symbol: "¥" },
    code({ decimals, symbol: plain }) {
      const symbol = literal(plain);
      const amount = `#,##0${decimalPart(decimals)}`;
      const zero = `"-"${"?".repeat(decimals)}`;
      return `_(${symbol}* ${amount}_);_(${symbol}* (${amount});_(${symbol}* ${zero}_);_(@_)`;
    },
    guesses: (code) => CURRENCY_SYMBOLS.map((symbol) => ({ decimals: decimalsOf(code), symbol })),
  },
  date: {
    label: t.dlgFcNumDate,
    first: { datePattern: DATE_PATTERNS[0] },
    code: ({ datePattern }) => datePattern,
    guesses: () => DATE_PATTERNS.map((datePattern) => ({ datePattern })),
  },
  time: {
    label: t.dlgFcNumTime,
    first: { timePattern: TIME_PATTERNS[0] },
    code: ({ timePattern }) => timePattern,
    guesses: () => TIME_PATTERNS.map((timePattern) => ({ timePattern })),
  },
  percentage: {
    label: t.dlgFcNumPercentage,
    first: { decimals: 2 },
    code: ({ decimals }) => `0${decimalPart(decimals)}%`,
    guesses: (code) => [{ decimals: decimalsOf(code) }],
  },
  fraction: {
    label: t.dlgFcNumFraction,
    first: { fractionPattern: FRACTION_PATTERNS[0] },
    code: ({ fractionPattern }) => fractionPattern,
    guesses: () => FRACTION_PATTERNS.map((fractionPattern) => ({ fractionPattern })),
  },
  scientific: {
    label: t.dlgFcNumScientific,
    first: { decimals: 2 },
    code: ({ decimals }) => `0${decimalPart(decimals)}E+00`,
    guesses: (code) => [{ decimals: decimalsOf(code) }],
  },
  text: { label: t.dlgFcNumText, ...fixed("@") },
  custom: {
    label: t.dlgFcNumCustom,
    first: { custom: "General" },
    code: ({ custom }) => storedFormat(custom),
    guesses: () => [],
  },
};

export const CATEGORY_NAMES = Object.keys(CATEGORIES) as NumberCategory[];

export function numberFormatCode<Name extends NumberCategory>(spec: NumberFormatSpec<Name>): string {
  return CATEGORIES[spec.category].code(spec);
}

export function firstChoice<Name extends NumberCategory>(category: Name): NumberFormatSpec<Name> {
  return { category, ...CATEGORIES[category].first };
}

/** The choices in the dialog that result in this code. A code that none results in is a custom one. */
export function readPattern(pattern: string): NumberFormatSpec {
  const candidates = CATEGORY_NAMES.flatMap((category) =>
    CATEGORIES[category].guesses(pattern).map((choices) => ({ category, ...choices }) as NumberFormatSpec),
  );
  return (
    candidates.find((spec) => numberFormatCode(spec) === (pattern || "General")) ?? {
      category: "custom",
      custom: pattern,
    }
  );
}

interface NumberFormatPreset {
  /** The name by which commands know the format. */
  readonly label: string;
  readonly name: () => string;
  readonly pattern: string;
}

function preset(category: NumberCategory): NumberFormatPreset {
  const pattern = numberFormatCode(firstChoice(category));
  return { label: numberFormatCategory(pattern), name: CATEGORIES[category].label, pattern };
}

/** The formats that the ribbon offers: one of each category, and two for dates. */
export const numberFormatPresets: readonly NumberFormatPreset[] = CATEGORY_NAMES.flatMap((category) => {
  if (category === "custom") return [];
  if (category !== "date") return [preset(category)];
  return [
    { ...preset(category), label: "Short Date", name: t.dlgFcNumShortDate },
    { label: "Long Date", name: t.dlgFcNumLongDate, pattern: LONG_DATE },
  ];
});

/** The offered format to which a pattern belongs. */
export function presetOf(pattern: string): string | undefined {
  const same = numberFormatPresets.find((one) => one.pattern === pattern);
  if (same) return same.label;
  const category = numberFormatCategory(pattern);
  if (category === "Date") return /mmmm|dddd/i.test(pattern) ? "Long Date" : "Short Date";
  return numberFormatPresets.find(({ label }) => label === category)?.label;
}
