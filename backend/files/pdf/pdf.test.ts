import { deflateSync } from "node:zlib";
import { createCanvas, loadImage } from "@napi-rs/canvas";
import { expect, test } from "vitest";
import { MIB } from "../../../shared/index.ts";
import { pdfText as partOf, shownPages } from "./index.ts";

/** The picture of a scanned page: red and green pixels above blue and white ones. */
const FOUR_PIXELS = "ff000000ff000000ffffffff>";

const OTHER_CHINESE =
  "<</Type/Font/Subtype/Type0/BaseFont/STHeiti/Encoding/UniGB-UCS2-H/DescendantFonts[<</Type/Font/Subtype/CIDFontType0/BaseFont/STHeiti/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 4>>/DW 1000/FontDescriptor<</Type/FontDescriptor/FontName/STHeiti/Flags 4>>>>]>>";

interface Page {
  readonly content: string;
  readonly more?: string;
}

/** Builds a PDF with three fonts that aren't embedded: F is Helvetica, and C and D are Chinese fonts. */
function pdfOf(pages: readonly (string | Page)[]): Buffer {
  const objects = [
    "<</Type/Catalog/Pages 2 0 R>>",
    `<</Type/Pages/Count ${pages.length}/Kids[${pages.map((_, at) => `${at * 2 + 8} 0 R`).join(" ")}]>>`,
    `<</Type/XObject/Subtype/Image/Width 2/Height 2/BitsPerComponent 8/ColorSpace/DeviceRGB/Filter/ASCIIHexDecode/Length ${FOUR_PIXELS.length}>>stream\n${FOUR_PIXELS}\nendstream`,
    "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>",
    "<</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UCS2-H/DescendantFonts[6 0 R]>>",
    "<</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 4>>/DW 1000/FontDescriptor 7 0 R>>",
    "<</Type/FontDescriptor/FontName/STSong-Light/Flags 4/FontBBox[0 -200 1000 900]/ItalicAngle 0/Ascent 880/Descent -120/CapHeight 700/StemV 80>>",
    ...pages.flatMap((page, at) => {
      const { content, more = "" } = typeof page === "string" ? { content: page } : page;
      return [
        `<</Type/Page/Parent 2 0 R${more.includes("/MediaBox") ? "" : "/MediaBox[0 0 400 200]"}/Resources<</Shading<</S<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 0 200]/Function<</FunctionType 2/Domain[0 1]/C0[1 0 0]/C1[0 0 1]/N 1>>/Extend[true true]>>>>/XObject<</I 3 0 R>>/Font<</F 4 0 R/C 5 0 R/D${OTHER_CHINESE}>>>>/Contents ${at * 2 + 9} 0 R${more}>>`,
        `<</Length ${content.length}>>stream\n${content}\nendstream`,
      ];
    }),
  ];
  const body = objects.map((object, at) => `${at + 1} 0 obj ${object} endobj`).join("\n");
  return Buffer.from(`%PDF-1.4\n${body}\ntrailer<</Root 1 0 R>>\n%%EOF`);
}

const pdfText = async (pdf: Buffer) => (await partOf(pdf)).text;

const utf16 = (text: string) => Buffer.from(text, "utf16le").swap16().toString("hex");
const put = (text: string, x: number, y: number, size = 10) =>
  /\P{ASCII}/u.test(text)
    ? `BT /C ${size} Tf ${x} ${y} Td <${utf16(text)}> Tj ET`
    : `BT /F ${size} Tf ${x} ${y} Td (${text}) Tj ET`;
const linesOf = async (...content: readonly string[]) =>
  (await pdfText(pdfOf([content.join("\n")])))?.split("\n").slice(1);

test("texts at one height form a line in any drawing order, with spaces where the page has gaps", async () => {
  expect(
    await linesOf(
      ...["Printer", "Toner"].map((name, at) => put(name, 10, 180 - at * 14)),
      ...["2600", "318"].map((price, at) => put(price, 62, 180 - at * 14)),
      ...["3", "40"].map((count, at) => put(count, 48, 180 - at * 14)),
      put("总价：", 10, 100),
      put("88000", 40, 100),
      put("元", 67.8, 100),
      put("10", 10, 80),
      put("6", 21.1, 84, 6),
      put("+0.021", 10, 62, 6),
      put("0", 28.5, 59.5, 6),
    ),
  ).toEqual(["Printer 3 2600", "Toner   40 318", "总价：88000元", "10⁶", "+0.021 0"]);
});

test("struck-out text is marked, and separate from the text that follows", async () => {
  expect(
    await linesOf(
      put("99,000.0088,000.00 yuan", 10, 100),
      "10 103 m 54.5 103 l S",
      put("underlined", 10, 60),
      "10 59 m 55 59 l S",
      put("120", 50, 20),
      "10 23 m 200 23 l S",
    ),
  ).toEqual(["~~99,000.00~~88,000.00 yuan", "underlined", "120"]);
});

test("a strikethrough ends at the right letter, also if another font on the page has wider letters", async () => {
  const price = [put("Price 9,123,793767,701 yuan", 10, 100), "36.1 103 m 77.8 103 l S"];
  const wide = "BT /C 10 Tf 10 50 Td <0031003200330037003900360030002c> Tj ET";
  expect((await linesOf(...price, wide))?.[0]).toBe("Price ~~9,123,793~~767,701 yuan");
});

test("the insertions and deletions of a redlined document are marked, also across line ends", async () => {
  const line = (colour: string, text: string, x: number, y: number, end: number, height: number) =>
    `${colour} rg ${colour} RG ${put(text, x, y)} ${x} ${y + height} m ${end} ${y + height} l S 0 g 0 G`;
  const inserted = line("0 0 1", "unlimited", 35, 86, 73.9, -1);
  expect(
    await linesOf(
      put("The liability is", 10, 100),
      // The strike includes the space at the end of the line.
      line("1 0 0", "limited to the price ", 80, 100, 164.5, 3),
      line("1 0 0", "paid", 10, 86, 29, 3),
      inserted,
      put("in each year.", 77, 86),
    ),
  ).toEqual(["The liability is ~~limited to the price~~", "~~paid~~ [inserted: unlimited] in each year."]);
  expect(await linesOf(inserted)).toEqual(["unlimited"]);
  const deleted = line("1 0 0", "paid", 10, 86, 29, 3);
  expect(await pdfText(pdfOf([`${deleted} ${inserted}`, inserted]))).toBe(
    "## Page 1\n~~paid~~ [inserted: unlimited]\n\n## Page 2\n[inserted: unlimited]",
  );
});

test("filled blanks of sentences at the same place in several lines aren't read as table columns", async () => {
  const lines = ["49,753", "61,912", "30,312", "18,718", "62,637"].flatMap((amount, at) => {
    const y = 180 - at * 20;
    return [
      ...[
        put(`第${at + 1}期租金应当于本年第${at + 1}月`, 10, y),
        put("8", 157, y),
        put("日前由乙方支付人民币", 170, y),
      ],
      ...[put(amount, 277, y), put("元；", 312, y), `140 ${y - 1} m 170 ${y - 1} l S 270 ${y - 1} m 312 ${y - 1} l S`],
    ];
  });
  const told = await linesOf(...lines);
  expect(told).toHaveLength(5);
  expect(told?.[1]?.replace(/ +/g, "")).toBe("第2期租金应当于本年第2月8日前由乙方支付人民币61,912元；");
});

test("white text is only read if it is on a picture or a dark background", async () => {
  const dark = ["0 0 1 rg 5 75 100 15 re f 1 g", put("Annual report", 10, 80)];
  const picture = ["q 100 0 0 15 5 45 cm /I Do Q", put("Our harbour", 10, 50)];
  const told = await linesOf(
    "1 g",
    put("50,000", 36, 110),
    "0 g",
    put("Price", 10, 110),
    put("60,000", 70, 110),
    ...dark,
    ...picture,
  );
  expect(told?.map((line) => line.replace(/ +/g, " ")).filter((line) => !line.startsWith("("))).toEqual([
    "Price 60,000",
    "Annual report",
    "Our harbour[picture]",
  ]);
});

test("text under an opaque box is read as [covered], but text on a coloured cell is read", async () => {
  const annotation = (type: string, more: string) => `<</Type/Annot/Subtype/${type}/F 4/T(Li)${more}>>`;
  const deleted = annotation("StrikeOut", "/Rect[70 45 90 60]/QuadPoints[74 58 85 58 74 48 85 48]");
  const marked = annotation("Highlight", "/Rect[10 45 55 60]/QuadPoints[10 58 34 58 10 48 34 48]/Contents(Why?)");
  const content = [
    "0.8 g 0 95 200 15 re f 0 g",
    put("Price 990,000 yuan, paid by Wang Fang", 10, 100),
    "1 g 35 97 37 10 re f 0 g",
    put("880,000", 35.5, 100),
    "136 97 60 10 re B",
    // Recognised text lies below the picture of its page, and some programs paint a background between them.
    `BT 3 Tr /F 10 Tf 10 75 Td (Recognised) Tj ET 1 g 5 70 100 15 re f 0 g`,
    put("within at most 45 days", 10, 50),
  ].join("\n");
  const [, ...lines] = (await pdfText(pdfOf([{ content, more: `/Annots[${deleted}${marked}]` }])))?.split("\n") ?? [];
  expect(lines.map((line) => line.replace(/ +/g, " "))).toEqual([
    "Price [covered] 880,000 yuan, paid by [covered]",
    "Recognised",
    "within at most (Comment by Li on “within”: Why?) ~~45~~ days",
  ]);
});

test("black text on a black bar is read as [covered], unless a white box lies between them", async () => {
  const mark = (y: number) => `0 g 33 ${y - 3} 50 14 re f`;
  const parts = (y: number) => [put("Paid", 10, y), put("1,250,000", 35, y), put("in May", 90, y)];
  const field = "1 g 34 48 48 12 re f 0 g";
  const lines = await linesOf(mark(100), ...parts(100), mark(50), field, ...parts(50));
  expect(lines?.map((line) => line.replace(/ +/g, " "))).toEqual(["Paid [covered] in May", "Paid 1,250,000 in May"]);
});

test("numbers and punctuation in Hebrew text are in reading order", async () => {
  const word = (text: string, x: number) => put([...text].reverse().join(""), x, 100);
  const [colon, figure, date] = [put(":", 196, 100), put("88", 180, 100), put("31.3.2026", 105, 100)];
  expect(await linesOf(colon, word("סכום", 199), figure, word("עד", 155), date)).toEqual(["סכום: 88 עד 31.3.2026"]);
});

test("the shadow of a text under its coloured box isn't reported as covered text", async () => {
  const shadow = [put("Price 990,000 yuan", 14, 96), "0.8 g 5 90 150 20 re f 0 g", put("Price 990,000 yuan", 10, 100)];
  expect(await linesOf(...shadow)).toEqual(["Price 990,000 yuan"]);
});

test.each([
  ["bars", ["1 0 0 rg 40 50 12 60 re f 60 50 12 85 re f 80 50 12 30 re f 0 g"]],
  ["gradient bars", [60, 85, 30].map((height, at) => `q ${40 + at * 20} 50 12 ${height} re W n /S sh Q`)],
  ["a line", ["40 60 m 60 110 l 80 90 l 100 130 l S"]],
  [
    "a pie",
    ["1 0 0 rg 70 90 m 110 90 l 110 112 92 130 70 130 c h f 0 1 0 rg 70 90 m 70 130 l 48 130 30 112 30 90 c h f 0 g"],
  ],
])("%s without text are reported as a chart, and its gridlines aren't a table", async (_, drawn) => {
  const grid = [50, 80, 110, 140].map((y) => `30 ${y} m 200 ${y} l S`);
  const sides = [30, 200].map((x) => `${x} 50 m ${x} 140 l S`);
  const labels = [put("Sales", 10, 160), put("100", 10, 107), put("North", 40, 40)];
  const lines = await linesOf(...grid, ...sides, ...drawn, ...labels);
  expect(lines?.map((line) => line.trim())).toEqual([
    expect.stringMatching(/^\(has a chart.*look at it with page 1\)$/),
    ...["Sales", "[chart]", "100", "North"],
  ]);
});

test("coloured cells and highlighted words aren't reported as a chart", async () => {
  const cells = [40, 60, 20].map((height, at) => `0.9 g ${10 + at * 60} 100 60 ${height} re f 0 g`);
  const marked = [40, 90, 65].map((width, at) => `1 1 0 rg 10 ${80 - at * 14} ${width} 12 re f 0 g`);
  const texts = [..."ABC"].map((text, at) => put(text, 20 + at * 60, 106));
  const words = ["One", "Two or three", "Four"].map((text, at) => put(text, 12, 83 - at * 14));
  expect((await linesOf(...cells, ...marked, ...texts, ...words))?.join(" ")).not.toContain("chart");
});

test("a number stays below its heading, even if the cells before it are empty", async () => {
  const headings = [put("Plan", 60, 80), put("Actual", 110, 80)];
  const rows = [put("East", 10, 60), put("320", 110, 60), put("West", 10, 40), put("150", 60, 40)];
  const [heading = "", east = "", west = ""] = (await linesOf(...headings, ...rows)) ?? [];
  const isBelow = (figure: number, name: string) => Math.abs(figure - heading.indexOf(name)) < 3;
  expect([isBelow(east.indexOf("320"), "Actual"), isBelow(west.indexOf("150"), "Plan")]).toEqual([true, true]);
});

test("numbers stay in their rows and below their headings, even beside long names in narrow columns", async () => {
  const headings = [put("Plan", 205, 180), put("Actual", 257, 180), put("Rest", 319, 180)];
  const rows = [
    put("Special tools for two whole years", 10, 160),
    ...[put("33,590,000.70", 161, 160), put("4,250,100.00", 226, 160), put("810,300.25", 290, 160)],
    ...[put("of work, and their spare parts", 10, 147), put("Labour", 10, 134), put("77,100,000.10", 161, 134)],
    // The PDF reader joins a name and the amounts after it if there is hardly any gap between them.
    put("Fees, including those of all courts 5,120,000.30 6,400,000.05 990,100.80", 12, 110),
  ];
  const lines = (await linesOf(...headings, ...rows)) ?? [];
  const cells = lines.map((line) => line.trim().split(/ {2,}/));
  expect(cells).toEqual([
    ["Plan", "Actual", "Rest"],
    ["Special tools for two whole years", "33,590,000.70", "4,250,100.00", "810,300.25"],
    ["of work, and their spare parts"],
    ["Labour", "77,100,000.10"],
    ["Fees, including those of all courts", "5,120,000.30", "6,400,000.05", "990,100.80"],
  ]);
  const [heading = "", tools = "", , labour = ""] = lines;
  const endOf = (line: string, text: string) => line.indexOf(text) + text.length;
  const places = [endOf(tools, "33,590,000.70"), endOf(tools, "4,250,100.00"), endOf(tools, "810,300.25")];
  expect(endOf(labour, "77,100,000.10")).toBe(places[0]);
  for (const [at, name] of ["Plan", "Actual", "Rest"].entries())
    expect(Math.abs(endOf(heading, name) - (places[at] ?? 0))).toBeLessThan(3);
});

test("left-aligned headings of wide columns are moved above the right-aligned numbers, unless that is ambiguous", async () => {
  const row = (y: number, ...texts: readonly (readonly [string, number])[]) =>
    texts.map(([text, x]) => put(text, x, y));
  const wide = row(180, ["Item", 10], ["Plan", 80], ["Actual", 180], ["Rest", 280]);
  const rows = [
    ...row(160, ["Pumps", 10], ["4,100", 150], ["3,950", 250], ["1,500", 350]),
    ...row(140, ["Pipes", 10], ["2,700", 250]),
  ];
  const [heading = "", pumps = "", pipes = ""] = (await linesOf(...wide, ...rows)) ?? [];
  const isBelow = (line: string, figure: string, name: string) =>
    Math.abs(line.indexOf(figure) + figure.length - heading.indexOf(name) - name.length) < 3;
  expect([
    isBelow(pumps, "4,100", "Plan"),
    isBelow(pumps, "3,950", "Actual"),
    isBelow(pumps, "1,500", "Rest"),
    isBelow(pipes, "2,700", "Actual"),
  ]).toEqual([true, true, true, true]);

  // Here the figures are on the left, and the headings on the right.
  const others = row(180, ["Item", 60], ["Plan", 160], ["Actual", 260]);
  const figures = row(160, ["Pumps", 10], ["4,100", 95], ["3,950", 195]);
  const [first = "", second = ""] = (await linesOf(...others, ...figures)) ?? [];
  expect(second.indexOf("4,100")).toBeGreaterThan(first.indexOf("Item") + 4);
});

