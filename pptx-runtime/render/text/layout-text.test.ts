import { describe, expect, test } from "vitest";
import type { BulletModel, ParagraphModel, RunModel, TextAlign, TextBodyModel } from "../../file/index.ts";
import type { TextLayout } from "../tree/index.ts";
import { editableText, layoutText, type TextLayoutInput, type TextMetrics } from "./index.ts";

const PX = 9525;
/**
 * Metrics with which every character is half an em wide. At 15 pt, which is 20 px, characters are 10 px wide and lines
 * 24 px high.
 */
const MONOSPACE: TextMetrics = {
  measure: (text, { fontSizePx }) => ([...text].length * fontSizePx) / 2,
  metrics: ({ fontSizePx }) => ({ ascent: 0.8 * fontSizePx, descent: 0.2 * fontSizePx, lineHeight: 1.2 * fontSizePx }),
};

function para(runs: string | (string | RunModel)[], rest: Partial<ParagraphModel> = {}): ParagraphModel {
  const models = [runs].flat().map((run) => ({ fontSize: 15, ...(typeof run === "string" ? { text: run } : run) }));
  return { runs: models, ...rest };
}

function lay(paragraphs: ParagraphModel[], body: Partial<TextBodyModel> = {}, input: Partial<TextLayoutInput> = {}) {
  return layoutText({
    body: { paragraphs, insets: { l: 0, t: 0, r: 0, b: 0 }, autofit: "none", wrap: true, ...body },
    boxWidthPx: 60,
    boxHeightPx: 100,
    metrics: MONOSPACE,
    vp: { widthPx: 960, heightPx: 540, scale: 1 },
    ...input,
  });
}

const texts = ({ lines }: TextLayout) => lines.map(({ runs }) => runs.map(({ text }) => text).join(""));
const starts = ({ lines }: TextLayout) => lines.map(({ runs }) => runs.map(({ x }) => x));
const runsOf = ({ lines }: TextLayout) => lines.flatMap(({ runs }) => runs);
const bulletsOf = (layout: TextLayout) => runsOf(layout).flatMap((run) => (run.isBullet ? [run.text] : []));

test("letters keep their family among Chinese, whose font sets the marks that both scripts use", () => {
  const run = { text: "“Q3”增长—don’t", fontFamily: "E", latinFamily: "L", latinFont: "+mj-lt" };
  const layout = lay([para([run])], {}, { boxWidthPx: 900 });
  expect(runsOf(layout).map(({ text, srcFontFamily, fontFamily }) => [text, fontFamily, srcFontFamily])).toEqual(
    [
      ["“", "E"],
      ["Q3", "L"],
      ["”", "E"],
      ["增", "E"],
      ["长", "E"],
      ["—", "E"],
      ["don’t", "L"],
    ].map((at) => [...at, "E"]),
  );
});

test.each([{}, { latinFont: "L" }])(
  "quotes that meet are drawn one by one, as they are measured, with fonts %o",
  (fonts) => {
    const layout = lay([para([{ text: "“‘万’”“亿”", ...fonts }])], {}, { boxWidthPx: 900 });
    expect(runsOf(layout).map(({ text }) => text)).toEqual([..."“‘万’”“亿”"]);
  },
);

