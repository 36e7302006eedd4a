/**
 * Date functions. The engine counts all dates from 1900. In workbooks that count from 1904, dates are converted when
 * they are passed to a function, and when it returns them.
 */
import {
  type BaseFunction,
  BaseValueObject,
  ErrorType,
  ErrorValueObject,
  type FunctionVariantType,
  NumberValueObject,
  StringValueObject,
  ValueObjectFactory,
} from "@univerjs/engine-formula";
import { DAYS_FROM_1900, LAST_DAY, showsDays } from "../formulas/index.ts";
import { dayInText, isDotted, narrowText, numberInText } from "../numbers/index.ts";
import { splitCriterion } from "./comparisons.ts";
import { correctExtreme, corrected } from "./corrected-functions.ts";
import { correctCoupons, correctDaysToCoupon, correctMonths, correctWeeks, correctYears } from "./month-ends.ts";
import { correctFormat, numberOf } from "./number-formats.ts";
import { dayInCells } from "./numbers-in-texts.ts";
import type { Replacement } from "./registry.ts";
import { each, firstValue } from "./values.ts";

/** The places of the arguments that are dates. */
const TAKING_DATES: readonly (readonly [places: readonly number[], names: string])[] = [
  [[], "DATE DATEVALUE NOW"],
  [[0], "YEAR MONTH DAY WEEKDAY WEEKNUM ISOWEEKNUM EDATE EOMONTH"],
  [
    [0, 1],
    "DAYS DAYS360 DATEDIF YEARFRAC ACCRINTM COUPDAYBS COUPDAYS COUPDAYSNC COUPNCD COUPNUM COUPPCD DISC DURATION",
  ],
  [[0, 1], "INTRATE MDURATION PRICE PRICEDISC RECEIVED TBILLEQ TBILLPRICE TBILLYIELD YIELD YIELDDISC"],
  [[0, 2], "WORKDAY"],
  [[0, 3], "WORKDAY.INTL"],
  [[1, 2], "AMORDEGRC AMORLINC"],
  [[0, 1, 2], "NETWORKDAYS ACCRINT ODDLPRICE ODDLYIELD PRICEMAT YIELDMAT"],
  [[0, 1, 3], "NETWORKDAYS.INTL"],
  [[0, 1, 2, 3], "ODDFPRICE ODDFYIELD"],
];
const GIVING_DATES = new Set("DATE DATEVALUE NOW EDATE EOMONTH WORKDAY WORKDAY.INTL COUPNCD COUPPCD".split(" "));
/** Functions that return dates without a date format in the engine. They get one here. */
const GIVING_BARE_DATES = new Set("EOMONTH WORKDAY WORKDAY.INTL COUPNCD COUPPCD".split(" "));

/** The engine's formats for dates, and the corresponding ones of typed dates. */
const TYPED_DATE = "yyyy/m/d";
const TYPED_TIME = "h:mm";
const AS_TYPED: Readonly<Record<string, string>> = {
  "yyyy/mm/dd;@": TYPED_DATE,
  "yyyy/mm/dd hh:mm": "yyyy/m/d h:mm",
};

type Change = Parameters<typeof each>[1];

const inNarrowText: Change = (value) => {
  if (!value.isString()) return value;
  const text = String(value.getValue());
  return isDotted(text) ? ErrorValueObject.create(ErrorType.VALUE) : StringValueObject.create(narrowText(text));
};

/** Corrects functions that accept times as texts. */
const correctTimes = (own: BaseFunction) =>
  corrected(own, (calculate) => (text) => calculate(each(text, inNarrowText)));

const DAY_SECONDS = 86_400;

/** The hour, minute and second for a second of the day. */
const CLOCK: Readonly<Record<string, (second: number) => number>> = {
  HOUR: (second) => Math.floor(second / 3600),
  MINUTE: (second) => Math.floor(second / 60) % 60,
  SECOND: (second) => second % 60,
};

/** Corrects HOUR, MINUTE and SECOND. Most times aren't exact fractions of a day, and the engine rounds them down. */
const correctClock = (own: BaseFunction) =>
  corrected(own, (calculate) => (time) => {
    const partOf = (one: BaseValueObject): BaseValueObject => {
      const day = numberOf(one);
      const part = CLOCK[own.name];
      if (day === undefined || day < 0 || !part) return calculate(one) as BaseValueObject;
      return NumberValueObject.create(part(Math.round((day % 1) * DAY_SECONDS) % DAY_SECONDS));
    };
    return each(time, partOf);
  });

