import { expect, test } from "vitest";
import { gridHasKeyboard, openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { cellsOf } from "../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

test("Replace All works without a search before, and replaced texts that look like dates become dates", async () => {
  const text = (cell: string, value: string) => `<c r="${cell}" t="str"><v>${value}</v></c>`;
  const rows = `<row r="1">${text("A1", "2024.11.10")}${text("B1", "v1.x")}${text("C1", "a b")}${text("D1", "c d")}</row><row r="2">${text("A2", "梨 花")}<c r="B2" s="1"><v>45352</v></c></row>`;
  const styles = '<cellXfs count="2"><xf numFmtId="0"/><xf numFmtId="14" applyNumberFormat="1"/></cellXfs>';
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows }], {
      parts: [{ kind: "styles", path: "xl/styles.xml", content: mainXml("styleSheet", styles) }],
    }),
    name: "日期.xlsx",
  });
  await untilOpen();
  await gridHasKeyboard(page);
  await goTo("A2");
  await page.keyboard.press("ControlOrMeta+h");
  await page.getByPlaceholder("输入查找内容").click();
  await page.keyboard.type(".");
  await page.getByPlaceholder("输入替换内容").click();
  await page.keyboard.type("/");
  // The selection doesn't move while the person is typing.
  expect(await page.getByRole("textbox", { name: "名称框" }).inputValue()).toBe("A2");
  await page.getByRole("button", { name: "替换全部" }).click();
  await page
    .getByText(/替换.*2/)
    .first()
    .waitFor();
  expect(cellsOf(await save())).toMatchObject({ A1: 45606, B1: "v1/x", A2: "梨 花", B2: 45352 });

  // In a date, the visible text is searched, and not its number.
  await page.getByPlaceholder("输入查找内容").fill("3");
  await page.getByPlaceholder("输入替换内容").fill("4");
  await page.getByRole("button", { name: "替换全部" }).click();
  await expect.poll(async () => cellsOf(await save())).toMatchObject({ B2: 45383 });

  // A space is searched like any other character.
  await page.getByPlaceholder("输入查找内容").fill(" ");
  await page.getByPlaceholder("输入替换内容").fill("");
  await page.getByRole("button", { name: "替换全部" }).click();
  await page
    .getByText(/替换 3 /)
    .first()
    .waitFor();
  expect(cellsOf(await save())).toMatchObject({ A2: "梨花", C1: "ab" });
  expect(problems).toEqual([]);
  await close();
});

test("Replace All also changes formulas, and leaves out those that would become invalid", async () => {
  const amounts = [1, 2, 3].map((row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`).join("");
  const title = '<row r="1"><c r="A1" t="str"><v>8月（元)</v></c></row>';
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([
      { name: "汇总", rows: `${title}<row r="2"><c r="B2"><f>SUM('8月'!A1:A2)</f><v>3</v></c></row>` },
      { name: "8月", rows: amounts },
      { name: "9月", rows: amounts },
    ]),
    name: "汇总.xlsx",
  });
  const replaceAll = () => page.getByRole("button", { name: "替换全部" }).click();
  await untilOpen();
  await goTo("B2:B3");
  await page.keyboard.press("ControlOrMeta+d");
  await goTo("A1");
  await page.keyboard.press("ControlOrMeta+f");
  await page.getByPlaceholder("输入查找内容").fill("8月");
  await page.getByText("1/1", { exact: true }).waitFor();
  await page.getByText("替换 / 高级查找").click();
  await page.getByText("1/3", { exact: true }).waitFor();
  await page.getByPlaceholder("输入替换内容").fill("9月");
  await replaceAll();
  const moved = { A1: "9月（元)", B2: "=SUM('9月'!A1:A2)", B3: "=SUM('9月'!A2:A3)" };
  await expect.poll(async () => cellsOf(await save())).toEqual(moved);

  await page.getByPlaceholder("输入查找内容").fill(")");
  await page.getByPlaceholder("输入替换内容").fill("+");
  await replaceAll();
  await page.getByText("已替换 1 个匹配项，另有 2 个未能替换").waitFor();
  expect(cellsOf(await save())).toEqual({ ...moved, A1: "9月（元+" });
  expect(problems).toEqual([]);
  await close();
});

test("Enter right after typing a search text selects the next match, which stays selected when the search is closed", async () => {
  const row = (at: number) => `<row r="${at}"><c r="A${at}" t="str"><v>${at % 2 ? "梨" : "杏"}</v></c></row>`;
  const { page, untilOpen, goTo, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows: [1, 2, 3, 4, 5, 6].map(row).join("") }]),
    name: "水果.xlsx",
  });
  await untilOpen();
  await gridHasKeyboard(page);
  await goTo("A3");
  await page.keyboard.press("ControlOrMeta+f");
  await page.getByPlaceholder("输入查找内容").click();
  await page.keyboard.type("杏");
  await page.keyboard.press("Enter");
  await page.getByText("2/3", { exact: true }).waitFor();
  await page.keyboard.press("Escape");
  await expect.poll(() => page.getByRole("textbox", { name: "名称框" }).inputValue()).toBe("A4");
  expect(problems).toEqual([]);
  await close();
});

test("Ctrl+F opens the search also when a slow computer has only just opened the workbook", async () => {
  const { page, problems, close } = await openWorkbookPage({ bytes: smallWorkbook([{}]), name: "慢.xlsx" });
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Emulation.setCPUThrottlingRate", { rate: 8 });
  await gridHasKeyboard(page);
  await page.keyboard.press("ControlOrMeta+f");
  await page.getByPlaceholder("输入查找内容").waitFor();
  expect(problems).toEqual([]);
  await close();
});

test("if several cells are selected, a message says that only these are searched", async () => {
  const rows = '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>2</v></c><c r="C1"><v>3</v></c></row>';
  const { page, untilOpen, goTo, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows }]),
    name: "a.xlsx",
  });
  await untilOpen();
  await goTo("A1:B1");
  await page.keyboard.press("ControlOrMeta+f");
  await page.getByPlaceholder("输入查找内容").fill("3");
  await page.keyboard.press("Enter");
  await page.getByText("所选单元格中无结果").waitFor();
  await page.getByText("替换 / 高级查找").click();
  await page.getByText("所选单元格", { exact: true }).waitFor();
  await goTo("A1");
  await page.getByText("当前工作表", { exact: true }).waitFor();
  await page.getByText("1/1").waitFor();
  expect(problems).toEqual([]);
  await close();
});