describe("line breaking, six characters to a line", () => {
  test.each([
    ["at spaces", ["Hello world"], ["Hello", "world"]],
    ["never at a no-break space", ["abc d\u00a0ef"], ["abc", "d ef"]],
    ["within a word wider than the line", ["abcdefghijklmn"], ["abcdef", "ghijkl", "mn"]],
    ["not after such a word, where the text goes on", ["abcdefgh ij"], ["abcdef", "gh ij"]],
    ["without a blank line for a last space after such a word", ["abcdefgh "], ["abcdef", "gh"]],
    ["without a blank line between such a word and a break", ["abcdefgh", "\n", "x"], ["abcdef", "gh", "x"]],
    ["not before closing punctuation", ["一二三四五六。"], ["一二三四五", "六。"]],
    ["not after an opening bracket", ["一二三四五「六"], ["一二三四五", "「六"]],
    ["at the edge where no place is allowed", ["一。。。。。。"], ["一。。。。。", "。"]],
    ["after a hyphen", ["a bc-def"], ["a bc-", "def"]],
    ["not after a sign or within a range", ["abc -de 12-34"], ["abc", "-de", "12-34"]],
    ["not before a hyphen in another format", ["a bcde", "-f"], ["a", "bcde-f"]],
    ["not before a closing quote", ["一二三四五六”七"], ["一二三四五", "六”七"]],
    ["not before an ellipsis or a dash", ["一二三四五六……七八九——"], ["一二三四五", "六……七八", "九——"]],
    ["not after an opening quote", ["一二三四五“六"], ["一二三四五", "“六"]],
    ["between quotes that close and open", ["一二三四”“五”"], ["一二三四”", "“五”"]],
    ["not where a word merely changes its format", ["ab cd", "ef"], ["ab", "cdef"]],
    ["within such a word when it is too wide", ["a b", "cdefghi"], ["a", "b", "cdefgh", "i"]],
    ["where the format changes after a hyphen", ["a bc-", "def"], ["a bc-", "def"]],
    ["between Thai words", ["ภาษาไทย"], ["ภาษา", "ไทย"]],
    ["at a vertical tab and after a last break", ["a\vb\n"], ["a", "b", ""]],
  ])("%s", (_, runs, lines) => {
    expect(texts(lay([para(runs)]))).toEqual(lines);
  });

  test.each([
    ["one hangs where none is left", "一二三四五六。七", ["一二三四五六。", "七"]],
    ["none where another mark follows", "一二三四五六。”七", ["一二三四五", "六。”七"]],
    ["the last of two where the first fits", "一二三四五？！七", ["一二三四五？！", "七"]],
    ["no bracket", "一二三四五六）七", ["一二三四五", "六）七"]],
  ])("closing marks behind the line's end: %s", (_, text, lines) => {
    expect(texts(lay([para(text, { hangingPunct: true })]))).toEqual(lines);
  });

  test("a mark that hangs counts neither for alignment nor for justification", () => {
    const firstLine = (align: TextAlign, text: string) =>
      lay([para(text, { align, hangingPunct: true })], {}, { boxWidthPx: 65 }).lines[0]!.runs.map(({ x }) => x);
    expect(firstLine("right", "一二三四五六。七")).toEqual([5, 15, 25, 35, 45, 55, 65]);
    expect(firstLine("justify", "一二三四五六。七")).toEqual([0, 11, 22, 33, 44, 55, 65]);
  });

  test.each<[string, Partial<ParagraphModel>, number[]]>([
    ["an inch apart", {}, [0, 96, 192]],
    ["as far apart as the paragraph says", { tabSpacing: 40 * PX }, [0, 40, 80]],
    ["at stops of its own, then on", { tabStops: [{ pos: 30 * PX, align: "left" }] }, [0, 30, 96]],
    [
      "with the text before or around the stop",
      {
        tabStops: [
          { pos: 60 * PX, align: "right" },
          { pos: 150 * PX, align: "center" },
        ],
      },
      [0, 40, 140],
    ],
    ["and first at the margin that the line hangs from", { marL: 50 * PX, indent: -50 * PX }, [0, 50, 96]],
  ])("tabs lead to stops %s", (_, properties, expected) => {
    const layout = lay([para("a\tbc\tde", properties)], {}, { boxWidthPx: 400 });
    expect(runsOf(layout).flatMap(({ text, x }) => (text === "\t" ? [] : x))).toEqual(expected);
  });

  test("a tab after a word wider than the line stays behind it", () => {
    expect(runsOf(lay([para("abcdefgh\tij")])).map(({ text, x }) => [text, x])).toEqual([
      ["abcdef", 0],
      ["gh", 0],
      ["ij", 0],
    ]);
  });

  test("lines have the information that an editor needs about their ends", () => {
    const { lines } = lay([para(["Hello world", "\n"])]);
    expect(lines).toMatchObject([
      { paraStart: true, trailingSpace: true },
      { softBreakAfter: 1 },
      { paraStart: false },
    ]);
    expect(lines[2]!.runs).toMatchObject([{ text: "", widthPx: 0, srcRunIdx: 0, fontSizePx: 20 }]);
    expect(texts(lay([para("Hello world")], { wrap: false }))).toEqual(["Hello world"]);
  });

  test("an empty paragraph is as high as text in it would be", () => {
    expect(lay([{ runs: [], emptyRun: { text: "", fontSize: 30 } }, para("x")]).lines).toMatchObject([
      { height: 48 },
      { height: 24 },
    ]);
  });

  test("a first-line indent takes its room from the line", () => {
    const indented = lay([para("一二三四五六", { indent: 20 * PX, align: "right" })]);
    expect(texts(indented)).toEqual(["一二三四", "五六"]);
    expect(starts(indented)).toEqual([
      [20, 30, 40, 50],
      [40, 50],
    ]);
  });
});

