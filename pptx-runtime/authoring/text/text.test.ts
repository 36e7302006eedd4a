import { expect, test } from "vitest";
import { pageOf, panel, text } from "../../analysis/testing/pages.ts";
import type { EditParagraph } from "../../ops/index.ts";
import { shapeXml } from "../../testing/index.ts";
import {
  buildTextReflowPlan,
  linesWithoutStress,
  replaceExactText,
  replaceFullText,
  TextMatchMismatchError,
} from "../index.ts";
import { applied, boxOf } from "../testing/applied.ts";

/** Reads paragraphs that are separated by "¶", and runs that are separated by "|". */
const source = (written: string) =>
  written.split("¶").map((runs) => ({ runs: runs.split("|").map((run) => ({ text: run })) }));
/** Writes each paragraph and run with the index of the old one to which it refers. */
const shown = (paragraphs: EditParagraph[]) =>
  paragraphs
    .map(({ srcPara, runs }) => `${srcPara}> ${runs.map((run) => `${run.srcRun}:${run.text}`).join("|")}`)
    .join("¶");

test.each([
  ["Our Reve|nue grew", "Revenue", "Sales", "0> 0:Our |0:Sales|1: grew"],
  ["x¶a|b", "ab", "", "0> 0:x¶1> 0:"],
  ["a-|b|c", "b", "1\r\n2", "0> 0:a-|1:1¶0> 1:2|2:c"],
  ["The brisk\n|water bottle", "brisk water", "calm", "0> 0:The |0:calm|1: bottle"],
  ["轻氧运\n动水杯上市", "轻氧运动水杯", "元气水杯", "0> 0:元气水杯|0:上市"],
  ["Q1\n2024: 12", "12", "15", "0> 0:Q1\n2024: |0:15"],
  ["AI\ntools and AI", "AI", "AI tools", "0> 0:AI\ntools and |0:AI tools"],
  ["AI¶tools", "AI", "AI tools", "0> 0:AI tools¶1> 0:tools"],
  ["x¶AI tools and |AI", "AI", "AI tools", "0> 0:x¶1> 0:AI tools and |1:AI tools"],
  [
    "3,020 万元|　到账，比上年增加 |14%|。",
    "3,020 万元　到账，比上年增加 14%",
    "3,180 万元　到账，比上年增加 20%",
    "0> 0:3,180 万元|1:　到账，比上年增加 |2:20%|3:。",
  ],
  [
    "Costs: |down by 3%| in May",
    "Costs: down by 3%",
    "Costs: up by 4% again",
    "0> 0:Costs: |1:up by 4% again|2: in May",
  ],
])("replacing in %j the text %j by %j keeps its runs", (written, find, replace, edited) => {
  const { paragraphs } = replaceExactText(source(written), find, replace, 1, true, { allowParagraphBreaks: true });
  expect(shown(paragraphs)).toBe(edited);
});

test.each([
  [
    "Hall|: Leeds¶Open |in May¶Rent: 7",
    "Open in May",
    "Open in May\nParty in June",
    "0> 0:Hall|1:: Leeds¶1> 0:Open |1:in May¶1> 0:Party in June¶2> 0:Rent: 7",
  ],
  [
    "Sales¶11.8 m|illion¶▲ 12%",
    "11.8 million\n▲ 12%",
    "12.1 million\n▲ 15%",
    "0> 0:Sales¶1> 0:1|0:2.1|0: m|1:illion¶2> 0:▲ 1|0:5|0:%",
  ],
  [
    "Six cases¶11 days\nlost¶None died",
    "cases\r\n11 days",
    "cases\n9 days",
    "0> 0:Six cases¶1> 0:9|0: days|0:\n|0:lost¶2> 0:None died",
  ],
])("replacing in %j the text %j by %j keeps all other lines", (written, find, replace, edited) => {
  const options = { allowWholeElementReplacement: true };
  expect(shown(replaceExactText(source(written), find, replace, 1, false, options).paragraphs)).toBe(edited);
  expect(() => replaceExactText(source(written), "a\nb", "c", 1, false, options)).toThrow(TextMatchMismatchError);
});

