import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { cellAddress } from "../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { cellsOf, windowOf } from "../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

/** The formats and contents of the cells in column B, from top to bottom. */
const CELLS = [
  ["m/d", "<v>45000.5</v>"],
  ["h:mm", "<v>45000.5</v>"],
  [";;;", "<v>45000.5</v>"],
  ["[DBNum2][$-804]General", "<v>1050</v>"],
  ["# ?/?", "<v>0.5</v>"],
  ["General", "<v>0.30000000000000004</v>"],
  ["General", "<v>1</v>", "b"],
  ["General", "<v>#DIV/0!</v>", "e"],
  ["@", "<v>110101199003071234</v>", "str"],
  ["General", "<v>007</v>", "str"],
  ["General", "<v>一\n二</v>", "str"],
  ["General", "<is><r><t>ab</t></r><r><rPr><b/></rPr><t>cd</t></r></is>", "inlineStr"],
  ["m/d", "<f>45000+0.5</f><v>45000.5</v>"],
] as const;

function workbook(): Uint8Array {
  const formats = CELLS.map(([code], at) => `<numFmt numFmtId="${200 + at}" formatCode="${code}"/>`);
  const styles = CELLS.map((_, at) => `<xf numFmtId="${200 + at}" applyNumberFormat="1"/>`);
  const content = mainXml(
    "styleSheet",
    `<numFmts>${formats.join("")}</numFmts><fonts><font><sz val="11"/><name val="Arial"/></font></fonts>
    <fills><fill/></fills><borders><border/></borders><cellStyleXfs><xf/></cellStyleXfs>
    <cellXfs><xf/>${styles.join("")}</cellXfs>`,
  );
  const rows = CELLS.map(
    ([, cell, type = "n"], at) => `<row r="${at + 1}"><c r="B${at + 1}" s="${at + 1}" t="${type}">${cell}</c></row>`,
  );
  return smallWorkbook([{ rows: rows.join("") }, {}], { parts: [{ kind: "styles", path: "xl/styles.xml", content }] });
}

async function open(bytes = workbook()) {
  const opened = await openWorkbookPage({ bytes, name: "a.xlsx" });
  const { page, untilOpen } = opened;
  const { keyboard, mouse } = page;
  await untilOpen();
  const sheet = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  const at = { x: (sheet?.x ?? 0) + 150, y: (sheet?.y ?? 0) + 30 };
  return {
    ...opened,
    /** The ways to open the first of these cells for editing. It must be selected. */
    waysIn: [
      () => keyboard.press("F2"),
      () => mouse.dblclick(at.x, at.y),
      () => page.locator("[data-u-comp=formula-bar]").click({ position: { x: 400, y: 14 } }),
    ],
    clickElsewhere: () => mouse.click(at.x + 300, at.y + 200),
  };
}

test("opening a cell's editor without a change doesn't change the workbook", async () => {
  const { page, host, goTo, waysIn, clickElsewhere, problems, close } = await open();
  const { keyboard } = page;
  for (const at of CELLS.keys()) {
    await goTo(`B${at + 1}`);
    await keyboard.press("F2");
    await keyboard.press("Enter");
  }
  const waysOut = [
    () => keyboard.press("Tab"),
    () => keyboard.press("Escape"),
    clickElsewhere,
    () => keyboard.press("ControlOrMeta+s"),
    async () => {
      await page.getByText("Sheet2", { exact: true }).click();
      await page.getByText("Sheet1", { exact: true }).click();
    },
  ];
  for (const [at, leave] of waysOut.entries()) {
    await goTo("B1");
    await waysIn[at % waysIn.length]?.();
    await leave();
  }
  await goTo("D1");
  await keyboard.press("ControlOrMeta+s");
  await page.getByTestId("status").getByText("没有需要保存的更改").waitFor();
  expect(host.saved).toEqual([]);
  expect(problems).toEqual([]);
  await close();
});