test("lists in two neighbouring cells are read line by line, even if their line spacing differs", async () => {
  const rules = [
    [20, 60, 120].map((y) => `10 ${y} m 210 ${y} l S`),
    [10, 110, 210].map((x) => `${x} 20 m ${x} 120 l S`),
  ];
  const names = [put("押金", 12, 104), put("租金", 12, 88)];
  const prices = [put("85,800", 112, 101), put("28,600", 112, 94)];
  expect(await linesOf(...rules.flat(), ...names, ...prices, put("Sum", 12, 40), put("9", 112, 40))).toEqual([
    "押金 | 85,800",
    "租金 | 28,600",
    "Sum | 9",
  ]);
});

test("text that is wider than its cell stays in it, and amounts that touch are separated", async () => {
  const rules = [20, 60, 100].map((y) => `10 ${y} m 210 ${y} l S`);
  const sides = [10, 70, 130, 210].map((x) => `${x} 20 m ${x} 100 l S`);
  const rows = [put("安装调试费用（含差旅、食宿）", 12, 76), put("62,100.0046,350.00", 86, 36), put("Sum", 12, 36)];
  expect(await linesOf(...rules, ...sides, ...rows, put("Settled as agreed by both of the parties", 132, 76))).toEqual([
    "安装调试费用（含差旅、食宿） |  | Settled as agreed by both of the parties",
    "Sum | 62,100.00 | 46,350.00",
  ]);
  expect(await linesOf(put("286,500.003,438,000.00", 10, 100))).toEqual(["286,500.00 3,438,000.00"]);
});

test("the numbers of a chart stay at their bars, and its gridlines don't form cells", async () => {
  const quarters = ["Q1", "Q2", "Q3"].map((name, at) => put(name, 60 + at * 60, 20));
  const above = [put("660", 58, 110), put("480", 118, 60), put("852", 178, 160)];
  const lines = (await linesOf(...above, ...quarters)) ?? [];
  const places = ["660", "480", "852"].map((figure) => lines.find((line) => line.includes(figure))?.indexOf(figure));
  const names = ["Q1", "Q2", "Q3"].map((name) => lines.at(-1)?.indexOf(name) ?? -1);
  expect(places.map((place, at) => Math.abs((place ?? -1) - (names[at] ?? -1)) < 3)).toEqual([true, true, true]);

  const scale = ["60 20 m 210 20 l S", ...[60, 110, 160, 210].map((x) => `${x} 20 m ${x} 130 l S`)];
  const bars = [put("Legal", 20, 100), put("44", 105, 100), put("IT", 20, 60), put("205", 180, 60)];
  expect((await linesOf(...scale, ...bars))?.map((line) => line.replace(/ +/g, " "))).toEqual(["Legal 44", "IT 205"]);
});

test.each([
  ["around the figures only", [100, 150, 200].map((x) => `${x} 20 m ${x} 95 l S`)],
  ["above the sums only, drawn cell by cell", []],
])("rows keep their names if a table has lines %s", async (_, sides) => {
  const edges = [20, 45, 70, 95].flatMap((y) => [`100 ${y} m 150 ${y} l S`, `150 ${y} m 200 ${y} l S`]);
  const rows = [
    ["Plan", "2025", "2026"],
    ["Rent", "120", "90"],
    ["Sum", "520", "500"],
  ].flatMap(([name = "", ...figures], at) => [
    put(name, 20, 78 - at * 25),
    ...figures.map((figure, column) => put(figure, 110 + column * 50, 78 - at * 25)),
  ]);
  expect((await linesOf(...edges, ...sides, ...rows))?.map((line) => line.trim().replace(/ +/g, " "))).toEqual([
    "Plan 2025 2026",
    "Rent 120 90",
    "Sum 520 500",
  ]);
});

test("amounts stay in their columns, even if only the headings have lines between them", async () => {
  const across = [90, 150, 170].map((y) => `10 ${y} m 320 ${y} l S`);
  const sides = [10, 320].map((x) => `${x} 90 m ${x} 170 l S`);
  const inside = [60, 180, 250].map((x) => `${x} 150 m ${x} 170 l S`);
  const places = [14, 64, 184, 254];
  const rows = [
    ["Date", "Details", "Paid out", "Paid in"],
    ["03/03", "Rent", "2,200.00", ""],
    ["", "Marsh", "", "5,627.00"],
    ["05/03", "Refund", "", "862.00"],
  ].flatMap((texts, row) =>
    texts.flatMap((text, at) => (text ? put(text, places[at] ?? 0, (row > 0 ? 153 : 156) - row * 15) : [])),
  );
  const [, first = "", second = "", third = ""] = (await linesOf(...across, ...sides, ...inside, ...rows)) ?? [];
  expect(second.indexOf("5,627.00")).toBe(third.indexOf("862.00"));
  expect(second.indexOf("5,627.00")).toBeGreaterThan(first.indexOf("2,200.00") + 3);
});

test("text beside a table stays in the line of its row", async () => {
  const rules = [20, 45, 70].map((y) => `10 ${y} m 110 ${y} l S`);
  const sides = [10, 60, 110].map((x) => `${x} 20 m ${x} 70 l S`);
  const rows = [put("Li", 14, 53), put("880", 64, 53), put("Wang", 14, 28), put("315", 64, 28), put("paid", 130, 28)];
  expect((await linesOf(...rules, ...sides, ...rows))?.map((line) => line.replace(/ +/g, " "))).toEqual([
    "Li 880",
    "Wang 315 paid",
  ]);
});

test("a superscript stays with its number if the line also has a fraction", async () => {
  const fraction = [put("3", 100, 108, 12), put("4", 100, 92, 12)];
  const [, line] =
    (await linesOf(put("10", 10, 100), put("6", 21.1, 104, 6), put("W of", 24.5, 100), ...fraction)) ?? [];
  expect(line).toBe("10⁶W of");
});

test("a fraction is read as 1/20, but not an underlined number above another one", async () => {
  const fraction = [put("1", 68, 106), put("20", 65, 90), "64 103.5 m 77 103.5 l S"];
  expect(await linesOf(put("at most", 30, 100), ...fraction, put("of it", 80, 100))).toEqual(["at most 1/20 of it"]);
  const cells = [put("Fees", 36, 100), ...fraction, "64 85 m 64 118 l S"];
  expect((await linesOf(...cells))?.join("")).not.toContain("/");
  const bordered = [put("Fees", 36, 100), ...fraction, "77 103.5 m 120 103.5 l S"];
  expect((await linesOf(...bordered))?.join("")).not.toContain("/");
  const sum = [put("Sum", 30, 100), put("350", 60, 100), put("1250", 58, 86), "58 98 m 80 98 l S"];
  expect((await linesOf(...sum))?.join("")).not.toContain("/");
});

test("without ruling lines, a name that wraps is joined, and rows with cut-off texts stay separate", async () => {
  const names = [put("甲方：杭州临拓产业园运营有限", 10, 100), put("乙方：宁波恒澈", 163, 100), put("公司", 10, 86)];
  const signatures = [put("签字：", 10, 72), put("签字：", 163, 72)];
  expect((await linesOf(...names, ...signatures))?.map((line) => line.replace(/ +/g, " "))).toEqual([
    "甲方：杭州临拓产业园运营有限公司 乙方：宁波恒澈",
    "签字： 签字：",
  ]);
  const cut = ["物业服务费及", "装修押金及建"].flatMap((name, at) => [
    put(name, 10, 100 - at * 14),
    put("杭州临拓物业", 65, 100 - at * 14),
    put("3131", 160, 100 - at * 14),
  ]);
  const short = [put("押金", 10, 72), put("甲方", 65, 72), put("租金", 10, 58), put("乙方", 65, 58)];
  expect((await linesOf(...cut, ...short))?.map((line) => line.replace(/ +/g, " "))).toEqual([
    "物业服务费及 杭州临拓物业 3131",
    "装修押金及建 杭州临拓物业 3131",
    "押金 甲方",
    "租金 乙方",
  ]);
  const clause = [put("1.2", 10, 100), put("Notices are sent to legal@sea-", 40, 100), put("law.cn by mail.", 40, 86)];
  const next = [put("1.3", 10, 72), put("There are two copies.", 40, 72)];
  expect((await linesOf(...clause, ...next))?.map((line) => line.replace(/ +/g, " "))).toEqual([
    "1.2 Notices are sent to legal@sea-law.cn by mail.",
    "1.3 There are two copies.",
  ]);
});

/** Draws cells with the given lines, in rows that are as high as the longest cell. */
const cellsOf = (rows: readonly (readonly string[])[], xs: readonly number[], side: number, room: number) => {
  let top = 180;
  return rows.flatMap((row) => {
    const cells = row.map((cell) => cell.split("\n"));
    const height = Math.max(...cells.map(({ length }) => length));
    const first = top;
    top -= height * 14 + room;
    return cells.flatMap((lines, at) =>
      lines.map((line, index) =>
        line ? put(line, xs[at] ?? 0, first - (side * (height - lines.length) + index) * 14) : "",
      ),
    );
  });
};

test.each([
  ["at the top", 0, 0],
  ["in the middle", 0.5, 0],
  ["at the bottom", 1, 0],
  ["at the top, with room between rows", 0, 5],
])("without ruling lines, cells that wrap are joined if their texts are aligned %s", async (_, side, room) => {
  const rows = [
    ["No.", "Item", "说明", "Amount"],
    [
      "1",
      "Control cabinet with\nwiring on site",
      "由乙方在收到通知后五个\n工作日内完成现场勘察并\n提交方案",
      "12,800.00",
    ],
    ["2", "Office chair", "", "368.00"],
    ["3", "Document scanner\nwith automatic feeder", "已完成", "5,888.00"],
  ];
  expect(await linesOf(...cellsOf(rows, [10, 40, 160, 300], side, room))).toEqual([
    "No. | Item | 说明 | Amount",
    "1 | Control cabinet with wiring on site | 由乙方在收到通知后五个工作日内完成现场勘察并提交方案 | 12,800.00",
    "2 | Office chair |  | 368.00",
    "3 | Document scanner with automatic feeder | 已完成 | 5,888.00",
  ]);
});

test("without ruling lines, rows that wrap are joined below left-aligned headings of right-aligned amounts", async () => {
  const rows = [
    ["代垫运杂费及装卸费，详见\nSH20260506-017", "", "675,539.04"],
    ["折让", "323,953.26", ""],
    ["收回货款（承兑汇票，票号\n4410 0008 2）", "774,240.32", ""],
    ["质保金转入", "", "403,754.44"],
  ];
  const names = [put("日期", 10, 180), put("摘要", 70, 180), put("借方", 200, 180), put("贷方", 275, 180)];
  let y = 180;
  const cells = rows.flatMap(([purpose = "", paid = "", received = ""], at) => {
    const top = y - 14;
    const lines = purpose.split("\n");
    y -= 14 * lines.length;
    return [
      put(`2026-01-0${at + 1}`, 10, top),
      ...lines.map((line, index) => put(line, 70, top - index * 14)),
      ...(paid ? [put(paid, 222, top)] : [put(received, 297, top)]),
    ];
  });
  expect(await linesOf(...names, ...cells)).toEqual([
    "日期 | 摘要 | 借方 | 贷方",
    ...rows.map((row, at) =>
      [`2026-01-0${at + 1}`, ...row]
        .join(" | ")
        .replace("\n", " ")
        .replace(/[ |]+$/, ""),
    ),
  ]);
});

test("without ruling lines, account numbers that wrap stay in their rows, and years above their groups of columns", async () => {
  const statement = [
    ["Date", "Payee", "Account", "Amount"],
    ["02/03", "宁波海岳港务集团股\n份有限公司", "3901 1200 0920\n0061 284", "560.00"],
    ["05/03", "代扣税款", "3301 0400 0001\n2299 006", "36.27"],
    ["09/03", "绍兴春晓纺织品经营\n部3号", "6217 0015 4000", "18.50"],
  ];
  expect(await linesOf(...cellsOf(statement, [10, 60, 170, 280], 0, 0))).toEqual([
    "Date | Payee | Account | Amount",
    "02/03 | 宁波海岳港务集团股份有限公司 | 3901 1200 0920 0061 284 | 560.00",
    "05/03 | 代扣税款 | 3301 0400 0001 2299 006 | 36.27",
    "09/03 | 绍兴春晓纺织品经营部3号 | 6217 0015 4000 | 18.50",
  ]);
  const results = [
    ["Region", "Plan", "Actual", "Plan", "Actual", "Remarks"],
    ["North and\nScotland", "1,240", "1,318", "1,300", "1,122", "Two sites closed in the\nsecond half of the year"],
    ["Wales", "410", "398", "425", "431", "On plan"],
    ["South East\nand London", "2,870", "3,015", "3,100", "3,244", "A new contract with the\nport from May onwards"],
  ];
  const years = [put("2025", 95, 194), put("2026", 175, 194)];
  expect(await linesOf(...years, ...cellsOf(results, [10, 80, 115, 160, 195, 240], 0, 0))).toEqual([
    " | 2025 |  | 2026",
    "Region | Plan | Actual | Plan | Actual | Remarks",
    "North and Scotland | 1,240 | 1,318 | 1,300 | 1,122 | Two sites closed in the second half of the year",
    "Wales | 410 | 398 | 425 | 431 | On plan",
    "South East and London | 2,870 | 3,015 | 3,100 | 3,244 | A new contract with the port from May onwards",
  ]);
});

test("rows that wrap in all columns aren't joined if it is ambiguous where they begin", async () => {
  const terms = [
    ["Term", "Meaning"],
    ["Business Day", "a day on which all banks in\nLondon are open"],
    ["Charges", "the sums of all Services in"],
    ["Intellectual\nproperty", "patents and trade marks of\nany kind"],
  ];
  const told = (await linesOf(...cellsOf(terms, [10, 90], 0, 0)))?.join("\n");
  expect(told).not.toMatch(/Charges Intellectual/);
});

test("rows that wrap in all columns are joined if the space between them shows where they begin", async () => {
  const rows = [
    ["Issue", "Decision"],
    ["The second riser can't be\nused for the new fibre", "T. Holloway asks the landlord"],
    ["Budget", "Approved with the changes that\nthe board wants"],
    ["Access system", "Open"],
  ];
  const told = rows.map((row) => row.join(" | ").replace("\n", " "));
  expect(await linesOf(...cellsOf(rows, [10, 160], 0, 5))).toEqual(told);
  const words = ["Vermont", "Virginia", "Washington", "West Virginia", "Wisconsin", "Wyoming"];
  const list = words.slice(1).map((word, at) => [word, words[at] ?? ""]);
  expect((await linesOf(...cellsOf(list, [10, 90], 0, 0)))?.map((line) => line.trim().split(/ {2,}/))).toEqual(list);
});

test.each([
  [
    "a form",
    ["Name: Li Wei", "Address: Gate 2 of the\nnorth quay", "Phone: 0571-555"],
    ["Born: 1992", "Owner: none", ""],
  ],
  ["a list", ["•", "•", "•"], ["Gate 2", "The state of the harbour and\nof the north quay", "Costs"]],
  [
    "a table of contents",
    ["Introduction", "The state of the harbour and\nof the north quay", "Costs"],
    ["3", "7", "19"],
  ],
])("%s with lines that wrap isn't read as a table", async (_, left, right) => {
  const rows = left.map((text, at) => [text, right[at] ?? ""]);
  expect((await linesOf(...cellsOf(rows, [10, 150], 0, 5)))?.join("\n")).not.toContain(" | ");
});