test.each([
  [{}, 28.8, 24],
  [{ lineHeight: 150 }, 43.2, 31.68],
  [{ lineExact: 20 }, 26.67, 19.56],
])("the line box of 24 px text with %j", (spacing, height, baseline) => {
  const [line] = lay([para([{ text: "a", fontSize: 18 }], spacing)]).lines;
  expect(line!.height).toBeCloseTo(height);
  expect(line!.runs[0]!.baselineY).toBeCloseTo(baseline);
});

test("runs carry their script's family, their effects and their raised baseline", () => {
  const shadow = { color: "#000000", blurRad: PX, dist: 2 * PX, dirDeg: 0 };
  const run = { text: "a中", eaFont: "Song", color: "#FF000080", shadow, baseline: 30, letterSpacing: 3 };
  const metrics = { ...MONOSPACE, substituted: ({ fontFamily }: { fontFamily: string }) => fontFamily === "Song" };
  const [latin, han] = runsOf(lay([para([run])], {}, { metrics }));
  expect(latin).toMatchObject({
    fontFamily: "Arial",
    widthPx: expect.closeTo(10.67),
    baselineY: 14,
    baselineShiftPx: 6,
  });
  expect(latin!.shadow).toEqual({ color: "#00000080", blurPx: 1, offsetX: 2, offsetY: 0 });
  expect([latin!.kerningOff, han!.kerningOff, han!.fontFamily]).toEqual([undefined, true, "Song"]);
});

test("right-to-left words are reordered as wholes and align right", () => {
  const layout = lay([para("אב גד ab cd")], {}, { boxWidthPx: 200 });
  const words = runsOf(layout).filter(({ text }) => text !== " ");
  expect(words.map(({ text, rtl }) => [text, rtl])).toEqual([
    ["ab", undefined],
    ["cd", undefined],
    ["גד", true],
    ["אב", true],
  ]);
  expect(words.at(-1)).toMatchObject({ x: 180, logicalOrder: 0 });
  expect(layout.lines[0]).not.toHaveProperty("align");
  expect(runsOf(lay([para("א😀ב😀")])).every(({ text }) => !/\p{Surrogate}/u.test(text))).toBe(true);
});

test("a byte order mark gives a paragraph no direction", () => {
  expect(starts(lay([para("\ufeffab")]))).toEqual([[0]]);
});

test("lines report only the list levels that exist", () => {
  const { lines } = lay([-1, 0, 3, 12].map((level) => para("a", { level })));
  expect(lines.map(({ level }) => level)).toEqual([undefined, undefined, 3, 8]);
});

