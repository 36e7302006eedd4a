/** Requests of the view for data of an open workbook. */
import { z } from "zod";
import { sumOf } from "../index.ts";
import { cellCountOf, isInOrder } from "./addresses.ts";
import {
  type CellArea,
  columnIndex,
  gridAreaSchema,
  listUpTo,
  MAX_CELL_TEXT,
  nonEmpty,
  optionalFlag,
  parseOrRefuse,
  rowIndex,
  textUpTo,
  uuid,
} from "./values.ts";

export const MAX_RANGE_CELLS = 20_000;

function checkRanges(ranges: readonly CellArea[], what: string, context: z.RefinementCtx): void {
  if (!ranges.every(isInOrder)) context.addIssue("Range boundaries are reversed.");
  else if (sumOf(ranges.map(cellCountOf)) > MAX_RANGE_CELLS)
    context.addIssue(`${what} exceeds ${MAX_RANGE_CELLS} cells.`);
}

export const workbookFormulaCellsRequestSchema = z.strictObject({
  sessionId: uuid,
  sheetId: nonEmpty,
  compactSharedFormulas: optionalFlag,
});
export type WorkbookFormulaCellsRequest = z.infer<typeof workbookFormulaCellsRequestSchema>;

export function parseFormulaCellsRequest(input: unknown): WorkbookFormulaCellsRequest {
  return parseOrRefuse(workbookFormulaCellsRequestSchema, input, "Invalid formula-cells request.");
}

export const workbookRangeRequestSchema = workbookFormulaCellsRequestSchema
  .extend({ range: gridAreaSchema })
  .superRefine(({ range }, context) => checkRanges([range], "Range", context));
export type WorkbookRangeRequest = z.infer<typeof workbookRangeRequestSchema>;

export function parseRangeRequest(input: unknown): WorkbookRangeRequest {
  return parseOrRefuse(workbookRangeRequestSchema, input, "Invalid workbook range request.");
}

function recalcRequest(record: <Shape extends z.ZodRawShape>(shape: Shape) => z.ZodObject<Shape>) {
  return record({
    sessionId: uuid,
    edits: listUpTo(
      10_000,
      record({ sheetId: nonEmpty, row: rowIndex, column: columnIndex, input: textUpTo(MAX_CELL_TEXT) }),
    ),
    reads: listUpTo(200, record({ sheetId: nonEmpty, range: record(gridAreaSchema.shape) })),
  }).superRefine(({ reads }, context) =>
    checkRanges(
      reads.map(({ range }) => range),
      "Recalc read",
      context,
    ),
  );
}

export const workbookRecalcRequestSchema = recalcRequest(z.strictObject);
export type WorkbookRecalcRequest = z.infer<typeof workbookRecalcRequestSchema>;
const sentRecalcRequest = recalcRequest(z.object);

/** Unknown keys are removed here, while the schema of the record refuses them. */
export function parseRecalcRequest(input: unknown): WorkbookRecalcRequest {
  return parseOrRefuse(sentRecalcRequest, input, "Invalid workbook recalc request.");
}
