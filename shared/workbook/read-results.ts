/** The results of requests for data of an open workbook. */
import { z } from "zod";
import { errorMessage } from "../index.ts";
import { lineLayout } from "./file.ts";
import { MAX_RANGE_CELLS, type WorkbookFormulaCellsRequest, type WorkbookRangeRequest } from "./read-requests.ts";
import { sharedFormulaGroupSchema, validateFormulaRead } from "./shared-formula-groups.ts";
import {
  cellAreaSchema,
  cellScalarSchema,
  columnIndex,
  count,
  listUpTo,
  nonEmpty,
  optionalFlag,
  optionalNumber,
  optionalText,
  richRunSchema,
  rowIndex,
  textUpTo,
} from "./values.ts";

/** A header has three sections of at most 255 characters, each after a code of two characters. */
export const RAW_HF_MAX_UTF16 = 771;
/** The maximum numbers of page breaks and of protected ranges in a result. */
export const MAX_SHEET_WIDE_ITEMS = 1024;

export const workbookCellRecordSchema = z.strictObject({
  row: rowIndex,
  column: columnIndex,
  value: cellScalarSchema,
  formula: optionalText,
  arrayRef: textUpTo(64).optional(),
  /** The formula fills exactly the cells of `arrayRef`, whatever the size of its result is. */
  isFixedArray: optionalFlag,
  styleIndex: count.optional(),
  rich: z.array(richRunSchema).optional(),
});
export type WorkbookCellRecord = z.infer<typeof workbookCellRecordSchema>;

const rowRecordSchema = z.strictObject({
  row: count,
  height: z.number().min(0).optional(),
  customHeight: optionalFlag,
  ...lineLayout,
});
export type WorkbookRowRecord = z.infer<typeof rowRecordSchema>;

const rule = z.strictObject({
  ranges: z.array(cellAreaSchema),
  ruleType: z.string(),
  operator: optionalText,
  formulas: z.array(z.string()),
});

export const conditionalRuleSchema = rule.extend({
  text: optionalText,
  dxfIndex: count.optional(),
  priority: z.int(),
  stopIfTrue: optionalFlag,
  rank: count.optional(),
  percent: z.boolean(),
  bottom: z.boolean(),
  /** For rules about the average: the standard deviations from there to the limit. They are negative if it is lower. */
  deviations: z.int().optional(),
  cfvos: z.array(z.strictObject({ kind: z.string(), value: optionalText, gte: optionalFlag })),
  colors: z.array(z.string()),
  iconSetName: optionalText,
  iconReverse: z.boolean(),
  showValue: z.boolean(),
  negativeColor: optionalText,
  negativeSameAsPositive: optionalFlag,
  gradient: optionalFlag,
});
export type ConditionalRule = z.infer<typeof conditionalRuleSchema>;

const dataValidationSchema = rule.extend({
  allowBlank: z.boolean(),
  suppressDropdown: z.boolean(),
  showInputMessage: z.boolean(),
  showErrorMessage: z.boolean(),
  errorStyle: optionalText,
  errorTitle: optionalText,
  error: optionalText,
  promptTitle: optionalText,
  prompt: optionalText,
});
export type DataValidation = z.infer<typeof dataValidationSchema>;

const rawHeaderFooter = z
  .string()
  .max(RAW_HF_MAX_UTF16, `Header/footer text must be at most ${RAW_HF_MAX_UTF16} UTF-16 code units.`)
  .optional();

/** The sections of the header and the footer, from left to right. */
export const HEADER_PICTURE_PLACES = ["LH", "CH", "RH", "LF", "CF", "RF"] as const;

const headerPictureSchema = z.strictObject({
  place: z.enum(HEADER_PICTURE_PLACES),
  /** The id with which the picture is read, as for pictures on sheets. */
  id: nonEmpty,
  /** In points. */
  width: z.number().positive(),
  height: z.number().positive(),
  /** The distance from the edge of the paper, in inches. */
  fromEdge: z.number().min(0),
  opacity: optionalNumber,
});
export type HeaderPicture = z.infer<typeof headerPictureSchema>;

export const workbookFilePageSetupSchema = z
  .strictObject({
    oddHeader: rawHeaderFooter,
    oddFooter: rawHeaderFooter,
    pictures: z.array(headerPictureSchema).optional(),
    unsupported: z.enum(["layoutFlagsUnsupported", "rawTooLong"]).optional(),
  })
  .refine(
    ({ unsupported, oddHeader, oddFooter }) => !unsupported || (oddHeader ?? oddFooter) === undefined,
    "unsupported header/footer must not carry raw text.",
  );
