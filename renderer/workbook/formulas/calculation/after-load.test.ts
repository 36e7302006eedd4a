import { DataValidationListCacheService, SheetDataValidationModel } from "@univerjs/sheets-data-validation";
import { afterEach, expect, test, vi } from "vitest";
import { deferred } from "../../../../shared/index.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { installFileNames } from "../../features/index.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { installFormulaEngine } from "../engine/install.ts";

afterEach(() => vi.unstubAllGlobals());

test.each([
  ["a stored zero is calculated if the file demands it", '<calcPr fullCalcOnLoad="1"/>', 14],
  ["a stored zero of a program that doesn't calculate is calculated", "", 14],
  ["a stored result of a program that calculates is kept", '<calcPr calcId="191029"/>', 0],
  [
    "a result that was saved before the calculation had ended is calculated",
    '<calcPr calcId="191029" calcCompleted="0"/>',
    14,
    "5",
  ],
  [
    "a result that was saved without a calculation is calculated",
    '<calcPr calcId="191029" calcMode="manual" calcOnSave="0"/>',
    14,
    "5",
  ],
  [
    "a stored error is calculated, since the other program may lack the function",
    '<calcPr calcId="191029"/>',
    14,
    "#NAME?",
  ],
])("%s", async (_, after, shown, result = "0") => {
  const type = result.startsWith("#") ? "e" : "n";
  const rows = `<row r="1"><c r="A1"><v>7</v></c><c r="B1" t="${type}"><f>A1*2</f><v>${result}</v></c></row>`;
  const { sheet, runtime, state } = await openLoaded(smallWorkbook([{ rows }], { after }));
  await expect.poll(() => sheet.getRange("B1").getValue()).toBe(shown);
  expect(state.editJournal.cells.size).toBe(0);
  runtime.univer.dispose();
});

test("formulas use the stored result of a cell that refers to another workbook", async () => {
  const rows = '<row r="1"><c r="A1"><f>[1]Rates!$A$1+1</f><v>78</v></c><c r="B1"><f>A1*2</f><v>0</v></c></row>';
  const book = smallWorkbook([{ rows }], { after: '<calcPr fullCalcOnLoad="1"/>' });
  const { sheet, runtime } = await openLoaded(book, (grid, ref) => void installFormulaEngine(grid, ref));
  await expect.poll(() => sheet.getRange("B1").getValue()).toBe(156);
  runtime.univer.dispose();
});

const listFrom = (cells: string, source: string) =>
  `<dataValidation type="list" sqref="${cells}"><formula1>${source}</formula1></dataValidation>`;
const itemsOf = (items: readonly string[]) =>
  items.map((item, at) => `<row r="${at + 1}"><c r="A${at + 1}" t="str"><v>${item}</v></c></row>`).join("");

test("drop-down lists have their items even if the sheet with the items is loaded later", async () => {
  const lists = [listFrom("B1:B9", "Items!$A$1:$A$2"), listFrom("C1:C9", "Units")];
  const book = smallWorkbook(
    [
      { rows: itemsOf(["x"]), after: `<dataValidations count="2">${lists.join("")}</dataValidations>` },
      { name: "Items", rows: itemsOf(["笔", "纸", "支", "包"]) },
    ],
    { after: '<definedNames><definedName name="Units">Items!$A$3:$A$4</definedName></definedNames>' },
  );
  const asked = deferred();
  const { sheet, runtime } = await openLoaded(book, (grid, ref) => {
    installFormulaEngine(grid, ref);
    installFileNames(grid, ref.current);
    const host = window.workbookHost;
    const { readWorkbookRange, readWorkbookRanges } = host;
    host.readWorkbookRange = async (request) => {
      if (request.sheetId === "sheet-1") return readWorkbookRange(request);
      asked.resolve();
      throw new Error("XLSX_SESSION_CLOSED");
    };
    host.readWorkbookRanges = async (requests) => {
      if (requests[0]?.sheetId !== "sheet-1") await asked.promise;
      return readWorkbookRanges(requests);
    };
  });
  const place = [sheet.getWorkbook().getUnitId(), sheet.getSheetId()] as const;
  const injector = runtime.univer.__getInjector();
  const offered = () =>
    injector
      .get(SheetDataValidationModel)
      .getRules(...place)
      .map((rule) => injector.get(DataValidationListCacheService).getOrCompute(...place, rule).list);
  await expect.poll(offered).toEqual([
    ["笔", "纸"],
    ["支", "包"],
  ]);
  runtime.univer.dispose();
});
