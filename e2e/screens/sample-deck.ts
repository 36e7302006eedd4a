/** A short, realistic deck for the screenshots. */
import { type Box, buildDeck, shapeXml, solidFillXml, tableXml } from "../../pptx-runtime/testing/index.ts";
import { EMU_PER_PT } from "../../shared/index.ts";

const [NAVY, BLUE, PALE, GREY, WHITE] = ["14284B", "1F6FEB", "EEF3FB", "55627A", "FFFFFF"];

type Line = readonly [text: string, size: number, color: string, bold?: "bold"];

/** Creates a box from pixels. On a slide that is 960 pixels wide, a pixel is a point. */
function box(x: number, y: number, w: number, h: number): Box {
  return [x * EMU_PER_PT, y * EMU_PER_PT, w * EMU_PER_PT, h * EMU_PER_PT];
}

function paragraphs(lines: readonly Line[], align = "l"): string {
  const run = ([text, size, color, bold]: Line) =>
    `<a:r><a:rPr lang="zh-CN" sz="${size * 100}" b="${bold ? 1 : 0}">${solidFillXml(color)}</a:rPr><a:t>${text}</a:t></a:r>`;
  return lines.map((line) => `<a:p><a:pPr algn="${align}"/>${run(line)}</a:p>`).join("");
}

function title(text: string): string {
  const words = paragraphs([[text, 30, NAVY, "bold"]]);
  return shapeXml({ id: 2, name: "标题", placeholder: 'type="title"', box: box(56, 32, 848, 72), paragraphs: words });
}

function card(id: number, at: Box, fill: string, lines: readonly Line[], preset = "rect"): string {
  const [properties, bodyPr] = [solidFillXml(fill), '<a:bodyPr anchor="ctr"/>'];
  return shapeXml({
    id,
    name: lines[0]?.[0],
    box: at,
    preset,
    properties,
    bodyPr,
    paragraphs: paragraphs(lines, "ctr"),
  });
}

const FIGURES = [
  ["4.2 亿", "营业收入", "同比增长 18%"],
  ["1,260", "付费客户", "净增 214 家"],
  ["93%", "续约率", "提升 4 个百分点"],
] as const;

const REGIONS = [
  ["区域", "收入（万元）", "同比", "目标完成率"],
  ["华东", "16,800", "+24%", "108%"],
  ["华南", "11,300", "+17%", "101%"],
  ["华北", "9,100", "+12%", "96%"],
];

/** The deck. With more than four slides, these four are repeated. */
export function sampleDeck(slideCount = 4): Uint8Array {
  const cover = paragraphs([
    ["第三季度经营回顾", 48, WHITE, "bold"],
    ["增长、客户与下一步", 22, "B9CDEF"],
  ]);
  const figures = FIGURES.map(([figure, name, change], index) =>
    card(3 + index, box(64 + index * 284, 160, 264, 260), PALE, [
      [figure, 44, BLUE, "bold"],
      [name, 20, NAVY],
      [change, 16, GREY],
    ]),
  );
  const steps = ["十月：试点", "十一月：推广", "十二月：复盘"].map((step, index) =>
    card(3 + index, box(64 + index * 280, 220, 272, 110), BLUE, [[step, 20, WHITE, "bold"]], "homePlate"),
  );
  const slides = [
    {
      background: `<p:bg><p:bgPr>${solidFillXml(NAVY)}<a:effectLst/></p:bgPr></p:bg>`,
      shapes: [
        shapeXml({ id: 2, name: "标题", box: box(96, 200, 760, 130), paragraphs: cover }),
        shapeXml({ id: 3, name: "色条", box: box(72, 208, 8, 100), properties: solidFillXml(BLUE) }),
      ],
    },
    { shapes: [title("三项关键指标均好于预期"), ...figures] },
    { shapes: [title("华东贡献了四成收入"), tableXml(REGIONS, { id: 3, box: box(64, 150, 832, 260) })] },
    { shapes: [title("第四季度分三步推进"), ...steps] },
  ];
  return buildDeck({
    size: { cx: 960 * EMU_PER_PT, cy: 540 * EMU_PER_PT },
    slides: Array.from({ length: slideCount }, (_, index) => slides[index % slides.length] ?? ""),
  });
}