/** Corrects TIME: its result is shown as a time, and single parts may be negative as long as the whole time isn't. */
const correctTime = (own: BaseFunction) =>
  corrected(own, (calculate) => (...parts) => {
    const [hours, minutes, seconds] = parts.map((part) => (part.isNumber() ? Math.trunc(Number(part.getValue())) : 0));
    const time = (hours ?? 0) * 3600 + (minutes ?? 0) * 60 + (seconds ?? 0);
    const isOwn = parts.some((part) => !part.isNumber()) || time < 0;
    return isOwn ? calculate(...parts) : NumberValueObject.create((time % DAY_SECONDS) / DAY_SECONDS, TYPED_TIME);
  });

/**
 * The arguments that are numbers of years, months or days. They are truncated; the engine rounds negative fractions
 * down.
 */
const COUNTING: Readonly<Record<string, readonly number[]>> = { DATE: [0, 1, 2], EDATE: [1], EOMONTH: [1] };

const cut: Change = (value) =>
  value.isNumber() && !Number.isInteger(value.getValue())
    ? NumberValueObject.create(Math.trunc(Number(value.getValue())))
    : value;

/** Further corrections by function. */
const CORRECTIONS: Readonly<Record<string, (own: BaseFunction) => BaseFunction>> = {
  EDATE: correctMonths,
  YEARFRAC: correctYears,
  WEEKNUM: correctWeeks,
  ISOWEEKNUM: correctWeeks,
  COUPDAYSNC: correctDaysToCoupon,
  COUPNCD: correctCoupons,
  COUPPCD: correctCoupons,
  DATEVALUE: correctTimes,
};

function moved(value: BaseValueObject, days: number): BaseValueObject {
  if (value.isError() || value.isString() || value.isBoolean()) return value;
  const day = Number(value.getValue() ?? 0) + days;
  return day < 0 ? ErrorValueObject.create(ErrorType.NUM) : NumberValueObject.create(day, value.getPattern());
}

/** Converts a text to a date in the engine's count. Some functions would read it as midnight in another time zone. */
function dayOfText(value: BaseValueObject): BaseValueObject | undefined {
  const day = value.isString() ? dayInText(String(value.getValue())) : undefined;
  return day === undefined ? undefined : NumberValueObject.create(day);
}

function bracketless(value: BaseValueObject): BaseValueObject {
  const [, amount] = /^\(([\d.,]+)\)$/.exec(value.isString() ? String(value.getValue()) : "") ?? [];
  return amount ? StringValueObject.create(`-${amount}`) : value;
}

const DAY_MS = 86_400_000;
const DAYS_TO_1970 = 25_569;

/** The current date in the local time zone. */
function today(): number {
  const now = new Date();
  return Date.UTC(now.getFullYear(), now.getMonth(), now.getDate()) / DAY_MS + DAYS_TO_1970;
}

/** The arguments that are criteria, by function. */
const TAKING_CRITERIA: readonly (readonly [isCriterion: (place: number) => boolean, names: string])[] = [
  [(place) => place === 1, "COUNTIF SUMIF AVERAGEIF"],
  [(place) => place % 2 === 1, "COUNTIFS"],
  [(place) => place > 0 && place % 2 === 0, "SUMIFS AVERAGEIFS MAXIFS MINIFS"],
];

/**
 * Writes the number of a criterion as the engine reads it. It would read ">=0.50" as a text, and "Jan-26" as another day
 * than the same text in a cell, so that the text wouldn't meet itself. A date such as ">2020-1-1" is converted to the
 * workbook's own count.
 */
function readAsInCells(value: BaseValueObject): BaseValueObject {
  const [operator, text] = splitCriterion(value.isString() ? String(value.getValue()) : "");
  if (text.trim() === "") return value;
  const withNumber = (number: number) => StringValueObject.create(`${operator}${number}`);
  const isPlain = !Number.isNaN(Number(text));
  if (isPlain) return /^[<>]=?$/.test(operator) ? withNumber(Number(text)) : value;
  const day = dayInCells(text);
  if (day !== undefined) return withNumber(day);
  const read = ValueObjectFactory.create(text);
  const inCells = read.isNumber() ? numberInText(text) : undefined;
  return inCells === undefined || inCells === read.getValue() ? value : withNumber(inCells);
}

const dayFormatOf = (value: FunctionVariantType | undefined) => {
  const pattern = value ? firstValue(value).getPattern() : "";
  return pattern && showsDays(pattern) ? pattern : undefined;
};

/** Dates that are displayed as plain numbers, such as the results of DATEVALUE. */
const plainDays = new WeakSet<BaseValueObject>();

function isDay(value: FunctionVariantType | undefined): boolean {
  const one = value && firstValue(value);
  return one !== undefined && (dayFormatOf(one) !== undefined || plainDays.has(one) || dayOfText(one) !== undefined);
}

/** Corrects the formats of sums: a date plus a number is a date, and the difference of two dates is a number. */
const correctSum = (own: BaseFunction) =>
  corrected(own, (calculate) => (...values) => {
    const result = calculate(...values);
    const [first, second] = values.map(dayFormatOf);
    const isDifference = first !== undefined && isDay(values[1]);
    const pattern = own.name === "PLUS" && !first ? second : isDifference ? undefined : first;
    if (!pattern || !(result instanceof BaseValueObject)) return result;
    return each(result, (one) => (one.isNumber() ? NumberValueObject.create(Number(one.getValue()), pattern) : one));
  });