test("text that is displayed in capitals is found by its capitals, and otherwise by its stored letters", () => {
  const paragraphs = [{ runs: [{ text: "Our ", cap: "all" }, { text: "straße plan", cap: "all" }, { text: " Plan" }] }];
  const replaced = (find: string) => shown(replaceExactText(paragraphs, find, "way").paragraphs);
  expect(replaced("STRAßE PLAN")).toBe("0> 0:Our |1:way|2: Plan");
  expect(replaced("Plan")).toBe("0> 0:Our |1:straße plan|2: |2:way");
  expect(() => replaced("OUR PLAN")).toThrow(TextMatchMismatchError);
});

test("a translation gets the direction and the alignment of its script, unless the text is centred", () => {
  const arabic = (["right", "center"] as const).map((align) => ({ runs: [{ text: "رضا" }], rtl: true, align }));
  const chinese = [{ runs: [{ text: "满意度" }] }];
  expect(replaceFullText(arabic, "满意度 91%\n急诊")).toMatchObject([{ rtl: false, align: "left" }, { rtl: false }]);
  expect(replaceFullText(arabic, "满意度 91%\n急诊")[1]).not.toHaveProperty("align");
  expect(replaceFullText(arabic, "91%\nرضا")[0]).not.toHaveProperty("rtl");
  expect(replaceFullText(chinese, "رضا")).toMatchObject([{ rtl: true, align: "right" }]);
});

test("replacing a phrase fails if it occurs more often than expected, or if the replacement has a line break", () => {
  expect(() => replaceExactText(source("a a"), "a", "b")).toThrow(new TextMatchMismatchError(2, 1));
  expect(() => replaceExactText(source("a"), "a", "b\nc")).toThrow("single-paragraph");
});

test.each([
  ["Revenue |2023| total", "Revenue 2024 total", "0> 0:Revenue |1:202|1:4|2: total"],
  ["aa", "aaa", "0> 0:aa|0:a"],
  ["Up 😀", "Up 😃", "0> 0:Up |0:😃"],
  ["A¶ ¶B", "X\nY", "0> 0:X¶2> 0:Y"],
  ["A¶ ¶B", "X\n\nY", "0> 0:X¶1> 0:¶2> 0:Y"],
  ["A¶ ¶B¶ ¶C¶ ", "X\n\nY\n\nZ", "0> 0:X¶1> 0:¶2> 0:Y¶3> 0:¶4> 0:Z¶5> 0: "],
  [" ¶A¶B", "X\nY\n", "0> 0: ¶1> 0:X¶2> 0:Y¶2> 0:"],
  [" ¶A¶ ", "\nX", "0> 0:¶1> 0:X¶2> 0: "],
  ["A¶B¶C", "X\n\nZ", "0> 0:X¶1> 0:¶2> 0:Z"],
  ["A", "X\nY", "0> 0:X¶0> 0:Y"],
  ["A|\n|B¶C", "X\nY\nZ", "0> 0:X|1:\n|2:Y¶1> 0:Z"],
  ["A|\n|B¶C", "X\nY", "0> 0:X¶1> 0:Y"],
  ["A", "**X**", "0> 0:X"],
  ["A** and B", "**X** Y", "0> 0:**X** Y"],
])("replacing all of %j by %j keeps its paragraphs and runs", (written, replacement, edited) => {
  expect(shown(replaceFullText(source(written), replacement))).toBe(edited);
});