export type WorkbookFilePageSetup = z.infer<typeof workbookFilePageSetupSchema>;

function formulaRules(kind: "range" | "formulas") {
  return (result: Parameters<typeof validateFormulaRead>[0], context: z.RefinementCtx) => {
    try {
      validateFormulaRead(result, { kind });
    } catch (error) {
      context.addIssue(errorMessage(error) || `Invalid compact ${kind}.`);
    }
  };
}

/** The actions that a protected sheet can still allow, named as in the file format. */
export const PROTECTED_ACTIONS = [
  "formatCells",
  "formatColumns",
  "formatRows",
  "insertColumns",
  "insertRows",
  "deleteColumns",
  "deleteRows",
  "sort",
  "autoFilter",
  "objects",
] as const;
export type ProtectedAction = (typeof PROTECTED_ACTIONS)[number];

const perCell = <Item extends z.ZodType>(item: Item) => listUpTo(MAX_RANGE_CELLS, item);
const sharedGroups = z.array(sharedFormulaGroupSchema).optional();

const rangeFields = z
  .strictObject({
    cells: perCell(workbookCellRecordSchema),
    sharedGroups,
    truncated: optionalFlag,
    rows: perCell(rowRecordSchema),
    merges: perCell(cellAreaSchema),
    hyperlinks: perCell(z.strictObject({ row: count, column: count, target: z.string() })),
    conditionalRules: perCell(conditionalRuleSchema),
    autoFilter: cellAreaSchema.nullable(),
    dataValidations: perCell(dataValidationSchema),
    sheetProtection: z
      .strictObject({
        protected: z.boolean(),
        hasPassword: z.boolean(),
        allows: z.array(z.enum(PROTECTED_ACTIONS)).optional(),
      })
      .nullable(),
    rowBreaks: listUpTo(MAX_SHEET_WIDE_ITEMS, count),
    colBreaks: listUpTo(MAX_SHEET_WIDE_ITEMS, count),
    protectedRanges: listUpTo(
      MAX_SHEET_WIDE_ITEMS,
      z.strictObject({ name: nonEmpty, sqref: nonEmpty, hasPassword: z.boolean() }),
    ),
    pageSetup: workbookFilePageSetupSchema.nullish(),
    indexedThroughRow: count.nullable(),
    indexingComplete: z.boolean(),
  })
  .refine(
    ({ pageSetup, indexingComplete }) =>
      indexingComplete || Object.values(pageSetup ?? {}).every((value) => value === undefined),
    "pageSetup is complete-only: an incomplete read must not publish header/footer content.",
  );
export const workbookRangeResultSchema = rangeFields.superRefine(formulaRules("range"));
export type WorkbookRangeResult = z.infer<typeof rangeFields>;

const formulaCellsFields = z.strictObject({
  cells: z.array(workbookCellRecordSchema),
  sharedGroups,
  indexingComplete: z.boolean(),
  truncated: z.boolean(),
});
export const workbookFormulaCellsResultSchema = formulaCellsFields.superRefine(formulaRules("formulas"));
export type WorkbookFormulaCellsResult = z.infer<typeof formulaCellsFields>;

/** These two also check whether a result matches its request. */
export function parseRangeResult(answer: unknown, request: WorkbookRangeRequest): WorkbookRangeResult {
  const result = rangeFields.parse(answer);
  validateFormulaRead(result, { kind: "range", request });
  return result;
}

export function parseFormulaCellsResult(
  answer: unknown,
  request: WorkbookFormulaCellsRequest,
): WorkbookFormulaCellsResult {
  const result = formulaCellsFields.parse(answer);
  validateFormulaRead(result, { kind: "formulas", request });
  return result;
}

export const workbookRecalcResultSchema = z.strictObject({
  cells: perCell(
    z.strictObject({
      sheetId: nonEmpty,
      row: count,
      column: count,
      formatted: z.string(),
      number: optionalNumber,
      isFormula: z.boolean(),
    }),
  ),
  /** The edits affect some formulas that keep their stored results, or that read cells with such results. */
  hasOldResults: z.boolean().optional(),
});
export type WorkbookRecalcResult = z.infer<typeof workbookRecalcResultSchema>;