test("editing a part of a cell's content keeps the rest of it", async () => {
  const { page, host, goTo, save, waysIn, clickElsewhere, problems, close } = await open();
  const { keyboard } = page;
  // Digits in a text cell are shown unchanged, and stay a text.
  await goTo("B10");
  for (const key of ["F2", "ControlOrMeta+a", "ControlOrMeta+c"]) await keyboard.press(key);
  await expect.poll(() => host.clipboard.text?.trim()).toBe("007");
  await keyboard.press("Escape");
  for (const [at, openCell] of waysIn.entries()) {
    await goTo("B1");
    await openCell();
    // The caret is moved to the hour of 2023/3/15 12:00:00.
    for (let back = 0; back < 6; back++) await keyboard.press("ArrowLeft");
    await keyboard.press("Backspace");
    await keyboard.type(`${at + 3}`);
    await clickElsewhere();
  }
  for (const [cell, more] of Object.entries({ B3: "1", B4: "0", B5: "5", B9: "5", B10: "8", B11: "三" })) {
    await goTo(cell);
    await keyboard.press("F2");
    await keyboard.type(more);
    await keyboard.press("Enter");
  }
  for (const cells of ["B2:C2", "B13:C13"]) {
    await goTo(cells);
    await keyboard.press("F2");
    await keyboard.press("ControlOrMeta+Enter");
  }
  // This is the number of a bank card.
  await goTo("E1");
  await keyboard.type("6217000012345678");
  await keyboard.press("Enter");
  const saved = await save();
  const before = Object.fromEntries(CELLS.map(([format], at) => [`B${at + 1}`, format]));
  const { styles } = saved.file;
  const held = windowOf(saved).cells.map(({ row, column, value, formula, styleIndex = 0 }) => {
    const cell = cellAddress(row, column);
    if (column === 1) expect(styles[styleIndex]?.numberFormat ?? "General", cell).toBe(before[cell]);
    return [cell, formula ?? value];
  });
  expect(Object.fromEntries(held)).toEqual({
    B1: expect.closeTo(45000 + 15 / 24, 8),
    B2: 45000.5,
    C2: 45000.5,
    B3: 45000.51,
    B4: 10500,
    B5: 0.55,
    B6: 0.30000000000000004,
    B7: true,
    B8: "#DIV/0!",
    B9: "1101011990030712345",
    B10: "0078",
    B11: "一\n二三",
    B12: "abcd",
    B13: "=45000+0.5",
    C13: "=45000+0.5",
    E1: "6217000012345678",
  });
  expect(problems).toEqual([]);
  await close();
});

test("an edited cell keeps its own formats, and takes over none from a conditional format that no longer applies", async () => {
  const styles = mainXml(
    "styleSheet",
    `<fonts><font><sz val="11"/></font><font><sz val="11"/><color rgb="FF0000FF"/></font></fonts><fills><fill/></fills>
    <borders><border/></borders><cellStyleXfs><xf/></cellStyleXfs><cellXfs><xf/><xf fontId="1" applyFont="1"/></cellXfs>
    <dxfs><dxf><font><b/><color rgb="FFFF0000"/></font></dxf></dxfs>`,
  );
  const rule = '<cfRule type="expression" dxfId="0" priority="1"><formula>$D1=0</formula></cfRule>';
  const sheet = {
    rows: '<row r="1"><c r="B1" s="1"><v>50</v></c><c r="C1" s="1"><v>50</v></c><c r="D1"><f>COUNT(A1)</f><v>0</v></c></row>',
    after: `<conditionalFormatting sqref="A1:B1">${rule}</conditionalFormatting>`,
  };
  const parts = [{ kind: "styles", path: "xl/styles.xml", content: styles }];
  const { page, goTo, save, problems, close } = await open(smallWorkbook([sheet], { parts }));
  const { keyboard } = page;
  const isBold = (pressed: boolean) => page.getByRole("button", { name: "加粗", pressed }).waitFor();
  await goTo("A1");
  await isBold(true);
  await keyboard.type("5");
  await keyboard.press("Tab");
  // The rule applies to B1 until the formula has been computed.
  await isBold(false);
  await keyboard.type("91");
  await keyboard.press("Tab");
  for (const key of ["F2", "ControlOrMeta+a", "ControlOrMeta+b", "Enter"]) await keyboard.press(key);
  const saved = await save();
  const looks = windowOf(saved).cells.map(({ column, value, styleIndex = 0 }) => {
    const { bold, fontColor } = saved.file.styles[styleIndex] ?? {};
    return [column, value, bold, fontColor];
  });
  expect(looks.slice(1, 3)).toEqual([
    [1, 91, false, "#0000FF"],
    [2, 50, true, "#0000FF"],
  ]);
  expect(problems).toEqual([]);
  await close();
});