test("drawn checkboxes are read with their ticks, but not boxes for single digits", async () => {
  const box = (x: number) => `${x} 98 10 10 re S`;
  const tick = "30 98 m 40 108 l S 30 108 m 40 98 l S";
  expect(await linesOf(box(30), tick, put("Invoice", 42, 100), box(90), put("Receipt", 102, 100))).toEqual([
    "☒ Invoice   ☐ Receipt",
  ]);
  expect(await linesOf(box(30), put("7", 32, 100), box(40), put("Receipt", 52, 100))).toEqual(["7   Receipt"]);
});

test("drawn checkboxes in a separate column are read, even if their labels are far away", async () => {
  const rows = ["Power of attorney", "Board resolution", "Bond of the bank"];
  const told = await linesOf(
    ...rows.flatMap((text, at) => [`30 ${158 - at * 20} 10 10 re S`, put(text, 70, 160 - at * 20)]),
    "30 138 m 40 148 l S 30 148 m 40 138 l S",
  );
  expect(told?.map((line) => line.trim().replace(/ +/g, " "))).toEqual(
    rows.map((text, at) => `${at === 1 ? "☒" : "☐"} ${text}`),
  );
});

test("round checkboxes and radio buttons of a printed web form are read, but not icons and bullets", async () => {
  const round = (x: number, y: number, radius: number) => {
    const corners = Array.from({ length: 12 }, (_, at) => (at * Math.PI) / 6).map(
      (angle) => `${x + radius * Math.cos(angle)} ${y + radius * Math.sin(angle)}`,
    );
    return `${corners.join(" l ").replace(" l", " m")} h`;
  };
  const tick = "32 143 m 34 141 l 38 146 l S";
  const [box, icon] = [round(35, 143, 5), round(35, 63, 5)];
  expect(
    await linesOf(
      ...[`${box} f`, tick, put("I agree", 44, 140)],
      ...[`${round(35, 123, 5)} S`, `${round(35, 123, 3)} f`, put("Fixed fee", 44, 120)],
      ...[`${round(35, 103, 5)} f`, `${round(35, 103, 4.8)} S`, put("Hourly rate", 44, 100)],
      ...[`${round(35, 83, 3)} S`, put("Bullet", 44, 80, 14)],
      ...[`${icon} S`, "35 66 m 35 63 l 37 63 l S", put("Opening hours", 44, 60)],
    ),
  ).toEqual(["☒ I agree", "☒ Fixed fee", "☐ Hourly rate", "Bullet", "Opening hours"]);
  expect(await linesOf(`${icon} S`, put("Revenue", 44, 60))).toEqual(["Revenue"]);
});

test("a date that wraps in a narrow cell is joined, also beside a text that wraps", async () => {
  const rules = [40, 70].map((y) => `10 ${y} m 250 ${y} l S`);
  const sides = [10, 60, 190, 250].map((x) => `${x} 40 m ${x} 70 l S`);
  const date = [put("2026-09-", 12, 58), put("08", 12, 46)];
  const text = [put("Transfer to Marsh, invoice", 62, 58), put("00000179", 62, 46)];
  expect(await linesOf(...rules, ...sides, ...date, ...text, put("7,451.99", 200, 58))).toEqual([
    "2026-09-08 | Transfer to Marsh, invoice 00000179 | 7,451.99",
  ]);
});

test("if cells are as close as words, the next lines of a cell don't join its neighbour", async () => {
  const row = (y: number, ...cells: readonly string[]) =>
    cells.map((cell, at) => put(cell, [10, 66, 102, 155, 187][at] ?? 0, y));
  expect(
    await linesOf(
      ...row(180, "刘洋", "迟延履", "495032.70", "确认", "某某财产保险股份有限"),
      ...[put("行金", 66, 168), put("公司深圳分公司", 187, 168)],
      ...row(150, "王建国", "诉讼费", "285276.66", "待核", "陈晓红"),
    ),
  ).toEqual([
    expect.stringMatching(/^刘洋 +迟延履 495032.70 确认 +某某财产保险股份有限$/),
    expect.stringMatching(/^ +行金 +公司深圳分公司$/),
    expect.stringMatching(/^王建国 +诉讼费 285276.66 待核 +陈晓红$/),
  ]);
});

test("underlined words below each other aren't read as a table, even if their lines are drawn in pieces", async () => {
  const lines = ["11", "16", "25", "28"].flatMap((day, at) => {
    const y = 180 - at * 20;
    const pieces = [
      [100, 111],
      [111, 121],
      [121, 132],
      [132, 142],
    ];
    return [
      ...[
        put(`第${at + 1}条甲方应于`, 35, y),
        put("11", 100, y),
        put("月", 111, y),
        put(day, 121, y),
        put("日", 132, y),
      ],
      ...[put("前支付全部费用。", 142, y), ...pieces.map(([from, to]) => `${from} ${y - 1.5} m ${to} ${y - 1.5} l S`)],
    ];
  });
  const told = await linesOf(...lines);
  expect(told?.map((line) => line.replace(/ /g, ""))).toEqual(
    ["11", "16", "25", "28"].map((day, at) => `第${at + 1}条甲方应于11月${day}日前支付全部费用。`),
  );
});

test("a table with centred cells and no lines between its rows keeps the numbers of a row together", async () => {
  const rules = [20, 150, 170].map((y) => `10 ${y} m 250 ${y} l S`);
  const sides = [10, 130, 180, 250].map((x) => `${x} 20 m ${x} 170 l S`);
  const rows = [
    ["Consulting fee, second", "instalment of the year", "1,801.75", "59"],
    ["Deposit", "", "336.19", "60"],
    ["Travel to the court of", "appeal and back", "1,474.26", "163"],
    ["Manual", "", "564.48", "275"],
  ].flatMap(([name = "", rest = "", amount = "", count = ""], at) => {
    const y = 134 - at * 30;
    const texts = rest ? [put(name, 12, y + 6), put(rest, 12, y - 6)] : [put(name, 12, y)];
    return [...texts, put(amount, 135, y), put(count, 200, y)];
  });
  const told = await linesOf(
    ...rules,
    put("\\(A\\)", 90, 104),
    ...sides,
    ...[put("Item", 12, 157), put("Sum", 135, 157)],
    put("Count", 200, 157),
    ...rows,
  );
  for (const figures of ["1,801.75 | 59", "336.19 | 60", "1,474.26 | 163", "Manual | 564.48 | 275"])
    expect(told?.filter((line) => line.endsWith(figures))).toHaveLength(1);
});

test.each([
  ["below joined headings", 154.5, []],
  [
    "beside a ruling line, however near it is",
    153,
    [
      ...[8, 100, 151.5, 260].map((x) => `${x} 15 m ${x} 178 l S`),
      ...[15, 160, 178].map((y) => `8 ${y} m 260 ${y} l S`),
    ],
  ],
])("a right-aligned amount is separate from the text right after it, %s", async (_, left, rules) => {
  const rows = [
    ["1", "1,044,745.30", ["恒隆广场南京西路", "办公楼二座"]],
    ["2", "577,907.86", ["滇池云计算"]],
    ["3", "343,570.16", ["昆明远山生物制药", "有限公司"]],
    ["4", "259,960.26", ["王维"]],
  ] as const;
  const cells = rows.flatMap(([number, amount, address], row) => {
    const y = 130 - row * 32;
    const width = amount.replace(/[,.]/g, "").length * 5.56 + amount.replace(/\d/g, "").length * 2.78;
    return [
      ...[put(number, 10, y), put(amount, 150 - width, y)],
      ...address.map((line, at) => put(line, left, y + (address.length - 1 - at) * 12)),
    ];
  });
  const told = await linesOf(put("No.", 10, 165), put("金额", 130, 165), put("地址", left, 165), ...cells, ...rules);
  expect(told).toEqual([
    "No. | 金额 | 地址",
    "1 | 1,044,745.30 | 恒隆广场南京西路办公楼二座",
    "2 | 577,907.86 | 滇池云计算",
    "3 | 343,570.16 | 昆明远山生物制药有限公司",
    "4 | 259,960.26 | 王维",
  ]);
});

test.each([
  ["wraps", [put("Standing order to Bailiffs", 10, 166), put("and Sons, matter 40771", 10, 154)]],
  ["has narrow letters", [`BT 70 Tz /F 10 Tf 10 166 Td (Standing order to Bailiffs and Sons) Tj ET`]],
])("an amount beside an empty cell stays below its heading if the text before it %s", async (_, details) => {
  const lines = await linesOf(
    ...[put("Details", 10, 180), put("Out", 150, 180), put("In", 210, 180), put("Balance", 260, 180)],
    ...[...details, put("841.76", 150, 166), put("158.24", 260, 166)],
    ...[put("Card payment", 10, 140), put("95.00", 210, 140), put("253.24", 260, 140)],
  );
  const [heading = "", wrapped = ""] = lines ?? [];
  // In a table, cells have separators between them. Other texts keep their position on the page.
  const placeOf = (line: string, text: string) =>
    line.includes(" | ") ? line.split(" | ").indexOf(text) : line.indexOf(text);
  expect([placeOf(wrapped, "841.76"), placeOf(wrapped, "158.24")]).toEqual([
    placeOf(heading, "Out"),
    placeOf(heading, "Balance"),
  ]);
});

test("the items of an invoice stay separate if its headings and names wrap", async () => {
  const rules = [40, 150].map((y) => `10 ${y} m 250 ${y} l S`);
  const sides = [10, 90, 130, 190, 250].map((x) => `${x} 40 m ${x} 150 l S`);
  const column = (x: number, ...texts: readonly string[]) =>
    texts.map((text, at) => put(text, x, [135, 111, 87][at] ?? 63));
  expect(
    await linesOf(
      ...[...rules, ...sides, ...column(12, "Item", "Laser printer for", "Service")],
      ...[put("the archive", 12, 99), put("kind", 92, 123)],
      ...[...column(92, "Model /", "M404"), ...column(132, "Price", "1946.90", "943.40")],
      ...column(192, "Tax", "759.29", "56.60"),
    ),
  ).toEqual([
    "Item | Model / kind | Price | Tax",
    "Laser printer for the archive | M404 | 1946.90 | 759.29",
    "Service |  | 943.40 | 56.60",
  ]);
});

test("a number beside a larger text isn't read as a superscript", async () => {
  expect(await linesOf(put("第", 10, 100), put("2", 20, 100), put("期", 25.6, 100), put("标题", 120, 96, 14))).toEqual([
    expect.stringMatching(/^第2期 +标题$/),
  ]);
});

test("a vertical heading of single characters is read as one word, beside the first line", async () => {
  const rules = [40, 120].map((y) => `10 ${y} m 210 ${y} l S`);
  const sides = [10, 30, 210].map((x) => `${x} 40 m ${x} 120 l S`);
  const heading = [..."购买方"].map((letter, at) => put(letter, 15, 104 - at * 16));
  expect(await linesOf(...rules, ...sides, ...heading, put("Name: A", 40, 95), put("Tax: 9132", 40, 70))).toEqual([
    "购买方 | Name: A",
    "Tax: 9132",
  ]);
});

test("rotated and vertical headings stay above their columns", async () => {
  const [sides, levels] = [
    [10, 90, 130, 170, 210],
    [20, 40, 60, 140],
  ];
  const rules = [...levels.map((y) => `10 ${y} m 210 ${y} l S`), ...sides.map((x) => `${x} 20 m ${x} 140 l S`)];
  const sideways = (text: string, x: number, y: number, sign = 1) =>
    `BT /F 10 Tf 0 ${sign} ${-sign} 0 ${x} ${y} Tm (${text}) Tj ET`;
  const downwards = (text: string, x: number, y: number) => [...text].map((letter, at) => put(letter, x, y - at * 14));
  const figures = ["Travel and hotels", "120", "75", "31"].map((text, at) => put(text, (sides[at] ?? 0) + 2, 46));
  const others = ["Rent", "900", "", "850"].map((text, at) => put(text, (sides[at] ?? 0) + 2, 26));
  const headings = [put("Item", 12, 66), sideways("January", 104, 66), sideways("2026", 116, 66)];
  expect(
    await linesOf(
      ...rules,
      ...headings,
      sideways("12", 145, 128, -1),
      ...downwards("月预算", 144, 106),
      ...downwards("实际数", 184, 120),
      ...figures,
      ...others,
    ),
  ).toEqual(["Item | January 2026 | 12月预算 | 实际数", "Travel and hotels | 120 | 75 | 31", "Rent | 900 |  | 850"]);
});

test("between ruling lines, the lines of a cell are joined, unless they are separate rows of a list", async () => {
  const rules = [20, 60, 100, 130].map((y) => `10 ${y} m 210 ${y} l S`);
  const sides = [10, 110, 160, 210].map((x) => `${x} 20 m ${x} 130 l S`);
  expect(
    await linesOf(
      ...rules,
      ...sides,
      put("Item", 12, 110),
      put("Count", 112, 110),
      put("Price", 162, 110),
      put("An adjustable chair", 12, 88),
      put("with wheels", 12, 74),
      put("8", 112, 81),
      put("1299", 162, 81),
      put("Paper", 12, 46),
      put("Toner", 12, 32),
      put("12", 112, 46),
      put("40", 112, 32),
      put("25.50", 162, 46),
      put("318.75", 162, 32),
    ),
  ).toEqual([
    "Item | Count | Price",
    "An adjustable chair with wheels | 8 | 1299",
    "Paper | 12 | 25.50",
    "Toner | 40 | 318.75",
  ]);
});

test("between ruling lines, an amount that wraps is joined, and clauses in neighbouring cells aren't mixed", async () => {
  const rules = [20, 80, 140].map((y) => `10 ${y} m 210 ${y} l S`);
  const sides = [10, 150, 210].map((x) => `${x} 20 m ${x} 140 l S`);
  const price = [
    put("最后一期的尾款在验收之后", 14, 120),
    put("支付", 14, 106),
    put("46,250,00", 158, 120),
    put("0.00", 181, 106),
  ];
  const left = [put("1.1 甲方应当在验收之后支", 14, 66), put("付。", 14, 52), put("1.2 乙方开票。", 14, 38)];
  const right = [put("保密", 154, 66), put("通知", 154, 52)];
  expect(await linesOf(...rules, ...sides, ...price, ...left, ...right)).toEqual([
    "最后一期的尾款在验收之后支付 | 46,250,000.00",
    "1.1 甲方应当在验收之后支付。 ↵ 1.2 乙方开票。 | 保密 ↵ 通知",
  ]);
});

test("codes, times and dates that wrap in narrow cells are joined, but not a list of codes", async () => {
  const rules = [20, 60, 100, 140].map((y) => `10 ${y} m 230 ${y} l S`);
  const sides = [10, 55, 130, 180, 230].map((x) => `${x} 20 m ${x} 140 l S`);
  const rows = [
    [put("04:11:5", 14, 124), put("5", 14, 110), put("SCB13-2500/1", 59, 124), put("0", 59, 110)],
    [put("19:44:0", 14, 84), put("2", 14, 70), put("SCB13-2500/1", 59, 84), put("SCB10-1250/2", 59, 70)],
    [put("2026-04-", 14, 44), put("02", 14, 30), put("Type 2 surge", 59, 44), put("arrester", 59, 30)],
  ];
  const centred = [117, 77, 37].flatMap((y, row) => [put("货款", 134, y), put(`${row + 1},205.30`, 184, y)]);
  expect(await linesOf(...rules, ...sides, ...rows.flat(), ...centred)).toEqual([
    "04:11:55 | SCB13-2500/10 | 货款 | 1,205.30",
    "19:44:02 | SCB13-2500/1 SCB10-1250/2 | 货款 | 2,205.30",
    "2026-04-02 | Type 2 surge arrester | 货款 | 3,205.30",
  ]);
});