test("justification widens spaces and full-width characters, keeps words whole, and spares the last line", () => {
  expect(starts(lay([para("a b\u00a0c dd e", { align: "justify" })]))).toEqual([
    [0, 10, 25, 50],
    [0, 20, 30],
  ]);
  const han = lay([para("中文字中", { align: "justify" })], {}, { boxWidthPx: 38 });
  expect(starts(han)).toEqual([[0, 14, 28], [0]]);
  expect(runsOf(han)[0]!.justifyExtraPx).toBe(4);
  const mixed = starts(lay([para("中文12 ab中文中文", { align: "justify" })], {}, { boxWidthPx: 96 }));
  expect(mixed[0]?.map((x) => Number(x.toFixed(1)))).toEqual([0, 11.2, 22.4, 42.4, 53.6, 74.8, 86]);
});

test("distributed characters fill even the last line", () => {
  expect(starts(lay([para("中 文", { align: "distribute" })], {}, { boxWidthPx: 50 }))).toEqual([[0, 20, 40]]);
});

describe("bullets", () => {
  test.each([
    ["romanUcParenR", 4, "IV)"],
    ["romanLcParenBoth", 1994, "(mcmxciv)"],
    ["alphaLcPeriod", 27, "aa."],
    ["alphaUcPeriod", 702, "ZZ."],
    ["ea1ChsPlain", 12, "十二"],
    ["ea1ChtPeriod", 20, "二十."],
    ["ea1JpnChsDbPeriod", 2, "二."],
    ["ea1ChsPlain", 100, "100"],
    ["circleNumWdBlackPlain", 11, "⓫"],
    ["circleNumDbPlain", 21, "21"],
    ["arabicDbPlain", 7, "７"],
    ["hindiNumParenR", 5, "5)"],
    [undefined, 3, "3."],
  ])("%s writes %i as %s", (numType, startAt, label) => {
    expect(bulletsOf(lay([para("a", { bullet: { type: "number", numType, startAt } })]))).toEqual([label]);
  });

  test("each level counts on its own; an empty item is skipped and a plain paragraph restarts", () => {
    const item = (level: number, text = "a") => para(text, { level, marL: 0, bullet: { type: "number" } });
    const list = [item(0), item(1), item(1), item(0, ""), item(0), item(1), para("b"), item(0)];
    expect(bulletsOf(lay(list))).toEqual(["1.", "1.", "2.", "2.", "1.", "1."]);
  });

  test("another scheme starts another list", () => {
    const item = (numType: string, startAt?: number) => para("a", { bullet: { type: "number", numType, startAt } });
    const list = [item("arabicPlain"), item("arabicPlain"), item("alphaLcParenR"), item("romanUcPeriod", 4)];
    expect(bulletsOf(lay(list))).toEqual(["1", "2", "a)", "IV."]);
  });

  test.each([
    ["Wingdings", "Ø", "➢"],
    ["Wingdings 3", "\uf07d", "▸"],
    ["Wingdings", "\uf000", "•"],
    ["Symbol", "\uf0b7", "•"],
    ["Symbol", "·", "•"],
  ])("a bullet of the missing font %s is an ordinary character, as large beside Chinese text", (font, char, text) => {
    const metrics = { ...MONOSPACE, substituted: () => true };
    const chinese = { text: "中", eaFont: "Song", fontFamily: "Song" };
    const layout = lay([para([chinese], { bullet: { type: "char", char, font } })], {}, { metrics });
    expect(runsOf(layout)[0]).toMatchObject({ text, fontFamily: "Arial" });
  });

  test("a bullet has its inherited formats, unless it was changed to have none", () => {
    const inherited = { color: "#FF0000", font: "Arial", sizePct: 50 };
    const bullets: BulletModel[] = [
      { type: "char", char: "-", inherited },
      { type: "char", char: "-", color: "", font: "", sizePct: 100, inherited },
    ];
    const paragraphs = bullets.map((bullet) => para([{ text: "a", color: "#0000FF", fontFamily: "F" }], { bullet }));
    const [small, plain] = lay(paragraphs).lines.map(({ runs }) => runs[0]);
    expect(small).toMatchObject({ color: "#FF0000", fontFamily: "Arial", fontSizePx: 10 });
    expect(plain).toMatchObject({ color: "#0000FF", fontFamily: "F", fontSizePx: 20 });
    const body = { paragraphs, insets: { l: 0, t: 0, r: 0, b: 0 }, autofit: "none", wrap: true } as const;
    expect(editableText(body, MONOSPACE).paragraphs.map(({ format }) => format.bullet)).toStrictEqual([
      { type: "char", char: "-", ...inherited },
      { type: "char", char: "-", sizePct: 100 },
    ]);
  });

  test("a bullet is in the indent, or else moves the first line", () => {
    const bullet: BulletModel = { type: "char", char: "§", font: "Wingdings" };
    const hanging = lay([para("abc de", { bullet, marL: 20 * PX, indent: -20 * PX })]);
    expect(starts(hanging)).toEqual([[0, 20], [20]]);
    expect(runsOf(hanging)[0]).toMatchObject({ text: "\uf0a7", fontFamily: "Wingdings" });
    expect(starts(lay([para("abc de", { bullet })]))).toEqual([[0, 10], [0]]);
  });

  test.each([
    ["Arial", "Arial"],
    ["+mj-lt", "Song"],
    [undefined, "Song"],
  ])("the font %s draws a bullet before Chinese text in %s", (font, fontFamily) => {
    const text = { text: "中", eaFont: "Song", fontFamily: "Song" };
    expect(runsOf(lay([para([text], { bullet: { type: "char", char: "•", font } })]))[0]).toMatchObject({ fontFamily });
  });

  test.each([
    ["Arial", ["latin", "sc", "latin"]],
    ["微软雅黑", ["sc", "sc", "sc"]],
  ])("where %s is missing, a Chinese font stands in only for what is Chinese", (family, drawn) => {
    const metrics = { ...MONOSPACE, displayFamily: ({ substScript = "latin" }) => substScript };
    const text: RunModel = { text: "中a", fontFamily: family, fontScriptHint: "sc" };
    const paragraphs = [para([text], { bullet: { type: "char", char: "•", font: family } })];
    expect(runsOf(lay(paragraphs, {}, { metrics })).map(({ fontFamily }) => fontFamily)).toEqual(drawn);
    const body = { paragraphs, insets: { l: 0, t: 0, r: 0, b: 0 }, autofit: "none", wrap: true } as const;
    const [edited] = editableText(body, metrics).paragraphs;
    const { wideFace, latinFace } = edited?.runs[0]?.look ?? {};
    expect([edited?.format.bullet?.font, wideFace, latinFace]).toEqual(drawn);
  });
});

