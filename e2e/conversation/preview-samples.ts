/** Sample files of every kind, and a thread whose project contains them. */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { encode } from "fast-png";
import UTIF from "utif2";
import { writeZipSync } from "../../ooxml/zip/index.ts";
import { type Chat, panelOf, until } from "../driver/index.ts";
import { askBackend } from "./behind-the-page.ts";

type Files = Record<string, string | Uint8Array>;

/** Creates a thread with these files. The agent's reply links to each file in `linked`. */
export async function threadWithFiles(chat: Chat, files: Files, linked = Object.keys(files)) {
  const links = linked.map((name) => `- [${name}](${name})`).join("\n");
  await chat.ask("整理第三季度的材料", { text: `材料都在这里：\n\n${links}` });
  const { projectPath } = await askBackend(chat.page, "getThread", { params: { id: chat.threadId } });
  const pathOf = (name: string) => join(projectPath, name);
  function write(more: Files) {
    for (const [name, content] of Object.entries(more)) {
      mkdirSync(dirname(pathOf(name)), { recursive: true });
      writeFileSync(pathOf(name), content);
    }
  }
  write(files);
  const panel = panelOf(chat.page);
  return {
    panel,
    pathOf,
    write,
    open: (name: string) => chat.replies.getByRole("link", { name, exact: true }).click(),
    /** The PDF viewer draws in a second frame with the same address. */
    pdfShown: () =>
      until("the PDF", async () => chat.window.frames().filter((one) => one.url().startsWith("blob:"))[1]),
    frame: (name: string) => panel.frameLocator(`iframe[title="${name}"]`),
    tool: (name: string) => panel.getByRole("toolbar").getByRole("button", { name, exact: true }),
  };
}

function gradient(width: number, height: number): Uint8Array<ArrayBuffer> {
  const pixel = (at: number) => [((at % width) * 200) / width, 110 + (at / width / height) * 90, 220, 255];
  return Uint8Array.from(Array.from({ length: width * height }, (_, at) => pixel(at)).flat());
}

export const png = (width: number, height: number) => encode({ width, height, data: gradient(width, height) });
export const tiff = (width: number, height: number) =>
  new Uint8Array(UTIF.encodeImage(gradient(width, height), width, height));

/** The file has no cross-reference table. Readers rebuild it. */
export const PDF = `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R
/Annots[<</Type/Annot/Subtype/Link/Rect[0 0 595 700]/Border[0 0 0]/A<</S/URI/URI(https://example.com/terms?v=2)>>>>]
/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>> endobj
4 0 obj <</Length 50>> stream
BT /F 24 Tf 72 750 Td (Service agreement) Tj ET
endstream endobj
trailer <</Root 1 0 R>>
%%EOF`;

const RELATIONS = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
const NAMESPACES = `xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:r="${RELATIONS}"`;

export const run = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`;
export const paragraph = (text: string, style = "Normal") =>
  `<w:p><w:pPr><w:pStyle w:val="${style}"/></w:pPr>${run(text)}</w:p>`;

/** Builds a Word document. `relations` gives the type and target for each relationship's id. */
export function docx(body: string, relations: Record<string, [string, string]> = {}, more: Files = {}): Uint8Array {
  const related = (all: typeof relations) =>
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${Object.entries(all)
      .map(([id, [type, target]]) => {
        const mode = type === "hyperlink" ? ' TargetMode="External"' : "";
        return `<Relationship Id="${id}" Type="${RELATIONS}/${type}" Target="${target}"${mode}/>`;
      })
      .join("")}</Relationships>`;
  const style = ([id, size]: [string, number]) =>
    `<w:style w:type="paragraph" w:styleId="${id}"><w:name w:val="${id}"/>
      <w:pPr><w:spacing w:before="160" w:after="120"/></w:pPr><w:rPr><w:sz w:val="${size}"/></w:rPr></w:style>`;
  const styles = Object.entries({ Normal: 22, Heading1: 36, Heading2: 28 }).map(style).join("");
  const paper = `<w:sectPr><w:pgSz w:w="11906" w:h="16838"/>
    <w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440"/></w:sectPr>`;
  const parts = {
    "_rels/.rels": related({ main: ["officeDocument", "word/document.xml"] }),
    "word/_rels/document.xml.rels": related({ styles: ["styles", "styles.xml"], ...relations }),
    "word/styles.xml": `<w:styles ${NAMESPACES}>${styles}</w:styles>`,
    "word/document.xml": `<w:document ${NAMESPACES}><w:body>${body}${paper}</w:body></w:document>`,
    ...more,
  };
  return writeZipSync(Object.entries(parts).map(([path, content]) => ({ path, bytes: Buffer.from(content) })));
}

const TEXT_BOX = `<w:r><w:pict><v:shape style="position:absolute;margin-left:240pt;margin-top:6pt;width:150pt;height:30pt">
  <v:textbox><w:txbxContent>${paragraph("见证人：王若楠")}</w:txbxContent></v:textbox></v:shape></w:pict></w:r>`;

export const REPORT = docx(
  [
    paragraph("目录", "Heading1"),
    paragraph("经营概况", "Heading1"),
    paragraph("第三季度收入 1.28 亿元，同比增长 18%，华东区贡献了其中的四成。".repeat(4)),
    paragraph("区域表现", "Heading2"),
    paragraph("华南区新签客户 46 家，续约率回升至 91%。").repeat(60),
    paragraph("下季度计划", "Heading1"),
    "<w:p><w:r><w:t>见合同 HB</w:t><w:noBreakHyphen/><w:t>0417</w:t></w:r></w:p>",
    '<w:p><w:r><w:sym w:font="Wingdings" w:char="F0FE"/><w:t>已盖章</w:t></w:r></w:p>',
    `<w:p><w:pPr><w:spacing w:line="240" w:lineRule="auto"/></w:pPr>${run("签署日期：五月十八日")}${TEXT_BOX}</w:p>`,
  ].join(""),
);

export const SCRIPT = `"""按区域汇总季度收入。"""
import csv
from collections import Counter


def summarise(path: str, limit: int = 5) -> list[tuple[str, float]]:
    totals = Counter()
    with open(path, encoding="utf-8") as rows:
        for row in csv.DictReader(rows):
            totals[row["区域"]] += float(row["收入"])  # 单位：万元
    return totals.most_common(limit)
`;

export const SITE = {
  "site/看板.html": `<!doctype html><html lang="zh"><head><title>看板</title>
    <link rel=stylesheet href="css/main.css?v=2">
    <script src="https://cdn.example.invalid/npm/echarts@5/dist/echarts.min.js"></script></head>
    <body><h1>第三季度经营看板</h1><div id="chart" style="height: 280px"></div>
    <img alt="趋势" src="pictures/趋势.png" width="160"><p><a href="明细.html">查看明细</a></p>
    <script src="echarts-setup.js"></script></body></html>`,
  "site/css/main.css": `@import "colors.css"; body { margin: 24px; font-family: sans-serif }`,
  "site/css/colors.css": "h1 { color: rgb(11, 98, 219) }",
  "site/echarts-setup.js": `echarts.init(document.getElementById("chart")).setOption({ animation: false,
    xAxis: { data: ["华东", "华南", "华北"] }, yAxis: {}, series: { type: "bar", data: [512, 386, 291] } });`,
  "site/明细.html": '<h1>区域明细</h1><a href="#sum">到合计</a><p id="sum">合计 1189</p>',
  "pictures/趋势.png": png(320, 180),
};
