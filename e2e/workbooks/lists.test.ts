import { expect, test } from "vitest";
import { openFilter, openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { cellsOf, windowOf } from "../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;

test("splitting text into columns asks before it replaces filled cells", async () => {
  const rows = `<row r="1">${text("A1", "上海-李伟-021")}</row>
    <row r="2">${text("A2", "北京-王芳-010")}${text("C2", "重要")}</row>`;
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows }]),
    name: "a.xlsx",
  });
  await untilOpen();
  const question = page.getByRole("alertdialog", { name: "此处已有数据。是否替换它？" });
  async function split(cells: string): Promise<void> {
    await goTo(cells);
    await page.getByRole("tab", { name: "数据" }).click();
    await page.getByRole("button", { name: "分列" }).click();
    const dialog = page.getByRole("dialog", { name: "分列" });
    await dialog.getByText("其他").click();
    await dialog.getByLabel("其他分隔符").fill("-");
    await page.keyboard.press("Enter");
    await dialog.waitFor({ state: "detached" });
  }

  await split("A1:A2");
  await question.getByRole("button", { name: "取消" }).click();
  await split("A1");
  const first = { A1: "上海", B1: "李伟", C1: 21 };
  expect(cellsOf(await save())).toEqual({ ...first, A2: "北京-王芳-010", C2: "重要" });
  await split("A2");
  await question.getByRole("button", { name: "替换" }).click();
  expect(cellsOf(await save())).toEqual({ ...first, A2: "北京", B2: "王芳", C2: 10 });
  expect(problems).toEqual([]);
  await close();
});

test("importing a CSV file widens columns for their dates and amounts, unless they have a custom width", async () => {
  const before = '<cols><col min="2" max="2" width="5" customWidth="1"/></cols>';
  const { page, untilOpen, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ before }]),
    name: "a.xlsx",
  });
  await untilOpen();
  await page.getByRole("tab", { name: "数据" }).click();
  const chosen = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: "导入文本/CSV" }).click();
  const buffer = Buffer.from("日期,余额,支出\n2026-12-01 08:30:00,1234567.50,3\n");
  await (await chosen).setFiles({ name: "流水.csv", mimeType: "text/csv", buffer });
  await page.getByTestId("status").getByText("已导入 2 行 3 列，从 A1 开始。").waitFor();
  const { file } = await save();
  const widths = file.sheets[0]?.columnWidths.map(({ startColumn, width }) => [startColumn, (width ?? 0) > 12]);
  expect(widths).toEqual([
    [0, true],
    [1, false],
  ]);
  expect(problems).toEqual([]);
  await close();
});

test("a record that is inserted above the totals gets the list's formulas, and is included in the totals and in a sort", async () => {
  const records = [30, 10, 20].map(
    (amount, at) =>
      `<row r="${at + 2}">${text(`A${at + 2}`, `客户${at}`)}<c r="B${at + 2}"><v>${amount}</v></c><c r="C${at + 2}"><f>B${at + 2}*2</f></c></row>`,
  );
  const rows = `<row r="1">${text("A1", "客户")}${text("B1", "金额")}${text("C1", "含税")}</row>${records.join("")}
    <row r="5">${text("A5", "合计")}<c r="B5"><f>SUM(B2:B4)</f></c><c r="C5"><f>SUM(C2:C4)</f></c></row>`;
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows }]),
    name: "a.xlsx",
  });
  await untilOpen();
  await goTo("A5");
  for (const key of ["Shift+Space", "ControlOrMeta+Shift+Equal"]) await page.keyboard.press(key);
  await goTo("A5");
  for (const keys of ["New", "15"]) {
    await page.keyboard.type(keys);
    await page.keyboard.press("Tab");
  }
  await goTo("B3");
  await page.getByRole("tab", { name: "数据" }).click();
  await page.getByRole("button", { name: "升序", exact: true }).click();
  await page.keyboard.type("16");
  await page.keyboard.press("Enter");
  const totals = { B6: "=SUM(B2:B5)", C6: "=SUM(C2:C5)" };
  expect(cellsOf(await save())).toMatchObject({ A3: "New", B2: 10, B3: 16, C3: "=B3*2", B5: 30, ...totals });
  expect(problems).toEqual([]);
  await close();
});

