import { expect, test } from "vitest";
import { mainXml, smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { firstCells } from "./first-cells.ts";

const row = (texts: readonly string[], attributes = "") =>
  `<row ${attributes}>${texts.map((text) => `<c t="inlineStr"><is><t>${text}</t></is></c>`).join("")}</row>`;

/** The texts of the cells, without the empty cells that fill the thumbnail. */
async function textsOf(bytes: Uint8Array, name: string): Promise<string[][] | undefined> {
  const cover = await firstCells(bytes, name);
  if (!cover || !("cells" in cover)) return undefined;
  return cover.cells.flatMap((cells) => (cells.some(Boolean) ? [cells.filter(Boolean)] : []));
}

test("a workbook's thumbnail doesn't contain hidden sheets, rows and columns", async () => {
  const before = '<cols><col min="2" max="3" width="9" hidden="1"/></cols>';
  const rows = [
    row(["姓名", "身份证号", "银行账号", "部门"]),
    row(["王芳", "1101", "6222", "财务"], 'hidden="1"'),
    row(["李强", "1102", "6223", "销售"]),
  ];
  const workbook = smallWorkbook([
    { rows: row(["密码"]), state: "hidden" },
    { before, rows: rows.join("") },
  ]);
  expect(await textsOf(workbook, "人员.xlsx")).toEqual([
    ["姓名", "部门"],
    ["李强", "销售"],
  ]);
});

test("a workbook's thumbnail has the number formats of the sheet", async () => {
  const formats = ["aaa", "yyyy-mm", '0"人"'].map(
    (code, at) => `<numFmt numFmtId="${200 + at}" formatCode='${code}'/>`,
  );
  const styles = [0, 14, 200, 201, 202].map((id) => `<xf numFmtId="${id}" applyNumberFormat="1"/>`);
  const content = mainXml("styleSheet", `<numFmts>${formats.join("")}</numFmts><cellXfs>${styles.join("")}</cellXfs>`);
  const cells = [1, 2, 3].map((style) => `<c s="${style}"><v>46023</v></c>`);
  const sums = '<c s="4"><f>6*7</f></c><c s="4"><f>6*8</f><v>0</v></c>';
  const workbook = smallWorkbook([{ rows: row(["别的"]) }, { rows: `<row>${cells.join("")}${sums}</row>` }], {
    before: '<bookViews><workbookView activeTab="1"/></bookViews>',
    parts: [{ kind: "styles", path: "xl/styles.xml", content }],
  });
  expect(await textsOf(workbook, "a.xlsx")).toEqual([["2026/1/1", "四", "2026-01", "42人", "48人"]]);
});

test("a text or web page that is named like a workbook has the same thumbnail as its sheet", async () => {
  // "单号" in GB18030, the Chinese encoding in which many programs export.
  const title = Buffer.from("b5a5bac5", "hex");
  const text = Buffer.concat([title, Buffer.from(`\t2026-01-05\n${"7\t8\n".repeat(500)}`)]);
  expect((await textsOf(text, "导出.xls"))?.slice(0, 2)).toEqual([
    ["单号", "2026/1/5"],
    ["7", "8"],
  ]);
  const page = Buffer.concat([Buffer.from("<table><tr><td>"), title, Buffer.from("</td></tr></table>")]);
  expect(await textsOf(page, "导出.xls")).toEqual([["单号"]]);
});
