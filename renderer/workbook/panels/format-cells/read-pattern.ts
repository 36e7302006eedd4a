import {
  CURRENCY_SYMBOLS,
  DATE_PATTERNS,
  decimalsOf,
  FIRST_CHOICES,
  FRACTION_PATTERNS,
  NEGATIVE_STYLES,
  type NumberCategory,
  type NumberFormatSpec,
  numberFormatCode,
  TIME_PATTERNS,
} from "./number-codes.ts";

/** The choices in the dialog that make this code; a code of another shape is a custom one. */
export function readPattern(pattern: string): NumberFormatSpec {
  if (pattern === "" || pattern === "General") return FIRST_CHOICES.general;
  return (
    candidates(pattern).find((spec) => numberFormatCode(spec) === pattern) ?? { category: "custom", custom: pattern }
  );
}

function candidates(pattern: string): NumberFormatSpec[] {
  const decimals = decimalsOf(pattern);
  const isDate = DATE_PATTERNS.some((one) => one === pattern);
  const isTime = TIME_PATTERNS.some((one) => one === pattern);
  const isFraction = FRACTION_PATTERNS.some((one) => one === pattern);
  return [
    FIRST_CHOICES.text,
    ...(isDate ? [{ category: "date", datePattern: pattern } as const] : []),
    ...(isTime ? [{ category: "time", timePattern: pattern } as const] : []),
    ...(isFraction ? [{ category: "fraction", fractionPattern: pattern } as const] : []),
    { category: "percentage", decimals },
    { category: "scientific", decimals },
    ...NEGATIVE_STYLES.flatMap((negative): NumberFormatSpec[] => [
      { category: "number", decimals, thousands: false, negative },
      { category: "number", decimals, thousands: true, negative },
      ...CURRENCY_SYMBOLS.filter(Boolean).map(
        (symbol): NumberFormatSpec => ({ category: "currency", decimals, symbol, negative }),
      ),
    ]),
    ...CURRENCY_SYMBOLS.map((symbol): NumberFormatSpec => ({ category: "accounting", decimals, symbol })),
  ];
}

/** What the dialog's list of categories starts from. */
export const CATEGORIES: readonly NumberCategory[] = [
  "general",
  "number",
  "currency",
  "accounting",
  "date",
  "time",
  "percentage",
  "fraction",
  "scientific",
  "text",
  "custom",
];