test("a record that is typed below a list gets its formats and formulas, but text below the totals gets none", async () => {
  const styles = `<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><sz val="16"/><name val="宋体"/></font></fonts>
    <fills count="1"><fill/></fills><borders count="1"><border/></borders>
    <cellXfs count="4">${[0, 49, 10, 4].map((format, at) => `<xf numFmtId="${format}" fontId="${at && 1}"/>`).join("")}</cellXfs>`;
  const records = [2, 3, 4].map(
    (row) => `<row r="${row}"><c r="A${row}" s="1" t="str"><v>00${row}</v></c><c r="B${row}" s="2"><v>0.1</v></c>
      <c r="C${row}" s="3"><f>B${row}*2</f></c></row>`,
  );
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows: records.join("") }], {
      parts: [{ kind: "styles", path: "xl/styles.xml", content: mainXml("styleSheet", styles) }],
    }),
    name: "a.xlsx",
  });
  await untilOpen();
  async function type(cell: string, ...entries: readonly string[]): Promise<void> {
    await goTo(cell);
    for (const entry of entries) {
      await page.keyboard.type(entry);
      await page.keyboard.press("Tab");
    }
  }
  await type("A5", "0012", "15");
  await type("A6", "合计", "=SUM(B2:B5)", "=SUM(C2:C5)");
  await type("A7", "2027", "1");
  await type("A9", "2028", "1");
  const saved = await save();
  expect(cellsOf(saved)).toMatchObject({ A5: "0012", B5: 0.15, C5: "=B5*2", C6: "=SUM(C2:C5)", A7: 2027, A9: 2028 });
  expect(cellsOf(saved)).not.toHaveProperty("C7");
  expect(cellsOf(saved)).not.toHaveProperty("C9");
  const formatsIn = (row: number) =>
    windowOf(saved).cells.flatMap((cell) => (cell.row === row - 1 ? saved.file.styles[cell.styleIndex ?? 0] : []));
  expect(formatsIn(5)).toEqual(formatsIn(4));
  expect(problems).toEqual([]);
  await close();
});

test("choosing from a cell's list enters the value of the source cell, and not its displayed text", async () => {
  const styles = [0, 14, 49].map((format) => `<xf numFmtId="${format}" applyNumberFormat="1"/>`).join("");
  const list = (at: string, source: string) =>
    `<dataValidation type="list" sqref="${at}"><formula1>${source}</formula1></dataValidation>`;
  const rows = `<row r="1">${text("D1", "0005")}<c r="E1"><v>20</v></c><c r="F1" s="1"><v>45352</v></c></row>
    <row r="2">${text("D2", "0007")}<c r="E2"><v>30</v></c><c r="F2" s="1"><v>45353</v></c></row>
    <row r="5"><c r="A5" s="2"/></row>`;
  const sources = ["$D$1:$D$2", "$E$1:$E$2", "$F$1:$F$2", '"0011,12"', '"0011,12"'];
  const lists = sources.map((source, at) => list(`A${at + 1}`, source));
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows, after: `<dataValidations count="5">${lists.join("")}</dataValidations>` }], {
      parts: [
        {
          kind: "styles",
          path: "xl/styles.xml",
          content: mainXml("styleSheet", `<cellXfs count="3">${styles}</cellXfs>`),
        },
      ],
    }),
    name: "a.xlsx",
  });
  await untilOpen();
  const items = page.locator('[data-u-comp="sheets-dropdown-list"] .univer-cursor-pointer');
  async function choose(cell: string, at: number): Promise<void> {
    await goTo(cell);
    await page.keyboard.press("Alt+ArrowDown");
    await items.nth(at).click();
    await items.first().waitFor({ state: "detached" });
  }
  // The last of these cells contains the chosen item already.
  for (const cell of ["A1", "A2", "A3", "A5", "A2"]) await choose(cell, 1);
  await choose("A4", 0);
  expect(cellsOf(await save())).toMatchObject({ A1: "0007", A2: 30, A3: 45353, A4: "0011", A5: "12" });
  expect(problems).toEqual([]);
  await close();
});