test.each([
  [
    "a line is added",
    "Grants¶*To send:\n1. Form\n2. Photo",
    "Grants\nTo send:\n1. Form\n2. Photo\n3. Passport",
    "Grants¶*To send:\n1. Form\n2. Photo\n3. Passport",
  ],
  [
    "a line is added in the middle",
    "*To send:\n1. Form\n2. Photo",
    "To send:\n1. Form\n2. Passport\n3. Photo",
    "*To send:\n1. Form\n2. Passport\n3. Photo",
  ],
  [
    "a line is dropped",
    "Grants¶*To send:\n1. Form\n2. Photo¶Good luck",
    "Grants\nTo send:\n1. Photo\nGood luck",
    "Grants¶*To send:\n1. Photo¶Good luck",
  ],
  ["a paragraph is dropped", "Grants¶*To send:\n1. Form", "To send:\n1. Form", "*To send:\n1. Form"],
  [
    "a paragraph is added",
    "One point\nin two lines¶Another point¶The last point",
    "One point\nin two lines\nA new point\nAnother point\nThe last point",
    "One point\nin two lines¶A new point¶Another point¶The last point",
  ],
  [
    "an added line resembles that of another paragraph",
    "*Desk\ndesk@office.example¶*Phone\nin room 11¶*Post\nin room 12",
    "Desk\ndesk@office.example\nPhone\nin room 11\ncalls@office.example\nPost\nin room 12",
    "*Desk\ndesk@office.example¶*Phone\nin room 11\ncalls@office.example¶*Post\nin room 12",
  ],
  [
    "a pair is added",
    "*Speed\nTwo days¶*Price\nTen euros",
    "Speed\nTwo days\nPrice\nTen euros\nQuality\nNo returns",
    "*Speed\nTwo days¶*Price\nTen euros¶*Quality\nNo returns",
  ],
  [
    "a pair of paragraphs is added",
    "*Speed¶Two days¶*Price¶Ten euros",
    "Speed\nTwo days\nQuality\nNo returns\nPrice\nTen euros",
    "*Speed¶Two days¶*Quality¶No returns¶*Price¶Ten euros",
  ],
  [
    "a pair is added below an empty line",
    "Who?¶Ann¶*¶When?¶In May",
    "Who?\nAnn\n\nWhen?\nIn May\n\nWhere?\nIn Leeds",
    "Who?¶Ann¶*¶When?¶In May¶*¶Where?¶In Leeds",
  ],
  ["the lines of a title are joined", "*Annual\nreport¶2024", "Annual report\n2025", "*Annual report¶2025"],
  ["it is translated", "*费用\n下降一成¶利润", "Costs\ndown by a tenth\nProfit", "*Costs\ndown by a tenth¶Profit"],
  [
    "it is translated with a line more",
    "*费用\n下降一成",
    "Costs\ndown by a tenth\nor more",
    "*Costs\ndown by a tenth\nor more",
  ],
])("soft line breaks and the formats of lines are kept if %s", (_, written, replacement, edited) => {
  const old = written.split("¶").map((paragraph) => ({
    runs: paragraph.split(/(\n)/).map((text) => ({ text: text.replace("*", ""), bold: text.startsWith("*") })),
  }));
  const replaced = replaceFullText(old, replacement).map(({ srcPara, runs }) =>
    runs.map(({ text, srcRun }) => (old[srcPara ?? 0]?.runs[srcRun ?? 0]?.bold ? `*${text}` : text)).join(""),
  );
  expect(replaced.join("¶")).toBe(edited);
});

test("words between ** get the format of the emphasised words, or become bold if there are none", () => {
  const edited = (runs: object[], words: string) =>
    replaceFullText([{ runs: runs as { text: string }[] }], words)[0]?.runs.map(({ text, srcRun, bold }) => [
      text,
      srcRun,
      bold,
    ]);
  const red = { text: "12.8", bold: true, color: "#FF0000" };
  expect(edited([{ text: "Income " }, red, { text: " bn" }], "Profit **3.1** bn")).toEqual([
    ["Profit ", 0, undefined],
    ["3.1", 1, undefined],
    [" bn", expect.any(Number), undefined],
  ]);
  expect(edited([{ text: "Income" }], "**Profit** fell")).toEqual([
    ["Profit", 0, true],
    [" fell", 0, undefined],
  ]);
  // The line keeps the indent of the old one, although it wasn't sent.
  const indented = edited([{ text: "　　收入" }], "销售**大幅增长**") ?? [];
  const joined = (runs: typeof indented) => runs.map(([text]) => text).join("");
  expect([joined(indented), joined(indented.filter(([, , bold]) => bold))]).toEqual(["　　销售大幅增长", "大幅增长"]);
});

