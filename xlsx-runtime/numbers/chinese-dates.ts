/**
 * Normalises dates and times for parsers: those that are written in Chinese, months such as 2024-03, and full-width
 * characters of an input method.
 */
const WIDE = /[！-～]/g;
const WIDE_BY = 0xfee0;

const DAY = String.raw`(?:(?<year>\d{4})年)?(?<month>\d{1,2})月(?:(?<date>\d{1,2})[日号])?`;
const TIME = String.raw`(?<half>上午|下午)?\s*(?<hour>\d{1,2})[时点:](?:(?<minutes>\d{1,2})[分:]?)?(?:(?<seconds>\d{1,2})秒?)?`;
const MONTH = /^(\d{4})[-/](\d{1,2})$/;
const WRITTEN = new RegExp(String.raw`^(?:${DAY})?\s*(?:${TIME})?$`);

/**
 * Returns a date or time in the form 2024-3-15 14:30:00, in which a month is its first day. In other texts, only
 * full-width characters are replaced.
 */
export function narrowText(text: string): string {
  const narrow = text.replace(WIDE, (wide) => String.fromCharCode(wide.charCodeAt(0) - WIDE_BY)).trim();
  const [written, ofYear, monthAlone] = MONTH.exec(narrow) ?? [];
  if (written) return `${ofYear}-${monthAlone}-1`;
  const { year, month, date, half, hour, minutes = "0", seconds = "0" } = WRITTEN.exec(narrow)?.groups ?? {};
  const day = month && (year || date) ? `${year ?? new Date().getFullYear()}-${month}-${date ?? 1}` : "";
  // "3月" alone isn't a date, since it may be a name.
  if (month ? !day : !hour) return narrow;
  const hours = half === "下午" && Number(hour) < 12 ? Number(hour) + 12 : hour;
  const time = hour ? [hours, minutes, seconds].map((part) => String(part).padStart(2, "0")).join(":") : "";
  return `${day} ${time}`.trim();
}

/**
 * Whether a text looks like a date with dots. "2025.12.17" isn't converted, just as when it is typed into a cell,
 * because "1.2.3" may be a version.
 */
export const isDotted = (text: string): boolean => /^\s*\d{1,4}\.\d{1,2}\.\d{1,4}(?!\d)/.test(text);
