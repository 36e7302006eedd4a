/** Numbers in Roman and Chinese numerals. */

// biome-ignore format: a table reads best in rows
const ROMAN_NUMERALS = [
  ["m", 1000], ["cm", 900], ["d", 500], ["cd", 400], ["c", 100], ["xc", 90], ["l", 50],
  ["xl", 40], ["x", 10], ["ix", 9], ["v", 5], ["iv", 4], ["i", 1],
] as const;

/** A Roman numeral in lower case. */
export function romanNumeral(n: number): string {
  let text = "";
  let rest = n;
  for (const [numeral, value] of ROMAN_NUMERALS) {
    text += numeral.repeat(Math.floor(rest / value));
    rest %= value;
  }
  return text;
}

export interface Numerals {
  readonly digits: string;
  /** The characters for ten, hundred and thousand. Missing if the digits are written one by one. */
  readonly units?: string;
}

/** The characters after each group of four digits. */
const GROUPS = ["", "万", "亿", "万"];
const MAX_DIGITS = 4 * GROUPS.length;

export const digitByDigit = (text: string, { digits }: Numerals) =>
  text.replace(/\d/g, (digit) => digits[Number(digit)] ?? digit);

/** Writes a number as it is spoken: 10205 becomes 一万〇二百〇五. */
export function spokenNumber(text: string, numerals: Numerals): string {
  const { digits, units } = numerals;
  if (!units || text.length > MAX_DIGITS || (text.startsWith("0") && text.length > 1))
    return digitByDigit(text, numerals);
  let spoken = "";
  let isGap = false;
  [...text].forEach((digit, at) => {
    const place = text.length - 1 - at;
    if (digit === "0") isGap = spoken !== "";
    else {
      spoken += (isGap ? digits.charAt(0) : "") + digits.charAt(Number(digit)) + (units[(place % 4) - 1] ?? "");
      isGap = false;
    }
    const group = GROUPS[place / 4];
    const isFilled = place === 8 || Number(text.slice(Math.max(0, at - 3), at + 1)) > 0;
    if (!group || !isFilled) return;
    spoken += group;
    isGap = false;
  });
  return spoken || digitByDigit(text, numerals);
}
