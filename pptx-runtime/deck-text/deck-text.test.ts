import { expect, test } from "vitest";
import { addSlideComment, moveSlide, openPptx, savePptx, setSlideHidden, setSlideNotes } from "../file/index.ts";
import {
  type Box,
  buildDeck,
  groupXml,
  pictureXml,
  type SlideDescription,
  shapeXml,
  tableXml,
} from "../testing/index.ts";
import { deckText } from "./index.ts";

const INCH = 914_400;
const box = (x: number, y: number, width: number, height: number): Box => [
  x * INCH,
  y * INCH,
  width * INCH,
  height * INCH,
];

async function pageText(slide: SlideDescription | string, parts: Record<string, string> = {}): Promise<string[]> {
  const text = await deckText(buildDeck({ slides: [slide], parts }));
  return text.split("\n").slice(1);
}

test("slides are read in the order of the deck, with notes and comments, and hidden ones are marked", async () => {
  const opened = await openPptx(buildDeck({ slides: ["封面", "数据", "附录"].map((text) => shapeXml({ text })) }));
  moveSlide(opened, 2, 0);
  setSlideNotes(opened, 0, "先说结论");
  addSlideComment(opened, 1, { author: "王伟", text: "换一张图" });
  const [, , last] = opened.deck.slides;
  if (last) setSlideHidden(last, true);
  expect(await deckText(await savePptx(opened))).toBe(
    [
      "## Slide 1\n附录\n[Speaker notes]\n先说结论",
      "## Slide 2\n封面\n[Comment by 王伟: 换一张图]",
      "## Slide 3 (hidden)\n数据",
    ].join("\n\n"),
  );
});

test("threaded comments are read with their authors and replies", async () => {
  const said = (text: string) => `<p188:txBody><a:p><a:r><a:t>${text}</a:t></a:r></a:p></p188:txBody>`;
  const comment = `<p188:cm authorId="{1}" status="resolved"><p188:replyLst><p188:reply authorId="{2}">${said("已改")}</p188:reply></p188:replyLst>${said("单位不对")}</p188:cm>`;
  const bytes = buildDeck({
    slides: [
      {
        rels: [
          {
            id: "rId9",
            type: "http://schemas.microsoft.com/office/2018/10/relationships/comments",
            target: "/ppt/comments/modern.xml",
          },
        ],
      },
    ],
    presentation: {
      rels: [
        {
          id: "rId99",
          type: "http://schemas.microsoft.com/office/2018/10/relationships/authors",
          target: "/ppt/authors.xml",
        },
      ],
    },
    parts: {
      "ppt/comments/modern.xml": `<p188:cmLst>${comment}</p188:cmLst>`,
      "ppt/authors.xml":
        '<p188:authorLst><p188:author id="{1}" name="李娜"/><p188:author id="{2}" name="王伟"/></p188:authorLst>',
    },
  });
  expect(await deckText(bytes)).toBe("## Slide 1\n[Comment by 李娜: 单位不对] (resolved)\n  [Comment by 王伟: 已改]");
});

test("texts are read in the order of their positions on the slide, and not in the order of the file", async () => {
  const card = (column: number, title: string, text: string) => [
    shapeXml({ text, box: box(0.5 + 3 * column, 3, 2.5, 2) }),
    shapeXml({ text: title, box: box(0.5 + 3 * column, 2.4, 2.5, 0.5) }),
  ];
  const cards = [card(2, "渠道", "二十家"), card(0, "价格", "599 元"), card(1, "时间", "四月")].flat();
  const shapes = [
    ...cards,
    shapeXml({ text: "来源：市场部", box: box(0.5, 6.5, 4, 0.4) }),
    shapeXml({ text: "旧稿", box: box(-5, 2, 3, 1) }),
    shapeXml({ text: "新品发布", placeholder: 'type="title"', box: box(0.5, 0.4, 9, 1) }),
  ];
  expect(await pageText({ shapes })).toEqual([
    "新品发布",
    "价格",
    "599 元",
    "时间",
    "四月",
    "渠道",
    "二十家",
    "来源：市场部",
  ]);
  const rightToLeft = ["أول", "ثان"].map((text, at) =>
    shapeXml({
      paragraphs: `<a:p><a:pPr rtl="1"/><a:r><a:t>${text}</a:t></a:r></a:p>`,
      box: box(6 - 4 * at, 2, 3, 1),
    }),
  );
  expect(await pageText({ shapes: rightToLeft.toReversed() })).toEqual(["أول", "ثان"]);
});

test("strikethrough, superscripts, list numbers and ticks are kept in the text", async () => {
  const run = (text: string, look = "") => `<a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r>`;
  const paragraphs = [
    `<a:p>${run("99", 'strike="sngStrike"')}${run("000", 'strike="sngStrike"')}${run("88000 元，10")}${run("6", 'baseline="30000"')} </a:p>`,
    ...["甲方", "乙方"].map((text) => `<a:p><a:pPr><a:buAutoNum type="arabicParenR"/></a:pPr>${run(text)}</a:p>`),
    `<a:p><a:pPr lvl="1"/>${run("法人")}</a:p>`,
    `<a:p><a:r><a:rPr><a:latin typeface="Wingdings"/></a:rPr><a:t>þ同意</a:t></a:r></a:p>`,
    ...["ü", "û", "Ø"].map(
      (char) => `<a:p><a:pPr><a:buFont typeface="Wingdings"/><a:buChar char="${char}"/></a:pPr>${run("盖章")}</a:p>`,
    ),
    `<a:p><a:r><a:t>第 </a:t></a:r><a:fld id="{1}" type="slidenum"><a:t>‹#›</a:t></a:fld></a:p>`,
  ].join("");
  expect(await pageText(shapeXml({ paragraphs }))).toEqual([
    "~~99000~~88000 元，10⁶",
    "1) 甲方",
    "2) 乙方",
    "  法人",
    "☑同意",
    "✓ 盖章",
    "✗ 盖章",
    "盖章",
    "第 1",
  ]);
});

