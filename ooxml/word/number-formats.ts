/** Formats numbers for list labels and notes, by the names of the file format. */
import { type Numerals, romanNumeral, spokenNumber } from "../../shared/index.ts";

type Write = (n: number) => string;

const PLAIN_CHINESE: Numerals = { digits: "零一二三四五六七八九", units: "十百千" };
const FORMAL_SIMPLIFIED: Numerals = { digits: "零壹贰叁肆伍陆柒捌玖", units: "拾佰仟" };
const FORMAL_TRADITIONAL: Numerals = { digits: "零壹貳參肆伍陸柒捌玖", units: "拾佰仟" };
const STEMS = "甲乙丙丁戊己庚辛壬癸";
const BRANCHES = "子丑寅卯辰巳午未申酉戌亥";

const SMALL_NUMBERS =
  "one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen";
const SMALL_ORDINALS =
  "first second third fourth fifth sixth seventh eighth ninth tenth eleventh twelfth thirteenth fourteenth fifteenth sixteenth seventeenth eighteenth nineteenth";
const TENS = "twenty thirty forty fifty sixty seventy eighty ninety".split(" ");

const spoken =
  (numerals: Numerals): Write =>
  (n) =>
    spokenNumber(String(n), numerals);
/** Eleven is 十一 instead of 一十一. */
const counted: Write = (n) => spoken(PLAIN_CHINESE)(n).replace(/^一(?=十)/, "");
const digitByDigit: Write = (n) => spokenNumber(String(n), { digits: "〇一二三四五六七八九" });
/** A hundred and one is 百一. */
const countedInJapanese: Write = (n) => spoken(PLAIN_CHINESE)(n).replace(/一(?=[十百千])|零/g, "");

/** Uses a list of characters. Larger numbers are written with digits. */
const oneOf =
  (characters: string): Write =>
  (n) =>
    [...characters][n - 1] ?? String(n);
const oneFrom = (first: number, count: number) =>
  oneOf(String.fromCharCode(...Array.from({ length: count }, (_, at) => first + at)));
/** Repeats letters: z is followed by aa and bb. */
const repeated =
  (characters: string): Write =>
  (n) =>
    characters.charAt((n - 1) % characters.length).repeat(Math.ceil(n / characters.length));

const inWords = (smallNumbers: string, isOrdinal: boolean): Write => {
  const small = smallNumbers.split(" ");
  return (n) => {
    const tens = TENS[Math.floor(n / 10) - 2] ?? "";
    const units = small[(tens ? n % 10 : n) - 1];
    if (n > 99 || !(tens || units)) return String(n);
    const words = [units || !isOrdinal ? tens : tens.replace(/y$/, "ieth"), units].filter(Boolean).join("-");
    return words.charAt(0).toUpperCase() + words.slice(1);
  };
};

function ordinal(n: number): string {
  const isTeen = Math.floor(n / 10) % 10 === 1;
  return `${n}${(!isTeen && ["", "st", "nd", "rd"][n % 10]) || "th"}`;
}

const LATIN = "abcdefghijklmnopqrstuvwxyz";
const RUSSIAN = "абвгдежзиклмнопрстуфхцчшщыэюя";

const FORMATS = new Map<string, Write>([
  ["none", () => ""],
  ["decimalZero", (n) => String(n).padStart(2, "0")],
  ["decimalFullWidth", (n) => spokenNumber(String(n), { digits: "０１２３４５６７８９" })],
  ["decimalFullWidth2", (n) => spokenNumber(String(n), { digits: "０１２３４５６７８９" })],
  ["numberInDash", (n) => `- ${n} -`],
  ["upperRoman", (n) => romanNumeral(n).toUpperCase()],
  ["lowerRoman", romanNumeral],
  ["upperLetter", repeated(LATIN.toUpperCase())],
  ["lowerLetter", repeated(LATIN)],
  ["russianUpper", repeated(RUSSIAN.toUpperCase())],
  ["russianLower", repeated(RUSSIAN)],
  ["ordinal", ordinal],
  ["cardinalText", inWords(SMALL_NUMBERS, false)],
  ["ordinalText", inWords(SMALL_ORDINALS, true)],
  ["chicago", repeated("*†‡§")],
  ["decimalEnclosedCircle", oneFrom(0x2460, 20)],
  ["decimalEnclosedCircleChinese", oneFrom(0x2460, 20)],
  ["decimalEnclosedParen", oneFrom(0x2474, 20)],
  ["decimalEnclosedFullstop", oneFrom(0x2488, 20)],
  ["ideographEnclosedCircle", oneFrom(0x3280, 10)],
  ["chineseCounting", counted],
  ["chineseCountingThousand", counted],
  ["taiwaneseCounting", counted],
  ["taiwaneseCountingThousand", counted],
  ["japaneseCounting", countedInJapanese],
  ["koreanDigital2", digitByDigit],
  ["ideographDigital", digitByDigit],
  ["taiwaneseDigital", digitByDigit],
  ["japaneseDigitalTenThousand", digitByDigit],
  ["chineseLegalSimplified", spoken(FORMAL_SIMPLIFIED)],
  ["ideographLegalTraditional", spoken(FORMAL_TRADITIONAL)],
  ["ideographTraditional", oneOf(STEMS)],
  ["ideographZodiac", oneOf(BRANCHES)],
  ["ideographZodiacTraditional", (n) => STEMS.charAt((n - 1) % 10) + BRANCHES.charAt((n - 1) % 12)],
  ["ganada", repeated("가나다라마바사아자차카타파하")],
  ["chosung", repeated("ㄱㄴㄷㄹㅁㅂㅅㅇㅈㅊㅋㅌㅍㅎ")],
  [
    "aiueoFullWidth",
    repeated("アイウエオカキクケコサシスセソタチツテトナニヌネノハヒフヘホマミムメモヤユヨラリルレロワヲン"),
  ],
  [
    "irohaFullWidth",
    repeated("イロハニホヘトチリヌルヲワカヨタレソツネナラムウヰノオクヤマケフコエテアサキユメミシヱヒモセスン"),
  ],
]);

/** Formats a number. A custom format contains its first numbers, as in "001, 002, …". Unknown formats use digits. */
export function formatNumber(n: number, format: string | undefined, sample = ""): string {
  if (format === "custom") return String(n).padStart(/^0*1(?=,|$)/.exec(sample)?.[0].length ?? 0, "0");
  return (n > 0 && FORMATS.get(format ?? "")?.(n)) || (format === "none" ? "" : String(n));
}
