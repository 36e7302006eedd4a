import { expect, test } from "vitest";
import { rangeCellCount, workbookOperationSchema, type XlsxToolName, xlsxReadToolSchemas } from "./index.ts";

const sheetId = "s";
const GRID_REFUSAL = "outside the worksheet grid";

/** What a refusal says; the empty text for what is accepted. */
function refusalOf(schema: { safeParse(value: unknown): { error?: { message: string } } }, value: unknown): string {
  return schema.safeParse(value).error?.message ?? "";
}

test.each<[object, string]>([
  [{ op: "set_cell", sheetId, address: "XFD1048576", value: null }, ""],
  [{ op: "set_cell", sheetId, address: "XFE1", value: 1 }, GRID_REFUSAL],
  [{ op: "set_cell", sheetId, address: "A1048577", value: 1 }, GRID_REFUSAL],
  [{ op: "set_cell", sheetId, address: "$A$1", value: 1 }, "address"],
  [{ op: "set_cell", sheetId, address: "A1", value: 1, more: 1 }, "more"],
  [{ op: "clear_range", sheetId, range: "B2:A1" }, ""],
  [{ op: "clear_range", sheetId, range: "A1:B2:C3" }, "range"],
  [{ op: "insert_rows", sheetId, row: 1 }, "count"],
  [{ op: "format_range", sheetId, range: "A1", format: {} }, "format must set at least one property"],
  [{ op: "format_range", sheetId, range: "A1", format: { bold: null } }, ""],
  [{ op: "add_shape", sheetId, shapeType: "textbox", anchorCell: "A1" }, ""],
  [{ op: "add_conditional_format", sheetId, range: "A1", rule: { kind: "dataBar", format: { bold: true } } }, "format"],
  [
    { op: "add_conditional_format", sheetId, range: "A1", rule: { kind: "blank", blank: true, format: {} } },
    "The rule format must set at least one property.",
  ],
  [{ op: "set_data_validation", sheetId, range: "A1", validation: null }, ""],
  [{ op: "set_page_setup", sheetId, printTitles: "$1:$2,A:B" }, ""],
  [{ op: "set_page_setup", sheetId, printTitles: "1:1,2:2" }, "Invalid print titles (rows, columns, or both)."],
  [{ op: "edit_chart", chartPath: "added-chart-3" }, ""],
  [{ op: "edit_chart", chartPath: "xl/drawings/chart1.xml" }, "chartPath"],
  [{ op: "rename_sheet", sheetId, name: "a/b" }, "name"],
  [{ op: "rename_sheet", sheetId, name: "'a'" }, "name"],
  [{ op: "add_table", sheetId, range: "A1:B3", name: "Sales_Q3" }, ""],
  [{ op: "add_table", sheetId, range: "A1:B3", name: "FY24" }, "read this name as a cell"],
  [{ op: "add_defined_name", name: "r1", ref: "Sales!$A$1" }, "read this name as a cell"],
  [{ op: "explode", sheetId }, "op"],
])("%j is refused with %j", (operation, refusal) => {
  const said = refusalOf(workbookOperationSchema, operation);
  if (refusal) expect(said).toContain(refusal);
  else expect(said).toBe("");
});

test("missing and imprecise fields of an operation are corrected", () => {
  const row = { op: "set_row_height", sheetId, row: 2, heightPoints: 20 };
  expect(workbookOperationSchema.parse(row)).toEqual({ ...row, count: 1 });
  expect(workbookOperationSchema.parse({ op: "add_sheet", name: "  Plan " })).toEqual({
    op: "add_sheet",
    name: "Plan",
  });
  expect(xlsxReadToolSchemas.read_cells.parse({ addresses: [" b7 "] })).toEqual({ addresses: ["B7"] });
});

test.each<[XlsxToolName, object, string]>([
  ["read_range", { range: "A1:B1000" }, ""],
  ["read_range", { range: "A1:B1001" }, "range must contain at most 2000 cells"],
  ["read_range", { range: "B2:A1" }, "range must contain at most 2000 cells"],
  ["read_range", { range: "a1:b2" }, "invalid range"],
  ["aggregate_range", { range: "A1:A1000000" }, ""],
  ["aggregate_range", { range: "A1:B500001" }, "at most 1000000 cells"],
  ["find_cells", { query: "  " }, "query must be a non-empty string (or set errors_only=true)"],
  ["find_cells", { errors_only: true }, ""],
  ["get_workbook_context", { sheetId }, "sheetId"],
  ["load_guide", { guides: ["Charts"] }, "expected a guide name"],
  ["propose_operations", { operations: [], summary: "x" }, "operations"],
  ["propose_operations", { operations: [{ op: "clear_filter", sheetId }], summary: " " }, "summary"],
])("%s with %j is refused with %j", (tool, input, refusal) => {
  const said = refusalOf(xlsxReadToolSchemas[tool], input);
  if (refusal) expect(said).toContain(refusal);
  else expect(said).toBe("");
});

test("cells of a range", () => {
  expect(["A1", "A1:C2", "B2:A1"].map(rangeCellCount)).toEqual([1, 6, Number.POSITIVE_INFINITY]);
  expect(() => rangeCellCount("A0")).toThrow("invalid range");
});