test.each([
  ["库存高于安全线¶铜材多备了45天¶芯片停用¶成品积压¶订单预测偏差升到21%", "库存偏高\n成品积压\n预测偏差21%", [0, 3, 4]],
  [
    "Raw materials¶Copper for 45 days¶Two old chips¶Finished goods",
    "Too many raw materials\nFinished goods pile up",
    [0, 3],
  ],
  ["Costs¶Sales¶Staff", "成本\n销售", [0, 1]],
  ["$49¶per month¶5,000 pages included¶Black and white", "$1,150\nonce\nBlack and white", [0, 1, 3]],
  ["Costs rose in May¶Sales fell in June¶Staff left", "Staff left\nCosts rose in spring\nSales fell", [2, 0, 1]],
  ["1. Costs rose¶2. Sales fell¶3. Staff left", "1. Costs rose\n2. Staff left\n3. Anything else", [0, 2, 2]],
])("after a change from %j to %j, each line has the format of a similar old one", (written, replacement, sources) => {
  expect(replaceFullText(source(written), replacement).map(({ srcPara }) => srcPara)).toEqual(sources);
});

test.each([
  [
    100,
    [
      [100, 100, 800, 164],
      [100, 324, 400, 30],
      [1000, 220, 200, 30],
      [100, 400, 400, 30],
    ],
  ],
  [
    500,
    [
      [100, 500, 800, 112],
      [100, 672, 400, 30],
      [1000, 620, 200, 30],
      [100, 800, 400, 30],
    ],
  ],
])("a title at y = %i grows as far as the text below it can be moved", async (y, boxes) => {
  const shapes = [
    text(2, [100, y, 800, 60], "Old", { px: 37.32 }),
    text(3, [100, y + 120, 400, 30], "Follows"),
    text(4, [1000, y + 120, 200, 30], "Aside"),
    text(5, [100, y + 300, 400, 30], "Far"),
  ];
  const words = "字".repeat(60);
  const plan = buildTextReflowPlan(await pageOf(shapes), 0, "e_2", words, replaceFullText(source("Old"), words));
  expect(plan.reflowedFollowerIds).toEqual(["e_3"]);
  expect((await applied([shapes], plan.commands)).infos[0]!.map(boxOf)).toEqual(boxes);
});

test("a long title doesn't grow over most of the page", async () => {
  const shapes = [text(2, [100, 40, 800, 90], "Old", { px: 60 }), text(3, [100, 180, 800, 60], "Follows")];
  const words = "字".repeat(60);
  const plan = buildTextReflowPlan(await pageOf(shapes), 0, "e_2", words, replaceFullText(source("Old"), words));
  const [title] = (await applied([shapes], plan.commands)).infos[0]!.map(boxOf);
  expect(title).toEqual([100, 40, 800, 180]);
});

test("a title doesn't grow over the panel below it", async () => {
  const shapes = [text(2, [100, 100, 800, 60], "Old", { px: 37.32 }), panel(3, [100, 190, 400, 200])];
  const words = "字".repeat(60);
  const plan = buildTextReflowPlan(await pageOf(shapes), 0, "e_2", words, replaceFullText(source("Old"), words));
  expect((await applied([shapes], plan.commands)).infos[0]!.map(boxOf)[0]).toEqual([100, 100, 800, 90]);
});

test("a title without room for a second line keeps its height", async () => {
  const shapes = [
    text(2, [100, 100, 800, 48], "Old", { px: 37.32 }),
    text(3, [100, 160, 400, 30], "Follows"),
    panel(4, [100, 204, 800, 300]),
  ];
  const words = "字".repeat(25);
  const plan = buildTextReflowPlan(await pageOf(shapes), 0, "e_2", words, replaceFullText(source("Old"), words));
  expect((await applied([shapes], plan.commands)).infos[0]!.map(({ y, h }) => [y, h]).slice(0, 2)).toEqual([
    [100, 48],
    [160, 30],
  ]);
});