test("tables, pictures and groups are read at their positions, and an equation as text", async () => {
  const merged = tableXml([
    ["2025", "", "2026"],
    ["", "7", "9"],
    ["", "8", ""],
  ])
    .replace(/<a:tc>(.*?)<\/a:tc><a:tc>/, '<a:tc gridSpan="2">$1</a:tc><a:tc hMerge="1">')
    .replace(/<a:tc>(?=((?!<a:tc>).)*>9<)/, '<a:tc rowSpan="2">');
  const fraction = "<m:f><m:num><m:r><m:t>a+b</m:t></m:r></m:num><m:den><m:r><m:t>2</m:t></m:r></m:den></m:f>";
  const equation = `<a:p><a:r><a:t>均值 </a:t></a:r><a14:m><m:oMath>${fraction}</m:oMath></a14:m></a:p>`;
  const shapes = [
    `<mc:AlternateContent><mc:Choice Requires="a14">${shapeXml({ id: 7, paragraphs: equation, box: box(1, 6, 3, 0.5) })}</mc:Choice><mc:Fallback>${shapeXml({ id: 7, text: " ", box: box(1, 6, 3, 0.5) })}</mc:Fallback></mc:AlternateContent>`,
    pictureXml("none", { id: 4, box: box(1, 4, 1, 1) }).replace("<p:cNvPr ", '<p:cNvPr descr="工厂大门" '),
    ...[5, 6].map((id) => pictureXml("none", { id, box: box(1, id - 0.1, 0.5, 0.5) })),
    groupXml([shapeXml({ text: "组内" })], { id: 8, box: box(1, 3, 3, 0.5) }),
    merged,
  ];
  expect(await pageText({ shapes })).toEqual([
    "| 2025 |  | 2026 |",
    "|  | 7 | 9 |",
    "|  | 8 | 〃 |",
    "组内",
    "[Picture: 工厂大门]",
    "[2 pictures]",
    "均值 (a+b)/2",
  ]);
});

test("a chart is read as a table of its values, and a diagram as a nested list", async () => {
  const frame = (uri: string, data: string, y: number) =>
    '<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="9" name="Frame"/></p:nvGraphicFramePr>' +
    `<p:xfrm><a:off x="0" y="${y * INCH}"/><a:ext cx="6000000" cy="914400"/></p:xfrm>` +
    `<a:graphic><a:graphicData uri="http://example.com/${uri}">${data}</a:graphicData></a:graphic></p:graphicFrame>`;
  const points = (values: readonly (string | number)[]) =>
    values.map((value, at) => `<c:pt idx="${at}"><c:v>${value}</c:v></c:pt>`).join("");
  const series = (name: string, values: readonly number[]) =>
    `<c:ser><c:tx><c:v>${name}</c:v></c:tx><c:cat><c:strLit><c:ptCount val="2"/>${points(["华东", "华南"])}</c:strLit></c:cat>` +
    `<c:val><c:numLit><c:formatCode>0%</c:formatCode><c:ptCount val="2"/>${points(values)}</c:numLit></c:val></c:ser>`;
  const title = "<c:title><c:tx><c:rich><a:p><a:r><a:t>完成率</a:t></a:r></a:p></c:rich></c:tx></c:title>";
  const point = (id: number, text: string) =>
    `<dgm:pt modelId="${id}"><dgm:t><a:p><a:r><a:t>${text}</a:t></a:r></a:p></dgm:t></dgm:pt>`;
  const link = (from: number, to: number) => `<dgm:cxn modelId="1${to}" srcId="${from}" destId="${to}" srcOrd="0"/>`;
  const page = {
    shapes: [
      frame("diagram", '<dgm:relIds r:dm="data"/>', 3),
      frame("chart", '<c:chart r:id="chart"/>', 1),
      frame("chart", '<c:chart r:id="pie"/>', 5),
    ],
    rels: [
      { id: "chart", type: "chart", target: "/ppt/chart.xml" },
      { id: "pie", type: "chart", target: "/ppt/pie.xml" },
      { id: "data", type: "diagramData", target: "/ppt/data.xml" },
    ],
  };
  const parts = {
    "ppt/chart.xml": `<c:chartSpace><c:chart>${title}<c:plotArea><c:barChart>${series("计划", [0.5, 1])}${series("实际", [0.25, 0.8])}</c:barChart></c:plotArea></c:chart></c:chartSpace>`,
    "ppt/pie.xml": `<c:chartSpace><c:chart><c:plotArea><c:pieChart>${series("", [3, 1]).replace("0%", "0")}<c:dLbls><c:showPercent val="1"/></c:dLbls></c:pieChart></c:plotArea></c:chart></c:chartSpace>`,
    "ppt/data.xml": `<dgm:dataModel><dgm:ptLst><dgm:pt modelId="0" type="doc"/>${point(1, "总经理")}${point(2, "财务部")}</dgm:ptLst><dgm:cxnLst>${link(0, 1)}${link(1, 2)}</dgm:cxnLst></dgm:dataModel>`,
  };
  expect(await pageText(page, parts)).toEqual([
    "[Chart: 完成率]",
    "|  | 计划 | 实际 |",
    "| 华东 | 50% | 25% |",
    "| 华南 | 100% | 80% |",
    "- 总经理",
    "  - 财务部",
    "[Chart]",
    "| 华东 | 3 (75%) |",
    "| 华南 | 1 (25%) |",
  ]);
});
