import { ReCalcSheetsFilterCommand } from "@univerjs/sheets-filter";
import { afterEach, expect, test, vi } from "vitest";
import { area, windowOf } from "../../../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openLoaded } from "../../loader/testing/open-loaded.ts";
import { moveFilterWithUse } from "./resting-filters.ts";

afterEach(() => vi.unstubAllGlobals());

const LISTS = [
  { name: "Goods", first: 1, kinds: ["pen", "ink", "pen"], wanted: "pen" },
  { name: "Towns", first: 6, kinds: ["Bonn", "Ulm", "Ulm"], wanted: "Bonn" },
];

const filterXml = (ref: string, wanted: string) =>
  `<autoFilter ref="${ref}"><filterColumn colId="1"><filters><filter val="${wanted}"/></filters></filterColumn></autoFilter>`;

/**
 * Opens two lists, one below the other, which are both filtered by their second column. The first may be a plain list
 * instead of a table.
 */
async function openLists(firstIs: "table" | "plain") {
  const text = (cell: string, value: string) => `<c r="${cell}" t="str"><v>${value}</v></c>`;
  const rows = LISTS.flatMap(({ name, first, kinds, wanted }) =>
    ["Kind", ...kinds].map((kind, at) => {
      const [row, isHidden] = [first + at, at > 0 && kind !== wanted];
      return `<row r="${row}"${isHidden ? ' hidden="1"' : ""}>${text(`A${row}`, `${name} ${at}`)}${text(`B${row}`, kind)}</row>`;
    }),
  );
  const tables = LISTS.slice(firstIs === "table" ? 0 : 1).map(({ name, first, wanted }, at) => {
    const ref = `A${first}:B${first + 3}`;
    const columns = `<tableColumns count="2"><tableColumn id="1" name="${name} 0"/><tableColumn id="2" name="Kind"/></tableColumns>`;
    const attributes = `id="${at + 1}" name="${name}" displayName="${name}" ref="${ref}"`;
    const content = mainXml("table", filterXml(ref, wanted) + columns, attributes);
    return { kind: "table", path: `xl/tables/table${at + 1}.xml`, content };
  });
  const parts = tables.map((_, at) => `<tablePart r:id="rId${at + 1}"/>`).join("");
  const after = `${firstIs === "plain" ? filterXml("A1:B4", "pen") : ""}<tableParts count="${tables.length}">${parts}</tableParts>`;
  const book = await openLoaded(smallWorkbook([{ rows: rows.join(""), after, parts: tables }]), moveFilterWithUse);
  return {
    ...book,
    shown: () => book.sheet.getFilter()?.getRange().getA1Notation(),
    async saved() {
      const saved = await book.save();
      const [sheet] = saved.file.sheets;
      const asked = [sheet?.filterColumns, ...(sheet?.tables ?? []).map(({ filterColumns }) => filterColumns)];
      const hidden = windowOf(saved).rows.flatMap(({ row, hidden: isHidden }) => (isHidden ? row + 1 : []));
      return [asked.map((columns) => columns?.map(({ colId, values }) => [colId, values?.join()]) ?? []), hidden];
    },
  };
}

test("the inactive filter of a table follows its column when others are inserted or renamed", async () => {
  const { runtime, workbook, sheet, shown, saved } = await openLists("table");
  sheet.insertColumns(1, 1);
  sheet.getRange("A6").activate();
  await runtime.api.executeCommand(ReCalcSheetsFilterCommand.id);
  expect(shown()).toBe("A6:C9");
  sheet.insertColumns(1, 1);
  sheet.getRange("D1").setValue("Sort");
  const filtered = [
    [[], [[3, "pen"]], [[3, "Bonn"]]],
    [3, 8, 9],
  ];
  expect(await saved()).toEqual(filtered);
  for (let step = 0; step < 4; step++) await workbook.undo();
  expect(shown()).toBe("A1:B4");
  for (let step = 0; step < 4; step++) await workbook.redo();
  expect(await saved()).toEqual(filtered);
});

test.each([
  { first: "table", before: [[], [[1, "pen"]], [[1, "Bonn"]]], after: [[], [], [[1, "Bonn"]]] },
  { first: "plain", before: [[[1, "pen"]], [[1, "Bonn"]]], after: [[], [[1, "Bonn"]]] },
] as const)("removing the filter of a $first list activates that of the next table", async (lists) => {
  const { workbook, sheet, shown, saved } = await openLists(lists.first);
  expect(shown()).toBe("A1:B4");
  sheet.getFilter()?.remove();
  expect(shown()).toBe("A6:B9");
  expect(await saved()).toEqual([lists.after, [8, 9]]);
  await workbook.undo();
  expect(shown()).toBe("A1:B4");
  expect(await saved()).toEqual([lists.before, [3, 8, 9]]);
  await workbook.redo();
  sheet.getRange("A7").activate();
  sheet.getFilter()?.removeFilterCriteria();
  expect(await saved()).toEqual([lists.before.map(() => []), []]);
  expect(sheet.getFilter()?.getRange().getRange()).toMatchObject(area("A6:B9"));
});
