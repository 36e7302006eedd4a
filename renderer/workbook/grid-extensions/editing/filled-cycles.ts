/** Months, weekdays and other names that are continued when cells are filled, and begin again after the last one. */

const spelled = (names: string, form: (name: string) => string = (name) => name) => names.split(" ").map(form);

const DIGITS = "一 二 三 四 五 六 七 八 九 十 十一 十二";
const BRANCHES = "子 丑 寅 卯 辰 巳 午 未 申 酉 戌 亥";
const WEEKDAYS = "日 一 二 三 四 五 六";

/** Some names are in several lists, such as 二月 and May. The first list that has all given names counts. */
const LISTS: readonly (readonly string[])[] = [
  spelled(DIGITS, (name) => `${name}月`),
  ["正月", ...spelled(DIGITS, (name) => `${name}月`).slice(1, 11), "腊月"],
  ["正月", ...spelled(DIGITS, (name) => `${name}月`).slice(1, 10), "冬月", "腊月"],
  ...["第*季", "第*季度", "*季度"].map((form) => spelled("一 二 三 四", (name) => form.replace("*", name))),
  ...["星期", "周", "礼拜"].map((word) => spelled(WEEKDAYS, (name) => `${word}${name}`)),
  spelled("天 一 二 三 四 五 六", (name) => `星期${name}`),
  spelled("Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec"),
  spelled("January February March April May June July August September October November December"),
  spelled("Sun Mon Tue Wed Thu Fri Sat"),
  spelled("Sunday Monday Tuesday Wednesday Thursday Friday Saturday"),
  spelled("甲 乙 丙 丁 戊 己 庚 辛 壬 癸"),
  spelled(BRANCHES),
  spelled(BRANCHES, (name) => `${name}时`),
  spelled("春 夏 秋 冬"),
  spelled("春季 夏季 秋季 冬季"),
];

const key = (text: string) => text.trim().toLowerCase();
const PLACES = LISTS.map((names) => ({ names, places: new Map(names.map((name, at) => [key(name), at])) }));

const listOf = (texts: readonly string[]) => PLACES.find(({ places }) => texts.every((text) => places.has(key(text))));

/** Whether all these texts are in one list. */
export const areListed = (...texts: readonly string[]): boolean => listOf(texts) !== undefined;

/** Texts with a number that begins again: months and quarters. */
const CYCLES: readonly (readonly [form: RegExp, length: number])[] = [
  [/^\d+ ?月份?$/, 12],
  [/^(第 ?)?\d+ ?季度?$/, 4],
  [/^(Q|Qtr|Quarter) ?\d+$/i, 4],
];

/** The places in a cycle that continue the given ones. Undefined if these aren't evenly apart. */
function nextPlaces(places: readonly number[], length: number, count: number, isBackward: boolean) {
  const within = (place: number) => ((place % length) + length) % length;
  const steps = places.slice(1).map((place, at) => within(place - (places[at] ?? 0)));
  const [step = isBackward ? -1 : 1] = steps;
  if (steps.some((one) => one !== step)) return undefined;
  return Array.from({ length: count }, (_, at) => within((places.at(-1) ?? 0) + step * (at + 1)));
}

/** The names that continue the given ones, written as the last of them: JAN is followed by FEB. */
export function nextInList(texts: readonly string[], count: number, isBackward: boolean): string[] | undefined {
  const list = listOf(texts);
  if (!list) return undefined;
  const places = texts.map((text) => list.places.get(key(text)) ?? 0);
  const last = texts.at(-1) ?? "";
  const written = (name: string) =>
    last === last.toLowerCase() ? name.toLowerCase() : last === last.toUpperCase() ? name.toUpperCase() : name;
  return nextPlaces(places, list.names.length, count, isBackward)?.map((place) => written(list.names[place] ?? ""));
}

/** The months or quarters that continue the given ones. The last is followed by the first. */
export function nextInYear(texts: readonly string[], count: number, isBackward: boolean): string[] | undefined {
  const length = CYCLES.find(([form]) => texts.every((text) => form.test(text)))?.[1];
  const numbers = texts.map((text) => Number(/\d+/.exec(text)?.[0]));
  if (!length || numbers.some((number) => number < 1 || number > length)) return undefined;
  const digits = texts.some((text) => /^\D*0/.test(text)) ? 2 : 1;
  const places = numbers.map((number) => number - 1);
  return nextPlaces(places, length, count, isBackward)?.map((place) =>
    (texts.at(-1) ?? "").replace(/\d+/, String(place + 1).padStart(digits, "0")),
  );
}