test("a longer title that still fits on its line doesn't move the text below it", async () => {
  const page = await pageOf([text(2, [100, 100, 800, 40], "Our plan"), text(3, [100, 160, 400, 30], "Follows")]);
  const words = "What we learnt from a year of customer visits";
  const plan = buildTextReflowPlan(page, 0, "e_2", words, replaceFullText(source("Our plan"), words));
  expect(plan.reflowedFollowerIds).toEqual([]);
});

test.each([
  [["*Costs:", " down by a tenth"], "成本：下降一成", "0:成本：|1:下降一成"],
  [
    ["*STAGNANT RATES", ": no more pupils finish school"],
    "毕业率停滞：毕业的学生没有增加",
    "0:毕业率停滞|1:：毕业的学生没有增加",
  ],
  [
    ["*Unhaltbare Bedingungen", " (Unfälle) und wenig ", "*Lohn"],
    "Unbearable work (accidents), low pay",
    "0:Unbearable work |1:(accidents), low pay",
  ],
  [["*Kinderarbeit", " in den Minen"], "Kids work in the mines", "1:Kids work in the mines"],
  [
    ["Grew by ", "*3.5", " points, we think"],
    "We think that it grew by 3.5 points",
    "0:We think that it grew by |1:3.5|0: points",
  ],
  [["Made of ", "*a great many different parts"], "Thousands of parts", "0:Thousands of parts"],
  [["*Say more", "."], "Talk more", "0:Talk more"],
  [
    ["年度营收 ", "*1,200 万", "，增长 ", "*23%"],
    "Up 23%, annual revenue reached 12 million",
    "0:Up |3:23%|0:, annual revenue reached |1:12 million",
  ],
  [
    ["年度营收 ", "*1,200 万", "，增长 ", "*23%", "。"],
    "营收升至 1,350 万，增长 35%。",
    "0:营收升至 |1:1,350 万|0:，增长 |3:35%|4:。",
  ],
  [["Runs on ", "*the Acme Cloud", " now"], "现已采用 Acme Cloud 平台", "0:现已采用 |1:Acme Cloud|0: 平台"],
  [["Until ", "*16 September 2018", " at noon"], "截至2018年9月16日中午", "0:截至|1:2018年9月16日|0:中午"],
  [["Bis ", "*12.03.2024", " um zwölf"], "截至2024年3月12日中午", "0:截至|1:2024年3月12日|0:中午"],
  [["截至", "*2024年3月12日", "中午"], "Bis 12.03.2024 um zwölf", "0:Bis |1:12.03.2024|0: um zwölf"],
  [
    ["Sales rose, costs fell, ", "*profit doubled"],
    "销售上升，成本下降，利润翻番",
    "0:销售上升，成本下降，|1:利润翻番",
  ],
  [["*Heading\n", "Text, and more"], "标题\n正文，更多", "0:标题|0:\n|1:正文，更多"],
  [["Less ", "*CO", "2 in ", "*Asia"], "In Asia, there is less CO2", "0:In |3:Asia|0:, there is less |1:CO|0:2"],
  [["Up ", "*23%"], "Up 23%, a record", "0:Up |1:23%|0:, a record"],
  [["Revenue: ", "*$3M"], "Revenue: about $3M", "0:Revenue: |0:about |1:$3M"],
  [["Many fall", "^1", " again"], "1 in 3 fall again", "0:1 in 3 fall|2: again"],
  [["Down to 25%", "^2", " by May"], "In 2025, down to 20%2 by May", "0:In 2025, down to 20|0:%|1:2|2: by May"],
  [["30 t of CO", "^2"], "2024年排放32吨CO2", "0:2024年排放32吨|0:CO|1:2"],
])("emphasis and superscripts don't spread over a new text: %j becomes %s", (runs, replacement, edited) => {
  const paragraph = {
    runs: runs.map((run) => ({
      text: run.replace(/[*^]/, ""),
      bold: run.startsWith("*"),
      ...(run.startsWith("^") && { baseline: 30 }),
    })),
  };
  expect(shown(replaceFullText([paragraph], replacement))).toBe(`0> ${edited}`);
});