test("arrow keys, Home and End move the caret in a cell's content, and only in a new formula select cells", async () => {
  const held = `<c r="B1"><f>IF(D2&gt;20,"高","低")</f></c>`;
  const lines = `<c r="B2" t="str"><v>一二\n三四</v></c>`;
  const bytes = smallWorkbook([{ rows: `<row r="1">${held}</row><row r="2">${lines}</row>` }]);
  const { page, goTo, save, waysIn, problems, close } = await open(bytes);
  const { keyboard } = page;
  const write = async (...steps: readonly string[]) => {
    for (const step of steps) await (/^[A-Z][a-zA-Z+]+$/.test(step) ? keyboard.press(step) : keyboard.type(step));
  };
  for (const openCell of waysIn) {
    await goTo("B1");
    await openCell();
    await write("End", ...Array<string>(7).fill("ArrowLeft"), "很", "Home", "ArrowRight", "(", "End", ")&1", "Enter");
    expect(cellsOf(await save()).B1).toBe('=(IF(D2>20,"很高","低"))&1');
    await keyboard.press("ControlOrMeta+z");
  }
  await goTo("B2");
  await keyboard.press("F2");
  await write("Home", "3", "ControlOrMeta+Home", "1", "Shift+End", "2", "ControlOrMeta+End", "4", "Shift+Home", "5");
  await keyboard.press("Enter");
  await goTo("D4");
  await keyboard.type("=");
  await write("ArrowUp", "*2", "Enter");
  expect(cellsOf(await save())).toEqual({ B1: '=IF(D2>20,"高","低")', B2: "12\n5", D4: "=D3*2" });
  expect(problems).toEqual([]);
  await close();
});

test("a formula can begin with + or -, and then also takes clicked cells and suggested functions", async () => {
  const rows = '<row r="1"><c r="D1"><v>100</v></c></row><row r="2"><c r="D2"><v>23</v></c></row>';
  const { page, goTo, save, problems, close } = await open(smallWorkbook([{ rows }]));
  const { keyboard } = page;
  const sheet = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  const clickD1 = () => page.mouse.click((sheet?.x ?? 0) + 260, (sheet?.y ?? 0) + 30);
  await goTo("A1");
  for (const entry of ["-D1+d2", "-待定", "+86-138-0013-8000", "-no"]) {
    await keyboard.type(entry);
    await keyboard.press("Enter");
  }
  await keyboard.type("-");
  await clickD1();
  await keyboard.type("*2");
  await keyboard.press("Enter");
  await keyboard.type("+");
  await keyboard.press("ArrowUp");
  await keyboard.press("Enter");
  await keyboard.type("+sumsq");
  await page.getByText("SUMSQ", { exact: true }).click();
  await clickD1();
  await keyboard.press("ControlOrMeta+Shift+ArrowDown");
  await keyboard.press("Enter");
  expect(cellsOf(await save())).toEqual({
    D1: 100,
    D2: 23,
    A1: "=-D1+D2",
    A2: "-待定",
    A3: "+86-138-0013-8000",
    A4: "-no",
    A5: "=-D1*2",
    A6: "=+A5",
    A7: "=+SUMSQ(D1:D2)",
  });
  expect(problems).toEqual([]);
  await close();
});

test("clicking or dragging column headings selects the columns, and never moves them", async () => {
  const columns = ["A", "B", "C", "D", "E", "F"];
  const cells = columns.map((column) => `<c r="${column}1" t="str"><v>${column}</v></c>`);
  const bytes = smallWorkbook([{ rows: `<row r="1">${cells.join("")}</row>` }]);
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const sheet = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  const draw = async (from: string, to: string) => {
    const xOf = (column: string) => (sheet?.x ?? 0) + 78 + 64 * columns.indexOf(column);
    await page.mouse.move(xOf(from), (sheet?.y ?? 0) + 10);
    await page.mouse.down();
    await page.mouse.move(xOf(to), (sheet?.y ?? 0) + 10, { steps: 5 });
    await page.mouse.up();
  };
  await draw("B", "B");
  await draw("B", "D");
  await draw("C", "C");
  await page.keyboard.press("ControlOrMeta+Minus");
  await draw("D", "D");
  await draw("D", "E");
  await page.keyboard.press("ControlOrMeta+Minus");
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);
  const saved = await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx");
  expect(cellsOf(saved)).toEqual({ A1: "A", B1: "B", C1: "D" });
  expect(problems).toEqual([]);
  await close();
});

