import { expect, test } from "vitest";
import { openFilter, openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { areaAddress } from "../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../xlsx-runtime/file/index.ts";
import { cellsOf, sheetXml, windowOf } from "../../xlsx-runtime/testing/saves.ts";
import { mainXml, onlyTable, smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";
import { dialogClosed } from "../driver/index.ts";

const text = (at: string, value: string) => `<c r="${at}" t="str"><v>${value}</v></c>`;

/** A title, and a filtered list with a fixed heading. Its large amounts are red, and their total is below it. */
function amounts(): Uint8Array {
  const records = [10, 30, 20].map(
    (amount, at) => `<row r="${at + 3}">${text(`A${at + 3}`, `${amount}`)}<c r="B${at + 3}"><v>${amount}</v></c></row>`,
  );
  const red = '<dxf><fill><patternFill patternType="solid"><bgColor rgb="FFFFC7CE"/></patternFill></fill></dxf>';
  const styles = `<fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts><fills count="1"><fill/></fills>
    <borders count="1"><border/></borders><cellXfs count="1"><xf/></cellXfs><dxfs count="1">${red}</dxfs>`;
  const rule = '<cfRule type="cellIs" priority="1" dxfId="0" operator="greaterThan"><formula>15</formula></cfRule>';
  return smallWorkbook(
    [
      {
        before:
          '<sheetViews><sheetView workbookViewId="0"><pane ySplit="2" topLeftCell="A3" state="frozen"/></sheetView></sheetViews>',
        rows: `<row r="1">${text("A1", "一季度")}</row><row r="2">${text("A2", "品名")}${text("B2", "金额")}</row>
          ${records.join("")}<row r="6">${text("A6", "合计")}<c r="B6"><f>SUM(B3:B5)</f><v>60</v></c></row>`,
        after: `<autoFilter ref="A2:B5"/><conditionalFormatting sqref="B3:B5">${rule}</conditionalFormatting>`,
      },
    ],
    { parts: [{ kind: "styles", path: "xl/styles.xml", content: mainXml("styleSheet", styles) }] },
  );
}

test("rows and columns inserted into a filtered list keep its totals, frozen heading, filter and conditional formats right", async () => {
  const { page, host, untilOpen, problems, close } = await openWorkbookPage({ bytes: amounts(), name: "a.xlsx" });
  await untilOpen();
  const place = page.getByRole("textbox", { name: "名称框" });
  /** Inserts a row or a column before that of the cell. */
  const insert = async (line: "Shift" | "Control", cell: string) => {
    await place.fill(cell);
    await place.press("Enter");
    await expect.poll(() => place.evaluate((box) => box === document.activeElement)).toBe(false);
    await page.keyboard.press(`${line}+Space`);
    await page.keyboard.press("ControlOrMeta+Shift+Equal");
  };
  await insert("Shift", "A2");
  await insert("Shift", "A5");
  await insert("Control", "C5");
  // The row is inserted after the last record, and continues the list's colours, as a new column does.
  await insert("Shift", "A8");
  // This is the filter's arrow in the heading of the amounts, which is in the third row now.
  await openFilter(page, 164, 249);
  await page.getByRole("button", { name: "降序" }).click();
  await page.keyboard.press("ControlOrMeta+s");
  await expect.poll(() => host.saved.length).toBe(1);

  const saved = await openWorkbookBytes(host.saved[0] ?? new Uint8Array(), "a.xlsx");
  expect(cellsOf(saved)).toMatchObject({ B3: "金额", B4: 30, B5: 20, B6: 10, A9: "合计", B9: "=SUM(B4:B7)" });
  const { autoFilter, cells, conditionalRules } = windowOf(saved);
  expect(conditionalRules.map(({ ranges }) => ranges.map(areaAddress))).toEqual([["B4:C8"]]);
  expect(autoFilter).toMatchObject({ startRow: 2, endRow: 6 });
  expect(saved.file.sheets[0]?.freeze).toMatchObject({ frozenRows: 3 });
  expect(cells.filter(({ styleIndex }) => saved.file.styles[styleIndex ?? 0]?.fillColor)).toEqual([]);
  expect(problems).toEqual([]);
  await close();
});

test("F4 repeats inserting a row, which gets the format of the one above, and deleting columns", async () => {
  const styles = `<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><name val="Calibri"/></font></fonts>
    <fills count="1"><fill/></fills><borders count="1"><border/></borders><cellXfs count="2"><xf/><xf fontId="1" applyFont="1"/></cellXfs>`;
  const row = (at: number, style: number) =>
    `<row r="${at}">${["A", "B", "C", "D"].map((column) => `<c r="${column}${at}" s="${style}"><v>${at}</v></c>`).join("")}</row>`;
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows: row(1, 0) + row(2, 0) + row(3, 1) }], {
      parts: [{ kind: "styles", path: "xl/styles.xml", content: mainXml("styleSheet", styles) }],
    }),
    name: "a.xlsx",
  });
  await untilOpen();
  await goTo("A2");
  await page.keyboard.press("Shift+Space");
  await page.keyboard.press("ControlOrMeta+Shift+Equal");
  await goTo("B4");
  await page.keyboard.press("F4");
  await goTo("A4");
  await page.keyboard.type("7");
  await page.keyboard.press("Enter");
  // F4 doesn't repeat an entry, nor the command before it.
  await page.keyboard.press("F4");
  await goTo("D1");
  await page.keyboard.press("Control+Space");
  await page.keyboard.press("ControlOrMeta+Minus");
  await goTo("C3");
  await page.keyboard.press("F4");
  const saved = await save();
  expect(cellsOf(saved)).toEqual({ A1: 1, B1: 1, A3: 2, B3: 2, A4: 7, A5: 3, B5: 3 });
  const typed = windowOf(saved).cells.find(({ value }) => value === 7);
  expect(saved.file.styles[typed?.styleIndex ?? 0]?.bold).toBeFalsy();
  expect(problems).toEqual([]);
  await close();
});