test.each([
  ["1.\tSales¶2.\tCosts", "1. 销售\n2.成本", "1.\t销售\n2.\t成本"],
  ["Lists:¶\t- of schools¶\t- of towns", "名单：\n- 学校\n城市", "名单：\n\t- 学校\n\t城市"],
  ["1、销售¶-5% 成本", "1. Sales\n-5% costs", "1. Sales\n-5% costs"],
])("typed lists keep the tabs of their lines: %j becomes %j", (written, replacement, lines) => {
  const edited = replaceFullText(source(written), replacement);
  expect(edited.map(({ runs }) => runs.map(({ text }) => text).join("")).join("\n")).toBe(lines);
});

test("linesWithoutStress lists the lines that have lost their emphasised words", () => {
  const runs = [{ text: "Made of " }, { text: "many parts", bold: true }];
  const source = [
    { runs },
    { runs: [{ text: "Costs:", bold: true }, { text: " high" }] },
    { runs: [{ text: "Plain" }] },
  ];
  const lines = (text: string) => linesWithoutStress(source, replaceFullText(source, text));
  expect(lines("Thousands of pieces\nPrice: too high\nSimple")).toEqual(["Thousands of pieces"]);
  expect(lines("Built of many parts\nCosts: low\nPlain")).toEqual([]);
  expect(lines("many parts\nCosts: low\nPlain")).toEqual([]);

  const bold = (text: string) => ({ text, bold: true });
  const several = [{ runs: [bold("Schools"), { text: " lag behind, and " }, bold("towns"), { text: " do not" }] }];
  const translated = "学校落后，城镇没有";
  expect(linesWithoutStress(several, replaceFullText(several, translated))).toEqual([translated]);
});

test("body text with empty space at its end is moved down for a longer title, and the footer isn't", async () => {
  const shapes = [
    text(2, [100, 40, 800, 60], "Old", { px: 37.32 }),
    text(3, [100, 110, 1000, 530], "Running text"),
    text(4, [100, 660, 400, 30], "Footer"),
  ];
  const words = "字".repeat(30);
  const plan = buildTextReflowPlan(await pageOf(shapes), 0, "e_2", words, replaceFullText(source("Old"), words));
  const [title, body, footer] = (await applied([shapes], plan.commands)).infos[0]!;
  expect(plan.reflowedFollowerIds).toEqual(["e_3"]);
  expect(title!.h).toBeGreaterThan(100);
  expect([body!.y - title!.h, body!.y + body!.h]).toEqual([50, 640]);
  expect(boxOf(footer!)).toEqual([100, 660, 400, 30]);
});

test("a longer title doesn't move the texts out of a diagram's boxes", async () => {
  const below = [panel(4, [90, 150, 420, 60]), text(3, [100, 160, 400, 30], "In a box")];
  const page = await pageOf([text(2, [100, 100, 800, 40], "Our plan"), ...below]);
  const words = "What we learnt from a year of customer visits ".repeat(4);
  const plan = buildTextReflowPlan(page, 0, "e_2", words, replaceFullText(source("Our plan"), words));
  expect(plan.reflowedFollowerIds).toEqual([]);
});

test("a longer title grows into the gap above a diagram, and doesn't move the labels away from their icons", async () => {
  const title = text(2, [100, 40, 1000, 70], "Our plan", { px: 48 });
  const row = [panel(3, [100, 180, 80, 80]), text(4, [200, 180, 300, 40], "Label")];
  const words = "What we learnt from a year of customer visits, and of two trade fairs";
  const plan = buildTextReflowPlan(
    await pageOf([title, ...row]),
    0,
    "e_2",
    words,
    replaceFullText(source("Our plan"), words),
  );
  expect(plan.reflowedFollowerIds).toEqual([]);
  expect((await applied([[title, ...row]], plan.commands)).infos[0]![0]!.h).toBeGreaterThan(120);
});

test("a title placeholder isn't resized for a longer text", async () => {
  const title = shapeXml({ id: 2, placeholder: 'type="title"', box: [952500, 381000, 7620000, 571500], text: "Old" });
  const page = await pageOf([title, text(3, [100, 110, 1000, 450], "Text")]);
  const words = "What we learnt from a year of customer visits ".repeat(4);
  const plan = buildTextReflowPlan(page, 0, "e_2", words, replaceFullText(source("Old"), words));
  expect(plan.commands.map(({ op }) => op)).toEqual(["setText"]);
});

