import { CopySheetCommand, SetTabColorCommand } from "@univerjs/sheets";
import {
  ClearSheetsFilterCriteriaCommand,
  ReCalcSheetsFilterCommand,
  SetSheetsFilterCriteriaCommand,
} from "@univerjs/sheets-filter";
import { afterEach, expect, test, vi } from "vitest";
import { sheetXml } from "../../../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { installDateComparisons } from "./typed-dates.ts";

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const STYLES = mainXml(
  "styleSheet",
  `<fonts count="1"><font><sz val="11"/><name val="Calibri"/></font></fonts>
  <fills count="2"><fill/><fill><patternFill patternType="solid"><fgColor rgb="FFFFC000"/></patternFill></fill></fills>
  <borders count="1"><border/></borders><cellXfs count="2"><xf/><xf fillId="1"/></cellXfs>
  <dxfs count="1"><dxf><fill><patternFill patternType="solid"><fgColor rgb="FFFFC000"/></patternFill></fill></dxf></dxfs>`,
);

/**
 * Opens a list of a heading and the values, with a note below that isn't part of the filter. The even numbers have a
 * fill.
 */
async function openFiltered(
  criteria: string,
  hidden: readonly number[],
  values: readonly (number | string)[] = [1, 2, 3, 4, 5],
) {
  const rows = [0, ...values, 9].map((value, at) => {
    const kind = typeof value === "string" ? ' t="str"' : value > 0 && value % 2 === 0 ? ' s="1"' : "";
    return `<row r="${at + 1}"${hidden.includes(at + 1) ? ' hidden="1"' : ""}><c r="A${at + 1}"${kind}><v>${value}</v></c></row>`;
  });
  const after = `<autoFilter ref="A1:A6"><filterColumn colId="0">${criteria}</filterColumn></autoFilter>`;
  const parts = [{ kind: "styles", path: "xl/styles.xml", content: STYLES }];
  const book = await openLoaded(smallWorkbook([{ rows: rows.join(""), after }], { parts }));
  const hiddenRows = () => [1, 2, 3, 4, 5, 6, 7].filter((row) => !book.sheet.getSheet().getRowVisible(row - 1));
  return { ...book, hiddenRows };
}

const FILL = { colorFilters: { cellFillColors: ["rgb(255,192,0)"] } };

test.each([
  ["values", '<filters><filter val="2"/><filter val="5"/></filters>', [2, 4, 5], { filters: { filters: ["2", "5"] } }],
  [
    "comparisons",
    '<customFilters and="1"><customFilter operator="greaterThan" val="1"/><customFilter operator="lessThan" val="4"/></customFilters>',
    [2, 5, 6],
    {
      customFilters: {
        customFilters: [
          { operator: "greaterThan", val: "1" },
          { operator: "lessThan", val: "4" },
        ],
      },
    },
  ],
  ["a colour", '<colorFilter dxfId="0"/>', [2, 4, 6], FILL],
  ["the two highest", '<top10 val="2"/>', [2, 3, 4], { filters: { filters: ["4", "5"] } }],
])("a file's filter by %s is shown, saved unchanged, and can be cleared", async (_, criteria, hidden, shown) => {
  const { runtime, sheet, hiddenRows, save, state } = await openFiltered(criteria, hidden);
  expect(hiddenRows()).toEqual(hidden);
  expect(sheet.getFilter()?.getColumnFilterCriteria(0)).toMatchObject(shown);
  expect(state.editJournal.filterDirty.size).toBe(0);
  sheet.getRange("A7").setValue(8);
  expect(sheetXml(await save())).toContain(criteria);
  await runtime.api.executeCommand(ClearSheetsFilterCriteriaCommand.id);
  expect(hiddenRows()).toEqual([]);
  const cleared = sheetXml(await save());
  expect(cleared).toContain("<autoFilter");
  expect(cleared).not.toMatch(/filterColumn|hidden/);
});

