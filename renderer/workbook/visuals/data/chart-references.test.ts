import { InsertRangeMoveDownCommand, MoveRangeCommand } from "@univerjs/sheets";
import { afterEach, expect, test, vi } from "vitest";
import { readZipSync, writeZip } from "../../../../ooxml/index.ts";
import { openWorkbookBytes } from "../../../../xlsx-runtime/file/index.ts";
import { area } from "../../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../../agents/testing/agent-on-file.ts";
import { shownVisuals } from "../../drawings/index.ts";
import { installFormulaEngine } from "../../formulas/engine/install.ts";
import { growTables } from "../../grid-extensions/tables/growing-tables.ts";
import { savesOf } from "../../saving/testing/save-as-people-do.ts";
import { createTestHost } from "../../testing/host.ts";
import { growCharts, moveCharts } from "./chart-references.ts";

afterEach(() => vi.unstubAllGlobals());

const text = (cell: string, value: string) => `<c r="${cell}" t="str"><v>${value}</v></c>`;
const records = ["May", "June"].map(
  (month, at) => `<row r="${at + 2}">${text(`A${at + 2}`, month)}<c r="B${at + 2}"><v>${at + 5}</v></c></row>`,
);
const rows = `<row r="1">${text("A1", "Month")}${text("B1", "Sales")}</row>${records.join("")}`;
const sheetId = "sheet-1";
const TABLE = { op: "add_table", sheetId, range: "A1:B3", name: "Months" } as const;
const CHART = { op: "add_chart", sheetId, chartType: "column", dataRange: "A1:B3" } as const;

/**
 * The references of error bars have the length of the values. The title of an axis refers to the same cell as the name
 * of the series.
 */
const FURTHER = {
  "<c:cat>":
    '<c:errBars><c:errValType val="cust"/><c:plus><c:numRef><c:f>Data!$B$2:$B$3</c:f></c:numRef></c:plus></c:errBars>',
  "<c:numFmt ": "<c:title><c:tx><c:strRef><c:f>Data!$B$1</c:f></c:strRef></c:tx></c:title>",
};

async function withLinkedParts(bytes: Uint8Array): Promise<Uint8Array> {
  const source = '<c:f>Data!$B$1</c:f><c:strCache><c:ptCount val="1"/></c:strCache>';
  const entries = [...readZipSync(bytes)].map(([path, content]) => ({
    path,
    bytes: path.startsWith("xl/charts/")
      ? Buffer.from(
          Object.entries(FURTHER).reduce(
            (chart, [next, part]) => chart.replace(next, `${part}${next}`),
            Buffer.from(content).toString().replace("<c:title>", `$&<c:tx><c:strRef>${source}</c:strRef></c:tx>`),
          ),
        )
      : content,
  }));
  return writeZip(entries);
}

