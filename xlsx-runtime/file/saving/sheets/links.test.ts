import { expect, test } from "vitest";
import { cellAddress } from "../../../../shared/workbook/index.ts";
import { area, savedAndReopened, sheetXml, windowOf } from "../../../testing/saves.ts";
import { smallWorkbook } from "../../../testing/small-workbook.ts";

/** Two links lead to the same place, one of them from six cells. */
const linked = smallWorkbook([
  {
    rows: '<row r="1"><c r="A1"><v>1</v></c></row>',
    after: '<hyperlinks><hyperlink ref="A1:B3" r:id="rId1"/><hyperlink ref="D9" r:id="rId1"/></hyperlinks>',
    parts: [{ kind: "hyperlink", path: "xl/old.bin", content: "old" }],
  },
]);

test.each([
  ["of some cells", { A2: "new", B3: null, D9: null, E5: "other" }, "A1 old,B1 old,A2 new,B2 old,A3 old,E5 other"],
  ["of all cells", { A1: null, B1: null, A2: null, B2: null, A3: null, B3: "new", D9: null }, "B3 new"],
])("changing the links %s keeps the other links", async (_, targets, expected) => {
  const hyperlinkEdits = Object.entries(targets).map(([address, target]) => {
    const { startRow: row, startColumn: column } = area(address);
    return { sheetId: "sheet-1", row, column, target: target && `https://${target}.example/` };
  });
  const saved = await savedAndReopened(linked, { hyperlinkEdits });
  const found = windowOf(saved)
    .hyperlinks.toSorted((one, other) => one.row - other.row || one.column - other.column)
    .map(({ row, column, target }) => `${cellAddress(row, column)} ${/old|new|other/.exec(target)?.[0]}`);
  expect(found.join()).toBe(expected);
  const ids = [...sheetXml(saved).matchAll(/r:id="(\w+)"/g)].map(([, id]) => id);
  const links = saved.package.parts.links("xl/worksheets/sheet1.xml").map(({ id }) => id);
  expect(new Set(links)).toEqual(new Set(ids));
});
