/** The tool calls with which a model creates a quarterly review. */
import type { JsonObject } from "../../ai-core/index.ts";
import type { ScriptedCall } from "../../ai-core/testing/index.ts";

const [NAVY, BLUE, SKY, PALE, GREY, WHITE] = ["#14284B", "#1F6FEB", "#A9C6F5", "#EEF3FB", "#55627A", "#FFFFFF"];

type Box = readonly [x: number, y: number, cx: number, cy: number];
type Line = readonly [text: string, size: number, color: string, bold?: "bold"];

const offsetOf = ([x, y, cx, cy]: Box) => ({ x, y, cx, cy });
const paragraph = ([text, fontSize, color, bold]: Line, align = "left") => ({
  runs: [{ text, fontSize, color, bold: Boolean(bold) }],
  align,
});

function text(at: Box, ...lines: Line[]) {
  const [paragraphs, bodyPr] = [lines.map((line) => paragraph(line)), { anchor: "ctr" }];
  return { op: "addElement", kind: "textbox", offset: offsetOf(at), paragraphs, bodyPr };
}

function shape(kind: string, at: Box, fill: string, lines: readonly Line[] = [], align = "center") {
  const [paragraphs, bodyPr] = [lines.map((line) => paragraph(line, align)), { anchor: "ctr" }];
  return { op: "addElement", kind, offset: offsetOf(at), fill, ...(lines.length > 0 && { paragraphs, bodyPr }) };
}

function page(title: string, subtitle: string, ...ops: JsonObject[]): ScriptedCall {
  const heading = [
    shape("rect", [56, 46, 6, 60], BLUE),
    text([68, 34, 836, 82], [title, 28, NAVY, "bold"], [subtitle, 14, GREY]),
  ];
  return { name: "append_slide", input: { ops: [...heading, ...ops], unit: "px" } };
}

const figure = (at: Box, [value, name]: readonly [string, string], size: number) =>
  shape("rect", at, PALE, [
    [value, size, BLUE, "bold"],
    [name, 15, GREY],
  ]);

const cover = [
  { op: "setBackground", kind: "gradient", from: NAVY, to: "#1B4A9C", angleDeg: 30 },
  ...[110, 170, 240, 330].map((height, at) =>
    shape("rect", [650 + at * 66, 440 - height, 48, height], at === 3 ? SKY : BLUE),
  ),
  text([64, 180, 560, 150], ["第三季度经营回顾", 48, WHITE, "bold"], ["增长、客户与下一步", 22, SKY]),
];

const growth = page(
  "收入连续五个季度增长",
  "营业收入，单位：亿元",
  {
    op: "addChart",
    kind: "bar",
    offset: offsetOf([48, 132, 610, 368]),
    categories: ["去年 Q3", "去年 Q4", "今年 Q1", "今年 Q2", "今年 Q3"],
    series: [{ name: "营业收入", values: [3.0, 3.2, 3.4, 3.7, 4.2] }],
    pointColors: [[SKY, SKY, SKY, SKY, BLUE]],
    textColor: GREY,
    legendPos: "none",
    gridlines: false,
    gapWidthPct: 70,
  },
  figure([684, 140, 220, 108], ["+40%", "收入同比增长"], 34),
  figure([684, 262, 220, 108], ["1,260", "付费客户"], 34),
  figure([684, 384, 220, 108], ["93%", "续约率"], 34),
);

const regions = page(
  "华东贡献了四成收入",
  "各区域收入占比，单位：%",
  {
    op: "addChart",
    kind: "doughnut",
    offset: offsetOf([48, 132, 480, 368]),
    categories: ["华东", "华南", "华北", "西部"],
    series: [{ name: "收入占比", values: [40, 27, 22, 11] }],
    pointColors: [[BLUE, "#6AA0F2", SKY, "#D5E2F7"]],
    legendPos: "b",
  },
  figure([560, 150, 344, 156], ["108%", "华东目标完成率"], 40),
  figure([560, 322, 344, 156], ["96%", "华北目标完成率"], 40),
);

const STEPS = [
  ["十月：试点", "20 家", "华北重点客户试用新方案"],
  ["十一月：推广", "4 个区域", "渠道培训与联合拜访"],
  ["十二月：复盘", "4.6 亿", "第四季度收入目标"],
] as const;

const plan = page(
  "第四季度分三步推进",
  "先补华北的缺口，再推向全国",
  ...STEPS.flatMap(([step, goal, detail], at) => [
    shape("homePlate", [56 + at * 288, 170, 272, 72], BLUE, [[step, 20, WHITE, "bold"]]),
    figure([56 + at * 288, 258, 272, 190], [goal, detail], 34),
  ]),
);

export const REVIEW_CALLS: readonly ScriptedCall[] = [
  { name: "open_pptx", input: { workingPath: "output/三季度经营回顾.pptx", createIfMissing: true } },
  { name: "apply_ops", input: { ops: cover.map((op) => ({ ...op, target: { slide: 0 } })), unit: "px" } },
  growth,
  regions,
  plan,
];