test("with a column selected, sorting and removing duplicates ask whether to include the whole list", async () => {
  const records = [
    ["a", "Bob", 30],
    ["b", "Ann", 10],
    ["c", "Bob", 20],
    ["c", "Bob", 20],
  ].map(
    ([order, customer, sum], at) =>
      `<row r="${at + 2}">${text(`A${at + 2}`, `${order}`)}${text(`B${at + 2}`, `${customer}`)}<c r="C${at + 2}"><v>${sum}</v></c></row>`,
  );
  const rows = `<row r="1">${text("A1", "订单")}${text("B1", "客户")}${text("C1", "金额")}</row>${records.join("")}`;
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows }]),
    name: "a.xlsx",
  });
  await untilOpen();
  await page.getByRole("tab", { name: "数据" }).click();
  const question = page.getByRole("alertdialog", { name: "选定区域旁边还有数据" });
  async function withColumnOf(cell: string, command: string): Promise<void> {
    await goTo(cell);
    await page.keyboard.press("Control+Space");
    await page.getByRole("button", { name: command, exact: true }).click();
  }

  await withColumnOf("C1", "升序");
  await question.waitFor();
  await page.keyboard.press("Enter");
  await question.waitFor({ state: "detached" });
  const sorted = { A1: "订单", A2: "b", B2: "Ann", C2: 10, A3: "c", B3: "Bob", C3: 20, A4: "c", B4: "Bob", C4: 20 };
  expect(cellsOf(await save())).toMatchObject({ ...sorted, A5: "a", B5: "Bob", C5: 30 });

  await withColumnOf("B1", "删除重复值");
  await question.getByRole("button", { name: "确定" }).click();
  const dialog = page.getByRole("dialog", { name: "删除重复值" });
  await dialog.getByRole("button", { name: "确定" }).click();
  await page.getByText("删除了 1 行重复内容").first().waitFor();
  expect(cellsOf(await save())).toEqual({ ...sorted, B1: "客户", C1: "金额", A4: "a", C4: 30 });
  await page.keyboard.press("ControlOrMeta+Z");
  expect(cellsOf(await save())).toMatchObject(sorted);

  await withColumnOf("A1", "降序");
  await question.getByText("只处理当前选定区域").click();
  await question.getByRole("button", { name: "确定" }).click();
  await question.waitFor({ state: "detached" });
  expect(cellsOf(await save())).toMatchObject({ ...sorted, A2: "c", A3: "c", A4: "b" });
  expect(problems).toEqual([]);
  await close();
});

test("a table becomes shorter when duplicates are removed, and grows again with the next record", async () => {
  const records = [3, 5, 3, 7, 4].map(
    (units, at) =>
      `<row r="${at + 2}"><c r="A${at + 2}"><v>${units}</v></c><c r="B${at + 2}"><f>A${at + 2}*2</f></c></row>`,
  );
  const rows = `<row r="1">${text("A1", "数量")}${text("B1", "金额")}</row>${records.join("")}
    <row r="9"><c r="B9"><f>SUM(B2:B6)</f></c></row>`;
  const columns =
    '<tableColumns count="2"><tableColumn id="1" name="数量"/><tableColumn id="2" name="金额"/></tableColumns>';
  const content = mainXml("table", columns, 'id="1" name="Sales" displayName="Sales" ref="A1:B6"');
  const after = '<tableParts count="1"><tablePart r:id="rId1"/></tableParts>';
  const parts = [{ kind: "table", path: "xl/tables/table1.xml", content }];
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows, after, parts }]),
    name: "a.xlsx",
  });
  await untilOpen();
  // Only these records are compared.
  await goTo("A2:B4");
  await page.getByRole("tab", { name: "数据" }).click();
  await page.getByRole("button", { name: "删除重复值" }).click();
  const dialog = page.getByRole("dialog", { name: "删除重复值" });
  await dialog.getByRole("button", { name: "确定" }).click();
  await page.getByText("删除了 1 行重复内容，保留 2 行").first().waitFor();
  const amounts = { B2: "=A2*2", B3: "=A3*2", B4: "=A4*2", B5: "=A5*2" };
  const left = { A1: "数量", B1: "金额", A2: 3, A3: 5, A4: 7, A5: 4, ...amounts };
  expect(cellsOf(await save())).toEqual({ ...left, B9: "=SUM(B2:B5)" });
  await goTo("A6");
  await page.keyboard.type("1");
  await page.keyboard.press("Enter");
  const saved = await save();
  expect(cellsOf(saved)).toEqual({ ...left, A6: 1, B6: "=A6*2", B9: "=SUM(B2:B6)" });
  expect(saved.file.sheets[0]?.tables[0]?.range).toMatchObject({ endRow: 5 });
  expect(problems).toEqual([]);
  await close();
});