test("neither a title on a bar nor a label beside a dot grows beyond its place", async () => {
  const words = "What we learnt from a year of customer visits ".repeat(6);
  const grown = async (...shapes: string[]) => {
    const plan = buildTextReflowPlan(await pageOf(shapes), 0, "e_2", words, replaceFullText(source("Our plan"), words));
    return boxOf((await applied([shapes], plan.commands)).infos[0]!.find(({ id }) => id === "e_2")!)[3];
  };
  const title = text(2, [100, 40, 800, 60], "Our plan");
  expect(await grown(panel(3, [0, 0, 1280, 80]), title)).toBe(60);
  const dots = [360, 430].map((y, at) => panel(10 + at, [950, y, 18, 18]));
  const list = [text(2, [100, 340, 800, 60], "Our plan"), text(3, [100, 410, 800, 60], "Next")];
  expect(await grown(...list, ...dots)).toBe(60);
  expect(await grown(title)).toBeGreaterThan(60);
});

test.each([
  ["Maths rose most, by 9 points\nPass rate 94%", [0, 3]],
  ["Results are better\nMaths rose most, by 9 points\nPass rate 94%", [0, 1, 3]],
])("the first line of a shortened list gets the first level: %s", (words, sources) => {
  const list = ["Results are better than last year", "Maths rose by 9 points", "English is weak", "Pass rate is 94%"];
  const paragraphs = list.map((line, at) => ({ runs: [{ text: line }], level: at % 3 ? 1 : 0 }));
  expect(replaceFullText(paragraphs, words).map(({ srcPara }) => srcPara)).toEqual(sources);
});

test.each([
  ["a line between a sub-point and the next main point is a sub-point", "Pumps\nSeals leak\nNew\nPanel\nCosts", 1],
  ["a line at the end is a main point where most are", "Pumps\nSeals leak\nPanel\nCosts\nNew", 0],
  ["a tab makes a line a sub-point", "Pumps\nSeals leak\nPanel\n\tNew\nCosts", 1],
  ["a line without a tab among others with one is a main point", "Pumps\n\tSeals leak\nNew\nPanel\nCosts", 0],
])("%s", (_, words, level) => {
  const old = ["Pumps", "Seals leak", "Panel", "Costs"].map((text, at) => ({
    runs: [{ text }],
    level: at === 1 ? 1 : 0,
  }));
  const levels = replaceFullText(old, words).map(({ runs, srcPara = 0, ...named }) => [
    runs.map(({ text }) => text).join(""),
    named.level ?? old[srcPara]?.level,
  ]);
  expect(Object.fromEntries(levels)).toEqual({ Pumps: 0, "Seals leak": 1, Panel: 0, Costs: 0, New: level });
});

test.each([
  ["without tabs", "Pumps\nSeals leak\nCosts\nEnergy became dearer\nStaff"],
  ["with tabs", "Pumps\n\tSeals leak\nCosts\n\tEnergy became dearer\n\tStaff"],
])("the new sub-points of a rewritten list belong to the heading above them, %s", (_, words) => {
  const levels = [0, 1, 1, 0, 1, 1];
  const old = ["Pumps", "Seals leak", "Filters clog", "Panel", "Display flickers", "Buttons stick"];
  const edited = replaceFullText(
    old.map((text, at) => ({
      runs: [{ text }],
      level: levels[at],
      bullet: { type: levels[at] ? ("char" as const) : ("none" as const) },
    })),
    words,
  );
  expect(edited.map(({ level, srcPara = 0 }) => level ?? levels[srcPara])).toEqual([0, 1, 0, 1, 1]);
});

