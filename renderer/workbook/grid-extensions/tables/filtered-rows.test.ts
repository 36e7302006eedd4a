import { AUTO_FILL_APPLY_TYPE, AutoFillCommand } from "@univerjs/sheets";
import { afterEach, expect, test, vi } from "vitest";
import { area, cellsOf } from "../../../../xlsx-runtime/testing/saves.ts";
import { mainXml, type SmallSheet, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { reportFilteredRows } from "./filtered-rows.ts";

afterEach(() => vi.unstubAllGlobals());

const CRITERIA = '<filterColumn colId="0"><filters><filter val="1"/></filters></filterColumn>';

function tables(...filters: readonly (readonly [ref: string, criteria: string])[]): Partial<SmallSheet> {
  const parts = filters.map(([ref, criteria], at) => ({
    kind: "table",
    path: `xl/tables/table${at + 1}.xml`,
    content: mainXml(
      "table",
      `<autoFilter ref="${ref}">${criteria}</autoFilter><tableColumns count="1"><tableColumn id="1" name="N"/></tableColumns>`,
      `id="${at + 1}" name="T${at}" displayName="T${at}" ref="${ref}"`,
    ),
  }));
  const links = parts.map((_, at) => `<tablePart r:id="rId${at + 1}"/>`).join("");
  return { after: `<tableParts count="${parts.length}">${links}</tableParts>`, parts };
}

test.each<[string, Partial<SmallSheet>, number[]]>([
  ["the sheet's filter", { after: `<autoFilter ref="A1:B6">${CRITERIA}</autoFilter>` }, [10, 20, 10, 40, 10]],
  ["the filter of its second table", tables(["E1:E4", ""], ["A1:A6", CRITERIA]), [10, 20, 10, 40, 10]],
  ["hand", { after: '<autoFilter ref="A1:B6"/>' }, [10, 10, 10, 10, 10]],
])("AutoFill only skips rows that are hidden by a filter: %s", async (_, parts, filled) => {
  const rows = [0, 1, 2, 3, 4, 5].map((value, at) => {
    const row = at + 1;
    const cells = `<c r="A${row}"><v>${value}</v></c><c r="B${row}"><v>${value * 10}</v></c>`;
    return `<row r="${row}"${[3, 5].includes(row) ? ' hidden="1"' : ""}>${cells}</row>`;
  });
  const book = await openLoaded(smallWorkbook([{ rows: rows.join(""), ...parts }]));
  const { runtime, workbook, sheet } = book;
  reportFilteredRows(runtime, { current: book.state });
  await runtime.api.executeCommand(AutoFillCommand.id, {
    sourceRange: area("B2"),
    targetRange: area("B2:B6"),
    applyType: AUTO_FILL_APPLY_TYPE.COPY,
    unitId: workbook.getId(),
    subUnitId: sheet.getSheetId(),
  });
  const cells = cellsOf(await book.save());
  expect(["B2", "B3", "B4", "B5", "B6"].map((cell) => cells[cell])).toEqual(filled);
});

test("a row hidden by hand doesn't count as filtered after the file's filter was replaced", async () => {
  const rows = [1, 2, 3, 4, 5].map((row) => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`);
  const after = `<autoFilter ref="A1:A5">${CRITERIA}</autoFilter>`;
  const { runtime, sheet, state } = await openLoaded(smallWorkbook([{ rows: rows.join(""), after }]));
  reportFilteredRows(runtime, { current: state });
  sheet.hideRows(3, 1);
  const isFiltered = () => sheet.getSheet().getRowFiltered(3);
  expect(isFiltered()).toBe(true);
  sheet.getFilter()?.remove();
  sheet.getRange("A1:A5").createFilter();
  expect(isFiltered()).toBe(false);
});