test("each table of a sheet has its own filter, and changing one doesn't change the others", async () => {
  const tables = [
    { name: "Goods", first: 1, values: ["笔", "纸", "笔"], wanted: "笔" },
    { name: "Towns", first: 7, values: ["上海", "北京", "广州"], wanted: "上海" },
  ];
  const rows = tables.flatMap(({ name, first, values, wanted }) =>
    [name, ...values].map((value, at) => {
      const hidden = at > 0 && value !== wanted ? ' hidden="1"' : "";
      return `<row r="${first + at}"${hidden}>${text(`A${first + at}`, value)}</row>`;
    }),
  );
  const parts = tables.map(({ name, first, wanted }, at) => {
    const ref = `A${first}:A${first + 3}`;
    const filter = `<filterColumn colId="0"><filters><filter val="${wanted}"/></filters></filterColumn>`;
    const column = `<tableColumns count="1"><tableColumn id="1" name="${name}"/></tableColumns>`;
    const attributes = `id="${at + 1}" name="${name}" displayName="${name}" ref="${ref}"`;
    const content = mainXml("table", `<autoFilter ref="${ref}">${filter}</autoFilter>${column}`, attributes);
    return { kind: "table", path: `xl/tables/table${at + 1}.xml`, content };
  });
  const after = '<tableParts count="2"><tablePart r:id="rId1"/><tablePart r:id="rId2"/></tableParts>';
  const { page, untilOpen, save, emit, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows: rows.join(""), after, parts }]),
    name: "a.xlsx",
  });
  await untilOpen();
  async function filters() {
    const saved = await save();
    const hidden = windowOf(saved).rows.flatMap(({ row, hidden }) => (hidden ? row + 1 : []));
    return [saved.file.sheets[0]?.tables.map(({ filterColumns }) => filterColumns?.[0]?.values ?? []), hidden];
  }
  const before = [
    [["笔"], ["上海"]],
    [3, 9, 10],
  ];
  const grid = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  // The second table's heading is the sixth visible row.
  const town = page.getByText("北京");
  await openFilter(page, (grid?.x ?? 0) + 101, (grid?.y ?? 0) + 20 + 20 * 5 + 10);
  await town.waitFor();
  // Nobody has changed anything yet.
  await emit("onMenuAction", "save");
  await page.getByText("没有需要保存的更改").first().waitFor();
  await town.click();
  await page.getByRole("button", { name: "确认" }).click();
  await expect.poll(filters).toEqual([
    [["笔"], ["北京", "上海"]],
    [3, 10],
  ]);
  await page.keyboard.press("ControlOrMeta+Z");
  await expect.poll(filters).toEqual(before);
  // Without the filter's arrows, nobody could show these rows again.
  await page.keyboard.press("ControlOrMeta+Shift+L");
  await expect.poll(filters).toEqual([[[], []], []]);
  await page.keyboard.press("ControlOrMeta+Z");
  await expect.poll(filters).toEqual(before);
  expect(problems).toEqual([]);
  await close();
});

