/** Recognises equal amounts in different notations: "1,200 万" is "12 million". */

/** The units in the order in which they are searched, since "milliard" begins with "mill". */
const SCALES: readonly (readonly [RegExp, number])[] = [
  [/^(?:milliard|mrd|bn|billion)/i, 1e9],
  [/^(?:million|mio|mn)/i, 1e6],
  [/^(?:thousand|tausend)/i, 1e3],
  [/^trillion/i, 1e12],
  [/^B$/, 1e9],
  [/^M$/, 1e6],
  [/^K$/i, 1e3],
];
const CHINESE_SCALES: Readonly<Record<string, number>> = { 百: 100, 千: 1e3, 万: 1e4, 萬: 1e4, 亿: 1e8, 億: 1e8 };
/** Matches an amount with its unit. In 千瓦时, 千 doesn't mean a thousand. */
const AMOUNT =
  /\p{Sc}?(?<number>\d+(?:[.,]\d+)*)(?:\s?(?<chinese>(?:[百万萬亿億]|千(?![瓦克米卡伏帕焦]))+)|\s?(?<word>(?:milliard|billion|million|thousand|tausend|trillion)\p{L}*|mrd\.?|mio\.?|mn\b|bn\b)|(?<letter>[KkMB])(?!\p{L}))?(?:\s?(?:[%‰]|\p{Sc}|美元|欧元|元|[年月日号岁]|[千兆]瓦时?|千[克米]|[kMGT]Wh?(?!\p{L})|k[gm](?!\p{L})))?/giu;
/** Matches a date with dots, whose numbers also occur in other forms of the same day. */
const DOTTED_DATE = /(?<![\d.,])(?:\d{1,2}\.\d{1,2}\.(?:\d{4}|\d{2})|\d{4}\.\d{1,2}\.\d{1,2})(?!\d|[.,]\d)/g;

export interface Amount {
  readonly from: number;
  readonly to: number;
  readonly value: number;
}

export function amountsIn(text: string): Amount[] {
  const undotted = text.replace(DOTTED_DATE, (date) => date.replaceAll(".", "/"));
  return [...undotted.matchAll(AMOUNT)].map((match) => {
    const { number = "", chinese = "", word, letter } = match.groups ?? {};
    const unit = word ?? letter ?? "";
    const scale = SCALES.find(([name]) => name.test(unit))?.[1] ?? 1;
    const times = [...chinese].reduce((product, sign) => product * (CHINESE_SCALES[sign] ?? 1), scale);
    const value = Number((numberOf(number) * times).toPrecision(12));
    return { from: match.index, to: match.index + match[0].length, value };
  });
}

/**
 * Parses a number. A separator before three digits is for thousands, and any other one is a decimal separator, whether
 * it is a comma or a dot.
 */
function numberOf(written: string): number {
  return Number(written.replace(/[.,](?=\d{3}(?!\d))/g, "").replace(",", "."));
}