describe("frames", () => {
  const lines = (count: number) => Array.from({ length: count }, () => para("a"));

  test("centred text stays in the middle of a box that is smaller than its margins", () => {
    const insets = { l: 10 * PX, t: 5 * PX, r: 10 * PX, b: 5 * PX };
    const small = { boxWidthPx: 12, boxHeightPx: 8 };
    const layout = lay([para("a", { align: "center" })], { insets, anchor: "middle", wrap: false }, small);
    expect(layout.insets.l + layout.lines[0]!.runs[0]!.x + 5).toBeCloseTo(6);
    expect(layout.insets.t + layout.lines[0]!.top + 12).toBeCloseTo(4);
  });

  test("the space before the first paragraph is left out, and that after the last one of a cell", () => {
    const spaced = [0, 1].map(() => para("a", { spaceBefore: 12, spaceAfterPct: 50 }));
    expect(lay(spaced).lines.map(({ top }) => top)).toEqual([0, 52]);
    expect([lay(spaced).contentHeight, lay(spaced, {}, { trimEdgeSpacing: true }).contentHeight]).toEqual([88, 76]);
  });

  test.each([
    ["within the allowance", 4, 94, {}, 1, undefined],
    ["to the first step that fits", 5, 100, {}, 0.85, 0.1],
    ["no further than the last step", 9, 100, {}, 0.7, 0.2],
    ["keeping a larger stored reduction", 5, 98, { lnSpcReduction: 0.15 }, 0.925, 0.15],
    ["to a stored scale only", 20, 100, { fontScale: 0.625 }, 0.625, undefined],
  ])("text shrinks %s", (_, count, boxHeightPx, stored, fontScale, reduction) => {
    const layout = lay(lines(count), { autofit: "shrink", ...stored }, { boxHeightPx });
    expect([layout.fontScale, layout.lnSpcReduction]).toEqual([fontScale, reduction]);
  });

  test.each([
    ["中", 0.56, undefined, 1.08],
    ["a", 0.7, 0.2, 0.864],
  ])("shrinking moves no line of full-width characters into the next (%s)", (text, ...expected) => {
    const tight = Array.from({ length: 9 }, () => para(text, { lineHeight: 90 }));
    const layout = lay(tight, { autofit: "shrink" });
    const closeness = layout.lines[1]!.top / runsOf(layout)[0]!.fontSizePx;
    expect([layout.fontScale, layout.lnSpcReduction, closeness]).toEqual(
      expected.map((at) => (typeof at === "number" ? expect.closeTo(at, 3) : at)),
    );
  });

  test("a text whose line spacing can't be reduced further still fills its frame", () => {
    const title = para([{ text: "一".repeat(24), fontSize: 30 }], { lineHeight: 90 });
    const layout = lay([title], { autofit: "shrink" }, { boxWidthPx: 200, boxHeightPx: 56 });
    expect([layout.lines.length, layout.fontScale]).toEqual([2, 0.64]);
    expect(layout.contentHeight).toBeLessThanOrEqual(56);
  });

  test("anchored text overflows away from its anchor", () => {
    expect((["middle", "bottom"] as const).map((anchor) => lay(lines(5), { anchor }).lines[0]!.top)).toEqual([
      -10, -20,
    ]);
  });

  test("lines flow into columns", () => {
    const layout = lay(lines(5), { numCol: 2, spcCol: 20 * PX }, { boxWidthPx: 200 });
    expect(layout.lines.at(-1)).toMatchObject({ top: 0, runs: [{ x: 110, baselineY: 20 }] });
    expect([layout.contentHeight, layout.inkBottom]).toEqual([96, undefined]);
  });

  test("only plain runs whose bounds are known get an ink box", () => {
    const runInkBounds = (text: string) => {
      if (text === "c") throw new Error("no outlines");
      return { x0: 1, y0: -10, x1: 9, y1: 0, baselineDeltaPx: 1, epsilonPx: 0.5 };
    };
    const paragraph = para(["a", { text: "b", underline: true }, "c"]);
    const layout = lay([paragraph], { anchor: "bottom" }, { metrics: { ...MONOSPACE, runInkBounds } });
    expect(runsOf(layout).map(({ ink }) => ink)).toEqual([{ x0: 1, y0: 87, x1: 9, y1: 97 }, undefined, undefined]);
  });

  test.each([
    ["vert", { x: 56, baselineY: 16, rotate90: true }],
    ["vert270", { x: 4, baselineY: 116, rotate270: true }],
  ] as const)("%s text breaks along the height", (vert, first) => {
    const layout = lay([para("abcd efgh ij")], { vert });
    expect(texts(layout)).toEqual(["abcd efgh", "ij"]);
    expect(runsOf(layout)[0]).toMatchObject(first);
    expect([layout.contentHeight, layout.inkBottom, layout.lines[0]!.inkBottomOffset]).toEqual([
      90,
      undefined,
      undefined,
    ]);
  });

  test("East Asian columns run from the right, with Latin words on their side", () => {
    const { lines } = lay([para(["日本Word", "\n", "語"], { align: "center" })], { vert: "eaVert" });
    expect(lines).toMatchObject([
      { top: 10, height: 80, softBreakAfter: 1, runs: [{ x: 43, baselineY: 26 }, {}, { x: 58, rotate90: true }] },
      { paraStart: false, runs: [{ text: "語", x: 19 }] },
    ]);
  });

  test("hanging punctuation also extends below a vertical column", () => {
    const column = (align: TextAlign) =>
      lay(
        [para("一二三。四", { align, hangingPunct: true })],
        { vert: "eaVert" },
        { boxWidthPx: 100, boxHeightPx: 64 },
      ).lines.map(({ top, height, runs }) => [top, height, runs.length]);
    expect(column("justify")).toEqual([
      [0, 64, 4],
      [0, 20, 1],
    ]);
  });

  test("a column begins with no closing mark", () => {
    const layout = lay([para("日本語日本語。本")], { vert: "eaVert" });
    expect(texts(layout)).toEqual(["日本語日本", "語。本"]);
  });

  test("in vertical text, brackets are rotated, and commas move to the right", () => {
    const { lines } = lay([para("（日，本")], { vert: "eaVert" });
    expect(lines[0]?.runs).toMatchObject([{ rotate90: true }, { x: 43 }, { x: 55, baselineY: 34 }, { x: 43 }]);
  });

  test.each<[string, string, ParagraphModel["align"], string[], number[]]>([
    ["not before closing punctuation", "一二三四五。六", undefined, ["一二三四", "五。六"], [0, 20, 40, 60]],
    ["within a word longer than a column", "abcdefghijkl", undefined, ["abcdefghij", "kl"], [0]],
    ["and a space is as long as it is wide", "一 a b", undefined, ["一 a b"], [0, 20, 30, 40, 50]],
    ["and are filled but for the last", "一二三 ab五", "justify", ["一二三 ab", "五"], [0, 22.5, 45, 67.5, 80]],
    ["and are filled in any case", "一二", "distribute", ["一二"], [0, 80]],
  ])("columns break %s", (_, text, align, columns, tops) => {
    const layout = lay([para(text, { align })], { vert: "eaVert" });
    expect(texts(layout)).toEqual(columns);
    expect(layout.lines[0]?.runs.map(({ baselineY }) => baselineY - 16)).toEqual(tops);
  });

  test.each([
    ["wordArtVert", "Stack", "ed", [7, 31]],
    ["wordArtVertRtl", "Stack", "ed", [43, 19]],
    ["eaVert", "一二三四五", "六", [43, 19]],
    ["mongolianVert", "一二三四五", "六", [7, 31]],
  ] as const)("of %s, the columns %s and %s begin at %j", (vert, first, second, columns) => {
    const layout = lay([para(first + second)], { vert });
    expect(texts(layout)).toEqual([first, second]);
    expect(starts(layout).map(([x]) => x)).toEqual(columns);
  });
});