test("sizes and bracketed numbers that wrap in narrow cells are joined", async () => {
  const rules = [20, 60, 100].map((y) => `10 ${y} m 151 ${y} l S`);
  const sides = [10, 72, 151].map((x) => `${x} 20 m ${x} 100 l S`);
  const torn = [put("1400*700*7", 14, 84), put("50mm", 14, 70), put("105678901234", 76, 84), put("5\\)", 76, 70)];
  const cut = [put("1400*700*", 14, 44), put("1750mm", 14, 30), put("105678901234", 76, 44), put("5\\) Fee", 76, 30)];
  expect(await linesOf(...rules, ...sides, ...torn, ...cut)).toEqual([
    "1400*700*750mm | 1056789012345)",
    "1400*700*1750mm | 105678901234 5) Fee",
  ]);
  const window = [put("三号楼窗（", 14, 84), put("1.4m*0.7m", 14, 70), put("Fee", 76, 84)];
  expect(await linesOf(...rules.slice(1), ...sides, ...window)).toEqual(["三号楼窗（1.4m*0.7m | Fee"]);
});

test("if other lines of the file end with a space, one without it is joined with the next without a space", async () => {
  const rules = [20, 60, 100].map((y) => `10 ${y} m 140 ${y} l S`);
  const sides = [10, 90, 140].map((x) => `${x} 20 m ${x} 100 l S`);
  const cable = [put("YJV22-8.7/15k", 14, 84), put("V-3x240", 14, 70), put("within 30 ", 94, 84), put("days", 94, 70)];
  const board = [put("YJV22-8.7/35k ", 14, 44), put("V-3x95", 14, 30), put("paid", 94, 44)];
  expect(await linesOf(...rules, ...sides, ...cable, ...board)).toEqual([
    "YJV22-8.7/15kV-3x240 | within 30 days",
    "YJV22-8.7/35k V-3x95 | paid",
  ]);
});

test("a code that wraps at its hyphen is joined, also if it is drawn in pieces, and so is a mail address", async () => {
  const rules = [
    ...[5, 72, 150].map((x) => `${x} 60 m ${x} 180 l S`),
    ...[60, 100, 180].map((y) => `5 ${y} m 150 ${y} l S`),
  ];
  const code = [put("Cabinet XH-", 10, 168), put("6", 10, 155), put("830B/2", 15.56, 155), put("12", 80, 168)];
  const mail = [put("li@harbour.co", 10, 88), put("m", 10, 75), put("13", 80, 88)];
  expect(await linesOf(...rules, ...code, ...mail)).toEqual(["Cabinet XH-6830B/2 | 12", "li@harbour.com | 13"]);
});

test("if each cell is drawn as a whole, rows are recognised without ruling lines, even if all cells wrap", async () => {
  const headings = [put("Client", 10, 180), put("Balance", 64, 180), put("State", 140, 180)];
  const row = (y: number, name: string, rest: string, amount: string, end: string, state: string) => [
    ...[put(name, 10, y), put(rest, 10, y - 12), put(amount, 64, y), put(end, 64, y - 12), put(state, 140, y - 6)],
  ];
  const rows = [
    ...row(160, "Harbour", "Crane", "919,988,805.", "88", "late"),
    ...row(130, "Northern", "Mills", "54,628,774.5", "5", "paid"),
    ...row(100, "Eastern", "Docks", "78,154,203.1", "7", "open"),
  ];
  expect(await linesOf(...headings, ...rows)).toEqual([
    "Client | Balance | State",
    "Harbour Crane | 919,988,805.88 | late",
    "Northern Mills | 54,628,774.55 | paid",
    "Eastern Docks | 78,154,203.17 | open",
  ]);
});

test("long cells of a list stay in their rows, also if texts with dates in several fonts stand above it", async () => {
  const date = (y: number) => [put("2026", 200, y), put("年", 225, y), put("5", 238, y), put("月", 246, y)];
  const titles = [
    ...[put("华澜公司诉中泽公司买卖合同纠纷", 10, 194), ...date(194)],
    ...[put("苏州正衡律师事务所丁晓岚律师", 10, 182), ...date(182)],
  ];
  const headings = [put("序号", 10, 170), put("问题", 50, 170), put("等级", 200, 170), put("建议", 240, 170)];
  const issue = ["社会保险按最低基数缴纳，经测", "算补缴金额约三百万元，另加每", "日万分之五的滞纳金。"];
  const advice = ["建议交割前由创始股东书面承", "诺承担，并自交割价款中预留", "十三个月。"];
  const rows = [1, 2, 3, 4].flatMap((number, at) => [
    put(String(number), 10, 158 - at * 36),
    ...issue.map((line, below) => put(line, 50, 158 - at * 36 - below * 12)),
    put("高", 200, 158 - at * 36),
    ...advice.map((line, below) => put(line, 240, 158 - at * 36 - below * 12)),
  ]);
  expect((await linesOf(...titles, ...headings, ...rows))?.slice(2)).toEqual([
    "序号 | 问题 | 等级 | 建议",
    ...[1, 2, 3, 4].map((number) => `${number} | ${issue.join("")} | 高 | ${advice.join("")}`),
  ]);
});

test("a narrow space between a clause's number and its heading is kept", async () => {
  const number = [put("第", 10, 160), put("1", 20, 160), put("条", 25.6, 160)];
  expect(await linesOf(...number, put("价款调整", 38.9, 160))).toEqual(["第1条 价款调整"]);
});

test("a sentence has no gap at a word that happens to begin above a column", async () => {
  const told = await linesOf(
    ...[
      put("14.2", 10, 160),
      put("逾期返还房屋的，按日租金的", 40, 160),
      put("6", 172, 160),
      put("倍支付占用费。", 180, 160),
    ],
    ...[put("出租方", 10, 142), put("承租方", 180.2, 142), put("丁晓岚", 10, 128), put("陈思雨", 180.2, 128)],
  );
  expect(told?.[0]).toMatch(/^14\.2 +逾期返还房屋的，按日租金的 6 倍支付占用费。$/);
  expect(told?.[1]).toMatch(/^出租方 {5,}承租方$/);
});

test("an amount that is alone in its row doesn't join the row above", async () => {
  const row = (y: number, name: string, words: string, rest: string, amount: string) =>
    [put(name, 10, y), put(words, 60, y), put(rest, 60, y - 12), amount && put(amount, 230, y)].filter(Boolean);
  const told = await linesOf(
    ...[put("Part", 10, 180), put("Work", 60, 180), put("Amount", 230, 180)],
    ...row(166, "Roof", "Tiles and gutters for the north wing,", "scaffolding included", ""),
    put("12,400.00", 230, 138),
    ...row(124, "Walls", "Paint for all the rooms of the first", "floor and of the stairs", "8,300.00"),
    ...row(96, "Doors", "Oak doors with their frames, handles", "and locks for the house", "9,900.00"),
  );
  const isNamed = (line: string) => /12,400/.test(line) && /\p{L}/u.test(line);
  expect(told?.filter((line) => /12,400/.test(line))).toHaveLength(1);
  expect(told?.filter(isNamed)).toEqual([]);
});

test("rows that wrap are joined, also below the end of a row from the previous page", async () => {
  const row = (y: number, [clause = "", rest = "", advice = "", more = "", amount = "", end = ""]: string[]) => [
    ...[put(clause, 10, y), put(rest, 10, y - 12), put(advice, 64, y), put(more, 64, y - 12)],
    ...[put(amount, 140, y), put(end, 140, y - 12)],
  ];
  const headings = [put("Clause", 10, 186), put("Advice", 64, 186), put("Amount", 140, 186)];
  const told = await linesOf(
    ...[...headings, put("by June", 64, 170)],
    ...row(152, ["Rent", "12.1", "Ask for", "a cap", "919,988,805.", "88"]),
    ...row(124, ["Costs", "12.2", "Strike", "it out", "54,628,774.5", "5"]),
    ...row(96, ["Heirs", "12.3", "Name", "them", "78,154,203.1", "7"]),
  );
  expect(told?.slice(-3)).toEqual([
    "Rent 12.1 | Ask for a cap | 919,988,805.88",
    "Costs 12.2 | Strike it out | 54,628,774.55",
    "Heirs 12.3 | Name them | 78,154,203.17",
  ]);
});

test("a row that continues on the next page is joined without ruling lines, even if its first column doesn't wrap", async () => {
  const row = (y: number, name: string, amount: string, rest: string) => [
    ...[put(name, 10, y), put(amount, 64, y), put(rest, 64, y - 12)],
    ...[put("Delivered", 140, y), put("in May", 140, y - 12)],
  ];
  const first = [
    ...row(180, "Alpha", "919,988,805.", "88"),
    ...row(152, "Beta", "54,628,774.5", "5"),
    ...row(124, "Gamma", "78,154,203.1", "7"),
    ...[put("Delta", 10, 96), put("12,407,331.", 64, 96), put("Delivered", 140, 96)],
  ];
  const next = [
    ...[put("64", 64, 180), put("in June", 140, 180)],
    ...row(160, "Epsilon", "66,020,118.", "09"),
    ...row(132, "Zeta", "31,775,246.8", "3"),
  ];
  const text = await pdfText(pdfOf([first.join("\n"), next.join("\n")]));
  expect(text?.split("\n")).toEqual([
    "## Page 1",
    "Alpha | 919,988,805.88 | Delivered in May",
    "Beta | 54,628,774.55 | Delivered in May",
    "Gamma | 78,154,203.17 | Delivered in May",
    "Delta | 12,407,331.64 | Delivered in June",
    "",
    "## Page 2",
    "Epsilon | 66,020,118.09 | Delivered in May",
    "Zeta | 31,775,246.83 | Delivered in May",
  ]);
});

test("a list without ruling lines is read by rows on each page, even if a page has only a few of them", async () => {
  const page = (rows: readonly (readonly string[])[], ...below: readonly string[]) =>
    [...cellsOf(rows, [10, 40, 200], 0, 0), ...below].join("\n");
  const names = ["No.", "Issue", "Advice"];
  const first = [
    names,
    ["1", "The lease of the hall\nends in June", "Ask for a\nnew one"],
    ["2", "No permit for trucks", "Apply for it\nby May"],
    ["3", "Dust in the whole", "Have the"],
  ];
  const second = [names, ["", "", "air tested"], ["4", "Noise at night", "None"]];
  const text = await pdfText(
    pdfOf([
      page(first, put("Page 1 of 3", 170, 20)),
      page(second, put("Page 2 of 3", 170, 20)),
      page([["5", "The roof leaks\nin winter", "Mend it"]], put("2 April 2026", 230, 138), put("Page 3 of 3", 170, 20)),
    ]),
  );
  expect(text?.split("\n").filter((line) => line && !/Page \d/.test(line))).toEqual([
    "No. | Issue | Advice",
    "1 | The lease of the hall ends in June | Ask for a new one",
    "2 | No permit for trucks | Apply for it by May",
    "3 | Dust in the whole | Have the air tested",
    "No. | Issue | Advice",
    "4 | Noise at night | None",
    "5 | The roof leaks in winter | Mend it",
    "2 April 2026",
  ]);
});

test.each([
  {
    where: "in the first column, also above the last row",
    xs: [10, 140, 200],
    pages: [
      [
        ["Issue", "Due", "Risk"],
        ["The landlord owes us\n14,200 yuan of rent", "May", "low"],
        ["No permit", "June", "high"],
        ["The supplier owes us", "July", "low"],
      ],
      [
        ["Issue", "Due", "Risk"],
        ["88,120 yuan", "", ""],
        ["The builder owes us a\nnew roof", "April", "high"],
        ["The insurer owes us", "March", "low"],
      ],
      [
        ["31,007 yuan", "", ""],
        ["The bank wants a seal\nand a form", "August", "low"],
      ],
    ],
    told: [
      "Issue | Due | Risk",
      "The landlord owes us 14,200 yuan of rent | May | low",
      "No permit | June | high",
      "The supplier owes us 88,120 yuan | July | low",
      "Issue | Due | Risk",
      "The builder owes us a new roof | April | high",
      "The insurer owes us 31,007 yuan | March | low",
      "The bank wants a seal and a form | August | low",
    ],
  },
  {
    where: "in the last column, the only one that wraps, above an empty cell",
    xs: [10, 40, 110],
    pages: [
      [
        ["No.", "Amount", "Advice"],
        ["1", "5,913.00", "Deduct from the price\n14,200 yuan"],
        ["2", "8,049.00", ""],
        ["3", "2,136.00", "Ask for a new lease\nby the end of May"],
        ["4", "7,224.00", "Deduct from the price"],
      ],
      [
        ["", "", "88,120 yuan"],
        ["5", "4,588.00", ""],
        ["6", "3,161.00", "Ask the owner for the\npermit"],
        ["7", "5,372.00", "Have the roof mended\nbefore winter"],
      ],
    ],
    told: [
      "No. | Amount | Advice",
      "1 | 5,913.00 | Deduct from the price 14,200 yuan",
      "2 | 8,049.00",
      "3 | 2,136.00 | Ask for a new lease by the end of May",
      "4 | 7,224.00 | Deduct from the price 88,120 yuan",
      "5 | 4,588.00",
      "6 | 3,161.00 | Ask the owner for the permit",
      "7 | 5,372.00 | Have the roof mended before winter",
    ],
  },
  {
    where: "at the height of a number in a sentence on the page before",
    xs: [10, 40, 170],
    above: [put("甲方应在", 10, 180), put("25", 53, 180), put("日内支付", 67, 180)],
    pages: [
      [
        [""],
        [""],
        ["No.", "Issue", "File"],
        ["1", "The lease of the hall\nends in June", "Lease\n965811"],
        ["2", "No permit for trucks", "Permit\n552997"],
        ["3", "None", "Permit"],
      ],
      [
        ["", "", "938044"],
        ["4", "The roof of the hall\nleaks in winter", "Repair\n184751"],
        ["5", "Noise at night", "Permit\n974698"],
        ["6", "Dust in the whole hall", "Repair\n789979"],
      ],
    ],
    told: [
      "甲方应在 25 日内支付",
      "No. | Issue | File",
      "1 | The lease of the hall ends in June | Lease 965811",
      "2 | No permit for trucks | Permit 552997",
      "3 | None | Permit 938044",
      "4 | The roof of the hall leaks in winter | Repair 184751",
      "5 | Noise at night | Permit 974698",
      "6 | Dust in the whole hall | Repair 789979",
    ],
  },
])("the end of a row from the previous page doesn't join the next row: $where", async ({ xs, above, pages, told }) => {
  const contents = pages.map((rows, at) => [...(at === 0 ? (above ?? []) : []), ...cellsOf(rows, xs, 0, 0)].join("\n"));
  const text = await pdfText(pdfOf(contents));
  expect(text?.split("\n").filter((line) => line && !line.startsWith("##"))).toEqual(told);
});

test("text in a column that is often empty stays in its row, also if cells don't end with punctuation", async () => {
  const issue = [
    "社保按最低基数缴纳，经测",
    "算，须补缴约三百万元，另",
    "加滞纳金，公司未计提，审",
    "计师也未提示，须核实",
  ].join("\n");
  const advice = [
    "由原股东承担，并在交割价",
    "款中预留，期限十三个月，",
    "届满后无争议的，退还原股",
    "东，利息按存款利率计算",
  ].join("\n");
  const rows = [
    ["1", issue, ""],
    ["2", "无消防验收", "限期办理"],
    ["3", issue, advice],
    ["4", "无环评批复", ""],
  ];
  const told = rows.map((row) => row.join(" | ").replace(/\n/g, "").replace(/ \| $/, ""));
  expect(await linesOf(...cellsOf(rows, [10, 40, 220], 0, 0))).toEqual(told);
});

test("a row with an empty last cell doesn't join the next one, even without a line or space between them", async () => {
  const rows = [
    ["Task", "Remarks"],
    ["Order the report", ""],
    ["Repair the fire doors on\nevery floor", "Tell the tenants in time"],
    ["Clean the hall", ""],
    ["Move the archive", "Before winter"],
    ["Inspect the heating and the\nroof of the store", "At the expense of the\nlandlord"],
  ];
  const told = rows.map((row) => row.join(" | ").replace(/\n/g, " ").replace(/ \| $/, ""));
  expect(await linesOf(...cellsOf(rows, [10, 160], 0, 0))).toEqual(told);
});

