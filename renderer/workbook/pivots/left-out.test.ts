import { afterEach, expect, test, vi } from "vitest";
import { parsePivotRequest, type WorkbookOperationOf } from "../../../shared/workbook/index.ts";
import { openWorkbookBytes } from "../../../xlsx-runtime/file/index.ts";
import { smallWorkbook } from "../../../xlsx-runtime/testing/small-workbook.ts";
import { openForAgents } from "../agents/testing/agent-on-file.ts";
import { filePivots } from "../view/index.ts";
import { filteredFieldsOn } from "./left-out.ts";
import { readDefinition } from "./read-definition.ts";

const [sheetId, report] = ["sheet-1", "sheet-2"];
const BYTES = smallWorkbook([
  { name: "Sales", rows: "" },
  { name: "Report", rows: "" },
]);
const RECORDS = [
  ["Region", "Item", "Year", "Units"],
  ["North", "Pen", "2024", 3],
  ["East", "Pen", "2025", 5],
  ["North", "Cup", "2025", 4],
  ["West", "Cup", "2024", 9],
];

afterEach(() => void vi.unstubAllGlobals());

const only = (field: string, value: string) => ({ kind: "label", field, op: "equal", value }) as const;

test.each<[string, Partial<WorkbookOperationOf<"add_pivot">>, object[]]>([
  ["nothing", { rowFields: ["Region"] }, []],
  [
    "members of an inner row field",
    { rowFields: ["Region", "Item"], filters: [only("Item", "Cup")] },
    [{ name: "Item", row: 4, column: 2, shown: ["Cup"], hidden: ["Pen"] }],
  ],
  [
    "members of a column field, beside others",
    {
      rowFields: ["Region"],
      columnField: ["Item", "Year"],
      filters: [only("Region", "North"), only("Year", "2025")],
    },
    [
      { name: "Region", row: 6, column: 1, shown: ["North"], hidden: ["East", "West"] },
      { name: "Year", row: 4, column: 3, shown: ["2025"], hidden: ["2024"] },
    ],
  ],
])("agents are told of %s that a pivot table leaves out, also in a file", async (_, layout, expected) => {
  const book = await openForAgents(BYTES);
  const values = [{ field: "Units", agg: "sum" }] as const;
  await book.change(
    { op: "set_range", sheetId, start: "A1", values: RECORDS },
    {
      op: "add_pivot",
      sheetId,
      sourceRange: "A1:D5",
      targetCell: "B5",
      targetSheetId: report,
      rowFields: [],
      values: [...values],
      ...layout,
    },
  );
  const { state } = book;
  expect(filteredFieldsOn(state, report)).toMatchObject(expected);

  const { bytes } = await book.save();
  const [opened, again] = [await openWorkbookBytes(bytes, "a.xlsx"), await openForAgents(bytes)];
  const readPivotDefinition = async (request: unknown) => opened.readPivotDefinition(parsePivotRequest(request));
  vi.stubGlobal("window", { workbookHost: { readPivotDefinition } });
  for (const pivot of filePivots(again.state)) await readDefinition(again.state, pivot);
  expect(filteredFieldsOn(again.state, report)).toMatchObject(expected);
});
