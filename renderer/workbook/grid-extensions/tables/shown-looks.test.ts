import { afterEach, expect, test, vi } from "vitest";
import { mainXml, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { showTableLooks } from "./shown-looks.ts";

afterEach(() => vi.unstubAllGlobals());

const cell = (row: number, value: number) => `<row r="${row}"><c r="A${row}"><v>${value}</v></c></row>`;

test("visible records have alternating colours, however the others were hidden", async () => {
  const content = mainXml(
    "table",
    `<autoFilter ref="A1:A7"/><tableColumns count="1"><tableColumn id="1" name="Kind"/></tableColumns>
    <tableStyleInfo name="TableStyleMedium2" showRowStripes="1"/>`,
    'id="1" name="Sales" displayName="Sales" ref="A1:A7"',
  );
  const rows = `<row r="1"><c r="A1" t="str"><v>Kind</v></c></row>${[1, 2, 1, 2, 1, 1].map((value, at) => cell(at + 2, value)).join("")}`;
  const { runtime, sheet, state } = await openLoaded(
    smallWorkbook([
      {
        rows,
        after: '<tableParts count="1"><tablePart r:id="rId1"/></tableParts>',
        parts: [{ kind: "table", path: "xl/tables/table1.xml", content }],
      },
    ]),
  );
  showTableLooks(runtime, { current: state });
  const model = sheet.getSheet();
  const styles = sheet.getWorkbook().getStyles();
  /** Returns for each visible row whether it is striped. */
  const striped = () =>
    [2, 3, 4, 5, 6, 7].flatMap((row) => {
      const fill = styles.get(model.getCell(row - 1, 0)?.s)?.bg?.rgb;
      return model.getRowVisible(row - 1) ? [[row, Boolean(fill)]] : [];
    });
  const [odd, even] = [true, false];
  expect(striped()).toEqual([
    [2, odd],
    [3, even],
    [4, odd],
    [5, even],
    [6, odd],
    [7, even],
  ]);
  sheet.getFilter()?.setColumnFilterCriteria(0, { colId: 0, filters: { filters: ["1"] } });
  expect(striped()).toEqual([
    [2, odd],
    [4, even],
    [6, odd],
    [7, even],
  ]);
  sheet.getRange("A4").setBackgroundColor("#ff0000");
  expect(striped()[1]).toEqual([4, true]);
  sheet.getFilter()?.removeColumnFilterCriteria(0);
  sheet.hideRows(1, 1);
  expect(striped()).toEqual([
    [3, odd],
    [4, true],
    [5, odd],
    [6, even],
    [7, odd],
  ]);
});