test("the first row of a page is complete if its cells are bottom-aligned", async () => {
  const row = (y: number, number: string, amount: string) => [put(number, 10, y), put(amount, 60, y)];
  const texts = [
    ...[put("The licence ends, and a", 140, 180), put("new one costs 2,357,180", 140, 168)],
    ...[put("paid by the seller", 140, 156), put("The landlord agrees to", 140, 136), put("the sale", 140, 124)],
  ];
  const rows = [...row(156, "26", "71,464.00"), ...row(124, "27", "32,515.00"), ...row(110, "28", "92,036.00")];
  expect(await linesOf(...rows, ...texts)).toEqual([
    "26 | 71,464.00 | The licence ends, and a new one costs 2,357,180 paid by the seller",
    "27 | 32,515.00 | The landlord agrees to the sale",
    "28 | 92,036.00",
  ]);
});

test("clauses in two languages are read beside each other, also if they differ in height and are close", async () => {
  const clause = (at: number, y: number, words: readonly string[], translated: readonly string[]) => [
    ...words.map((line, below) => put(line, 10, y - below * 12)),
    ...translated.map((line, below) => put(line, 173, y - 6 - below * 12)),
    put(`${at}.`, 380, -20),
  ];
  const [words, translated] = [
    ["买方应当在收到发票之后按时支付", "全部货款，迟延付款的应当按日计", "息。"],
    ["The buyer pays the whole price upon receipt", "of the invoice, and interest if late."],
  ];
  const clauses = [0, 1, 2, 3].flatMap((at) => clause(at, 180 - at * 42, words, translated));
  const told = `${words.join("")} | ${translated.join(" ")}`;
  expect((await linesOf(put("Agreement 协议", 150, 194, 8), ...clauses))?.filter((line) => line.includes("|"))).toEqual(
    [0, 1, 2, 3].map(() => told),
  );
});

test("clauses with numbers on several levels aren't read as a table", async () => {
  const clauses = [
    ["1.1", 10, 44.5, "本合同所称关联方，是指直接或间接控制一方、受其控制或与其共同受控的任何实体。"],
    ["1.1.1", 23, 55, "任何一方可提前书面通知对方解除合同，并支付违约金人民币五百万元。"],
    ["1.1.2", 23, 55, "停产故障应在九小时内响应，其他故障应在三十八日内排除。"],
    ["1.1.3", 23, 55, "合同总价为人民币四百万元（含税，税率百分之十三）。"],
  ] as const;
  const told = await linesOf(
    ...clauses.flatMap(([number, x, start, words], at) => [
      put(number, x, 180 - at * 14, 8),
      put(words, start, 180 - at * 14, 8),
    ]),
  );
  expect(told?.map((line) => line.replace(/ +/g, ""))).toEqual(clauses.map(([number, , , words]) => number + words));
});

test("several pages that are printed on one sheet are read one after the other, also if all lines are short", async () => {
  const page = (x: number, y: number, name: string) =>
    Array.from({ length: 12 }, (_, at) =>
      put(`${name}${at + 1}. Did you ${at % 2 ? "pay" : "sign the contract"}?`, x, y - at * 12),
    );
  const content = [page(10, 380, "A"), page(210, 380, "B"), page(10, 180, "C"), page(210, 180, "D")].flat();
  const text = await pdfText(pdfOf([{ content: content.join("\n"), more: "/MediaBox[0 0 400 400]" }]));
  expect(text?.match(/[A-D]\d+(?=\.)/g)).toEqual(
    ["A", "B", "C", "D"].flatMap((name) => Array.from({ length: 12 }, (_, at) => `${name}${at + 1}`)),
  );
});

test("an amount that wraps in a sentence is joined, but one at a row's end isn't with the next row's number", async () => {
  const sentence = [
    ...[put("The tenant pays a deposit of", 10, 180), put("9,140,244.5", 140, 180)],
    ...[put("2 euros, and 1,205.50 of rent a month.", 10, 168)],
  ];
  expect(await linesOf(...sentence)).toEqual([
    "The tenant pays a deposit of 9,140,244.52",
    "euros, and 1,205.50 of rent a month.",
  ]);
  const rows = [
    ...[put("1", 10, 180), put("Steel at 1,205.50", 30, 180), put("1,140.5", 180, 180)],
    ...[put("2", 10, 168), put("Copper at 8,310.25", 30, 168), put("2,260.5", 180, 168)],
  ];
  expect((await linesOf(...rows))?.map((line) => line.trim().split(/ {2,}/).at(-1))).toEqual(["1,140.5", "2,260.5"]);
});

test("no-break spaces in blanks of clauses aren't read as gaps between columns", async () => {
  const clauses = [71257, 95988, 25820, 55455, 62707].map(
    (amount) => [`The borrower, its heirs: ${amount}`, "euros, payable in May, with interest;"] as const,
  );
  const drawn = clauses.map(
    ([start, rest], at) => `BT /F 10 Tf 10 ${180 - 14 * at} Td (${start}\\240\\240\\240) Tj /F 10 Tf (${rest}) Tj ET`,
  );
  expect(await linesOf(...drawn)).toEqual(clauses.map((clause) => clause.join(" ")));
});

test("a word that wraps in a cell is joined if it occurs elsewhere, and a number if its line was full", async () => {
  const rules = [20, 60, 100, 140].map((y) => `10 ${y} m 139 ${y} l S`);
  const sides = [10, 95, 139].map((x) => `${x} 20 m ${x} 140 l S`);
  const rows = [
    [put("Main switchboar", 14, 124), put("d with busbar", 14, 110), put("748884", 99, 124), put("961825", 99, 110)],
    [put("Supply: 8.7/15k", 14, 84), put("V-3x240", 14, 70), put("27713", 99, 84)],
    [put("Pump", 14, 44), put("Valve", 14, 30), put("27713", 99, 44), put("93359", 99, 30)],
  ];
  const known = put("The switchboard and the cable 8.7/15kV-3x240", 10, 170);
  expect(await linesOf(known, ...rules, ...sides, ...rows.flat())).toEqual([
    "The switchboard and the cable 8.7/15kV-3x240",
    "Main switchboard with busbar | 748884961825",
    "Supply: 8.7/15kV-3x240 | 27713",
    "Pump | 27713",
    "Valve | 93359",
  ]);
});

test("a long number in a text is only joined with the digits in the next line if its line was full", async () => {
  const rules = [20, 60, 100].map((y) => `10 ${y} m 180 ${y} l S`);
  const sides = [10, 105, 180].map((x) => `${x} 20 m ${x} 100 l S`);
  const full = [put("账号", 14, 84), put("622202130401", 34, 84), put("2345678", 14, 70), put("昆明支行", 52.9, 70)];
  const short = [put("账号", 14, 44), put("62220213", 34, 44), put("2345678", 14, 30), put("昆明支行", 52.9, 30)];
  expect(await linesOf(...rules, ...sides, ...full, ...short, put("Fee", 109, 84), put("Rent", 109, 44))).toEqual([
    "账号6222021304012345678昆明支行 | Fee",
    "账号62220213 2345678昆明支行 | Rent",
  ]);
});

test("account and identity numbers that wrap in narrow cells are joined, and stay in their rows", async () => {
  const rules = [10, 50, 90, 130].map((y) => `10 ${y} m 300 ${y} l S`);
  const sides = [10, 54, 124, 194, 300].map((x) => `${x} 10 m ${x} 130 l S`);
  const rows = [
    ["欧阳明", "月", "33022619791", "1083417", "6217 0015", "4000 923", "1,205,330.00"],
    ["诸葛婉", "如", "31010419860", "227452X", "44050177853", "60000128891", "860,000.00"],
    ["发票甲", "发票乙", "26332000017", "26332000018", "12000", "800", "43,000.00"],
  ].map((texts, row) =>
    texts.map((text, at) => put(text, [14, 58, 128, 198][at >> 1] ?? 0, 116 - row * 40 - (at % 2) * 14)),
  );
  expect(await linesOf(...rules, ...sides, ...rows.flat())).toEqual([
    "欧阳明月 | 330226197911083417 | 6217 0015 4000 923 | 1,205,330.00",
    "诸葛婉如 | 31010419860227452X | 44050177853 60000128891 | 860,000.00",
    "发票甲 | 26332000017 | 12000 | 43,000.00",
    "发票乙 | 26332000018 | 800",
  ]);
});

test("a telephone number that wraps stays in its row if cells are vertically centred", async () => {
  const people = ["Adaeze Okafor", "Tor Lindqvist", "Priya Shah", "Anna Brandt", "Marc Dubois"];
  const told = await linesOf(
    ...["No.", "Name", "Phone", "Here"].map((text, at) => put(text, [10, 40, 150, 200][at] ?? 0, 185)),
    ...people.flatMap((name, at) => {
      const y = 163 - at * 26;
      const number = `${6600674 + at * 1111}`;
      return [
        put(`${at + 1}`, 10, y),
        put(name, 40, y),
        put("+31 10", 150, y + 6),
        put(number, 150, y - 6),
        put("yes", 200, y),
      ];
    }),
  );
  expect(told?.slice(1)).toEqual(people.map((name, at) => `${at + 1} | ${name} | +31 10 ${6600674 + at * 1111} | yes`));
});

test("a table row that continues on the next page is joined, also below repeated headings, but a new row isn't", async () => {
  const page = (number: number, rows: readonly (readonly string[])[]) => {
    const bottom = 160 - rows.length * 20;
    const rules = Array.from({ length: rows.length + 1 }, (_, at) => `10 ${160 - at * 20} m 236 ${160 - at * 20} l S`);
    const sides = [10, 40, 100, 170, 236].map((x) => `${x} ${bottom} m ${x} 160 l S`);
    const texts = rows.flatMap((row, at) =>
      row.map((text, cell) => put(text, [14, 44, 104, 174][cell] ?? 0, 146 - at * 20)),
    );
    return [put("HT-2026-0318", 10, 180), put(`- ${number} -`, 100, 20), ...rules, ...sides, ...texts].join("\n");
  };
  const headings = ["No", "Name", "Account", "Amount"];
  const told = await pdfText(
    pdfOf([
      page(1, [headings, ["1", "Main board", "6217 0015", "63,809,534.6"]]),
      page(2, [headings, ["", "with busbar", "4000 923", "7"]]),
      page(3, [headings, ["", "and cables", "", ""], ["2", "Pump", "44050177", "1,205.30"]]),
      page(4, [headings, ["3", "Valve", "44050178", "905.30"], ["4", "Pipe", "44050177853", "75.10"]]),
      page(5, [headings, ["", "", "60000128891", ""], ["5", "Seal", "44050179", "12.40"]]),
      page(6, [["", "Freight", "", "310.00"]]),
    ]),
  );
  expect(told?.split("\n").filter((line) => line.includes(" | ") || line.startsWith("("))).toEqual([
    "No | Name | Account | Amount",
    "1 | Main board with busbar and cables | 6217 0015 4000 923 | 63,809,534.67",
    "No | Name | Account | Amount",
    "No | Name | Account | Amount",
    "2 | Pump | 44050177 | 1,205.30",
    "No | Name | Account | Amount",
    "3 | Valve | 44050178 | 905.30",
    "4 | Pipe | 44050177853 | 75.10",
    "(the next page may go on with this row)",
    "No | Name | Account | Amount",
    " |  | 60000128891",
    "5 | Seal | 44050179 | 12.40",
    " | Freight |  | 310.00",
  ]);
});

test("quotation marks in another font are at the right places in their line", async () => {
  const parts = ["明月公司（", "甲方", "）和买受人（", "乙方", "）签订本合同"];
  // In a justified line, letters are further apart.
  const line = (y: number, spread: number) => {
    const ends = parts.slice(0, -1).map((_, at) => {
      const before = parts.slice(0, at + 1).join("");
      return 10 + before.length * (10 + spread) + at * 4;
    });
    const text = parts.map((part) => `<${utf16(part)}>`).join(" -400 ");
    return [
      ...ends.map((x, at) => put(at % 2 ? "\\224" : "\\223", x, y)),
      `BT /C 10 Tf ${spread} Tc 10 ${y} Td [${text}] TJ 0 Tc ET`,
    ];
  };
  const whole = "明月公司（“甲方”）和买受人（“乙方”）签订本合同";
  expect(await linesOf(...line(100, 0), ...line(60, 0.8))).toEqual([whole, whole]);
});

test("a justified line has no spaces within words, and cells with spaced letters stay separate", async () => {
  const spread = (start: number, y: number, room: number, ...parts: readonly string[]) => {
    let x = start;
    return parts.map((part) => {
      const isChinese = /\P{ASCII}/u.test(part);
      const text = isChinese ? `/C 10 Tf ${room} Tc ${x} ${y} Td <${utf16(part)}>` : `/F 10 Tf ${x} ${y} Td (${part})`;
      x += isChinese ? part.length * (10 + room) : part.length * 5.56 + room;
      return `BT ${text} Tj 0 Tc ET`;
    });
  };
  const sentence = ["开户行中国工商银行，账号", "41042280", "，行号"];
  expect(
    await linesOf(
      ...[0, 1.1, 1.8, 3.9, 9.1].flatMap((room, at) => spread(10, 180 - at * 20, room, ...sentence)),
      ...spread(10, 80, 1.8, "收款人陈"),
      ...spread(60, 80, 1.8, "琦签字确认"),
      ...spread(10, 40, 9.1, "一二三四五六日"),
      ...spread(10, 14, 3, "万仟佰拾元"),
      ...[8.5, 21.5, 34.5, 47.5, 60.5, 73.5].map((x) => `${x} 10 m ${x} 26 l S`),
      ...[10, 26].map((y) => `8.5 ${y} m 73.5 ${y} l S`),
    ),
  ).toEqual([
    ...Array<string>(5).fill(sentence.join("")),
    "收款人陈 琦签字确认",
    "一 二 三 四 五 六 日",
    "万 | 仟 | 佰 | 拾 | 元",
  ]);
});

test("the words of a justified clause keep their order, even if its spaces are as wide as gaps between cells", async () => {
  const words = "Acceptance tests take place at the site over 87".replaceAll(" ", " ) -310 (");
  const clause = (number: string, y: number) => [
    put(number, 10, y),
    `BT /F 10 Tf 40 ${y} Td [(${words} ) -330 (consecutive)] TJ ET`,
    put("Business Days.", 40, y - 14),
  ];
  const told = await linesOf(...clause("8.1", 150), ...clause("8.2", 110));
  const whole = "Acceptance tests take place at the site over 87 consecutive Business Days.";
  expect(told?.join(" ").trim().replace(/ +/g, " ")).toBe(`8.1 ${whole} 8.2 ${whole}`);
});

test("justified clauses in neighbouring cells aren't mixed", async () => {
  const rules = [10, 90].map((y) => `10 ${y} m 330 ${y} l S`);
  const sides = [10, 140, 270, 330].map((x) => `${x} 10 m ${x} 90 l S`);
  const clauses = [
    ["All claims, losses or", "costs, | and | expenses", "of the | other | party,", "are borne by it."],
    ["The price, in euro, holds", "for | the whole | term,", "unless | both | parties", "agree."],
  ];
  const texts = clauses.flatMap((lines, cell) =>
    lines.map((line, at) => {
      const words = line.split(" | ").map((word) => `(${word})`);
      return `BT /F 10 Tf ${15 + cell * 130} ${78 - at * 14} Td [${words.join(" -1800 ")}] TJ ET`;
    }),
  );
  expect(await linesOf(...rules, ...sides, ...texts, put("905.30", 274, 78))).toEqual([
    "All claims, losses or costs, and expenses of the other party, are borne by it. | The price, in euro, holds for the whole term, unless both parties agree. | 905.30",
  ]);
});

test("a justified text in a narrow cell is joined, even if its words are far apart", async () => {
  const rules = [10, 100].map((y) => `10 ${y} m 160 ${y} l S`);
  const sides = [10, 90, 160].map((x) => `${x} 10 m ${x} 100 l S`);
  const words = [
    ["The", 15, "Supplier", 48.3],
    ["shall", 15, "by", 45.6, "May", 66.1],
    ["deliver", 15, "what", 63.9],
    ["is due.", 15],
  ];
  const text = words.flatMap((line, at) =>
    line.flatMap((word, place) => (typeof word === "string" ? put(word, Number(line[place + 1]), 84 - at * 14) : [])),
  );
  const code = ["统一社会信用", "代", "91110108MA", "01ABCDEF", "有效。"].map((line, at) =>
    put(line, 95, 84 - at * 14),
  );
  expect(await linesOf(...rules, ...sides, ...text, ...code, put("码", 145, 70))).toEqual([
    "The Supplier shall by May deliver what is due. | 统一社会信用代码 91110108MA01ABCDEF 有效。",
  ]);
});