test("a total of visible rows includes all records again after the filter was removed", async () => {
  const records = ["正常", "报废", "正常"].map(
    (state, at) =>
      `<row r="${at + 2}"${state === "报废" ? ' hidden="1"' : ""}>${text(`A${at + 2}`, state)}<c r="B${at + 2}"><v>${at + 1}</v></c></row>`,
  );
  const rows = `<row r="1">${text("A1", "状态")}${text("B1", "金额")}</row>${records.join("")}
    <row r="6"><c r="B6"><f>SUBTOTAL(109,B2:B4)</f><v>4</v></c></row>`;
  const after =
    '<autoFilter ref="A1:B4"><filterColumn colId="0"><filters><filter val="正常"/></filters></filterColumn></autoFilter>';
  const { page, untilOpen, goTo, save, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows, after }]),
    name: "a.xlsx",
  });
  const total = async () => windowOf(await save()).cells.find(({ row }) => row === 5)?.value;
  await untilOpen();
  await goTo("A1");
  await page.keyboard.press("ControlOrMeta+Shift+l");
  await expect.poll(total).toBe(6);
  await close();
});

test("after scrolling down, filtered rows and the totals of collapsed groups are visible", async () => {
  const cities = ["合肥", "芜湖", "安庆", "黄山"];
  const records = Array.from(
    { length: 200 },
    (_, at) =>
      `<row r="${at + 2}" outlineLevel="1">${text(`A${at + 2}`, at % 50 === 3 ? "黄山" : (cities[at % 3] ?? ""))}</row>`,
  );
  const rows = `<row r="1">${text("A1", "城市")}</row>${records.join("")}<row r="202">${text("A202", "合计")}</row>`;
  const frozen = '<pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/>';
  const { page, untilOpen, goTo, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([
      {
        before: `<sheetViews><sheetView workbookViewId="0">${frozen}</sheetView></sheetViews>`,
        rows,
        after: '<autoFilter ref="A1:A201"/>',
      },
    ]),
    name: "a.xlsx",
  });
  await untilOpen();
  const nameBox = page.getByRole("textbox", { name: "名称框" });
  /** The address of the first visible cell below the heading. Two clicks in a row on the same cell would open it. */
  async function first(): Promise<string> {
    await page.mouse.click(400, 400);
    await page.mouse.click(180, 232);
    return nameBox.inputValue();
  }
  await goTo("A190");
  await page.getByRole("button", { name: "显示到第 1 级" }).click();
  await expect.poll(first).toBe("B202");
  await page.keyboard.press("ControlOrMeta+z");
  await goTo("A190");
  // This is the filter's arrow in the heading, beside the outline.
  await openFilter(page, 128, 209);
  const list = page.locator('[data-u-comp="sheets-filter-panel-values-container"]');
  for (const city of cities.slice(0, 3)) await list.getByText(city, { exact: true }).click();
  await page.getByRole("button", { name: "确认" }).click();
  await page.getByTestId("status").getByText("在 200 条记录中找到 4 个").waitFor();
  await expect.poll(first).toBe("B5");
  // The search in the filter's panel also finds values that the filter hides.
  await openFilter(page, 128, 209);
  await page
    .locator('[data-u-comp="sheets-filter-panel"] input')
    .first()
    .fill(cities[1] ?? "");
  await list.getByText(cities[3] ?? "", { exact: true }).waitFor({ state: "detached" });
  await page.getByRole("button", { name: "确认" }).click();
  await expect.poll(first).toBe("B3");
  expect(problems).toEqual([]);
  await close();
});