test("superscripts have two thirds of the font size, but the line keeps its height", () => {
  const { lines } = lay([para([{ text: "2", baseline: 30, fontSize: 22.5 }])]);
  expect(lines).toMatchObject([{ height: 36, runs: [{ fontSizePx: 20, baselineShiftPx: 9 }] }]);
});

test("small capitals don't split words, and the line keeps its height", () => {
  const layout = lay([para([{ text: "Ab Cde", cap: "small" }])], {}, { boxWidthPx: 50 });
  expect(texts(layout)).toEqual(["AB", "CDE"]);
  expect(runsOf(layout).map(({ fontSizePx }) => fontSizePx)).toEqual([20, 16, 20, 16]);
  expect(layout.lines.map(({ height }) => height)).toEqual([24, 24]);
});

test.each([
  ["hang together", "عا", "لم", "عا|لم"],
  ["hang together", "بال", "عا", "بال\u200d|\u200dعا"],
  ["stand apart", "بال ", "عا", "بال| |عا"],
])("Arabic letters of two formats %s as they would in one", (_, first, second, expected) => {
  const runs = runsOf(lay([para([first, second])], {}, { boxWidthPx: 500 }));
  const inOrder = runs.toSorted((a, b) => a.logicalOrder! - b.logicalOrder!);
  expect(inOrder.map(({ text }) => text).join("|")).toBe(expected);
});