test("small text that wraps in a cell with the usual margins is joined", async () => {
  const rules = [100, 130, 160].map((y) => `10 ${y} m 154 ${y} l S`);
  const sides = [10, 58, 106, 154].map((x) => `${x} 100 m ${x} 160 l S`);
  const rows = [
    [["液压站冷", "却器"], ["38,762.03"], ["含税、含", "运费，不", "含卸车"]],
    [["阀门"], ["905.30"], ["已付"]],
  ].flatMap((cells, row) =>
    cells.flatMap((lines, cell) => lines.map((text, at) => put(text, 15.4 + cell * 48, 152 - row * 30 - at * 9, 7.5))),
  );
  expect(await linesOf(...rules, ...sides, ...rows)).toEqual([
    "液压站冷却器 | 38,762.03 | 含税、含运费，不含卸车",
    "阀门 | 905.30 | 已付",
  ]);
});

test("a table with lines only between its rows has columns, also if cells wrap", async () => {
  const rules = [20, 40, 80, 110, 140].map((y) => `10 ${y} m 230 ${y} l S`);
  const rows = [
    [put("名称", 16, 122), put("单价", 78, 122), put("备注", 138, 122)],
    [put("恒温恒湿试", 16, 97), put("验箱", 16, 85), put("7,486,339.", 78, 97), put("88", 78, 85)],
    [put("进口，验收合格后", 138, 91)],
    [put("冷却水循环", 16, 65), put("机组", 16, 53), put("905.30", 78, 59), put("见附件三", 138, 59)],
    [put("阀门", 16, 26), put("318.75", 78, 26)],
  ];
  expect(await linesOf(...rules, ...rows.flat())).toEqual([
    "名称 | 单价 | 备注",
    "恒温恒湿试验箱 | 7,486,339.88 | 进口，验收合格后",
    "冷却水循环机组 | 905.30 | 见附件三",
    "阀门 | 318.75",
  ]);
});

test.each([
  ["words", ["泄露保密信", "KX-7630", "不设上限"], "息", 14, "泄露保密信息 | KX-7630 | 不设上限"],
  ["a code", ["擅自转包", "KX-", "不设上限"], "7630", 74, "擅自转包 | KX-7630 | 不设上限"],
  ["words at the right", ["擅自转包", "KX-7630", "以实际损失"], "为限", 134, "擅自转包 | KX-7630 | 以实际损失为限"],
])(
  "in a table without a bottom line, the last row is joined with its wrapped text, but not with a note below: %s",
  async (_, last, rest, x, told) => {
    const sides = [10, 70, 130, 190];
    const rules = [100, 130, 160].flatMap((y) =>
      sides.slice(1).map((end, at) => `${sides[at]} ${y} m ${end} ${y} l S`),
    );
    const row = (y: number, texts: readonly string[]) => texts.map((text, at) => put(text, (sides[at] ?? 0) + 4, y));
    const above = [...row(148, ["情形", "型号", "上限"]), ...row(118, ["迟延", "KX-2030", "总价10%"])];
    expect(await linesOf(...rules, ...above, ...row(88, last), put(rest, x, 76), put("注：含税", 14, 62))).toEqual([
      "情形 | 型号 | 上限",
      "迟延 | KX-2030 | 总价10%",
      told,
      "注：含税",
    ]);
  },
);

test("a word that wraps in a cell is joined, also after a code that wraps at its hyphen", async () => {
  const rules = [20, 70, 100].map((y) => `10 ${y} m 200 ${y} l S`);
  const sides = [10, 80, 200].map((x) => `${x} 20 m ${x} 100 l S`);
  const code = [put("HB-CG-", 14, 58), put("2026-0417", 14, 44), put("预", 62.3, 44), put("付款首期", 14, 30)];
  expect(
    await linesOf(...rules, ...sides, put("摘要", 14, 80), put("借方", 84, 80), ...code, put("905.30", 84, 58)),
  ).toEqual(["摘要 | 借方", "HB-CG-2026-0417预付款首期 | 905.30"]);
});

test("between ruling lines, words that wrap are joined in cells with wide margins, and a date with its time", async () => {
  const rules = [20, 60, 100].map((y) => `10 ${y} m 300 ${y} l S`);
  const sides = [10, 88, 167, 230, 300].map((x) => `${x} 20 m ${x} 100 l S`);
  const row = (y: number, date: string, time: string, amount: string) => [
    put(date, 20, y),
    put(time, 20, y - 14),
    put("宁波北仑港务", 98, y),
    put("集团公司", 98, y - 14),
    put("货款", 177, y - 7),
    put(amount, 240, y - 7),
  ];
  const rows = [...row(84, "2026-03-10", "19:00:02", "905.30"), ...row(44, "2026-03-11", "08:15:53", "318.75")];
  expect(await linesOf(...rules, ...sides, ...rows)).toEqual([
    "2026-03-10 19:00:02 | 宁波北仑港务集团公司 | 货款 | 905.30",
    "2026-03-11 08:15:53 | 宁波北仑港务集团公司 | 货款 | 318.75",
  ]);
});

test("the totals of an invoice, in a narrower table below the items, stay beside their names", async () => {
  const row = (
    y: number,
    isShaded: boolean,
    ...cells: readonly (readonly [text: string, from: number, to: number])[]
  ) =>
    cells.flatMap(([text, from, to]) => [
      ...(isShaded ? [`0.9 g ${from} ${y - 6} ${to - from} 18 re f 0 g`] : []),
      put(text, from + 4, y),
    ]);
  const item = (y: number, isShaded: boolean, name: string, hours: string, amount: string) =>
    row(y, isShaded, [name, 10, 200], [hours, 200, 290], [amount, 290, 380]);
  const sum = (y: number, isShaded: boolean, name: string, amount: string) =>
    row(y, isShaded, [name, 150, 300], [amount, 300, 380]);
  expect(
    await linesOf(
      ...item(180, false, "Service", "Hours", "Amount"),
      ...item(162, true, "Witness statement", "14.6", "4,526.00"),
      ...item(144, false, "Conference", "2.5", "1,237.50"),
      ...item(126, true, "Disclosure", "7.2", "2,232.00"),
      ...item(108, false, "Court fee", "", "303.00"),
      ...sum(84, false, "Subtotal", "8,298.50"),
      ...sum(66, true, "Tax", "1,599.10"),
      ...sum(48, false, "Paid on account", "-5,000.00"),
      ...sum(30, true, "Amount due", "4,897.60"),
    ),
  ).toEqual([
    "Service | Hours | Amount",
    "Witness statement | 14.6 | 4,526.00",
    "Conference | 2.5 | 1,237.50",
    "Disclosure | 7.2 | 2,232.00",
    "Court fee |  | 303.00",
    "Subtotal | 8,298.50",
    "Tax | 1,599.10",
    "Paid on account | -5,000.00",
    "Amount due | 4,897.60",
  ]);
});

test.each([
  ["lines only between its rows", [100, 78, 60], (left: number, y: number) => `${left} ${y} m ${left + 80} ${y} l S`],
  ["rows of two colours", [100, 60], (left: number, y: number) => `0.9 g ${left} ${y} 80 18 re f 0 g`],
])("a table with %s has its cells, and the text around it isn't divided", async (_, places, border) => {
  const borders = places.flatMap((y) => [10, 90, 170].map((left) => border(left, y)));
  const rows = [
    [put("Due", 12, 106), put("Period", 92, 106), put("Amount", 210, 106)],
    [put("Instalment 1", 12, 88), put("from November", 92, 92), put("until May", 92, 82), put("284,290", 208, 88)],
    [put("Instalment 2", 12, 66), put("from June", 92, 66), put("91,000", 214, 66)],
    [put("Instalment 3", 12, 46), put("until further notice", 92, 46)],
  ];
  const around = [
    put("Both parties have agreed on these dates", 10, 130),
    put("Paid late, they bear interest of 5%", 10, 20),
  ];
  expect(await linesOf(...borders, ...rows.flat(), ...around)).toEqual([
    "Both parties have agreed on these dates",
    "Due | Period | Amount",
    "Instalment 1 | from November until May | 284,290",
    "Instalment 2 | from June | 91,000",
    "Instalment 3 | until further notice",
    "Paid late, they bear interest of 5%",
  ]);
});

test("a heading above several columns is in the first of them", async () => {
  const sides = [10, 70, 120, 170, 220, 270, 320, 370];
  const borders = [140, 120, 100, 80].flatMap((y) =>
    sides.slice(1).map((right, at) => `${sides[at]} ${y} m ${right} ${y} l S`),
  );
  const rows = [
    [put("Brandt", 130, 126), put("Boreal", 280, 126)],
    ["Item", "Bid", "Fee", "Tax", "Bid", "Fee", "Tax"].map((name, at) => put(name, (sides[at] ?? 0) + 2, 106)),
    ["Pumps", "410", "12", "", "395", "9", "71"].map((name, at) => put(name, (sides[at] ?? 0) + 2, 86)),
  ];
  expect(await linesOf(...borders, ...rows.flat())).toEqual([
    " | Brandt |  |  | Boreal",
    "Item | Bid | Fee | Tax | Bid | Fee | Tax",
    "Pumps | 410 | 12 |  | 395 | 9 | 71",
  ]);
});

test("a heading with letters of two fonts isn't divided, also above the line between two columns", async () => {
  const sides = [10, 60, 110, 160, 210, 260, 310, 360];
  const borders = [140, 120, 100, 80].flatMap((y) =>
    sides.slice(1).map((right, at) => `${sides[at]} ${y} m ${right} ${y} l S`),
  );
  const quarter = [put("一", 200, 126), put("季度", 210, 126).replace("/C", "/D")];
  const rows = [
    [put("恒澜装备", 90, 126), ...quarter, put("华东公司", 290, 126)],
    ["Item", "Plan", "Paid", "Plan", "Paid", "Plan", "Paid"].map((name, at) => put(name, (sides[at] ?? 0) + 2, 106)),
    ["Pumps", "410", "12", "395", "9", "71", "8"].map((name, at) => put(name, (sides[at] ?? 0) + 2, 86)),
  ];
  expect(await linesOf(...borders, ...rows.flat())).toEqual([
    " | 恒澜装备 |  | 一季度 |  | 华东公司",
    "Item | Plan | Paid | Plan | Paid | Plan | Paid",
    "Pumps | 410 | 12 | 395 | 9 | 71 | 8",
  ]);
});

test("a table with rows of two colours includes its headings and the cells that span rows", async () => {
  const sides = [10, 50, 130, 190, 250];
  const coloured = (y: number, height: number) =>
    sides.slice(1).map((right, at) => {
      const left = sides[at] ?? 0;
      return `0.9 g ${left} ${at === 0 ? y + 20 - height : y} ${right - left} ${at === 0 ? height : 20} re f 0 g`;
    });
  const rows = [
    ["Class", "Item", "Plan", "Actual"],
    ["A", "Pumps", "410", "395"],
    ["", "Pipes", "96"],
    ["B", "Tanks", "", "707"],
    ["", "Valves", "12", "9"],
    ["C", "Travel", "31", "30"],
  ];
  const texts = rows.flatMap((row, at) =>
    row.map((text, column) => put(text, (sides[column] ?? 0) + 2, 166 - at * 20)),
  );
  expect(await linesOf(...coloured(140, 40), ...coloured(100, 40), ...coloured(60, 20), ...texts)).toEqual(
    rows.map((row) => row.join(" | ")),
  );
});

test("in a table with rows of two colours, a date that wraps above the first coloured row is joined", async () => {
  const sides = [10, 60, 130, 190];
  const coloured = [108, 60].flatMap((y) =>
    sides.slice(1).map((right, at) => `0.9 g ${sides[at]} ${y} ${right - (sides[at] ?? 0)} 24 re f 0 g`),
  );
  const rows = [1, 2, 3, 4].flatMap((day, at) => {
    const y = 146 - at * 24;
    return [put("2026-01-", 12, y), put(`0${day}`, 12, y - 12), put("Rent", 62, y), put(`${day}07.50`, 132, y)];
  });
  const headings = ["Date", "Item", "Paid"].map((text, at) => put(text, (sides[at] ?? 0) + 2, 166));
  expect(await linesOf(...coloured, ...headings, ...rows)).toEqual([
    "Date | Item | Paid",
    ...[1, 2, 3, 4].map((day) => `2026-01-0${day} | Rent | ${day}07.50`),
  ]);
});

test("the columns of a table aren't applied to another one right above it", async () => {
  const cells = (y: number, ...sides: readonly number[]) =>
    sides.slice(1).map((right, at) => `0.9 g ${sides[at]} ${y} ${right - (sides[at] ?? 0)} 16 re f 0 g`);
  const row = (y: number, ...texts: readonly (readonly [text: string, x: number])[]) =>
    texts.map(([text, x]) => put(text, x, y));
  expect(
    await linesOf(
      "10 124 370 64 re S 10 156 m 380 156 l S 10 140 m 380 140 l S",
      ...cells(172, 10, 60, 300, 380),
      ...row(176, ["Stage", 12], ["Condition", 62], ["Amount", 302]),
      ...row(160, ["First", 12], ["within 10 working", 62], ["days of the invoice", 146], ["214,800", 302]),
      ...row(144, ["Second", 12], ["within 15 working", 62], ["days of the approval", 146], ["214,800", 302]),
      ...row(128, ["Total", 12], ["429,600", 302]),
      "10 36 370 72 re S",
      ...cells(92, 10, 142, 240, 380),
      ...cells(60, 10, 142, 240, 380),
      ...row(96, ["Service", 12], ["Target", 144], ["Credit", 242]),
      ...row(80, ["Availability", 12], ["99.5%", 144], ["5%", 242]),
      ...row(64, ["Response", 12], ["30 minutes", 144], ["250", 242]),
      ...row(50, ["Repair", 12], ["4 hours", 144], ["500, or a month's fee", 242]),
      ...row(40, ["if this is less", 242]),
    ),
  ).toEqual([
    "Stage     Condition                                       Amount",
    "First     within 10 working days of the invoice           214,800",
    "Second    within 15 working days of the approval          214,800",
    "Total                                                     429,600",
    "Service | Target | Credit",
    "Availability | 99.5% | 5%",
    "Response | 30 minutes | 250",
    "Repair | 4 hours | 500, or a month's fee if this is less",
  ]);
});

test("if only the headings of a table have lines, they are aligned with the numbers below", async () => {
  const rules = [100, 120].map((y) => `10 ${y} m 210 ${y} l S`);
  const sides = [10, 90, 150, 210].map((x) => `${x} 100 m ${x} 120 l S`);
  const headings = [put("Item", 12, 106), put("Plan", 92, 106), put("Actual", 152, 106)];
  const rows = [put("Pumps", 12, 86), put("395", 152, 86), put("Pipes", 12, 66), put("96", 92, 66)];
  const [heading = "", pumps = "", pipes = ""] = (await linesOf(...rules, ...sides, ...headings, ...rows)) ?? [];
  expect([pumps.indexOf("395"), pipes.indexOf("96")]).toEqual([heading.indexOf("Actual"), heading.indexOf("Plan")]);
});

test("of two tables side by side, the left one is read first, and a year across a column line isn't divided", async () => {
  const table = (x: number, bottom: number) => [
    ...[bottom, 80, 100].map((y) => `${x} ${y} m ${x + 100} ${y} l S`),
    ...[0, 50, 100].map((side) => `${x + side} ${bottom} m ${x + side} 100 l S`),
  ];
  const left = [put("A1", 12, 86), put("10", 62, 86), put("A2", 12, 66), put("20", 62, 66)];
  const right = [put("2027", 238, 86), put("B2", 212, 66), put("30", 262, 66)];
  expect(await linesOf(...table(10, 40), ...table(210, 60), ...left, ...right)).toEqual([
    "A1 | 10",
    "A2 | 20",
    "2027",
    "B2 | 30",
  ]);
});

