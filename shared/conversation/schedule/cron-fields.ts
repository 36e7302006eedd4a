/** One field of a cron expression: a list of values, ranges and steps. */

export type NameTable = Readonly<Record<string, number>>;

const tableOf = (names: string, first: number): NameTable =>
  Object.fromEntries(names.split(" ").map((name, at) => [name, first + at]));

export const MONTH_NAMES = tableOf("JAN FEB MAR APR MAY JUN JUL AUG SEP OCT NOV DEC", 1);
export const WEEKDAY_NAMES = tableOf("SUN MON TUE WED THU FRI SAT", 0);

/** Sunday can be written as 0 or 7. */
export function normaliseWeekday(day: number): number {
  return day === 7 ? 0 : day;
}

/** Matches "MON#2" and "1#2", which mean the second Monday of the month. */
const NTH_WEEKDAY = /^([A-Z0-9]+)#([1-5])$/;

export interface NthWeekday {
  readonly weekday: number;
  readonly ordinal: number;
}

export function isNthWeekday(field: string): boolean {
  return field.includes("#");
}

export function parseNthWeekday(field: string): NthWeekday | undefined {
  const [, name = "", ordinal] = NTH_WEEKDAY.exec(tidy(field)) ?? [];
  const weekday = resolve(name, WEEKDAY_NAMES);
  return weekday === undefined || weekday > 7
    ? undefined
    : { weekday: normaliseWeekday(weekday), ordinal: Number(ordinal) };
}

export function tidy(field: string): string {
  return field.trim().toUpperCase();
}

export function isAny(field: string): boolean {
  return field === "*" || field === "?";
}

/** The number of a token, which may be a name such as MON. */
export function resolve(token: string, names: NameTable = {}): number | undefined {
  return Object.hasOwn(names, token) ? names[token] : /^\d+$/.test(token) ? Number(token) : undefined;
}

type FieldItem =
  | { readonly kind: "any"; readonly step?: number }
  | { readonly kind: "value"; readonly value: number; readonly step?: number }
  | { readonly kind: "range"; readonly from: number; readonly to: number; readonly step?: number };

/** The items of a field. Items that can't be parsed are left out. */
export function fieldItems(field: string, names?: NameTable): FieldItem[] {
  return tidy(field)
    .split(",")
    .flatMap((item) => parseItem(item.trim(), names) ?? []);
}

function parseItem(item: string, names?: NameTable): FieldItem | undefined {
  const [, base = item, digits] = /^(.*)\/(\d+)$/.exec(item) ?? [];
  const step = digits === undefined ? undefined : Number(digits);
  if (step === 0) return undefined;
  const stepped = step === undefined ? {} : { step };
  if (isAny(base)) return { kind: "any", ...stepped };
  const [, first, last] = /^([A-Z0-9]+)-([A-Z0-9]+)$/.exec(base) ?? [];
  if (first === undefined || last === undefined) {
    const value = resolve(base, names);
    return value === undefined ? undefined : { kind: "value", value, ...stepped };
  }
  const from = resolve(first, names);
  const to = resolve(last, names);
  return from === undefined || to === undefined ? undefined : { kind: "range", from, to, ...stepped };
}

export function cronFieldMatches(
  field: string,
  value: number,
  min: number,
  max: number,
  names?: NameTable,
  normalise: (value: number) => number = (same) => same,
): boolean {
  return fieldItems(field, names).some((item) => {
    const { step } = item;
    if (item.kind === "value" && step === undefined) return normalise(item.value) === value;
    const start = item.kind === "any" ? min : normalise(item.kind === "range" ? item.from : item.value);
    const end = item.kind === "range" ? item.to : max;
    // A range such as Friday to Sunday (5-7) has Sunday as 7 instead of 0.
    const places = end > max && normalise(end) === value ? [value, end] : [value];
    return places.some((place) => place >= start && place <= end && (place - start) % (step ?? 1) === 0);
  });
}

/** The values of a field, sorted. */
export function expandCronField(field: string, min: number, max: number): number[] {
  const values = new Set<number>();
  for (const item of fieldItems(field)) {
    const single = item.kind === "value" && item.step === undefined;
    const start = item.kind === "any" ? min : item.kind === "range" ? item.from : item.value;
    const end = item.kind === "range" ? item.to : single ? start : max;
    for (let value = start; value <= Math.min(end, max); value += item.step ?? 1) {
      if (value >= min) values.add(value);
    }
  }
  return [...values].sort((a, b) => a - b);
}

/** The values of a field, sorted. Undefined for a field with steps. */
export function listCronFieldValues(field: string, min: number, max: number): number[] | undefined {
  return field.includes("/") ? undefined : expandCronField(field, min, max);
}