test("after deleting all visible records, the remaining ones are shown", async () => {
  const rows = Array.from({ length: 200 }, (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${at}</v></c></row>`);
  const { page, untilOpen, goTo, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows: rows.join("") }]),
    name: "a.xlsx",
  });
  await untilOpen();
  await goTo("A200");
  await goTo("60:200");
  await page.keyboard.press("ControlOrMeta+-");
  const nameBox = page.getByRole("textbox", { name: "名称框" });
  async function rowOnScreen(): Promise<number> {
    await page.mouse.click(180, 250);
    return Number((await nameBox.inputValue()).slice(1));
  }
  await expect.poll(rowOnScreen).toBeLessThan(60);
  expect(problems).toEqual([]);
  await close();
});

test("text that is typed for a filter's condition gets into its field, and not into a cell", async () => {
  const records = [-2, 5, -7].map((value, at) => `<row r="${at + 3}"><c r="A${at + 3}"><v>${value}</v></c></row>`);
  const rows = [`<row r="1">${text("A1", "结存")}</row>`, ...records];
  // A heading of two merged rows isn't a record.
  const after = '<autoFilter ref="A1:A5"/><mergeCells count="1"><mergeCell ref="A1:A2"/></mergeCells>';
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows: rows.join(""), after }]),
    name: "盘点.xlsx",
  });
  await untilOpen();
  await goTo("A1");
  await page.keyboard.press("Alt+ArrowDown");
  await page.getByText("按条件", { exact: true }).click();
  const panel = page.locator('[data-u-comp="sheets-filter-panel"]');
  await panel.locator('[data-u-comp="select"]').first().click();
  await page.getByRole("menuitemradio", { name: "小于", exact: true }).click();
  await panel.locator("input:focus").waitFor();
  await page.keyboard.type("0");
  await page.keyboard.press("Enter");
  await page.getByText("在 3 条记录中找到 2 个").first().waitFor();
  expect(cellsOf(await save())).toEqual({ A1: "结存", A3: -2, A4: 5, A5: -7 });
  expect(problems).toEqual([]);
  await close();
});

test("a filter lists amounts, percentages and times by their values, and texts after them", async () => {
  const formats = ['"¥"#,##0.00', "0.0%", "h:mm"];
  const styles = `<numFmts count="3">${formats.map((code, at) => `<numFmt numFmtId="${170 + at}" formatCode="${code.replaceAll('"', "&quot;")}"/>`).join("")}</numFmts>
    <cellXfs count="4"><xf/>${formats.map((_, at) => `<xf numFmtId="${170 + at}" applyNumberFormat="1"/>`).join("")}</cellXfs>`;
  const records = [
    [177911, 0.5, 0.5],
    [340.8, 0.05, 0.375],
    [-12, 1.5, 0.1],
  ].map(
    (values, at) =>
      `<row r="${at + 2}">${values.map((value, column) => `<c r="${"ABC"[column]}${at + 2}" s="${column + 1}"><v>${value}</v></c>`).join("")}</row>`,
  );
  const rows = `<row r="1">${text("A1", "金额")}${text("B1", "占比")}${text("C1", "时间")}</row>${records.join("")}<row r="5">${text("A5", "1 待定")}</row>`;
  const { page, untilOpen, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows, after: '<autoFilter ref="A1:C5"/>' }], {
      parts: [{ kind: "styles", path: "xl/styles.xml", content: mainXml("styleSheet", styles) }],
    }),
    name: "a.xlsx",
  });
  await untilOpen();
  const list = page.locator('[data-u-comp="sheets-filter-panel-values-container"]');
  async function offered(column: number): Promise<string> {
    await openFilter(page, 100 + 64 * column, 209);
    await list.getByText("(1)").first().waitFor();
    const shown = await list.innerText();
    await page.getByRole("button", { name: "取消" }).click();
    await list.waitFor({ state: "detached" });
    return shown.replace(/\s+/g, " ");
  }
  expect(await offered(0)).toMatch(/-¥12.00 .*¥340.80 .*¥177,911.00 .*1 待定/);
  expect(await offered(1)).toMatch(/5.0% .*50.0% .*150.0%/);
  expect(await offered(2)).toMatch(/2:24 .*9:00 .*12:00/);
  expect(problems).toEqual([]);
  await close();
});