/** One chart came with the file, and the other is new. */
async function openCharts() {
  const first = await openForAgents(smallWorkbook([{ name: "Data", rows }, { name: "Other" }]));
  await first.change(TABLE, CHART);
  const bytes = await withLinkedParts((await first.save()).bytes);
  const host = await createTestHost({ bytes, name: "a.xlsx" });
  const book = await openForAgents(bytes, host.opened, installFormulaEngine);
  await book.change(CHART);
  growTables(book.runtime, { current: book.state });
  growCharts(book.runtime, book.surface.view);
  moveCharts(book.runtime, book.surface.view);
  const sourcesOf = (visuals: ReturnType<typeof shownVisuals>) =>
    visuals.map(({ chart }) =>
      chart?.series.map(({ valuesRef, categoriesRef, nameRef, values }) =>
        [valuesRef, categoriesRef, nameRef, valuesRef?.endsWith("#REF!") || values.length > 0]
          .join()
          .replace(/[$']/g, ""),
      ),
    );
  const linkedCells = () => {
    const { titleRef, series = [], furtherRefs = [] } = shownVisuals(book.state, sheetId)[0]?.chart ?? {};
    return [titleRef, ...furtherRefs, ...(series[0]?.furtherRefs ?? [])].map((cell) => cell?.replace(/[$']/g, ""));
  };
  const shown = () => sourcesOf(shownVisuals(book.state, sheetId));
  const save = savesOf(host, book);
  return {
    ...book,
    shown,
    linkedCells,
    async save() {
      await save();
      const { file } = await openWorkbookBytes(host.saved.at(-1) ?? bytes, "a.xlsx");
      return sourcesOf(file.visuals);
    },
  };
}

const toOtherSheet = ({ runtime }: Awaited<ReturnType<typeof openCharts>>) => {
  const [fromRange, toRange] = [area("A1:B3"), area("A1:B3")];
  const sheets = { fromSubUnitId: sheetId, toSubUnitId: "sheet-2" };
  return runtime.api.executeCommand(MoveRangeCommand.id, { fromRange, toRange, ...sheets });
};

const both = (sources: string) => [[`${sources},true`], [`${sources},true`]];
const BEFORE = both("Data!B2:B3,Data!A2:A3,Data!B1");

const STEPS = [
  {
    what: "includes a new record of its table",
    after: "Data!B2:B4,Data!A2:A4,Data!B1",
    act: async ({ sheet }) => void sheet.getRange("A4:B4").setValues([["July", 7]]),
  },
  {
    what: "refers to the new places of moved cells",
    after: "Data!E3:E4,Data!D3:D4,Data!E2",
    act: ({ runtime }) =>
      runtime.api.executeCommand(MoveRangeCommand.id, { fromRange: area("A1:B3"), toRange: area("D2:E4") }),
  },
  {
    what: "refers to cells that are moved to another sheet",
    after: "Other!B2:B3,Other!A2:A3,Other!B1",
    act: toOtherSheet,
  },
  {
    what: "keeps its range when only some of the cells are moved",
    after: "Data!B2:B3,Data!A2:A3,Data!B1",
    act: ({ runtime }) =>
      runtime.api.executeCommand(MoveRangeCommand.id, { fromRange: area("A3:B3"), toRange: area("D3:E3") }),
  },
  {
    what: "includes cells that are inserted in its range",
    after: "Data!B2:B4,Data!A2:A4,Data!B1",
    act: ({ runtime }) => runtime.api.executeCommand(InsertRangeMoveDownCommand.id, { range: area("A3:B3") }),
  },
  {
    what: "has #REF! in place of a deleted column",
    after: "Data!#REF!,Data!A2:A3,Data!#REF!",
    act: async ({ sheet }) => void sheet.deleteColumns(1, 1),
  },
  {
    what: "excludes a deleted last record",
    after: "Data!B2:B2,Data!A2:A2,Data!B1",
    act: async ({ sheet }) => void sheet.deleteRows(2, 1),
  },
] satisfies readonly {
  what: string;
  after: string;
  act: (book: Awaited<ReturnType<typeof openCharts>>) => Promise<unknown>;
}[];

test.each(STEPS)("a chart $what, with a single undo step and in the file", async ({ after, act }) => {
  const book = await openCharts();
  expect(book.shown()).toEqual(BEFORE);
  await act(book);
  expect(book.shown()).toEqual(both(after));
  await book.workbook.undo();
  expect(book.shown()).toEqual(BEFORE);
  await book.workbook.redo();
  expect(book.shown()).toEqual(both(after));
  expect(await book.save()).toEqual(both(after));
  const [values, , name] = after.split(",");
  expect(book.linkedCells()).toEqual([name, name, values]);
  await book.workbook.undo();
  expect(book.shown()).toEqual(BEFORE);
  expect(await book.save()).toEqual(BEFORE);
  book.runtime.univer.dispose();
});

test("a chart refers to a sheet again whose saved removal is undone", async () => {
  const book = await openCharts();
  await toOtherSheet(book);
  const before = both("Other!B2:B3,Other!A2:A3,Other!B1");
  expect(await book.save()).toEqual(before);
  await book.change({ op: "delete_sheet", sheetId: "sheet-2" });
  const after = both("#REF!,#REF!,#REF!");
  expect(await book.save()).toEqual(after);
  await book.workbook.undo();
  expect(await book.save()).toEqual(before);
  await book.workbook.redo();
  expect(await book.save()).toEqual(after);
  await book.workbook.undo();
  expect(book.shown()).toEqual(before);
  book.runtime.univer.dispose();
});