test("a line break in a typed text wraps its cell, and a column is widened for a longer result of its formula", async () => {
  const content = mainXml("styleSheet", '<cellXfs count="2"><xf/><xf numFmtId="4" applyNumberFormat="1"/></cellXfs>');
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook(
      [{ rows: '<row r="1"><c r="A1"><v>2</v></c><c r="B1" s="1"><f>A1*1000</f><v>2000</v></c></row>' }],
      {
        parts: [{ kind: "styles", path: "xl/styles.xml", content }],
      },
    ),
    name: "a.xlsx",
  });
  await untilOpen();
  const { keyboard } = page;
  async function typeLines(cell: string): Promise<void> {
    await goTo(cell);
    await keyboard.type("1st");
    await keyboard.press("Alt+Enter");
    await keyboard.type("2nd");
    await keyboard.press("Enter");
  }
  await typeLines("C2");
  await typeLines("C3");
  await keyboard.press("ControlOrMeta+z");
  await goTo("A1");
  await keyboard.type("3000000");
  await keyboard.press("Enter");
  // The result has arrived when the status bar includes it.
  await goTo("A1:B1");
  await page.getByText("3,003,000,000").waitFor();
  const saved = await save();
  expect(saved.file.sheets[0]?.columnWidths).toMatchObject([{ startColumn: 1, endColumn: 1 }]);
  expect(cellsOf(saved)).toEqual({ A1: 3_000_000, B1: "=A1*1000", C2: "1st\n2nd" });
  const wrapped = windowOf(saved).cells.filter(({ styleIndex = 0 }) => saved.file.styles[styleIndex]?.wrapText);
  expect(wrapped).toMatchObject([{ row: 1, column: 2 }]);
  expect(problems).toEqual([]);
  await close();
});

test("rows without a height fit large text in a sheet with a validation, and rotated dates that aren't computed yet", async () => {
  const content = mainXml(
    "styleSheet",
    `<numFmts><numFmt numFmtId="200" formatCode="yyyy-mm-dd"/></numFmts>
    <fonts><font><sz val="11"/><name val="Arial"/></font><font><sz val="14"/><name val="Arial"/></font></fonts>
    <fills><fill/></fills><borders><border/></borders><cellStyleXfs><xf/></cellStyleXfs>
    <cellXfs><xf/><xf fontId="1" applyFont="1"/><xf numFmtId="200" applyNumberFormat="1" applyAlignment="1">
    <alignment textRotation="90"/></xf></cellXfs>`,
  );
  const rows = `<row r="1"><c r="A1" s="1" t="str"><v>新厂房建设项目</v></c></row>
    <row r="2"><c r="A2" s="2"><f>DATE(2026,3,2)</f><v>0</v></c></row>`;
  const after = `<dataValidations count="1"><dataValidation type="list" sqref="B3:B9">
    <formula1>"完成,延期"</formula1></dataValidation></dataValidations>`;
  const bytes = smallWorkbook([{ rows, after }], {
    parts: [{ kind: "styles", path: "xl/styles.xml", content }],
    after: '<calcPr fullCalcOnLoad="1"/>',
  });
  const { page, untilOpen, goTo, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const cellAt = async (y: number) => {
    await goTo("H9");
    await page.mouse.click(90, y);
    return page.getByRole("textbox", { name: "名称框" }).inputValue();
  };
  // If the rows were empty, the first two would end above these points.
  await expect.poll(() => cellAt(222)).toBe("A1");
  await expect.poll(() => cellAt(280)).toBe("A2");
  expect(problems).toEqual([]);
  await close();
});

test("a row becomes high enough when the font size of its merged title is increased", async () => {
  const { page, untilOpen, goTo, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows: '<row r="1"><c r="A1" t="str"><v>费用预算总表</v></c></row>' }]),
    name: "a.xlsx",
  });
  await untilOpen();
  await goTo("A1:F1");
  await page.getByRole("button", { name: "合并后居中" }).first().click();
  for (let step = 0; step < 2; step++) await page.getByRole("button", { name: "增大字号" }).click();
  const cellAtTitle = async () => {
    await goTo("H9");
    await page.mouse.click(90, 222);
    return page.getByRole("textbox", { name: "名称框" }).inputValue();
  };
  // An empty row would end above this point.
  await expect.poll(cellAtTitle).toBe("A1");
  expect(problems).toEqual([]);
  await close();
});