test.each([
  ["written anew", "Seals leak most\nReplace the panel\nTrain the staff", [0, 0, 0]],
  ["written anew with more lines", "One\nTwo\nThree\nFour\nFive\nSix\nSeven", [0, 0, 0, 0, 0, 0, 0]],
  ["shortened to some of its lines", "Pumps\nFilters clog", [0, 1]],
  ["translated", "水泵\n密封漏水\n滤网堵塞\n面板\n屏幕闪烁", [0, 1, 1, 0, 1]],
])("a list that is %s, without tabs, keeps only the levels of recognised lines", (_, words, expected) => {
  const levels = [0, 1, 1, 0, 1];
  const old = ["Pumps", "Seals leak", "Filters clog", "Panel", "Display flickers"].map((text, at) => ({
    runs: [{ text }],
    level: levels[at],
    bullet: { type: "char" as const },
  }));
  expect(replaceFullText(old, words).map(({ level, srcPara = 0 }) => level ?? levels[srcPara])).toEqual(expected);
});

test("a tab makes the first sub-point of a list", () => {
  const edited = replaceFullText(source("Pumps¶Panel"), "Pumps\n\tSeals leak\nPanel");
  expect(edited.map(({ level }) => level)).toEqual([undefined, 1, undefined]);
  expect(shown(edited)).not.toContain("\t");
});

test("a tab also makes a sub-point in a text that was empty", () => {
  const emptied = [{ runs: [{ text: "" }], bullet: { type: "char" as const } }];
  const edited = replaceFullText(emptied, "Pumps\n\tSeals leak\nPanel");
  expect(edited.map(({ level, runs }) => [level, runs[0]?.text])).toEqual([
    [undefined, "Pumps"],
    [1, "Seals leak"],
    [undefined, "Panel"],
  ]);
});

test.each([
  ["a dash below a point", "Pumps\n- New\nPanel", "Pumps 0, New 1, Panel 0"],
  ["two spaces", "Pumps\n  New\nPanel", "Pumps 0, New 1, Panel 0"],
  ["another bullet than that of the points", "• Pumps\n– New\n• Panel", "• Pumps 0, New 1, • Panel 0"],
  ["dashes before all lines", "- Pumps\n- New\n- Panel", "- Pumps 0, - New 0, - Panel 0"],
])("sub-points of a list are recognised by %s", (_, words, expected) => {
  const list = ["Pumps", "Panel"].map((text) => ({ runs: [{ text }], bullet: { type: "char" as const } }));
  const told = replaceFullText(list, words).map(
    ({ runs, level = 0 }) => `${runs.map(({ text }) => text).join("")} ${level}`,
  );
  expect(told.join(", ")).toBe(expected);
});

test("a new sub-point has the format of the old ones, also if they differ only in their indent", () => {
  const line = (text: string, marL: number) => ({
    runs: [{ text }],
    marL,
    ...(marL > 0 && { bullet: { type: "char" as const } }),
  });
  const list = [
    line("Sales", 0),
    line("Fewer orders", 100),
    line("in spring", 200),
    line("Staff", 0),
    line("Two left", 100),
  ];
  const edited = replaceFullText(list, "Sales\nFewer orders\nin spring\nStaff\nTwo left\n- both in May");
  expect(edited.map(({ srcPara }) => srcPara)).toEqual([0, 1, 2, 3, 4, 2]);
});

test("an agenda keeps its tabs after the times when the new text has spaces there", () => {
  const old = ["09:00\tWelcome", "09:15\tResults"].map((text) => ({ runs: [{ text }] }));
  const edited = replaceFullText(old, "09:00 Welcome\n09:30 Questions\n2 guests are late");
  expect(edited.map(({ runs }) => runs.map(({ text }) => text).join(""))).toEqual([
    "09:00\tWelcome",
    "09:30\tQuestions",
    "2 guests are late",
  ]);
});

test("a line that is added to a list has the format of the other points, and not that of the heading", () => {
  const lines = ["Aims", "Higher income", "Lower costs"].map((text, at) => ({ runs: [{ text, bold: at === 0 }] }));
  const edited = replaceFullText(lines, "Aims\nA new office\nHigher income\nLower costs");
  expect(edited.map(({ srcPara }) => srcPara)).toEqual([0, 1, 1, 2]);
});