test("a number with a box for each digit is joined, but not the digits in a table's columns", async () => {
  const boxes = (x: number, y: number, text: string) =>
    [...text].flatMap((digit, at) => [`${x + at * 14} ${y - 3} 14 12 re S`, put(digit, x + at * 14 + 4, y)]);
  expect(
    await linesOf(
      ...[put("Tax number", 24, 180), ...boxes(80, 180, "91310X")],
      ...[put("Born on", 42, 160), ...boxes(80, 160, "14"), ...boxes(112, 160, "07"), ...boxes(144, 160, "1983")],
      ...[...boxes(80, 100, "万千百"), ...boxes(80, 88, "382")],
      ...[...boxes(80, 50, "47"), ...boxes(80, 36.5, "05")],
    ),
  ).toEqual(["Tax number 91310X", "Born on 14 07 1983", "万 | 千 | 百", "3 | 8 | 2", "4 | 7", "0 | 5"]);
});

test.each([
  ["the same", 0],
  ["other", 6],
])(
  "text columns with lines at %s heights are read one after the other, after the text above both",
  async (_, lower) => {
    const left = [
      "The seller hands over, in good",
      "order, what was bought, and the",
      "buyer pays for it, within thirty",
      "days, what was agreed here, in",
      "full and without delay.",
    ];
    const right = [
      "Whoever breaks this, in part or",
      "in whole, pays the other, for all",
      "damage, what a court finds, and",
      "bears all costs, be they large,",
      "or small, of both parties.",
    ];
    const drawn = left.flatMap((line, at) => [
      put(line, 10, 150 - at * 12),
      put(right[at] ?? "", 180, 150 - lower - at * 12),
    ]);
    expect(
      (await linesOf(put("Contract between two parties, signed today", 60, 180), ...drawn))?.filter(Boolean),
    ).toEqual(["Contract between two parties, signed today", ...left, ...right]);
  },
);

test("a short second column is read after the first one, but a note beside a text stays at its line", async () => {
  const first = Array.from({ length: 14 }, (_, at) => `${at + 1}. Each party pays, within ${at + 10} days,`);
  const text = first.map((line, at) => put(line, 10, 190 - at * 12));
  const rest = ["what a court finds, and 794.50", "euros for each day of delay."];
  const beside = (lines: readonly string[]) => lines.map((line, at) => put(line, 220, 190 - at * 12));
  expect((await linesOf(...text, ...beside(rest)))?.filter(Boolean)).toEqual([...first, ...rest]);
  const [line = ""] = (await linesOf(...text, ...beside(["Agreed", "Smith"]))) ?? [];
  expect(line).toMatch(/10 days, +Agreed$/);
});

test("a heading between columns is read after those above it, even if it isn't wider than one column", async () => {
  // The first line ends a paragraph that began in the column before.
  const column = (name: string, x: number, y: number) =>
    [0, 30, 42, 54].map((below, at) => put(`${name}${at}, due at once, and in full`, x, y - below));
  const above = [...column("A", 10, 190), ...column("B", 200, 190)];
  const below = [...column("C", 10, 90), ...column("D", 200, 90)];
  const lines = await linesOf(...above, put("Part II", 10, 116, 14), ...below);
  expect(
    lines
      ?.join(" ")
      .match(/[A-D]\d|Part/g)
      ?.join(" "),
  ).toBe("A0 A1 A2 A3 B0 B1 B2 B3 Part C0 C1 C2 C3 D0 D1 D2 D3");
});

test("a heading right below two columns is read after both", async () => {
  const words = [
    "If one party is late with what it",
    "owes, the other may, after a note,",
    "claim what it has lost by that, as",
  ];
  const column = (x: number, last: string) => [...words, last].map((line, at) => put(line, x, 180 - at * 12));
  const lines = await linesOf(
    ...column(10, "far as it can show the amount, and"),
    ...column(200, "agreed, in full and at once."),
    put("5. Notices", 10, 132),
    put("5.1 Notices are sent by letter to the address that the other party has named last.", 10, 120),
  );
  expect(lines?.filter(Boolean).slice(-3)).toEqual([
    "agreed, in full and at once.",
    "5. Notices",
    "5.1 Notices are sent by letter to the address that the other party has named last.",
  ]);
});

test("a date or a case number above the right column is read before both columns", async () => {
  const words = [
    "one party may leave, if the other,",
    "after a warning, does nothing, or",
    "says that it will not, by word or",
    "by deed, do what was agreed here.",
  ];
  const column = (x: number) => words.map((line, at) => put(line, x, 70 - at * 12));
  const above = [put("29 November 2027", 280, 190), put("The clerk", 280, 178), put("Annex: the law", 10, 130)];
  const lines = (await linesOf(...above, ...column(10), ...column(200)))?.map((line) => line.trim()).filter(Boolean);
  expect(lines).toEqual(["29 November 2027", "The clerk", "Annex: the law", ...words, ...words]);

  const near = await linesOf(put("Case 4821", 320, 82), ...column(10), ...column(200));
  expect(near?.map((line) => line.trim()).filter(Boolean)).toEqual(["Case 4821", ...words, ...words]);

  const centred = [put("Form 2024/12", 110, 82), put("Policy 594617", 205, 82)];
  const policy = await linesOf(...centred, ...column(10), ...column(200));
  expect(policy?.map((line) => line.trim().replace(/ +/g, " ")).filter(Boolean)).toEqual([
    "Form 2024/12 Policy 594617",
    ...words,
    ...words,
  ]);
});

test("the end of a clause at the top of the second column is read after the first column", async () => {
  const left = [
    "1.",
    "one party may leave, if the other,",
    "after a warning, does nothing, or",
    "says that it will not, by word or",
  ];
  const right = [
    "by deed, do what was agreed here.",
    "The notice is given in writing, and",
    "it names the clause that was broken;",
  ];
  const told = await linesOf(
    put("Case of the two parties", 10, 128, 14),
    put("1.", 10, 110),
    ...left.slice(1).map((line, at) => put(line, 45, 110 - at * 12)),
    ...right.map((line, at) => put(line, 245, 140 - at * 12)),
    put("2.", 210, 104),
    put("the other party answers in a week,", 245, 104),
    put("or else pays all that it owes then.", 245, 92),
  );
  const text = told?.join(" ").replace(/ +/g, " ") ?? "";
  expect(text.indexOf(right[0] ?? "")).toBeGreaterThan(text.indexOf(left[3] ?? ""));
});

test("blanks for a date are kept as spaces", async () => {
  const blank = [put("起至", 10, 100), put("年", 50, 100), put("月", 70, 100), put("日止。", 90, 100)];
  expect((await linesOf(...blank))?.map((line) => line.replace(/ +/g, " "))).toEqual(["起至 年 月 日止。"]);
});

test("a full stop that overlaps the quotation mark before it stays after it", async () => {
  expect(await linesOf(put("“仲裁”", 10, 100), put("。", 45, 100))).toEqual(["“仲裁”。"]);
});

test("punctuation at the same place in several lines of a text isn't read as a column", async () => {
  const clauses = [150, 122].flatMap((y) => [
    put("甲方应当向账户（账号：", 10, y),
    put("3110 1250 8294 9401 at SeaBank", 120, y),
    put("首期款，附言注明“一”", 10, y - 14),
    put("；", 120, y - 14).replace("/C", "/D"),
  ]);
  const text = ["甲方应当向账户（账号：3110125082949401atSeaBank", "首期款，附言注明“一”；"];
  expect((await linesOf(...clauses))?.map((line) => line.replace(/ +/g, ""))).toEqual([...text, ...text]);
});

test("a centred line above two columns of signatures is read before them", async () => {
  const parties = ["甲方（盖章）：", "法定代表人：", "日期：2026年3月18日", "电话：021-58881234"];
  const column = (x: number) => parties.map((line, at) => put(line, x, 150 - at * 20, 8));
  const ends = [put("（以下无正文）", 172, 166, 8), put("第9页", 190, 20, 8)];
  const lines = await linesOf(...ends, ...column(10), ...column(220));
  expect(lines?.map((line) => line.trim()).filter(Boolean)).toEqual([
    "（以下无正文）",
    ...parties,
    ...parties,
    "第9页",
  ]);
});

test("clauses in two columns are read one column after the other, also with wide spaces after their numbers", async () => {
  const clause = (number: number) => [
    `第${number}条`,
    "买方收到货物后，应当在十日内验收，有异议的，应当以",
    "书面形式提出，并附上照片、清单和第三方的检验报告，逾期的，",
    "视为合格。",
  ];
  const column = (x: number, numbers: readonly number[]) =>
    numbers.flatMap((number, at) => {
      const [name = "", first = "", ...rest] = clause(number);
      const top = 180 - at * 24;
      return [
        put(name, x, top, 5),
        put(first, x + 20.1, top, 5),
        ...rest.map((line, below) => put(line, x, top - 8 - below * 8, 5)),
      ];
    });
  const lines = await linesOf(...column(10, [1, 2, 3]), ...column(190, [4, 5, 6]));
  const numbered = [1, 2, 3, 4, 5, 6].map(clause);
  expect(lines?.map((line) => line.replace(/\s/g, "")).filter(Boolean)).toEqual(
    numbered.flatMap(([name = "", first = "", ...rest]) => [name + first, ...rest]),
  );
});

test("the second line of a table heading stays below its first line", async () => {
  const rules = ["10 150 m 390 150 l S", "60 60 m 60 180 l S"];
  const row = (y: number, ...texts: readonly string[]) =>
    texts.map((text, at) => put(text, [14, 64, 190, 260, 330][at] ?? 0, y));
  const headings = [...row(170, "Item", "Work", "Partner", "Fee earner", "Fixed fee"), put("hours", 260, 157)];
  const rows = [
    ...row(135, "1", "Employment", "3", "18", "5,250"),
    ...row(115, "2", "Contracts", "12", "46", "14,800"),
  ];
  const [first = "", second = ""] = (await linesOf(...rules, ...headings, ...rows)) ?? [];
  expect(first).toMatch(/Fixed fee$/);
  expect(second.indexOf("hours")).toBeCloseTo(first.indexOf("Fee earner"), -1);
});

test("clauses of a bilingual contract are joined and keep their numbers, with and without ruling lines", async () => {
  const clauses = [
    [
      "授权",
      ["供应商授权经销商在区域内独家销售产品，", "期限三年；经销商未达到最低采购额的，供", "应商可以取消。"],
      "Rights",
      [
        "The Supplier appoints the Distributor for the",
        "sale of the Products in the Territory, for three",
        "years from signature.",
      ],
    ],
    [
      "付款",
      ["货款应于开票后四十五日内支付，逾期按日", "计息；经销商对金额有异议的，应当在十日", "内书面提出。"],
      "Payment",
      [
        "Invoices are payable within forty days, and",
        "late payments bear interest. Objections must",
        "be made in writing.",
      ],
    ],
    [
      "终止",
      ["任何一方违约且未补救的，另一方可书面终", "止本合同；终止之前的订单仍应履行，款项", "照付。"],
      "End",
      [
        "Either party may terminate in writing if the",
        "other one fails to remedy a breach. Orders",
        "made before are filled.",
      ],
    ],
  ] as const;
  const side = (x: number, at: number, name: string, words: readonly string[]) => [
    put(`${at + 1}.`, x, 180 - at * 55, 7),
    put(name, x + 20, 180 - at * 55, 7),
    put(`${at + 1}.1`, x + 20, 167 - at * 55, 7),
    ...words.map((line, below) => put(line, x + 40, 167 - at * 55 - below * 9, 7)),
  ];
  const texts = clauses.flatMap(([name, words, english, translated], at) => [
    ...side(14, at, name, words),
    ...side(204, at, english, translated),
  ]);
  const rules = [0, 1, 2].flatMap((at) => [190 - at * 55, 176 - at * 55]).concat(25);
  const grid = [...rules.map((y) => `10 ${y} m 390 ${y} l S`), ...[10, 194, 390].map((x) => `${x} 25 m ${x} 190 l S`)];
  const plain = (lines: readonly string[] = []) =>
    lines.map((line) => line.replace(/\s+/g, " ").trim()).filter(Boolean);
  const [left, right] = [
    clauses.flatMap(([name, words], at) => [`${at + 1}. ${name}`, `${at + 1}.1 ${words.join("")}`]),
    clauses.flatMap(([, , name, words], at) => [`${at + 1}. ${name}`, `${at + 1}.1 ${words.join(" ")}`]),
  ];
  expect(plain(await linesOf(...texts))).toEqual([...left, ...right]);
  expect(plain(await linesOf(...grid, ...texts))).toEqual(left.map((text, at) => `${text} | ${right[at]}`));
});

test("short sentences in two columns are read one column after the other", async () => {
  const clauses = (first: number) =>
    [0, 1, 2, 3, 4].flatMap((at) => [
      `${first + at}. The buyer checks the goods within days`,
      ["and writes down all faults.", "at no cost."][at % 2] ?? "",
    ]);
  const column = (x: number, lines: readonly string[]) => lines.map((line, at) => put(line, x, 180 - at * 12, 8));
  const [left, right] = [clauses(1), clauses(6)];
  const lines = await linesOf(...column(10, left), ...column(200, right));
  expect(lines?.filter(Boolean)).toEqual([...left, ...right]);
});

test("amounts stay beside their names above small print in two columns", async () => {
  const words = [
    "Goods remain ours until they are paid in full, and",
    "claims must be notified within eight days, or they",
    "lapse. The buyer bears the costs of a return, if it",
    "was he who chose the goods, and no others.",
  ];
  const column = (x: number) => words.map((line, at) => put(line, x, 90 - at * 9, 7));
  const rows = [
    ["Net rent", "2,450.00", 205],
    ["Heating and water", "380.00", 212],
    ["Total", "2,830.00 EUR", 205],
  ] as const;
  const list = rows.flatMap(([name, amount, x], at) => [put(name, 10, 140 - at * 14), put(amount, x, 140 - at * 14)]);
  const lines = (await linesOf(...list, ...column(10), ...column(200)))?.map((line) =>
    line.trim().replace(/ {2,}/g, " "),
  );
  expect(lines?.filter(Boolean)).toEqual([...rows.map(([name, amount]) => `${name} ${amount}`), ...words, ...words]);
});

test("between ruling lines, items are separate rows, even if their headings are in the same cells", async () => {
  const rules = [20, 90].map((y) => `10 ${y} m 210 ${y} l S`);
  const sides = [10, 90, 150, 210].map((x) => `${x} 20 m ${x} 90 l S`);
  const rows = [
    ["货物名称及说明", "规格", "金额"],
    ["辊道窑", "HRK-36", "1084070.80"],
    ["安装", "", "91743.12"],
    ["折扣", "", "-10840.71"],
  ];
  const cells = rows.flatMap((row, at) =>
    row.map((text, column) => put(text, [12, 92, 152][column] ?? 0, 76 - at * 14)),
  );
  expect(await linesOf(...rules, ...sides, ...cells)).toEqual(rows.map((row) => row.join(" | ")));
});

test("pictures and signature fields are reported at their places, and a repeated letterhead once", async () => {
  const picture = (x: number, y: number) => `q 40 0 0 30 ${x} ${y} cm /I Do Q`;
  const signed = [
    put("Date: 18 May", 10, 100),
    put("Place: Bonn", 200, 100),
    picture(30, 90),
    put("Signed:", 10, 50),
    picture(80, 40),
  ];
  const signature = "<</Type/Annot/Subtype/Widget/FT/Sig/T(s)/F 4/Rect[200 40 260 60]/AP<</N 3 0 R>>>>";
  const page = { content: [picture(340, 170), ...signed].join("\n"), more: `/Annots[${signature}]` };
  const text = await pdfText(pdfOf([page, [picture(340, 170), put("Next", 10, 100)].join("\n")]));
  expect(text?.replace(/ +/g, " ")).toBe(
    "## Page 1\n[picture]\nDate: 18 May[picture] Place: Bonn\nSigned: [picture] [signature field]\n\n## Page 2\nNext",
  );
});