test("the cell editor draws no gap between digits and Chinese characters", async () => {
  const rows = '<row r="1"><c r="A1" t="str"><v>2026年</v></c></row>';
  const book = await openWorkbookPage({ bytes: smallWorkbook([{ rows }]), name: "a.xlsx" });
  await book.untilOpen();
  await book.frame.evaluate(() => {
    const gaps: number[] = [];
    const contexts = CanvasRenderingContext2D.prototype;
    const { fillText } = contexts;
    contexts.fillText = function (...args) {
      const [text, x] = args;
      if (text === "年") gaps.push(x - this.measureText("2026").width);
      fillText.apply(this, args);
    };
    Object.assign(window, { gaps });
  });
  await book.page.keyboard.press("F2");
  const gaps = () => book.frame.evaluate(() => Reflect.get(window, "gaps") as number[]);
  await expect.poll(async () => (await gaps()).length).toBeGreaterThan(0);
  // The gap is the editor's own margin, and less than a quarter of a letter.
  for (const gap of await gaps()) expect(gap).toBeLessThan(2.5);
  expect(book.problems).toEqual([]);
  await book.close();
});

test("the formula bar shows text in its own size, however large the font of the cells is", async () => {
  const rows = '<row r="1"><c r="A1" t="str"><v>合计</v></c></row>';
  const styles = `<fonts><font><sz val="36"/><name val="SimHei"/></font></fonts><fills><fill/></fills>
    <borders><border/></borders><cellXfs><xf/></cellXfs>`;
  const parts = [{ kind: "styles", path: "xl/styles.xml", content: mainXml("styleSheet", styles) }];
  const book = await openWorkbookPage({ bytes: smallWorkbook([{ rows }], { parts }), name: "a.xlsx" });
  await book.untilOpen();
  await book.goTo("B1");
  await book.frame.evaluate(() => {
    const heights = new Set<number>();
    const contexts = CanvasRenderingContext2D.prototype;
    const { fillText } = contexts;
    contexts.fillText = function (...args) {
      if (args[0] === "合") heights.add(Number.parseFloat(/[\d.]+(?=px)/.exec(this.font)?.[0] ?? ""));
      fillText.apply(this, args);
    };
    Object.assign(window, { heights });
  });
  await book.goTo("A1");
  const smallest = () => book.frame.evaluate(() => Math.min(...(Reflect.get(window, "heights") as Set<number>)));
  await expect.poll(smallest).toBeLessThan(15);
  expect(book.problems).toEqual([]);
  await book.close();
});

test("a green corner marks numbers that are stored as text, but not the text results of formulas", async () => {
  const cells = [
    '<c r="A2" t="str"><v>12</v></c>',
    '<c r="A3" t="str"><f>TEXT(12,"0")</f><v>12</v></c>',
    '<c r="A4"/>',
  ];
  const rows = cells.map((cell, at) => `<row r="${at + 2}">${cell}</row>`);
  const book = await openWorkbookPage({ bytes: smallWorkbook([{ rows: rows.join("") }]), name: "a.xlsx" });
  await book.untilOpen();
  await book.goTo("C1");
  const sheet = await book.page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  /** A screenshot of the corner of a cell in the first column, above its text. */
  const corner = async (row: number) => {
    const clip = { x: (sheet?.x ?? 0) + 47, y: (sheet?.y ?? 0) + 21 + 20 * (row - 1), width: 5, height: 3 };
    return (await book.page.screenshot({ clip })).toString("base64");
  };
  await expect.poll(async () => (await corner(2)) !== (await corner(4))).toBe(true);
  expect(await corner(3)).toBe(await corner(4));
  await book.close();
});