const CITIES = ["北京", "上海", "北海", "天津", "重庆"];
/** Today, tomorrow, the day after, the first of this month, and the last of the year before. */
const DAYS = [46386, 46387, 46388, 46357, 46022];

test.each([
  ['<dynamicFilter type="aboveAverage" val="2"/>', [1, 2, 3, 40, 5], [2, 3, 4, 6], 'type="aboveAverage" val="10.2"'],
  ['<dynamicFilter type="belowAverage" val="2"/>', [1, 2, 3, 40, 5], [5], 'type="belowAverage" val="10.2"'],
  ['<top10 val="2"/>', [7, 7, 3, 9, 5], [4, 6], '<top10 val="2" filterVal="7"/>'],
  ['<top10 top="0" percent="1" val="50"/>', [7, 8, 3, 9, 5], [2, 3, 5], 'val="50" filterVal="5"/>'],
  ['<dynamicFilter type="today" val="1" maxVal="2"/>', DAYS, [3, 4, 5, 6], 'val="46386" maxVal="46387"'],
  ['<dynamicFilter type="thisWeek"/>', DAYS, [5, 6], 'val="46383" maxVal="46390"'],
  ['<dynamicFilter type="thisMonth"/>', DAYS, [4, 6], 'val="46357" maxVal="46388"'],
  ['<dynamicFilter type="nextQuarter"/>', DAYS, [2, 3, 5, 6], 'val="46388" maxVal="46478"'],
  ['<dynamicFilter type="lastYear"/>', DAYS, [2, 3, 4, 5], 'val="45658" maxVal="46023"'],
  ['<dynamicFilter type="M12"/>', DAYS, [4], '<dynamicFilter type="M12"/>'],
  [
    '<filters><dateGroupItem year="2026" month="12" dateTimeGrouping="month"/></filters>',
    DAYS,
    [4, 6],
    '<dateGroupItem year="2026" month="12" dateTimeGrouping="month"/>',
  ],
  ['<customFilters><customFilter operator="equal" val="北*"/></customFilters>', CITIES, [3, 5, 6], 'val="北*"'],
  ['<colorFilter dxfId="0"/>', [1, 1, 2, 1, 2], [2, 3, 5], '<colorFilter dxfId="0"/>'],
])("when a file's filter is applied again, its rule is used: %s", async (criteria, values, after, saved) => {
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 11, 30, 9) });
  const { runtime, hiddenRows, save } = await openFiltered(criteria, [3], values);
  expect(hiddenRows()).toEqual([3]);
  await runtime.api.executeCommand(ReCalcSheetsFilterCommand.id);
  expect(hiddenRows()).toEqual(after);
  const xml = sheetXml(await save());
  expect(xml).toContain(saved);
  expect([...xml.matchAll(/<row (?=[^>]*hidden="1")[^>]*r="(\d)"/g)].map(([, row]) => Number(row))).toEqual(after);
});

test("a file's rule remains if people confirm its texts, and is removed if they choose others", async () => {
  const { runtime, workbook, hiddenRows, save } = await openFiltered('<top10 val="2"/>', [2, 3, 4]);
  const choose = (...filters: string[]) =>
    runtime.api.executeCommand(SetSheetsFilterCriteriaCommand.id, {
      unitId: workbook.getId(),
      subUnitId: "sheet-1",
      col: 0,
      criteria: { colId: 0, filters: { filters } },
    });
  await choose("5", "4");
  expect(sheetXml(await save())).toContain('<top10 val="2" filterVal="4"/>');
  await choose("5");
  expect(hiddenRows()).toEqual([2, 3, 4, 5]);
  expect(sheetXml(await save())).toContain('<filters><filter val="5"/></filters>');
});

