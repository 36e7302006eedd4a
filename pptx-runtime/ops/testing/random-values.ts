/** Valid values for the fields that several ops share. */
import { TINY_PNG } from "../../testing/index.ts";
import type { Dice } from "./dice.ts";

export const text = (d: Dice) =>
  d.of("Hello", "季度报告，第一页", `<a & "b"> 'c'`, "$& $1 &amp;", " two  spaces ", "😀 e", "]]></a:t>", "Second");

export const color = (d: Dice) => d.word("#C00000 #1F4E79 #00B050 #FFFFFF #101010");
export const flag = (d: Dice) => d.oneIn(2);
export const length = (d: Dice) => 100000 * (1 + d.below(30));
export const box = (d: Dice) => ({ x: length(d), y: length(d), cx: length(d), cy: length(d) });
export const image = (d: Dice) => ({ bytes: new Uint8Array([...TINY_PNG, d.below(3)]), ext: "png" });
export const crop = (d: Dice) => ({ l: d.of(0, 0.1), t: 0.25, r: 0, b: d.of(0, 0.2) });
export const anchor = (d: Dice) => d.word("top middle bottom");
export const chartKind = (d: Dice) => d.word("bar barStacked line area pie doughnut scatter radar comboBarLine");
export const FREEFORM = { path: "M 0 0 L 1 0 Q 1 1 0.5 1 Z" };

export const gradient = (d: Dice) => ({
  stops: [0, 1].map((pos) => ({ pos, color: color(d) })),
  ...d.of<object>({ angle: 5400000 }, { radial: true }, {}),
});

export const stroke = (d: Dice) => ({
  color: color(d),
  widthEmu: d.of(12700, 38100),
  ...d.of({}, d.some({ dash: d.word("dash solid"), cap: "rnd", join: d.word("bevel miter"), compound: "dbl" })),
});

export const link = (d: Dice) =>
  d.of<object | null>({ kind: "url", url: "https://example.com/?a=1&b=中" }, { kind: "slide", slideIndex: 0 }, null);

export const font = (d: Dice) => ({
  bold: flag(d),
  italic: flag(d),
  underline: flag(d),
  strike: flag(d),
  color: color(d),
  fontFamily: d.of("Arial", "微软雅黑", "A & B"),
  eaFont: d.of("宋体", null),
});

export const paragraphFormat = (d: Dice) => ({
  align: d.word("left center right justify"),
  bullet: d.word("none number char"),
  lineSpacingPct: d.of(90, 150),
  spaceBeforePt: d.of(0, 6),
  spaceAfterPt: d.of(0, 12),
});

const run = (d: Dice) => ({
  text: d.oneIn(12) ? d.of("", "\n") : text(d),
  ...d.of({}, d.some({ ...font(d), fontSize: d.of(12, 28), baseline: d.of(0, 30), link: link(d) })),
});

export const paragraphs = (d: Dice) =>
  d.list(3, () => ({
    runs: d.list(3, () => run(d)),
    ...d.of({}, d.some({ ...paragraphFormat(d), level: d.below(3) })),
  }));

export const chartData = (d: Dice) => {
  const categories = d.list(3, () => text(d));
  return { categories, series: d.list(3, () => ({ name: text(d), values: categories.map(() => d.below(90) - 9) })) };
};

export const chartOptions = (d: Dice) => ({
  title: text(d),
  dataLabels: flag(d),
  gridlines: flag(d),
  legendPos: d.word("b t r l none"),
  gapWidthPct: 80,
  textColor: color(d),
  textFont: "Arial",
  textEaFont: "宋体",
});

export const tableLook = (d: Dice) =>
  d.of<object>(
    { styleName: d.word("none lightGrid zebraBlue headerOrange noBorder fullBorder") },
    {
      style: {
        header: { fill: color(d), text: color(d) },
        band: color(d),
        border: { color: color(d), mode: d.word("horizontal all outer none") },
      },
    },
  );

export const theme = (d: Dice) => ({
  name: text(d),
  colors: d.some({ dk1: "#202020", lt1: "#FFFFF0", accent1: color(d), accent2: color(d), hlink: color(d) }),
  ...d.of({}, { majorFont: "Georgia", minorFont: "微软雅黑" }),
});
