import { CellValueType } from "@univerjs/core";
import { FindBy, FindDirection, FindModel, FindScope, type IFindMatch, type IFindQuery } from "@univerjs/find-replace";
import { Subject } from "rxjs";
import { afterEach, expect, test, vi } from "vitest";
import { cellAddress, type WorkbookBridge } from "../../../../shared/workbook/index.ts";
import { cellsOf } from "../../../../xlsx-runtime/testing/saves.ts";
import { mainXml, smallWorkbook } from "../../../../xlsx-runtime/testing/small-workbook.ts";
import { openInGrid } from "../../saving/testing/file-in-grid.ts";
import { typedTexts } from "../clipboard/typed-texts.ts";
import { ExtendedFindModel } from "./extended-find-model.ts";
import { buildExtraMatch, type CellMatch, finderOf, findInCell, isCellMatch } from "./matching.ts";
import { replacedCell } from "./replaced-cell.ts";

afterEach(() => {
  vi.unstubAllGlobals();
});

/** The grid's search, for a grid that has none of the cells. */
class NothingFound extends FindModel {
  readonly matchesUpdate$ = new Subject<IFindMatch[]>();
  readonly activelyChangingMatch$ = new Subject<IFindMatch>();
  constructor(readonly unitId: string) {
    super();
  }
  getMatches = () => [];
  moveToNextMatch = () => null;
  moveToPreviousMatch = () => null;
  replace = async () => false;
  replaceAll = async () => ({ success: 0, failure: 0 });
  focusSelection = () => {};
}

const QUERY: IFindQuery = {
  findString: "1",
  caseSensitive: false,
  matchesTheWholeCell: false,
  findBy: FindBy.VALUE,
  findDirection: FindDirection.ROW,
  findScope: FindScope.UNIT,
  replaceRevealed: true,
};

const ROWS = `<row r="1"><c r="B1"><v>31</v></c></row><row r="2"><c r="A2"><f>B1-B1+1</f><v>1</v></c></row>
  <row r="9"><c r="A9" t="str"><v>(1) 1</v></c></row>`;

async function search(query: Partial<IFindQuery> = {}, rows = ROWS) {
  const styles = mainXml(
    "styleSheet",
    '<cellXfs count="2"><xf numFmtId="0"/><xf numFmtId="49" applyNumberFormat="1"/></cellXfs>',
  );
  const book = await openInGrid(
    smallWorkbook(
      [
        { name: "One", rows },
        { name: "Two", rows: '<row r="4"><c r="C4"><v>12</v></c></row>' },
      ],
      { parts: [{ kind: "styles", path: "xl/styles.xml", content: styles }] },
    ),
  );
  book.state.flags.preloadComplete = false;
  const host: Pick<WorkbookBridge, "readWorkbookRange"> = {
    readWorkbookRange: async ({ sessionId: _, ...request }) => book.opened.readRange(request),
  };
  vi.stubGlobal("window", { workbookHost: host });
  book.sheet.setActiveRange(book.sheet.getRange("A5"));
  let live = true;
  const deps = { runtime: book.runtime, lazyWorkbookRef: { current: book.state } };
  const wrapped = new NothingFound(book.workbook.getId());
  const model = new ExtendedFindModel(wrapped, book.state, { ...QUERY, ...query }, deps, () => live);
  const place = (match: IFindMatch | null) =>
    match && isCellMatch(match)
      ? `${match.range.subUnitId} ${cellAddress(match.range.range.startRow, match.range.range.startColumn)}`
      : undefined;
  await expect.poll(() => model.getMatches().length).toBeGreaterThan(0);
  await model.searched();
  book.workbook.setActiveSheet(book.sheet);
  book.sheet.setActiveRange(book.sheet.getRange("A5"));
  return {
    ...book,
    model,
    places: () => model.getMatches().map(place),
    next: (loop = true) => place(model.moveToNextMatch({ loop })),
    previous: () => place(model.moveToPreviousMatch({ loop: true })),
    end: () => {
      live = false;
    },
  };
}

test('"find next" begins at the active cell, and starts again after the last match', async () => {
  const { places, next, previous } = await search();
  expect(places()).toEqual(["sheet-1 B1", "sheet-1 A2", "sheet-1 A9", "sheet-2 C4"]);
  expect([next(), next(), next(false), next()]).toEqual(["sheet-1 A9", "sheet-2 C4", undefined, "sheet-1 B1"]);
  expect([previous(), previous()]).toEqual(["sheet-2 C4", "sheet-1 A9"]);
});

test("matches can be searched by columns", async () => {
  const { places } = await search({ findDirection: FindDirection.COLUMN });
  expect(places()).toEqual(["sheet-1 A2", "sheet-1 A9", "sheet-1 B1", "sheet-2 C4"]);
});

test("replacing values leaves formulas unchanged, and is a single undo step", async () => {
  const { model, runtime, save, pending } = await search();
  expect(await model.replaceAll("$&7")).toEqual({ success: 3, failure: 0 });
  const saved = await save();
  expect(cellsOf(saved)).toEqual({ B1: "3$&7", A2: "=B1-B1+1", A9: "($&7) $&7" });
  await runtime.api.undo();
  expect(pending()).toBe(0);
  expect(await model.replaceAll("5")).toMatchObject({ success: 3 });
  expect(cellsOf(await save())).toMatchObject({ B1: 35 });
});

