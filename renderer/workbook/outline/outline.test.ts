import { expect, test } from "vitest";
import { sheetXml } from "../../../xlsx-runtime/testing/saves.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../agents/testing/agent-on-file.ts";
import { applyRowMetadata } from "../loader/cells/row-metadata.ts";
import { foldGroup, isHidden, outlinedLines, showLevels, unfoldGroup } from "./fold.ts";
import { outlineGroups } from "./groups.ts";
import { joinGroups } from "./join-groups.ts";

const LEVELS = [0, 2, 2, 1, 2, 1, 0, 1];
const BOOK = smallWorkbook([
  {
    rows: LEVELS.map(
      (level, at) => `<row r="${at + 1}" outlineLevel="${level}"><c r="A${at + 1}"><v>${at}</v></c></row>`,
    ).join(""),
  },
]);
const OUTER = { level: 1, start: 1, end: 5 };
const INNER = { level: 2, start: 1, end: 2 };

/** Opens the workbook with the properties of its rows, which the loader reads separately. */
async function openOutlined() {
  const book = await openForAgents(BOOK);
  const range = { startRow: 0, endRow: LEVELS.length, startColumn: 0, endColumn: 0 };
  const { rows } = book.opened.readRange({ sheetId: book.sheet.getSheetId(), range });
  applyRowMetadata(book.runtime, book.sheet, book.state, rows);
  return book;
}

const attributesOf = (book: Parameters<typeof sheetXml>[0]) =>
  [...sheetXml(book).matchAll(/<row ([^>]*)>/g)].map(([, attributes = ""]) =>
    ["hidden", "collapsed"].filter((name) => attributes.includes(`${name}="1"`)).join(" "),
  );

test("a collapsed group keeps which of its inner groups are collapsed", async () => {
  const { runtime, sheet, save, pending } = await openOutlined();
  const hidden = () => LEVELS.flatMap((_, row) => (isHidden(sheet, "row", row) ? row + 1 : []));
  expect(outlineGroups(outlinedLines(sheet, "row"))).toEqual([
    OUTER,
    INNER,
    { level: 2, start: 4, end: 4 },
    { level: 1, start: 7, end: 7 },
  ]);
  foldGroup(runtime, sheet, "row", INNER);
  foldGroup(runtime, sheet, "row", OUTER);
  expect(hidden()).toEqual([2, 3, 4, 5, 6]);
  unfoldGroup(runtime, sheet, "row", OUTER);
  expect(hidden()).toEqual([2, 3]);
  expect(attributesOf(await save())).toEqual(["", "hidden", "hidden", "collapsed", "", "", "", ""]);
  for (let step = 0; step < 3; step++) await runtime.api.undo();
  expect(hidden()).toEqual([]);
  expect(pending()).toBe(0);
  showLevels(runtime, sheet, "row", 2);
  expect(hidden()).toEqual([2, 3, 5]);
  showLevels(runtime, sheet, "row", 1);
  expect(hidden()).toEqual([2, 3, 4, 5, 6, 8]);
  showLevels(runtime, sheet, "row", 3);
  expect(hidden()).toEqual([]);
});

test("a row that is inserted within a group belongs to it, but not one beside it", async () => {
  const { runtime, sheet, save } = await openOutlined();
  const leave = joinGroups(runtime);
  sheet.insertRowsAfter(1, 1);
  sheet.insertRowsAfter(0, 1);
  // This row is inserted above the total of the outer group.
  sheet.insertRowsBefore(8, 1);
  leave();
  const levels = [...sheetXml(await save()).matchAll(/<row ([^>]*)>/g)].map(([, attributes = ""]) =>
    Number(/outlineLevel="(\d)"/.exec(attributes)?.[1] ?? 0),
  );
  expect(levels).toEqual([0, 2, 2, 2, 1, 2, 1, 1, 0, 1]);
});