test("a first line hangs no further than the margin", () => {
  const hanging = [0, 10].map((marL) => para("a", { marL: marL * PX, indent: -30 * PX }));
  expect(starts(lay(hanging))).toEqual([[0], [0]]);
});

test.each<[ParagraphModel["align"], number[]]>([
  [undefined, [50, 20]],
  ["left", [30, 0]],
])("a right-to-left paragraph aligned %s has its bullet and margin on the right", (align, expected) => {
  const format = { rtl: true, align, marL: 20 * PX, indent: -20 * PX, bullet: { type: "char" } } as const;
  expect(starts(lay([para("אב", format)]))).toEqual([expected]);
});

test("cutting a word takes about as much measuring as the word is long", () => {
  let measured = 0;
  const measure: TextMetrics["measure"] = (text) => {
    measured += text.length;
    return text.replaceAll("\u200b", "").length * 10;
  };
  const word = `${"\u200b".repeat(4000)}abcdefgh`;
  expect(texts(lay([para(word)], {}, { metrics: { ...MONOSPACE, measure } })).at(-1)).toBe("gh");
  expect(measured).toBeLessThan(50 * word.length);
});

describe("a text that is centred as a whole", () => {
  const lines = (align?: ParagraphModel["align"]) => [para("ab", align && { align }), para("abcd", align && { align })];
  test.each<[string, ParagraphModel[], Partial<TextBodyModel>, number[]]>([
    ["keeps its left edge", lines(), {}, [10, 10]],
    ["keeps its right edge", lines("right"), {}, [30, 10]],
    ["changes nothing for centred lines", lines("center"), {}, [20, 10]],
    ["takes the whole width where it wraps", [para("abcd efg")], {}, [0, 0]],
    ["stands out on both sides", [para("ab"), para("abcdefgh")], { wrap: false }, [-10, -10]],
  ])("%s", (_, paragraphs, body, expected) => {
    expect(starts(lay(paragraphs, { isCentered: true, ...body })).map(([x]) => x)).toEqual(expected);
  });

  test("stands in the middle of a column", () => {
    const body = { isCentered: true, vert: "eaVert" } as const;
    expect(lay([para("一"), para("二三")], body).lines.map(({ top }) => top)).toEqual([30, 30]);
  });
});

describe("text that is turned against its box of 60 by 100", () => {
  const insets = { l: 1 * PX, t: 2 * PX, r: 3 * PX, b: 4 * PX };
  test.each([
    [90, { x: 57, y: 2, w: 94, h: 56 }],
    [180, { x: 57, y: 96, w: 56, h: 94 }],
    [-90, { x: 1, y: 96, w: 94, h: 56 }],
    [360, undefined],
  ])("by %i degrees fills it, with the insets on their sides", (rotationDeg, area) => {
    const { turned, insets: own } = lay([para("abcd efg")], { insets }, { rotationDeg });
    const { x = 0, y = 0, ...size } = area ?? {};
    expect(turned).toEqual(
      area && { ...size, x: expect.closeTo(x), y: expect.closeTo(y), rotationDeg: (rotationDeg + 360) % 360 },
    );
    expect(own).toEqual({ l: 1, t: 2, r: 3, b: 4 });
  });
});
