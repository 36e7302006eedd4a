/** Describes cron expressions in Chinese. */
import { twoDigits } from "../../index.ts";
import {
  fieldItems,
  isAny,
  isNthWeekday,
  MONTH_NAMES,
  type NameTable,
  type NthWeekday,
  normaliseWeekday,
  parseNthWeekday,
  tidy,
  WEEKDAY_NAMES,
} from "./cron-fields.ts";
import { type CronRecord, parseCron } from "./cron-time.ts";

type CronFieldSpec =
  | { readonly kind: "any" }
  | { readonly kind: "single"; readonly value: number }
  | { readonly kind: "list"; readonly values: readonly number[] }
  | { readonly kind: "range"; readonly from: number; readonly to: number }
  | { readonly kind: "step"; readonly step: number }
  | { readonly kind: "range-step"; readonly from: number; readonly to: number; readonly step: number }
  | ({ readonly kind: "nth-weekday" } & NthWeekday);

const CHINESE_WEEKDAYS = "日一二三四五六日";
const CHINESE_ORDINALS = "零一二三四五";
const LISTED_TIMES = 6;

/** Undefined for fields that have no simple wording. */
function parseField(field: string, min: number, max: number, names?: NameTable): CronFieldSpec | undefined {
  if (isAny(tidy(field))) return { kind: "any" };
  const items = fieldItems(field, names);
  const isWhole = items.length === field.split(",").length;
  const fits = (value: number) => value >= min && value <= max;
  const [item] = items;
  if (!item || !isWhole) return undefined;
  if (items.length > 1) {
    const values = items.flatMap((one) => (one.kind === "value" && !one.step && fits(one.value) ? one.value : []));
    return values.length === items.length ? { kind: "list", values: [...new Set(values)] } : undefined;
  }
  const { step } = item;
  if (item.kind === "any") return step === undefined || step === 1 ? { kind: "any" } : { kind: "step", step };
  if (item.kind === "value") {
    if (!fits(item.value)) return undefined;
    if (step === undefined) return { kind: "single", value: item.value };
    return item.value === min ? { kind: "step", step } : { kind: "range-step", from: item.value, to: max, step };
  }
  const { from, to } = item;
  if (!fits(from) || !fits(to) || from > to) return undefined;
  return step === undefined ? { kind: "range", from, to } : { kind: "range-step", from, to, step };
}

function parseWeekday(field: string): CronFieldSpec | undefined {
  if (isNthWeekday(field)) {
    const nth = parseNthWeekday(field);
    return nth && { kind: "nth-weekday", ...nth };
  }
  const spec = parseField(field, 0, 7, WEEKDAY_NAMES);
  if (spec?.kind !== "list") return spec;
  const values = [...new Set(spec.values.map(normaliseWeekday))];
  const [from = 0] = values;
  // Consecutive days are described as a range, such as Monday to Friday.
  const isRange = values.length > 2 && values.every((day, at) => day === from + at);
  return isRange ? { kind: "range", from, to: from + values.length - 1 } : { kind: "list", values };
}

/** Lists the values, each followed by `unit`. */
function phraseOf(
  spec: CronFieldSpec,
  unit: string,
  stepUnit: string,
  word: (value: number) => string = String,
): string | undefined {
  const range = (from: number, to: number) => `${word(from)}${unit}至${word(to)}${unit}`;
  switch (spec.kind) {
    case "single":
      return word(spec.value) + unit;
    case "list":
      return spec.values.map((value) => word(value) + unit).join("、");
    case "range":
      return range(spec.from, spec.to);
    case "step":
      return `每隔 ${spec.step} ${stepUnit}`;
    case "range-step":
      return `${range(spec.from, spec.to)}每隔 ${spec.step} ${stepUnit}`;
    default:
      return undefined;
  }
}

function isStep(spec: CronFieldSpec | undefined): boolean {
  return spec?.kind === "step" || spec?.kind === "range-step";
}

/**
 * Describes on which days an expression fires. Undefined for every day, and for restrictions that have no simple
 * wording.
 */
