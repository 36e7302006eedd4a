import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openHalfRead } from "../../renderer/workbook/testing/half-read.ts";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { area, cellsOf, sheetXml, windowOf } from "../../xlsx-runtime/testing/saves.ts";
import { onlyTable, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;

/**
 * A workbook with departments in a table on the second sheet, which is also a named range. Some cells on the first
 * sheet only accept "a" and "b".
 */
function departments(): Uint8Array {
  const list = `<dataValidation type="list" allowBlank="1" showErrorMessage="1" sqref="B2:B5"><formula1>"a,b"</formula1></dataValidation>`;
  const table = onlyTable("部门", "A1:A3", ["名称"], { before: '<autoFilter ref="A1:A3"/>' });
  return smallWorkbook(
    [
      { name: "人员", after: `<dataValidations count="1">${list}</dataValidations>` },
      {
        name: "假设",
        rows: `<row r="1">${text("A1", "名称")}</row><row r="2">${text("A2", "财务")}</row><row r="3">${text("A3", "人事")}</row>`,
        ...table,
      },
    ],
    { after: '<definedNames><definedName name="部门表">假设!$A$2:$A$3</definedName></definedNames>' },
  );
}

async function openForms() {
  const opened = await openWorkbookPage({ bytes: departments(), name: "a.xlsx" });
  const { page, untilOpen, goTo, save } = opened;
  await untilOpen();
  const form = page.locator('[data-u-comp="data-validation-detail"]');
  const source = form.locator("canvas").last();
  return {
    ...opened,
    form,
    source,
    async open(cells: string) {
      await goTo(cells);
      await page.getByRole("tab", { name: "数据" }).click();
      await page.getByRole("button", { name: "数据验证" }).click();
      await page.getByText("数据验证…").click();
      await form.waitFor();
    },
    async choose(before: string, type: string) {
      await form.getByText(before, { exact: true }).click();
      await page.getByText(type, { exact: true }).last().click();
    },
    async beginSource() {
      await form.getByText("引用数据").click();
      await source.click();
    },
    confirm: () => form.getByRole("button", { name: "确认" }).click(),
    giveUp: () => page.locator('[data-u-comp="sidebar"] header button').click(),
    /** The cells and the formula of each validation rule in the saved file. */
    async rules() {
      const found = sheetXml(await save()).matchAll(/sqref="(.*?)"[^>]*>(?:<formula1>(.*?)<)?/g);
      return Object.fromEntries([...found].map(([, cells, formula]) => [cells, formula]));
    },
  };
}

/** Selects A2 and A3 of the visible sheet. */
async function dragOverCells(page: Page): Promise<void> {
  const sheet = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  if (!sheet) throw new Error("No sheet is shown.");
  await page.mouse.move(sheet.x + 70, sheet.y + 50);
  await page.mouse.down();
  await page.mouse.move(sheet.x + 70, sheet.y + 70, { steps: 3 });
  await page.mouse.up();
}

test("the form of a validation changes nothing until it is confirmed, which is a single undo step", async () => {
  const { page, form, open, choose, confirm, giveUp, rules, goTo, save, problems, close } = await openForms();
  const undo = page.getByRole("button", { name: "撤消" });

  await open("D2:D5");
  await choose("任意值", "下拉菜单");
  await confirm();
  await form.getByText("请输入至少一个合法选项").waitFor();
  await giveUp();
  await open("B2");
  await choose("下拉菜单", "整数");
  await giveUp();
  await goTo("D2");
  await page.keyboard.type("New");
  await page.keyboard.press("Enter");
  expect(cellsOf(await save())).toEqual({ D2: "New" });
  await undo.click();
  await expect.poll(() => undo.getAttribute("aria-disabled")).toBe("true");

  await open("B2");
  const fields = form.getByRole("textbox");
  const count = await fields.count();
  await form.getByText("添加选项").click();
  await fields.nth(count).fill("c, d");
  await form.getByText("忽略空值").click();
  await confirm();
  await form.waitFor({ state: "detached" });
  expect(await rules()).toEqual({ "B2:B5": '"a,b,c,d"' });
  await undo.click();
  expect(await rules()).toEqual({ "B2:B5": '"a,b"' });
  expect(problems).toEqual([]);
  await close();
});

test("typed text gets into the form of a validation whatever was clicked in it, and into the cells after it is closed", async () => {
  const { page, form, open, choose, confirm, save, problems, close } = await openForms();
  await open("D2");
  await choose("任意值", "下拉菜单");
  for (const item of ["甲", "乙"]) {
    const field = form.getByRole("textbox").nth(await form.getByRole("textbox").count());
    await form.getByText("添加选项").click();
    await expect.poll(() => field.evaluate((one) => one === document.activeElement)).toBe(true);
    await page.keyboard.type(item);
  }
  for (const pressed of ["忽略空值", "选项来源"]) {
    await form.getByText(pressed, { exact: true }).click();
    await page.keyboard.type("x");
    await page.keyboard.press("Delete");
  }
  await form.locator('[data-u-comp="select"]').click();
  const list = page.getByRole("menu");
  await list.waitFor();
  await page.keyboard.press("Escape");
  await list.waitFor({ state: "detached" });

  // The range is selected in the sheet.
  await form.locator("canvas").first().click();
  await dragOverCells(page);
  const cells = page.getByRole("dialog").getByRole("textbox");
  await expect.poll(() => cells.inputValue()).toBe("A2:A3");
  await page.keyboard.press("Delete");
  await page.getByRole("dialog").getByRole("button", { name: "确认" }).click();
  await confirm();
  await form.waitFor({ state: "detached" });
  await page.keyboard.type("乙");
  await page.keyboard.press("Enter");
  const saved = await save();
  expect(cellsOf(saved)).toEqual({ A2: "乙" });
  expect(windowOf(saved).dataValidations).toMatchObject([
    { formulas: ['"a,b"'] },
    { formulas: ['"甲,乙"'], ranges: [area("A2:A3")] },
  ]);
  expect(problems).toEqual([]);
  await close();
});

test("pointing at an invalid cell shows the validation's message, also in the next workbook", async () => {
  const list =
    '<dataValidation type="list" showErrorMessage="1" error="只填甲或乙" sqref="A2"><formula1>"甲,乙"</formula1></dataValidation>';
  const sheet = {
    rows: `<row r="2">${text("A2", "丙")}</row>`,
    after: `<dataValidations count="1">${list}</dataValidations>`,
  };
  const bytes = smallWorkbook([sheet]);
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  await host.pick(bytes, "b.xlsx");
  await page.getByRole("button", { name: "文件", exact: true }).click();
  await page.getByRole("menuitem", { name: "打开…" }).click();
  await untilOpen("b.xlsx");
  const cells = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  if (!cells) throw new Error("No sheet is shown.");
  await page.mouse.move(cells.x + 200, cells.y + 150);
  await page.mouse.move(cells.x + 78, cells.y + 50, { steps: 3 });
  await page.getByText("只填甲或乙").waitFor();
  expect(problems).toEqual([]);
  await close();
});

test("checkboxes are saved, and a ticked one has the value TRUE", async () => {
  const { page, open, choose, confirm, save, problems, close } = await openForms();
  await open("A1:A3");
  await choose("任意值", "复选框");
  await confirm();
  const sheet = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  if (!sheet) throw new Error("No sheet is shown.");
  await page.mouse.click(sheet.x + 78, sheet.y + 50);
  await expect.poll(() => page.getByRole("textbox", { name: "名称框" }).inputValue()).toBe("A2");
  const saved = await save();
  expect(cellsOf(saved)).toMatchObject({ A2: true });
  expect(windowOf(saved).dataValidations).toMatchObject([{}, { ruleType: "checkbox", ranges: [area("A1:A3")] }]);
  expect(problems).toEqual([]);
  await close();
});

test("a cell's list that is opened before its source is loaded shows the items later", async () => {
  const rows = ["甲", "乙"].map((value, at) => `<row r="${at + 1}">${text(`A${at + 1}`, value)}</row>`).join("");
  const list = '<dataValidation type="list" sqref="A1"><formula1>名单!$A$1:$A$2</formula1></dataValidation>';
  const sheets = [{ after: `<dataValidations count="1">${list}</dataValidations>` }, { name: "名单", rows }];
  const { page, readOn, problems, close } = await openHalfRead(smallWorkbook(sheets));
  readOn();
  const shown = page.locator('[data-u-comp="sheets-dropdown-list"]');
  await expect
    .poll(
      async () => {
        if ((await shown.count()) === 0) await page.keyboard.press("Alt+ArrowDown");
        return shown.count();
      },
      { interval: 1 },
    )
    .toBe(1);
  await shown.getByText("乙").waitFor();
  expect(problems).toEqual([]);
  await close();
});

test("a list validation can take its items from a name, a table's column, a formula or another sheet's cells", async () => {
  const { page, form, open, choose, beginSource, confirm, giveUp, rules, problems, close } = await openForms();
  const typed = ["=部门表", "部门[名称]", "INDEX(假设!$A:$A,2):假设!$A$3"];
  for (const [at, formula] of typed.entries()) {
    await open(`D${at + 2}`);
    await choose("任意值", "下拉菜单");
    await beginSource();
    await page.keyboard.type(formula);
    await confirm();
    await form.waitFor({ state: "detached" });
  }
  await open("D9");
  await choose("任意值", "下拉菜单");
  await beginSource();
  await page.keyboard.type("部门标");
  await confirm();
  await form.getByText("没有名称“部门标”").waitFor();
  await giveUp();

  await open("E2:E5");
  await choose("任意值", "下拉菜单");
  await beginSource();
  await page.getByRole("tab", { name: "假设" }).click();
  await dragOverCells(page);
  await confirm();
  await form.waitFor({ state: "detached" });
  const cells = "假设!$A$2:$A$3";
  expect(await rules()).toEqual({ "B2:B5": '"a,b"', D2: "部门表", D3: cells, D4: typed[2], "E2:E5": cells });
  expect(problems).toEqual([]);
  await close();
});

test("a conditional format accepts a percentage as its condition", async () => {
  const rows = [1.2, 0.8].map((value, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${value}</v></c></row>`);
  const opened = await openWorkbookPage({ bytes: smallWorkbook([{ rows: rows.join("") }]), name: "a.xlsx" });
  const { page, untilOpen, goTo, save, problems, close } = opened;
  await untilOpen();
  await goTo("A1:A2");
  await page.getByRole("button", { name: "条件格式" }).click();
  await page.getByText("突出显示单元格…").click();
  const panel = page.locator('[data-u-comp="sidebar"]');
  await panel.locator('[data-u-comp="select"]').last().click();
  await page.getByRole("menuitemradio", { name: "小于", exact: true }).click();
  await panel.locator("input:focus").waitFor();
  await page.keyboard.type("100%");
  await panel.getByRole("button", { name: "确认" }).click();
  await expect.poll(async () => sheetXml(await save())).toMatch(/operator="lessThan".*<formula>1<\/formula>/s);
  expect(problems).toEqual([]);
  await close();
});

test("new conditional formats have default colours, and their form can be confirmed after a colour was chosen", async () => {
  const rows = [3, -2].map((value, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${value}</v></c></row>`);
  const opened = await openWorkbookPage({ bytes: smallWorkbook([{ rows: rows.join("") }]), name: "a.xlsx" });
  const { page, untilOpen, goTo, save, problems, close } = opened;
  await untilOpen();
  const form = page.locator('[data-u-comp="sidebar"]');
  const confirm = form.getByRole("button", { name: "确认" });
  async function open(cells: string, kind: string): Promise<void> {
    await goTo(cells);
    await page.getByRole("button", { name: "条件格式" }).click();
    await page.getByText(kind).click();
  }
  await open("A1:A2", "数据条…");
  await confirm.click();
  await confirm.waitFor({ state: "detached" });
  await open("B1:B2", "突出显示单元格…");
  await form.locator("input").last().fill("缺");
  await form.locator(".univerjs-icon-font-color-double-icon").click();
  await page.locator('[data-u-comp="color-picker-presets"] button').first().click();
  await confirm.click();
  await confirm.waitFor({ state: "detached" });
  const saved = await save();
  expect(sheetXml(saved)).toMatch(
    /<dataBar>.*<color rgb="FF638EC6"\/><\/dataBar>.*<x14:negativeFillColor rgb="FFFF0000"/,
  );
  expect(sheetXml(saved)).not.toContain('gradient="0"');
  expect(saved.package.parts.text("xl/styles.xml")).toMatch(/<dxf>.*rgb="FFFFC7CE"/);
  expect(problems).toEqual([]);
  await close();
});

test("a rule for values above or below average keeps its limit when its form only changes the colour", async () => {
  const limits = ['stdDev="1"', 'aboveAverage="0" equalAverage="1"'];
  const rules = limits.map((limit, at) => `<cfRule type="aboveAverage" ${limit} foo="kept" priority="${at + 1}"/>`);
  const after = `<conditionalFormatting sqref="A1:A5">${rules.join("")}</conditionalFormatting>`;
  const rows = [1, 2, 3, 4, 9].map((value, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${value}</v></c></row>`);
  const opened = await openWorkbookPage({ bytes: smallWorkbook([{ rows: rows.join(""), after }]), name: "a.xlsx" });
  const { page, untilOpen, goTo, save, problems, close } = opened;
  await untilOpen();
  await goTo("A3");
  await page.keyboard.press("Shift+Space");
  await page.keyboard.press("ControlOrMeta+Shift+Equal");
  await page.getByRole("button", { name: "条件格式", exact: true }).click();
  await page.getByRole("menuitem", { name: "管理规则…" }).click();
  const form = page.locator('[data-u-comp="sidebar"]');
  const recolour = async (rule: string) => {
    await form.getByText(rule, { exact: true }).click();
    await form.locator(".univerjs-icon-font-color-double-icon").click();
    await page.locator('[data-u-comp="color-picker-presets"] button').first().click();
    await form.getByRole("button", { name: "确认" }).click();
    await form.getByRole("button", { name: "确认" }).waitFor({ state: "detached" });
  };
  await recolour("小于等于平均值");
  const [first, second] = sheetXml(await save()).match(/<cfRule[^>]*>/g) ?? [];
  expect(first).toContain('type="aboveAverage" stdDev="1" foo="kept"');
  expect(second).toMatch(/type="aboveAverage" aboveAverage="0" equalAverage="1" dxfId/);
  await recolour("大于平均值 + 1σ");
  expect(sheetXml(await save())).toMatch(/type="aboveAverage" stdDev="1" dxfId/);
  expect(problems).toEqual([]);
  await close();
});

test("the form of a conditional format begins in its first field, and Enter confirms it and returns to the cells", async () => {
  const rows = [1, 2].map((value) => `<row r="${value}"><c r="A${value}"><v>${value}</v></c></row>`);
  const opened = await openWorkbookPage({ bytes: smallWorkbook([{ rows: rows.join("") }]), name: "a.xlsx" });
  const { page, untilOpen, goTo, save, problems, close } = opened;
  await untilOpen();
  await goTo("A1:A2");
  await page.getByRole("button", { name: "条件格式" }).click();
  await page.getByText("最前/最后规则…").click();
  await page.locator('[data-u-comp="sidebar"] input:focus').waitFor();
  await page.keyboard.type("3");
  await page.keyboard.press("Enter");
  await page.locator('[data-u-comp="sidebar"]').getByRole("button", { name: "确认" }).waitFor({ state: "detached" });
  await page.keyboard.type("7");
  await page.keyboard.press("Enter");
  const saved = await save();
  expect(sheetXml(saved)).toMatch(/<cfRule[^>]*type="top10"[^>]*rank="3"/);
  expect(cellsOf(saved)).toMatchObject({ A1: 7, A2: 2 });
  expect(problems).toEqual([]);
  await close();
});

test("the form of a conditional format stays open on another sheet, and applies to the sheet that it was opened for", async () => {
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: departments(),
    name: "a.xlsx",
  });
  await untilOpen();
  await goTo("B2:B5");
  await page.getByRole("button", { name: "条件格式", exact: true }).click();
  await page.getByRole("menuitem", { name: "新建规则…" }).click();
  const form = page.locator('[data-u-comp="sidebar"]');
  const confirm = form.getByRole("button", { name: "确认" });
  await form.locator("input").last().fill("缺");
  await page.getByRole("tablist", { name: "Sheet tabs" }).getByText("假设", { exact: true }).click();
  await expect.poll(() => page.getByRole("textbox", { name: "名称框" }).inputValue()).toBe("A1");
  await confirm.click();
  await confirm.waitFor({ state: "detached" });
  const { package: saved, file } = await save();
  expect(saved.sheets.map(({ xml }) => /<cfRule[^>]* text="缺"/.test(String(xml.bytes)))).toEqual([true, false]);
  expect(file.activeTab).toBe(1);
  expect(problems).toEqual([]);
  await close();
});

test("after an invalid date or time, the message shows the valid ones in the cell's format", async () => {
  const rule = (type: string, cell: string, first: number, last: number) =>
    `<dataValidation type="${type}" showErrorMessage="1" sqref="${cell}"><formula1>${first}</formula1><formula2>${last}</formula2></dataValidation>`;
  const rules = [
    rule("date", "A1", 46_023, 46_387.5),
    rule("time", "B1", 0.375, 0.75),
    rule("whole", "C1", 46_023, 46_387),
  ];
  const bytes = smallWorkbook([{ after: `<dataValidations count="3">${rules.join("")}</dataValidations>` }]);
  const { page, untilOpen, goTo, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const dialog = page.getByRole("dialog");
  for (const [cell, typed, range] of [
    ["A1", "2025/1/1", "介于 2026/1/1 和 2026/12/31 12:00 之间"],
    ["B1", "8:00", "介于 9:00 和 18:00 之间"],
    ["C1", "7", "介于 46023 和 46387 之间"],
  ] as const) {
    await goTo(cell);
    await page.keyboard.type(typed);
    await page.keyboard.press("Enter");
    await dialog.getByText(range).waitFor();
    await dialog.getByRole("button", { name: "确定" }).click();
    await dialog.waitFor({ state: "hidden" });
  }
  expect(problems).toEqual([]);
  await close();
});