test.each(["none", "another list's"])(
  "rows hidden by a removed filter are visible in the file, also if they have moved, with this new filter: %s",
  async (next) => {
    const { sheet, hiddenRows, save } = await openFiltered('<top10 val="2"/>', [2, 3, 4]);
    sheet.insertRows(0, 9);
    sheet.getFilter()?.remove();
    if (next !== "none") sheet.getRange("C20:C22").createFilter();
    expect(hiddenRows()).toEqual([]);
    expect(sheetXml(await save())).not.toContain("hidden");
  },
);

test("a new filter doesn't take over the criteria of a removed one, also after the sheet was copied", async () => {
  const { runtime, workbook, sheet, save } = await openFiltered('<top10 val="2"/>', [2, 3, 4]);
  await runtime.api.executeCommand(CopySheetCommand.id, { unitId: workbook.getId(), subUnitId: "sheet-1" });
  expect(String((await save()).package.sheets[1]?.xml.bytes)).toContain('<top10 val="2" filterVal="4"/>');
  workbook.setActiveSheet(sheet);
  sheet.getFilter()?.remove();
  sheet.getRange("A1:A5").createFilter();
  expect(sheetXml(await save())).toContain('<autoFilter ref="A1:A5"/>');
});

test("a filter by colour and a tab's colour are saved", async () => {
  const { runtime, workbook, hiddenRows, save } = await openFiltered(
    '<filters><filter val="2"/></filters>',
    [2, 4, 5, 6],
  );
  const target = { unitId: workbook.getId(), subUnitId: "sheet-1" };
  await runtime.api.executeCommand(SetSheetsFilterCriteriaCommand.id, {
    ...target,
    col: 0,
    criteria: { colId: 0, ...FILL },
  });
  expect(hiddenRows()).toEqual([2, 4, 6]);
  await runtime.api.executeCommand(SetTabColorCommand.id, { ...target, value: "#00B050" });
  const { file } = await save();
  expect(file.sheets[0]).toMatchObject({
    tabColor: "#00B050",
    filterColumns: [{ colId: 0, color: { of: "fill", value: "#FFC000" } }],
  });
});

test("a date in a comparison is converted to the number that cells contain", async () => {
  const { runtime, state, workbook, sheet, hiddenRows } = await openFiltered("", []);
  installDateComparisons(runtime, { current: state });
  const showFrom = (val: string) =>
    runtime.api.executeCommand(SetSheetsFilterCriteriaCommand.id, {
      unitId: workbook.getId(),
      subUnitId: sheet.getSheetId(),
      col: 0,
      criteria: { customFilters: { customFilters: [{ operator: "greaterThanOrEqual", val }] } },
    });
  for (const [val, hidden] of [
    ["1900/1/3", [2, 3]],
    ["1900年1月4日", [2, 3, 4]],
    ["2", [2]],
  ] as const) {
    await showFrom(val);
    expect(hiddenRows(), val).toEqual(hidden);
  }
});

test.each([1, 2])("deleting the filtered column shows all rows again (columns in the filter: %i)", async (columns) => {
  const cell = (row: number, column: string) => `<c r="${column}${row}"><v>${row}</v></c>`;
  const rows = [1, 2, 3, 4].map(
    (row) =>
      `<row r="${row}"${row === 3 ? ' hidden="1"' : ""}>${["A", "B", "C"].map((one) => cell(row, one)).join("")}</row>`,
  );
  const criteria = '<filterColumn colId="0"><filters><filter val="2"/><filter val="4"/></filters></filterColumn>';
  const after = `<autoFilter ref="B1:${columns === 1 ? "B" : "C"}4">${criteria}</autoFilter>`;
  const { sheet, save } = await openLoaded(smallWorkbook([{ rows: rows.join(""), after }]));
  expect(sheet.getSheet().getRowVisible(2)).toBe(false);
  sheet.deleteColumns(1, 1);
  expect(sheet.getSheet().getRowVisible(2)).toBe(true);
  expect(sheetXml(await save())).not.toContain("hidden");
});