export function describeCronDate(month: string, dayOfMonth: string, dayOfWeek: string): string | undefined {
  const months = parseField(month, 1, 12, MONTH_NAMES);
  const days = parseField(dayOfMonth, 1, 31);
  const weekdays = parseWeekday(dayOfWeek);
  if (!months || !days || !weekdays) return undefined;
  const inMonths = phraseOf(months, "月", "个月");
  const yearly = isStep(months) ? inMonths : `每年${inMonths}`;
  const onDays = phraseOf(days, "日", "天");
  if (weekdays.kind === "nth-weekday") {
    if (days.kind !== "any") return undefined;
    const nth = `第${CHINESE_ORDINALS[weekdays.ordinal]}个周${CHINESE_WEEKDAYS[weekdays.weekday]}`;
    return (months.kind === "any" ? "每月" : yearly) + nth;
  }
  const onWeekdays = phraseOf(weekdays, "", "天", (day) => CHINESE_WEEKDAYS[day] ?? "");
  if (months.kind === "any") {
    if (days.kind === "any") return weekdays.kind === "any" ? undefined : `每周${onWeekdays}`;
    if (weekdays.kind !== "any") return `每月${onDays}或每周${onWeekdays}`;
    return isStep(days) ? onDays : `每月${onDays}`;
  }
  if (days.kind === "any") return weekdays.kind === "any" ? yearly : `${yearly}，每周${onWeekdays}`;
  return weekdays.kind === "any" ? `${yearly}${onDays}` : `${yearly}${onDays}或每周${onWeekdays}`;
}

export function describeMinuteField(field: string): string | undefined {
  const spec = parseField(field, 0, 59);
  switch (spec?.kind) {
    case "any":
      return "每分钟";
    case "single":
      return `第${spec.value}分钟`;
    case "list":
      return `第${spec.values.join("、")}分钟`;
    case "range":
      return `${spec.from}-${spec.to}分钟`;
    case "step":
      return `每隔 ${spec.step} 分钟`;
    case "range-step":
      return `${spec.from}-${spec.to}分钟每隔 ${spec.step} 分钟`;
    default:
      return undefined;
  }
}

function valuesOf(spec: CronFieldSpec): readonly number[] {
  return spec.kind === "single" ? [spec.value] : spec.kind === "list" ? spec.values : [];
}

/** Lists the times of day, such as "09:00、14:00". Undefined if there are too many. */
function timesOfDay(hours: CronFieldSpec, minutes: CronFieldSpec, second: CronFieldSpec): string | undefined {
  const seconds = second.kind === "single" && second.value > 0 ? `:${twoDigits(second.value)}` : "";
  const times = valuesOf(hours).flatMap((hour) =>
    valuesOf(minutes).map((minute) => `${twoDigits(hour)}:${twoDigits(minute)}${seconds}`),
  );
  const canBeListed = second.kind === "single" && times.length > 0 && times.length <= LISTED_TIMES;
  return canBeListed ? times.sort().join("、") : undefined;
}

function describeTime({ second, minute, hour }: CronRecord, isDateRestricted: boolean): string | undefined {
  const seconds = parseField(second, 0, 59);
  const minutes = parseField(minute, 0, 59);
  const hours = parseField(hour, 0, 23);
  if (!seconds || !minutes || !hours) return undefined;
  const times = timesOfDay(hours, minutes, seconds);
  if (times) return isDateRestricted ? times : `每天 ${times}`;

  const inHours = hours.kind === "any" ? undefined : phraseOf(hours, "点", "小时");
  const isWholeMinute = seconds.kind === "single" && seconds.value === 0;
  const inSeconds = isWholeMinute ? undefined : seconds.kind === "any" ? "每秒" : phraseOf(seconds, "秒", "秒");
  return [inHours, describeMinutes(minute, minutes, hours, inSeconds), inSeconds].filter(Boolean).join(" ");
}

/** Describes the minutes of each hour. */
function describeMinutes(
  field: string,
  minutes: CronFieldSpec,
  hours: CronFieldSpec,
  inSeconds: string | undefined,
): string | undefined {
  // The description already has "每秒".
  if (minutes.kind === "any" && inSeconds) return undefined;
  const hourly = isStep(hours) ? "" : "每小时";
  if (minutes.kind === "single" && minutes.value === 0) return hourly && `${hourly}整点`;
  return minutes.kind === "single" || minutes.kind === "list"
    ? hourly + describeMinuteField(field)
    : describeMinuteField(field);
}

/** Describes a cron expression. Expressions that have no simple wording are returned unchanged. */
export function describeCronExpression(expression: string): string {
  const record = parseCron(expression);
  if (!record) return expression;
  const { month, dayOfMonth, dayOfWeek } = record;
  const isDateRestricted = [month, dayOfMonth, dayOfWeek].some((field) => !isAny(tidy(field)));
  const date = describeCronDate(month, dayOfMonth, dayOfWeek);
  const time = describeTime(record, isDateRestricted);
  // A description of only the date or only the time would be wrong.
  if (!time || (isDateRestricted && !date)) return expression;
  return [date, time].filter(Boolean).join(" ");
}
