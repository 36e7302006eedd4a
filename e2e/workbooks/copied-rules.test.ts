import { expect, test } from "vitest";
import { openWorkbookPage } from "../../renderer/workbook/testing/page.ts";
import { areaAddress } from "../../shared/workbook/index.ts";
import type { OpenedWorkbook } from "../../xlsx-runtime/file/index.ts";
import { windowOf } from "../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../xlsx-runtime/testing/small-workbook.ts";

const format = (cells: string, formula: string, priority: number) =>
  `<conditionalFormatting sqref="${cells}"><cfRule type="expression" dxfId="0" priority="${priority}"><formula>${formula}</formula></cfRule></conditionalFormatting>`;

function rulesOf(book: OpenedWorkbook, sheetId: string) {
  const { conditionalRules, dataValidations } = windowOf(book, sheetId);
  return [...conditionalRules, ...dataValidations].map(({ ranges, formulas }) => [
    ranges.map(areaAddress).join(" "),
    formulas[0],
  ]);
}

test("the rules of copied cells refer to the cells beside the copy, also after the format painter", async () => {
  const rows = [2, 3, 4, 5, 6].map((row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`).join("");
  const plain = '<row r="1"><c r="E1"><v>7</v></c><c r="F1"><v>8</v></c></row>';
  const validation = `<dataValidations count="1"><dataValidation type="custom" sqref="A2:A6"><formula1>$A2&lt;9</formula1></dataValidation></dataValidations>`;
  const after = format("A2:B6", "$A2&gt;3", 1) + format("C2:C6", "A2&lt;&gt;A1", 2) + validation;
  const bytes = smallWorkbook([{ rows: plain + rows, after }, { name: "Copy" }]);
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const { keyboard } = page;
  const clickRibbon = (name: string) => page.getByRole("button", { name, exact: true }).click();

  // On the other sheet, the rules begin in the first row, which has no cell above it.
  await goTo("A2:C6");
  await keyboard.press("ControlOrMeta+c");
  await goTo("Copy!A1");
  await keyboard.press("ControlOrMeta+v");
  await page.getByText("求和: 20").waitFor();
  await goTo("Sheet1!A2:B6");
  await clickRibbon("格式刷");
  await page.getByRole("tab", { name: "Copy" }).click();
  const grid = await page.locator("canvas[id^='univer-sheet-main-canvas']").boundingBox();
  await page.mouse.click((grid?.x ?? 0) + 80, (grid?.y ?? 0) + 10 + 20 * 11);
  await page.getByRole("button", { name: "格式刷", exact: true, pressed: false }).waitFor();
  // Cells without rules are pasted over the first ones.
  await goTo("Sheet1!E1:F1");
  await keyboard.press("ControlOrMeta+c");
  await goTo("A2");
  await keyboard.press("ControlOrMeta+v");
  await page.getByText("求和: 15").waitFor();
  const book = await save();
  expect(rulesOf(book, "sheet-1")).toEqual([
    ["A3:B6", "$A3>3"],
    ["C2:C6", "A2<>A1"],
    ["A3:A6", "$A3<9"],
  ]);
  expect(rulesOf(book, "sheet-2")).toEqual([
    ["A11:B15", "$A11>3"],
    ["A1:B5", "$A1>3"],
    ["C2:C5", "A2<>A1"],
    ["A1:A5", "$A1<9"],
  ]);
  expect(problems).toEqual([]);
  await close();
});

test("the rules of cut cells still refer to the same cells, and follow those that were moved with them", async () => {
  const rows = [1, 2, 3, 4, 5, 6].map((row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`).join("");
  const formats = [
    ["A2:C5", "$B2&gt;4"],
    ["A2:A5", "A2&lt;&gt;A1"],
    ["C2:C5", "C2&gt;$C$6+$A$2"],
  ].map(([cells = "", formula = ""], at) => format(cells, formula, at + 1));
  const validation = `<dataValidations count="1"><dataValidation type="custom" sqref="A2:A5"><formula1>$B2&lt;9</formula1></dataValidation></dataValidations>`;
  const bytes = smallWorkbook([{ rows, after: formats.join("") + validation }, { name: "Two" }]);
  const { page, untilOpen, goTo, save, problems, close } = await openWorkbookPage({ bytes, name: "a.xlsx" });
  await untilOpen();
  const { keyboard } = page;
  const rules = async () => {
    const book = await save();
    return [rulesOf(book, "sheet-1"), rulesOf(book, "sheet-2")];
  };
  const before = [
    [
      ["A2:C5", "$B2>4"],
      ["A2:A5", "A2<>A1"],
      ["C2:C5", "C2>$C$6+$A$2"],
      ["A2:A5", "$B2<9"],
    ],
    [],
  ];
  const cases: [from: string, to: string, after: string[][][]][] = [
    [
      "A2:C5",
      "Two!D10",
      [
        [],
        [
          ["D10:F13", "$E10>4"],
          ["D10", "D10<>Sheet1!A1"],
          ["D11:D13", "D11<>D10"],
          ["F10:F13", "F10>Sheet1!$C$6+$D$10"],
          ["D10:D13", "$E10<9"],
        ],
      ],
    ],
    [
      "A2:C5",
      "E10",
      [
        [
          ["E10:G13", "$F10>4"],
          ["E10", "E10<>A1"],
          ["E11:E13", "E11<>E10"],
          ["G10:G13", "G10>$C$6+$E$10"],
          ["E10:E13", "$F10<9"],
        ],
        [],
      ],
    ],
    [
      "B2:B5",
      "Two!D10",
      [
        [
          ["A2:A5 C2:C5", "Two!$D10>4"],
          ["A2:A5", "A2<>A1"],
          ["C2:C5", "C2>$C$6+$A$2"],
          ["A2:A5", "Two!$D10<9"],
        ],
        [["D10:D13", "$D10>4"]],
      ],
    ],
  ];
  for (const [from, to, after] of cases) {
    await goTo(`Sheet1!${from}`);
    await keyboard.press("ControlOrMeta+x");
    await goTo(to);
    await keyboard.press("ControlOrMeta+v");
    await expect.poll(rules).toEqual(after);
    await keyboard.press("ControlOrMeta+z");
    await expect.poll(rules).toEqual(before);
  }
  expect(problems).toEqual([]);
  await close();
});