test("a search in formulas replaces text in them, and only until it is closed", async () => {
  const { model, save, end } = await search({ findBy: FindBy.FORMULA, findString: "b1" });
  await model.replaceAll("B2");
  expect(cellsOf(await save())).toMatchObject({ A2: "=B2-B2+1" });
  expect(await model.replaceAll("(")).toEqual({ success: 0, failure: 1 });
  expect(cellsOf(await save())).toMatchObject({ A2: "=B2-B2+1" });
  end();
  expect(await model.replaceAll("B3")).toEqual({ success: 0, failure: 0 });
});

test.each([
  [" ", "", "a b", "ab"],
  ["/*", "", "服务费/云/1", "服务费"],
  ["(*)", "", "a(1)b(2)c", "abc"],
  ["?~*", "x", "1*2*3", "xx3"],
])("replaces %j by %j", async (findString, replacement, text, expected) => {
  const rows = `<row r="1"><c r="A1" t="str"><v>${text}</v></c></row>`;
  const { model, save } = await search({ findString }, rows);
  await model.replaceAll(replacement);
  expect(cellsOf(await save())).toEqual({ A1: expected });
});

test("the new content of a cell is read like a typed one", async () => {
  const texts = ["2024.11.10", "v1.x", "1.234.567", "007.0", "=1.5"];
  const cells = texts.map((text, at) => `<c r="${cellAddress(0, at)}" t="str"><v>${text}</v></c>`).join("");
  const rows = `<row r="1">${cells}<c r="F1" s="1" t="str"><v>2024.11.10</v></c><c r="G1"><v>2.5</v></c></row>`;
  const replaced = async (replacement: string) => {
    const { model, save } = await search({ findString: "." }, rows);
    await model.replaceAll(replacement);
    return save();
  };
  const dates = await replaced("/");
  expect(cellsOf(dates)).toMatchObject({ A1: 45606, B1: "v1/x", F1: "2024/11/10" });
  expect(cellsOf(await replaced(""))).toMatchObject({ A1: 20241110, C1: 1234567, D1: "0070", F1: "20241110", G1: 25 });
});

test.each([
  ["a date", { v: 45_352 }, "yyyy/m/d", ["3", "4"], 45_383],
  ["a date's number", { v: 45_352 }, "yyyy/m/d", ["45", "46"], 45_352],
  ["a share", { v: 0.35 }, "0%", ["35", "40"], 0.4],
  ["a separator", { v: 1234.5 }, "#,##0.00", [",", "."], 1234.5],
  ["a truth", { v: 1, t: CellValueType.BOOLEAN }, "General", ["true", "FALSE"], 0],
] as const)(
  "in %s, text is replaced as the cell editor shows it",
  (_, inGrid, format, [findString, replacement], expected) => {
    const match = { ...buildExtraMatch("a", "one", { row: 0, column: 0, value: null }, false), replaceable: true };
    const read = typedTexts({ lazyWorkbookRef: { current: undefined } });
    const query = { ...QUERY, findString };
    const replaced = replacedCell(match, { inGrid, format, date1904: false }, query, replacement, read, () => {});
    expect(replaced).toMatchObject({ ...inGrid, v: expected });
  },
);

test("the replacement in a rich text may contain the searched text", () => {
  const inGrid = { p: { id: "p", body: { dataStream: "Net, net\r\n" }, documentStyle: {} } };
  const cell = { inGrid, format: undefined, date1904: false };
  const read = typedTexts({ lazyWorkbookRef: { current: undefined } });
  const query = { ...QUERY, findString: "net" };
  const replaced = replacedCell({ isFormula: false } as CellMatch, cell, query, "Net or net", read, () => {});
  expect(replaced?.p?.body?.dataStream).toBe("Net or net, Net or net\r\n");
});

test.each([
  ["95 s", 95],
  ["95 s x", undefined],
])("a rich text becomes a number if only digits are left: %s", (dataStream, v) => {
  const match = { isFormula: false } as CellMatch;
  const inGrid = { p: { id: "p", body: { dataStream: `${dataStream}\r\n` }, documentStyle: {} } };
  const cell = { inGrid, format: undefined, date1904: false };
  const query = { ...QUERY, findString: " s" };
  const read = typedTexts({ lazyWorkbookRef: { current: undefined } });
  const replaced = replacedCell(match, cell, query, "", read, () => {});
  expect(replaced?.v).toBe(v);
  expect(replaced?.p?.body?.dataStream).toBe(v === undefined ? "95 x\r\n" : undefined);
});

const CHANGED = { replaceable: true };
const SEEN = { replaceable: false };
test.each([
  [12_345.6, "#,##0.00", "12345.6", CHANGED, CHANGED],
  [12_345.6, "#,##0.00", "12,345.60", SEEN, undefined],
  [0, '0.00;-0.00;"-"', "-", SEEN, undefined],
  [0.05, "0.0%", "5%", CHANGED, CHANGED],
  [0.05, "0.0%", "0.05", SEEN, undefined],
  [46_204, "yyyy年m月", "2026/7/1", CHANGED, CHANGED],
  [46_204, "yyyy年m月", "2026年7月", SEEN, undefined],
  [46_204, "yyyy年m月", "46204", undefined, undefined],
  [2 / 3, "General", "0.666666667", SEEN, undefined],
] as const)(
  "searching %d with the format %s for %s finds %j in values and %j in formulas",
  (value, format, findString, inValues, inFormulas) => {
    const cell = { value, formula: undefined, format, date1904: false };
    const find = finderOf({ ...QUERY, findString, matchesTheWholeCell: true });
    expect(findInCell(cell, find, { findBy: FindBy.VALUE })).toEqual(inValues);
    expect(findInCell(cell, find, { findBy: FindBy.FORMULA })).toEqual(inFormulas);
  },
);