test("the text has a warning if it comes from text recognition, or if its characters differ from what the page shows", async () => {
  // Programs for text recognition write like this: invisibly, in narrow letters that overlap or are far apart.
  const letters = [..."付违约金按合同总价计算"].map(
    (letter, at) => `BT 3 Tr 40 Tz /C 10 Tf ${10 + at * 10} 100 Td <${utf16(letter)}> Tj ET`,
  );
  const amount = `BT 3 Tr /F 10 Tf 125 100.2 Td (47,850,000) Tj ET BT 3 Tr 40 Tz /C 10 Tf 170 100 Td <${utf16("元")}> Tj ET`;
  const scan = ["q 400 0 0 200 0 0 cm /I Do Q", ...letters, amount].join("\n");
  // This letter is as wide as the Chinese bracket that it represents.
  const bracket = "BT /F 10 Tf 200 Tz 10 100 Td (\\377) Tj 100 Tz (Total 1,250) Tj ET";
  // Without codes, only the letters' numbers in their font are known.
  const numbers = "BT /F 10 Tf 10 100 Td (7KH\\003VXP\\003\\024\\023\\023) Tj ET";
  const [, recognised, strange, compressed, uncoded] =
    (await pdfText(pdfOf([scan, put("四㧦㒟闿税电㝔醽用鰔票㹄䈢", 10, 100), bracket, numbers])))?.split(
      /## Page \d\n/,
    ) ?? [];
  expect(recognised).toMatch(/^\(a scan.*perhaps wrongly.*page 1\)\n付违约金按合同总价计算 ?47,850,000 ?元\n/);
  expect(strange).toMatch(/^\(letters and figures below are wrong.*page 2\)\n/);
  expect(compressed).toMatch(/^\(letters and figures below are wrong.*page 3\)\n/);
  expect(uncoded).toMatch(/^\(letters and figures below are wrong.*page 4\)\n/);
});

test("a page with a very large table is read in seconds, and a file that takes too long is read in parts", async () => {
  const [columns, rows] = [50, 380];
  const across = Array.from({ length: rows + 1 }, (_, at) => `0 ${at / 2} m 400 ${at / 2} l S`);
  const down = Array.from({ length: columns + 1 }, (_, at) => `${at * 8} 0 m ${at * 8} 190 l S`);
  const figures = Array.from({ length: columns * rows }, (_, at) =>
    put(String(at), (at % columns) * 8 + 1, 190 - Math.ceil((at + 1) / columns) / 2 + 0.1, 0.4),
  );
  const sheet = ["q 10 0 0 10 0 0 cm", ...across, ...down, ...figures, "Q"].join("\n");
  const pdf = pdfOf([{ content: sheet, more: "/MediaBox[0 0 4000 2000]" }, "", "", put("The end", 10, 100)]);
  const { text, rest } = await partOf(pdf, undefined, 0);
  expect(text).toContain("\n50 | 51 | 52 |");
  expect((await partOf(pdf, rest)).text).toMatch(/^## Page 2\n.*\n\n## Page 3\n.*\n\n## Page 4\nThe end$/);
});

test("a drawing with hundreds of thousands of points doesn't prevent reading a page", async () => {
  const coast = Array.from({ length: 200_000 }, (_, at) => `${at % 400} ${(at * 7) % 200} l`).join(" ");
  expect(await linesOf(`0 0 m ${coast} S 0 0 m ${coast} f`, put("Map", 10, 100))).toEqual(["Map"]);
});

test("form fields and comments are read at their places, and the lines of a rotated page in order", async () => {
  const field = (rect: string, more: string) => `<</Type/Annot/Subtype/Widget/F 4/Rect[${rect}]${more}>>`;
  const fields = [
    field("60 145 160 160", `/FT/Tx/T(n)/V<feff${utf16("王小明")}>`),
    field("10 125 20 135", "/FT/Btn/T(a)/V/Yes/AS/Yes/AP<</N<</Yes 3 0 R/Off 3 0 R>>>>"),
    field("110 125 120 135", "/FT/Btn/T(b)/V/Off/AS/Off/AP<</N<</Yes 3 0 R/Off 3 0 R>>>>"),
    `<</Type/Annot/Subtype/Text/F 4/Rect[200 145 210 160]/T(Li)/Contents(Check this)>>`,
  ];
  const form = [put("Name:", 10, 149), put("At once", 24, 127), put("In parts", 124, 127)].join("\n");
  const turned = [0, 1].map((at) => `BT /F 10 Tf 0 1 -1 0 ${50 + at * 14} 20 Tm (Line ${at + 1}) Tj ET`).join("\n");
  const text = await pdfText(pdfOf([{ content: form, more: `/Annots[${fields.join("")}]` }, turned]));
  expect(text?.replace(/ +/g, " ")).toBe(
    "## Page 1\nName: 王小明 (Comment by Li: Check this)\n☑ At once □ In parts\n\n## Page 2\nLine 1\nLine 2",
  );
});

test("page numbers and footers aren't read as rows of the table above", async () => {
  const rows = [...Array(7).keys()];
  const page = (number: number) =>
    [
      put("Price list", 10, 188),
      put(String(number), 380, 188),
      ...["Article", "Price"].map((name, at) => put(name, 10 + at * 200, 172)),
      ...rows.flatMap((row) => [
        put(`Pump ${number}${row}`, 10, 158 - row * 14),
        put(`${number}${row}5`, 210, 158 - row * 14),
      ]),
      put("Harbour Ltd", 10, 20),
      put(`${number}/3`, 210, 20),
      put("Prices without tax", 10, 8),
    ].join("\n");
  const parts = (await pdfText(pdfOf([1, 2, 3].map(page))))
    ?.split(/\n\n(?!## )/)
    .map((part) => part.replace(/ +/g, " "));
  const table = (number: number) =>
    ["Article Price", ...rows.map((row) => `Pump ${number}${row} ${number}${row}5`)].join("\n");
  const foot = (number: number) => `Harbour Ltd ${number}/3\nPrices without tax`;
  expect(parts).toEqual([
    "## Page 1\nPrice list 1",
    table(1),
    `${foot(1)}\n\n## Page 2\nPrice list 2`,
    table(2),
    `${foot(2)}\n\n## Page 3\nPrice list 3`,
    table(3),
    foot(3),
  ]);
});

test("any page can be rendered as a picture, together with scanned ones after it, and the text says which have pictures", async () => {
  const scan = "q 400 0 0 200 0 0 cm /I Do Q";
  expect(await pdfText(pdfOf([scan]))).toBeUndefined();
  const words = put("This page has so many words that nobody takes it for a scan.", 10, 100, 8);
  const mixed = pdfOf([words, `${scan}\n${put("- 2 -", 180, 10)}`, "q 200 0 0 200 200 0 cm /I Do Q", words]);
  expect(await pdfText(mixed)).toMatch(
    /^## Page 1\nThis .*\n\n## Page 2\n\(has a large picture.*\)\n- 2 -\n\n## Page 3\n\(no text, but a picture.*page 3\)\n/,
  );

  expect((await shownPages(mixed, 1)).numbers).toEqual([1, 2, 3]);
  const { images, numbers, pageCount } = await shownPages(mixed, 2);
  expect({ numbers, pageCount }).toEqual({ numbers: [2, 3], pageCount: 4 });
  const colours = images.map(async ({ base64 }) => {
    const picture = await loadImage(Buffer.from(base64, "base64"));
    const context = createCanvas(picture.width, picture.height).getContext("2d");
    context.drawImage(picture, 0, 0);
    const at = (x: number, y: number) => context.getImageData(x * picture.width, y * picture.height, 1, 1).data;
    const places = [at(0.05, 0.05), at(0.55, 0.05), at(0.95, 0.05), at(0.55, 0.95)];
    return places.map(([red = 0, green = 0, blue = 0]) =>
      [red, green, blue].map((one) => (one > 127 ? "f" : "0")).join(""),
    );
  });
  expect(await Promise.all(colours)).toEqual([
    ["f00", "0f0", "0f0", "fff"],
    ["fff", "f00", "0f0", "00f"],
  ]);
});

test("a file whose content would need too much memory when decompressed is refused", async () => {
  const drawing = deflateSync(deflateSync(Buffer.alloc(150 * MIB, " ")));
  const head = "%PDF-1.4\n1 0 obj <</Filter[/FlateDecode/FlateDecode]>>stream\n";
  const pdf = Buffer.concat([Buffer.from(head), drawing, Buffer.from("\nendstream endobj")]);
  await expect(pdfText(pdf)).rejects.toThrow("too much memory");
});

/** A part of the structure of a page. */
interface Tag {
  readonly role: string;
  readonly parts: readonly (Tag | Placed)[];
}
interface Placed {
  /** The index of the page. */
  readonly page?: number;
  readonly text: string;
  readonly x: number;
  readonly y: number;
}

const tag = (role: string, ...parts: Tag["parts"]): Tag => ({ role, parts });

/** Builds a tagged PDF. The texts of a page are drawn from top to bottom, whatever they belong to. */
function taggedPdf(root: Tag, pages = 1): Buffer {
  const texts: (readonly Placed[])[] = Array.from({ length: pages }, () => []);
  const parents = texts.map((): number[] => []);
  const objects: string[] = [];
  const pageId = (page: number) => 5 + 2 * page;
  const firstId = pageId(pages);
  const add = ({ role, parts }: Tag, parent: number): number => {
    const id = firstId - 1 + objects.push("");
    const kids = parts.map((part) => {
      if (!("text" in part)) return `${add(part, id)} 0 R`;
      const { page = 0 } = part;
      parents[page]?.push(id);
      texts[page] = [...(texts[page] ?? []), part];
      return `<</Type/MCR/Pg ${pageId(page)} 0 R/MCID ${texts[page].length - 1}>>`;
    });
    objects[id - firstId] = `<</Type/StructElem/S/${role}/P ${parent} 0 R/K[${kids.join(" ")}]>>`;
    return id;
  };
  const first = add(root, 4);
  const numbers = parents.map((ids, page) => `${page}[${ids.map((id) => `${id} 0 R`).join(" ")}]`);
  const all = [
    "<</Type/Catalog/Pages 2 0 R/MarkInfo<</Marked true>>/StructTreeRoot 4 0 R>>",
    `<</Type/Pages/Count ${pages}/Kids[${texts.map((_, page) => `${pageId(page)} 0 R`).join(" ")}]>>`,
    "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>",
    `<</Type/StructTreeRoot/K[${first} 0 R]/ParentTree<</Nums[${numbers.join(" ")}]>>>>`,
    ...texts.flatMap((placed, page) => {
      const content = placed
        .map(({ text, x, y }, at) => ({ y, drawn: `/P<</MCID ${at}>>BDC ${put(text, x, y)} EMC` }))
        .sort((one, other) => other.y - one.y)
        .map(({ drawn }) => drawn)
        .join("\n");
      return [
        `<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 200]/StructParents ${page}/Resources<</Font<</F 3 0 R>>>>/Contents ${pageId(page) + 1} 0 R>>`,
        `<</Length ${content.length}>>stream\n${content}\nendstream`,
      ];
    }),
    ...objects,
  ];
  const body = all.map((object, at) => `${at + 1} 0 obj ${object} endobj`).join("\n");
  return Buffer.from(`%PDF-1.7\n${body}\ntrailer<</Root 1 0 R>>\n%%EOF`);
}

const lines = (x: number, y: number, ...texts: readonly string[]) =>
  texts.map((text, at) => ({ text, x, y: y - at * 12 }));

test("a tagged table has the rows and cells of its tags, also empty ones", async () => {
  const row = (...cells: readonly (readonly Placed[])[]) =>
    tag("TR", ...cells.map((cell) => tag("TD", tag("P", ...cell))));
  const told = await pdfText(
    taggedPdf(
      tag(
        "Table",
        row(lines(10, 180, "Company"), lines(120, 180, "Paid"), lines(160, 180, "Remarks")),
        row(lines(10, 168, "Bristol City Council")),
        row(
          lines(10, 156, "Quayside Dental", "Practice"),
          lines(120, 156, "450"),
          lines(160, 156, "Subject to", "contract"),
        ),
        row(lines(10, 132, "Morton Bank"), [], lines(160, 132, "Open")),
      ),
    ),
  );
  expect(told?.split("\n").slice(1)).toEqual([
    "Company | Paid | Remarks",
    "Bristol City Council",
    "Quayside Dental Practice | 450 | Subject to contract",
    "Morton Bank |  | Open",
  ]);
});

test("in tagged tables, the last row of a page doesn't join the first one of the next page", async () => {
  const row = (page: number, y: number, ...texts: readonly string[]) =>
    tag("TR", ...texts.map((text, at) => tag("TD", tag("P", { page, text, x: 10 + at * 90, y }))));
  const told = async (...tables: readonly Tag[]) =>
    (await pdfText(taggedPdf(tag("Document", ...tables), 2)))?.split("\n").filter((line) => line.includes(" | "));
  const headings = ["Item", "Description", "Unit price"];
  const [first, second] = [
    ["1", "Control cabinet", "3,874.24"],
    ["2", "Label printer", "912.00"],
  ] as const;
  const [clauses, clause] = [
    ["Clause", "Our draft", "Their proposal"],
    ["5.2", "4 hours", "24 hours"],
  ] as const;
  expect(await told(tag("Table", row(0, 20, ...headings), row(1, 180, ...first), row(1, 165, ...second)))).toEqual(
    [headings, first, second].map((texts) => texts.join(" | ")),
  );
  expect(
    await told(
      tag("Table", row(0, 50, ...headings), row(0, 35, ...first), row(0, 20, "Court", "Rechtbank", "Filed on")),
      tag("Table", row(1, 180, ...clauses), row(1, 165, ...clause), row(1, 150, "6.2", "100%", "20%")),
    ),
  ).toEqual(
    [headings, first, ["Court", "Rechtbank", "Filed on"], clauses, clause, ["6.2", "100%", "20%"]].map((texts) =>
      texts.join(" | "),
    ),
  );
});

test("a tagged text in columns is read in the order of its tags", async () => {
  const left = lines(10, 160, "1. The supplier delivers the goods", "to the customer within ten");
  const right = lines(210, 160, "days of the order.", "2. The customer pays in advance.");
  const told = await pdfText(
    taggedPdf(
      tag(
        "Document",
        tag("H1", ...lines(10, 180, "Terms")),
        tag("P", ...left, ...right.slice(0, 1)),
        tag("P", ...right.slice(1)),
      ),
    ),
  );
  const texts = ["Terms", ...[...left, ...right].map(({ text }) => text)];
  expect(told?.split(/\n+/).slice(1)).toEqual(texts);
});

test("the last row of a table stays aligned with its headings, even if a page number follows", async () => {
  const told = await linesOf(
    ...["Plate", "Owner", "Flat", "Fee"].map((text, at) => put(text, [10, 90, 170, 350][at] ?? 0, 180)),
    ...["AV 17", "Marsh", "3-502", "1,200"].map((text, at) => put(text, [10, 90, 170, 350][at] ?? 0, 165)),
    ...["KP 09", "Lund", "free"].map((text, at) => put(text, [10, 90, 355][at] ?? 0, 150)),
    put("1", 200, 20),
  );
  const [headings = "", , last = ""] = told ?? [];
  expect(last.indexOf("Lund")).toBe(headings.indexOf("Owner"));
});

test("rows stay separate if a ruling line is close below a short text", async () => {
  const rows = [
    ["No", "Name", "Share"],
    ["1", "Marsh", "32%"],
    ["2"],
    ["3", "Lund", "9%"],
    ["4"],
    ["5", "Carrow", "2%"],
  ];
  const told = await linesOf(
    ...rows.flatMap((row, at) => [
      `10 ${187 - at * 12} m 300 ${187 - at * 12} l S`,
      ...row.map((text, cell) => put(text, [12, 60, 200][cell] ?? 0, 177 - at * 12 + (row.length > 1 ? 2 : 0))),
    ]),
    "10 115 m 300 115 l S",
  );
  expect(told?.map((line) => line.trim().split(/[ |]+/))).toEqual(rows);
});
