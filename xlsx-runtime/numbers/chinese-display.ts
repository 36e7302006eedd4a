/** Displays numbers in Chinese formats, which have their own numerals, weekdays and names of codes. */
import { format, getFormatInfo } from "numfmt";
import { digitByDigit, type Numerals, orElse, spokenNumber } from "../../shared/index.ts";

const IS_CHINESE = /\[dbnum[123]\]|aaa|通用格式|上午\/下午|色\]|\[颜色|!/i;
const QUOTED = /("[^"]*"|\\.|\[\$[^\]]*\])/;
const NUMERALS_TAG = /\[dbnum[123]\]/gi;
const OTHER_LANGUAGE = /\[\$[^\]]*-(?!0?[48c]04\b|zh)/i;

const COLOURS: Readonly<Record<string, string>> = {
  黑: "Black",
  蓝: "Blue",
  蓝绿: "Cyan",
  绿: "Green",
  洋红: "Magenta",
  红: "Red",
  白: "White",
  黄: "Yellow",
};

const NUMERALS: Readonly<Record<string, Numerals>> = {
  1: { digits: "〇一二三四五六七八九", units: "十百千" },
  2: { digits: "零壹贰叁肆伍陆柒捌玖", units: "拾佰仟" },
  3: { digits: "０１２３４５６７８９" },
};
/** Spells out a part of a date. The digits of a year are separate, and eleven is 十一. */
function spokenDatePart(text: string, numerals: Numerals): string {
  if (text.length > 2) return digitByDigit(text, numerals);
  return spokenNumber(String(Number(text)), numerals).replace(/^[一壹](?=[十拾])/, "");
}

function inNumerals(text: string, numerals: Numerals, isDate: boolean): string {
  if (isDate) return text.replace(/\d+/g, (part) => spokenDatePart(part, numerals));
  return text.replace(/(\d[\d,]*)(\.\d+)?/g, (_, whole: string, decimals = "") => {
    const spoken = spokenNumber(whole.replaceAll(",", ""), numerals);
    return spoken + digitByDigit(decimals, numerals);
  });
}

/** Converts a format to the form for files. Only people use the Chinese names of codes. */
export function storedFormat(pattern: string): string {
  return pattern
    .split(QUOTED)
    .map((part, at) =>
      at % 2 === 1
        ? part
        : part
            .replace(/\[([\u4e00-\u9fff]+)色\]/g, (tag, name: string) => (COLOURS[name] ? `[${COLOURS[name]}]` : tag))
            .replace(/\[颜色\s*(\d+)\]/g, "[Color$1]")
            .replace(/G\/通用格式/gi, "General"),
    )
    .join("");
}

/** Converts a format to codes that all programs support. */
export function plainFormat(pattern: string, value: number): string {
  const weekday = "六日一二三四五"[((Math.floor(value) % 7) + 7) % 7] ?? "";
  const isElsewhere = OTHER_LANGUAGE.test(pattern);
  const plain = storedFormat(pattern.replace(NUMERALS_TAG, ""))
    .split(QUOTED)
    .map((part, at) => {
      if (at % 2 === 1) return part;
      const known = part
        .replaceAll("上午/下午", "[$-804]AM/PM")
        // Converts escaped characters, as in `0!.0,"万"`, which shows tens of thousands.
        .replace(/!(.)/g, "\\$1");
      return isElsewhere
        ? known
        : known.replace(/a{3,4}/gi, (code) => `"${code.length === 4 ? "星期" : ""}${weekday}"`);
    })
    .join("");
  return plain || "General";
}

/** The number in a Chinese format. Undefined for all other formats, and for invalid ones. */
export function chineseDisplay(pattern: string, value: number): string | undefined {
  if (!IS_CHINESE.test(pattern)) return undefined;
  return orElse(() => {
    const plain = plainFormat(pattern, value);
    const numerals = NUMERALS[/\[dbnum([123])\]/i.exec(pattern)?.[1] ?? ""];
    if (!numerals) return format(plain, value);
    // "General" would display long integers with an exponent.
    const whole = Number.isSafeInteger(value) ? plain.replaceAll("General", "0") : plain;
    const { isDate } = getFormatInfo(whole);
    // Only whole numbers and dates are spelled out. With placeholders, each digit is converted separately.
    const isRead = isDate || plain.includes("General");
    return isRead ? inNumerals(format(whole, value), numerals, isDate) : digitByDigit(format(whole, value), numerals);
  }, undefined);
}
