import { expect, test } from "vitest";
import { parseOpenXmlAttachment, writeZipSync } from "./index.ts";

const text = (extension: string, path: string, xml: string) =>
  parseOpenXmlAttachment(extension, writeZipSync([{ path, bytes: Buffer.from(xml) }]));

test("in a Word table each value stays under its heading", async () => {
  const cell = (content = "", properties = "") => `<w:tc><w:tcPr>${properties}</w:tcPr><w:p>${content}</w:p></w:tc>`;
  const said = (words: string) => `<w:r><w:t>${words}</w:t></w:r>`;
  const rows = [
    [cell(said("部门")), cell(said("收入"), '<w:gridSpan w:val="2"/>'), cell(said("备注 &lt;1&gt;"))],
    [cell(said("华东")), cell(), cell(`${said("120")}</w:p><w:p>${said("万")}`), cell()],
    [cell(), cell(), cell(), cell()],
    [
      '<w:trPr><w:gridBefore w:val="1"/></w:trPr>',
      cell(said("80")),
      `<w:tc><w:tbl><w:tr>${cell(said("内"))}${cell()}${cell(said("表"))}</w:tr></w:tbl><w:p/></w:tc>`,
    ],
  ];
  const table = `<w:tbl>${rows.map((row) => `<w:tr>${row.join("")}</w:tr>`).join("")}</w:tbl>`;
  const changed = `<w:p><w:del><w:r><w:delText>旧</w:delText></w:r></w:del>${said("新")}</w:p>`;
  expect(await text("docx", "word/document.xml", `<w:body>${changed}${table}<w:p>${said("完")}</w:p></w:body>`)).toBe(
    ["新", "| 部门 | 收入 |  | 备注 <1> |", "| 华东 |  | 120 万 |  |", "|  | 80 | | 内 |  | 表 | |", "完"].join("\n"),
  );
});

test("and in a PowerPoint table, which writes the cells that a wide one covers", async () => {
  const cell = (words = "", attributes = "") =>
    `<a:tc ${attributes}><a:txBody><a:p><a:r><a:t>${words}</a:t></a:r></a:p></a:txBody></a:tc>`;
  const table = `<a:tbl><a:tr>${cell("2025", 'gridSpan="2"')}${cell("", 'hMerge="1"')}${cell("2026")}</a:tr><a:tr>${cell()}${cell("7")}${cell("9")}</a:tr></a:tbl>`;
  expect(await text("pptx", "ppt/slides/slide1.xml", `<a:p><a:t>营收</a:t></a:p>${table}`)).toBe(
    "## Slide 1\n营收\n| 2025 |  | 2026 |\n|  | 7 | 9 |",
  );
});
