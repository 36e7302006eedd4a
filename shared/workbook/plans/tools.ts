/** The tools with which agents read and change an open workbook. */
import { z } from "zod";
import { filledList, integer, optionalFlag } from "../values.ts";
import { workbookOperationSchema } from "./operations.ts";
import { rangeCellCount, readAddressSchema, readRangeSchema } from "./plan-values.ts";

export const MAX_READ_ADDRESSES = 100;
export const MAX_READ_RANGE_CELLS = 2000;
export const MAX_READ_FORMAT_CELLS = 200;
export const MAX_FIND_RESULTS = 200;
export const MAX_AGGREGATE_CELLS = 1_000_000;
export const MAX_AGGREGATE_TOP_VALUES = 50;

const sheetId = z.string().trim().min(1).optional().describe("The sheet's ID or name; defaults to the active sheet.");

function boundedRange(limit: number, more = ".") {
  return readRangeSchema
    .refine((range) => rangeCellCount(range) <= limit, `range must contain at most ${limit} cells`)
    .describe(`A1 range containing at most ${limit} cells${more}`);
}

const trace = z.strictObject({ address: readAddressSchema, sheetId });

/** The arguments of each tool. */
export const xlsxReadToolSchemas = {
  get_workbook_context: z.strictObject({}),
  read_range: z.strictObject({
    range: boundedRange(MAX_READ_RANGE_CELLS, "; returns values and formulas."),
    sheetId,
  }),
  read_formats: z.strictObject({ range: boundedRange(MAX_READ_FORMAT_CELLS), sheetId }),
  read_sheet_features: z.strictObject({ sheetId }),
  read_cells: z.strictObject({ addresses: filledList(MAX_READ_ADDRESSES, readAddressSchema), sheetId }),
  find_cells: z
    .strictObject({
      query: z.string().trim().optional(),
      regex: optionalFlag,
      look_in: z.enum(["values", "formulas", "both"]).optional(),
      sheetId,
      errors_only: optionalFlag,
      max_results: integer(1, MAX_FIND_RESULTS).optional(),
    })
    .refine(
      ({ errors_only, query }) => errors_only || query,
      "query must be a non-empty string (or set errors_only=true)",
    ),
  aggregate_range: z.strictObject({
    range: boundedRange(MAX_AGGREGATE_CELLS, "; prefer one column for distinct counts."),
    sheetId,
    topValues: integer(0, MAX_AGGREGATE_TOP_VALUES).optional(),
  }),
  trace_precedents: trace,
  trace_dependents: trace,
  select_range: z.strictObject({ range: readRangeSchema, sheetId }),
  load_guide: z.strictObject({
    guides: z.array(z.string().regex(/^[a-z][a-z0-9-]*$/, "expected a guide name")).min(1),
  }),
  propose_operations: z.strictObject({
    operations: filledList(1000, workbookOperationSchema),
    summary: z.string().trim().min(1),
  }),
};

export type XlsxToolName = keyof typeof xlsxReadToolSchemas;
export type XlsxToolInput<Name extends XlsxToolName> = z.infer<(typeof xlsxReadToolSchemas)[Name]>;

export function isXlsxToolName(name: string): name is XlsxToolName {
  return Object.hasOwn(xlsxReadToolSchemas, name);
}

export const XLSX_TOOL_NAMES: readonly XlsxToolName[] = Object.keys(xlsxReadToolSchemas).filter(isXlsxToolName);
