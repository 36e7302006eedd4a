/** Converts numbers with a date or time format to the texts that agents read. */
import { dateFromSerial } from "numfmt";
import { twoDigits } from "../../../shared/index.ts";
import { DAYS_FROM_1900, showsDays, showsTimes } from "../../../xlsx-runtime/formulas/index.ts";

interface Moment {
  readonly date?: string;
  readonly time?: string;
}

type Kind = keyof Moment | "number";

const kinds = new Map<string, Kind>();

function kindOf(numberFormat: string): Kind {
  const known = kinds.get(numberFormat);
  if (known) return known;
  const kind = showsDays(numberFormat) ? "date" : showsTimes(numberFormat) ? "time" : "number";
  kinds.set(numberFormat, kind);
  return kind;
}

const SECONDS_A_DAY = 86_400;

/** The text of a time or duration, which may have more than 24 hours. */
function timeOf(value: number): string {
  const all = Math.round(Math.abs(value) * SECONDS_A_DAY);
  const [hours, minutes, seconds] = [Math.floor(all / 3600), Math.floor(all / 60) % 60, all % 60];
  return `${value < 0 ? "-" : ""}${hours}:${twoDigits(minutes)}${seconds > 0 ? `:${twoDigits(seconds)}` : ""}`;
}

/** The ISO date of a number with a date format, or the duration for a time format. */
export function momentOf(value: unknown, numberFormat: string | undefined, date1904 = false): Moment {
  const kind = typeof value === "number" && numberFormat ? kindOf(numberFormat) : "number";
  if (typeof value !== "number" || kind === "number") return {};
  if (kind === "time") return { time: timeOf(value) };
  const [year = 0, month = 0, day = 0, hours = 0, minutes = 0, seconds = 0] = dateFromSerial(
    date1904 ? value + DAYS_FROM_1900 : value,
  );
  const date = `${year}-${twoDigits(month)}-${twoDigits(day)}`;
  return { date: Number.isInteger(value) ? date : `${date} ${[hours, minutes, seconds].map(twoDigits).join(":")}` };
}