export function dateFunctions(date1904: () => boolean): Replacement[] {
  const days = () => (date1904() ? DAYS_FROM_1900 : 0);
  /** Converts a date to the engine's count, without its time of day, for which the engine would round up. */
  const toEngine: Change = (value) => {
    const count = value.isString() ? numberOf(value) : undefined;
    const counted = count === undefined ? value : NumberValueObject.create(count);
    const day = dayOfText(value) ?? (days() ? moved(counted, days()) : counted);
    if (day.isNumber() && Number(day.getValue()) >= LAST_DAY + 1) return ErrorValueObject.create(ErrorType.NUM);
    return day.isNumber() && !Number.isInteger(day.getValue())
      ? NumberValueObject.create(Math.floor(Number(day.getValue())), day.getPattern())
      : day;
  };
  const fromEngine: Change = (value) => {
    const own = days() ? moved(value, -days()) : value;
    const pattern = AS_TYPED[own.getPattern()];
    return pattern ? NumberValueObject.create(Number(own.getValue()), pattern) : own;
  };

  const asPlainDay: Change = (value) => {
    const day = fromEngine(value);
    plainDays.add(day);
    return day;
  };
  const asDate: Change = (value) => {
    const day = fromEngine(value);
    return day.isNumber() ? NumberValueObject.create(Number(day.getValue()), TYPED_DATE) : day;
  };
  const correctDates = (places: readonly number[], name: string) => (own: BaseFunction) =>
    corrected(own, (calculate) => (...values) => {
      const result = calculate(
        ...values.map((value, at) =>
          places.includes(at) ? each(value, toEngine) : COUNTING[name]?.includes(at) ? each(value, cut) : value,
        ),
      );
      if (!GIVING_DATES.has(name) || !(result instanceof BaseValueObject)) return result;
      if (name === "DATEVALUE") return each(result, asPlainDay);
      return each(result, GIVING_BARE_DATES.has(name) ? asDate : fromEngine);
    });
  const correctToday = (own: BaseFunction) =>
    corrected(own, (calculate) => () => {
      const result = calculate();
      const pattern = result instanceof BaseValueObject ? result.getPattern() : "";
      return fromEngine(NumberValueObject.create(today(), pattern));
    });
  const correctText = (own: BaseFunction) =>
    corrected(own, (calculate) => (value, format, ...others) => {
      const isDay = days() > 0 && format !== undefined && showsDays(String(firstValue(format).getValue()));
      const toDay: Change = (one) => {
        const number = one.isString() ? numberOf(one) : undefined;
        return moved(number === undefined ? one : NumberValueObject.create(number), days());
      };
      return calculate(isDay ? each(value, toDay) : value, format, ...others);
    });
  const correctValue = (own: BaseFunction) =>
    corrected(
      own,
      (calculate) => (value) =>
        calculate(
          // Brackets around a number mean that it is negative.
          each(value, (one) => bracketless(inNarrowText(one))),
        ),
    );

  const correctCriteria = (isCriterion: (place: number) => boolean) => (own: BaseFunction) =>
    corrected(
      own,
      (calculate) =>
        (...values) =>
          calculate(
            ...values.map((value, at) =>
              isCriterion(at) && value instanceof BaseValueObject ? each(value, readAsInCells) : value,
            ),
          ),
    );

  return [
    ...TAKING_CRITERIA.flatMap(([isCriterion, names]) =>
      names.split(" ").map((name): Replacement => {
        const correct = correctCriteria(isCriterion);
        return { name, make: (own) => own && correct(/^M..IFS$/.test(name) ? correctExtreme(own) : own) };
      }),
    ),
    ...TAKING_DATES.flatMap(([places, names]) =>
      names.split(" ").map((name): Replacement => {
        const correct = correctDates(places, name);
        return { name, make: (own) => own && correct(CORRECTIONS[name]?.(own) ?? own) };
      }),
    ),
    ...["PLUS", "MINUS"].map((name) => ({ name, make: (own?: BaseFunction) => own && correctSum(own) })),
    { name: "TODAY", make: (own) => own && correctToday(own) },
    { name: "TEXT", make: (own) => own && correctText(correctFormat(own)) },
    { name: "TIMEVALUE", make: (own) => own && correctTimes(own) },
    ...Object.keys(CLOCK).map((name) => ({
      name,
      make: (own?: BaseFunction) => own && correctClock(own),
    })),
    { name: "TIME", make: (own) => own && correctTime(own) },
    { name: "VALUE", make: (own) => own && correctValue(own) },
  ];
}