test("text that is typed after an undo has removed the selected rows gets into the last row", async () => {
  const { page, goTo, save, untilOpen, problems, close } = await openWorkbookPage({ bytes: amounts(), name: "a.xlsx" });
  await untilOpen();
  await goTo("A997:A999");
  for (const key of ["Shift+Space", "ControlOrMeta+Shift+Equal"]) await page.keyboard.press(key);
  await goTo("A1002:B1003");
  for (const key of ["ControlOrMeta+z", "7", "Enter"]) await page.keyboard.press(key);
  expect(sheetXml(await save())).toContain('<row r="1000"><c r="A1000"><v>7</v></c></row></sheetData>');
  expect(problems).toEqual([]);
  await close();
});

test("inserting with the whole sheet selected is refused, since it would push all cells out of the sheet", async () => {
  const { page, goTo, save, untilOpen, problems, close } = await openWorkbookPage({ bytes: amounts(), name: "a.xlsx" });
  await untilOpen();
  await goTo("D9");
  for (const key of ["a", "Shift+Equal"]) await page.keyboard.press(`ControlOrMeta+${key}`);
  await page.getByText("没有地方再插入").first().waitFor();
  await goTo("A1");
  await page.keyboard.type("二季度");
  await page.keyboard.press("Enter");
  expect(cellsOf(await save())).toMatchObject({ A1: "二季度", A6: "合计", B6: "=SUM(B3:B5)" });
  expect(problems).toEqual([]);
  await close();
});

test("validations and conditional formats extend to rows and table records that are inserted in their range", async () => {
  const validations = [
    ["list", "A2:A6", '"x,y"'],
    ["list", "B2:B6", "INDIRECT(A2)"],
    ["list", "C2:C3 C5:C6", "$H$1:$H$3"],
    ["decimal", "D2:D6", "1"],
    ["custom", "E2:E6", "E2&gt;D2"],
  ].map(
    ([type, cells, formula]) =>
      `<dataValidation type="${type}" sqref="${cells}"><formula1>${formula}</formula1></dataValidation>`,
  );
  const look =
    '<conditionalFormatting sqref="D2:E6"><cfRule type="expression" priority="1"><formula>D2&gt;5</formula></cfRule></conditionalFormatting>';
  const columns = ["A", "B", "C", "D", "E"];
  const rows = [1, 2, 3, 4, 5, 6].map(
    (row) => `<row r="${row}">${columns.map((column) => text(`${column}${row}`, `${column}${row}`)).join("")}</row>`,
  );
  const table = onlyTable("T", "A1:E6", ["A1", "B1", "C1", "D1", "E1"]);
  const after = `${look}<dataValidations count="5">${validations.join("")}</dataValidations>${table.after}`;
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({
    bytes: smallWorkbook([{ rows: rows.join(""), ...table, after }]),
    name: "a.xlsx",
  });
  await untilOpen();
  async function insert(cells: string, way: string): Promise<void> {
    await goTo(cells);
    await page.keyboard.press("ControlOrMeta+Shift+Equal");
    await page.getByRole("radio", { name: way }).click();
    await page.keyboard.press("Enter");
    await dialogClosed(page);
  }
  async function ruled(): Promise<readonly string[]> {
    const { dataValidations, conditionalRules } = windowOf(await save());
    const rules = [...dataValidations, ...conditionalRules];
    return rules.map(({ ranges, formulas }) => `${ranges.map(areaAddress).join(" ")} ${formulas[0]}`).sort();
  }
  const grown = (last: number, pieces: string) => [
    `A2:A${last} "x,y"`,
    `B2:B${last} INDIRECT(A2)`,
    `${pieces} $H$1:$H$3`,
    `D2:D${last} 1`,
    `D2:E${last} D2>5`,
    `E2:E${last} E2>D2`,
  ];
  await insert("B3", "表格行");
  expect(await ruled()).toEqual(grown(7, "C2:C4 C6:C7"));
  await page.keyboard.press("ControlOrMeta+z");
  expect(await ruled()).toEqual(grown(6, "C2:C3 C5:C6"));
  await page.keyboard.press("ControlOrMeta+y");
  expect(await ruled()).toEqual(grown(7, "C2:C4 C6:C7"));
  // The row above the first record is the heading, which has no rules.
  await insert("B2", "表格行");
  await insert("B4", "整行");
  expect(await ruled()).toEqual(grown(9, "C2:C6 C8:C9"));
  // The source of the list's choices is in the same row.
  await insert("B2", "整行");
  expect(await ruled()).toEqual(grown(10, "C2:C7 C9:C10").map((rule) => rule.replace("$H$3", "$H$4")));
  expect(problems).toEqual([]);
  await close();
});
