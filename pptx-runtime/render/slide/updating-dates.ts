/**
 * Dates that are replaced by today's date when a slide is shown. The file contains the date on which they were last
 * saved.
 */
import { getOrCreate } from "../../../shared/index.ts";

interface DateForm {
  /** The type of the date's field in the file. */
  readonly field: string;
  readonly language: string;
  readonly dateStyle: "short" | "long" | "full";
}

/** The date formats that can be recognised. In others, such as 3/4/2026, the file doesn't say which is the day. */
const FORMS: readonly DateForm[] = [
  { field: "datetime1", language: "zh-CN", dateStyle: "short" },
  { field: "datetime3", language: "zh-CN", dateStyle: "long" },
  { field: "datetime2", language: "zh-CN", dateStyle: "full" },
  { field: "datetime4", language: "en-US", dateStyle: "long" },
  { field: "datetime3", language: "en-GB", dateStyle: "long" },
  { field: "datetime2", language: "en-US", dateStyle: "full" },
];

/**
 * The formatters. They are kept, since creating one takes much longer than using it, and every slide with a date needs
 * all.
 */
const formats = new Map<DateForm, Intl.DateTimeFormat>();

function written(form: DateForm, day: Date): string {
  const { language, dateStyle } = form;
  return getOrCreate(formats, form, () => new Intl.DateTimeFormat(language, { dateStyle })).format(day);
}

/** Reduces a date to its form: "4 May 2026" and "27 December 2026" give the same result. */
function looks(date: string): string {
  return date
    .replace(/星期./, "星期")
    .replace(/\d{4}/, "Y")
    .replace(/\d+/g, "0")
    .replace(/[A-Z][a-z]+/g, "A");
}

/** The forms in which a language writes such dates, each with the date of this day. */
export function updatingDates(language: string, day: Date): { readonly field: string; readonly text: string }[] {
  const own = FORMS.filter((form) => form.language.slice(0, 2) === language.slice(0, 2));
  return own.map((form) => ({ field: form.field, text: written(form, day) }));
}

/** Another day's date in the same form. If the form isn't known, the text is returned unchanged. */
export function dateOfDay(text: string, day: Date): string {
  const form = FORMS.find((known) => looks(written(known, day)) === looks(text.trim()));
  return form ? written(form, day) : text;
}
