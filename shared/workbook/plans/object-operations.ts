/** The operations of agents for charts, shapes, pictures, tables, pivot tables, filters, rules and the page setup. */
import { z } from "zod";
import { tableStyleSchema } from "../edits.ts";
import { ADDABLE_SHAPE_TYPES } from "../shape-types.ts";
import { MAX_LISTED_ITEMS, printTitleSpansSchema } from "../sheet-states.ts";
import {
  filledList,
  filledText,
  hexColorSchema,
  integer,
  listUpTo,
  nonEmpty,
  optionalFlag,
  optionalNumber,
  textUpTo,
} from "../values.ts";
import {
  cellAddressSchema as address,
  columnLabelSchema,
  countUpTo,
  formulaSchema,
  objectNameSchema,
  operation,
  cellRangeSchema as range,
  sheetId,
} from "./plan-values.ts";

const shortText = textUpTo(255);
const name = filledText(255);
const color = hexColorSchema.optional();
const position = integer(1);

export const CHART_OPERATIONS = [
  operation("add_chart", {
    sheetId,
    chartType: z.enum(["column", "bar", "line", "area", "pie", "doughnut", "scatter", "radar", "combo"]),
    dataRange: range,
    title: shortText.optional(),
    anchorCell: address.optional().describe("Where the frame begins; two columns right of the data when left out."),
  }),
  operation("edit_chart", {
    chartPath: z.string().regex(/^(xl\/charts\/[A-Za-z0-9._-]+\.xml|(added|demo)-chart-[A-Za-z0-9._-]+)$/),
    title: shortText.optional(),
    chartType: z.enum(["column", "bar", "line", "area", "pie", "doughnut"]).optional(),
    seriesColors: z
      .record(z.string().regex(/^\d{1,3}$/), hexColorSchema)
      .optional()
      .describe("By series index, from 0."),
    legend: z.enum(["none", "right", "bottom", "top", "left"]).optional(),
    dataLabels: z.enum(["none", "value", "percent", "category-percent"]).optional(),
    grouping: z.enum(["clustered", "stacked", "percentStacked"]).optional(),
    axisTitles: z
      .strictObject({ category: shortText.nullable().optional(), value: shortText.nullable().optional() })
      .optional()
      .describe("null deletes the title of that axis."),
    seriesData: filledList(
      24,
      z.strictObject({
        index: integer(0, 255),
        name: shortText.optional(),
        valuesRange: range.optional().describe("One row or one column."),
        categoriesRange: range.optional().describe("One row or one column."),
        sheetId: sheetId.optional().describe("The chart's own sheet when left out."),
      }),
    ).optional(),
  }),
  operation("add_sparkline", {
    sheetId,
    type: z.enum(["line", "column", "stacked"]),
    dataRange: range,
    targetCell: address.optional(),
    color,
  }),
] as const;

export const VISUAL_OPERATIONS = [
  operation("add_shape", {
    sheetId,
    shapeType: z.enum([...ADDABLE_SHAPE_TYPES, "textbox"]),
    anchorCell: address,
    fillColor: color,
    text: textUpTo(1000).optional(),
  }),
  operation("edit_shape", {
    visualId: filledText(128),
    text: textUpTo(1000).optional(),
    fillColor: color,
    anchorCell: address.optional().describe("A new place; the shape keeps its size."),
  }),
  operation("add_image", {
    sheetId,
    path: filledText(2048).describe("An absolute path, one that begins with ~/, or an http(s) address."),
    anchorCell: address,
  }),
  operation("delete_visual", { visualId: filledText(300) }),
] as const;

const tableName = nonEmpty.describe("As add_table named it in this session.");
const newTableLines = { sheetId, tableName };

export const TABLE_OPERATIONS = [
  operation("add_table", {
    sheetId,
    range,
    name: objectNameSchema.optional(),
    style: tableStyleSchema.optional().describe("TableStyleMedium2 when left out."),
    bandedRows: optionalFlag.describe("On when left out."),
  }),
  operation("add_table_row", {
    ...newTableLines,
    row: position.optional().describe("The data row, from 1, above which they are inserted; at the end when left out."),
    count: countUpTo(1000),
  }),
  operation("add_table_column", {
    ...newTableLines,
    column: position.optional().describe("The table's column, from 1, to the left of which they are inserted."),
    columnName: name,
    count: countUpTo(100),
  }),
  operation("delete_table_row", {
    ...newTableLines,
    row: position.describe("The first deleted data row, from 1."),
    count: countUpTo(1000),
  }),
  operation("delete_table_column", {
    ...newTableLines,
    column: position.describe("The first deleted column of the table, from 1."),
    count: countUpTo(100),
  }),
  operation("delete_table", { sheetId, tableName: name }),
] as const;

const headers = z.union([name, filledList(8, name)]);

const pivotValue = z.strictObject({
  field: name,
  agg: z.enum(["sum", "count", "average", "max", "min"]),
  numFmt: name.optional(),
  showDataAs: z.enum(["percentOfTotal", "percentOfRow", "percentOfCol"]).optional(),
  formula: filledText(1024)
    .optional()
    .describe('Makes a calculated field named `field`: arithmetic over other fields, with agg "sum".'),
});

const pivotGrouping = z.discriminatedUnion("kind", [
  z.strictObject({ kind: z.literal("date"), field: name, dateUnit: z.enum(["year", "quarter", "month"]) }),
  z.strictObject({
    kind: z.literal("range"),
    field: name,
    rangeStep: z.number().positive(),
    rangeStart: optionalNumber.describe("0 when left out."),
  }),
]);

const pivotFilter = z.discriminatedUnion("kind", [
  z.strictObject({
    kind: z.literal("label"),
    field: name,
    op: z.enum(["equal", "contains", "beginsWith"]),
    value: shortText,
  }),
  z.strictObject({
    kind: z.literal("value"),
    field: name,
    valueIndex: integer(0, 7).default(0).describe("The entry of `values` that is tested."),
    op: z.enum(["top", "greaterThan", "between"]),
    count: integer(1, 10_000).optional(),
    from: optionalNumber,
    to: optionalNumber,
  }),
]);

export const PIVOT_OPERATIONS = [
  operation("add_pivot", {
    sheetId,
    sourceRange: range.describe("Its first row holds the headers, each filled and different."),
    targetCell: address.describe("The output's top-left cell, clear of the source."),
    targetSheetId: sheetId.optional().describe("The source's sheet when left out."),
    rowFields: headers.describe("Headers, the outer level first."),
    columnField: headers.optional(),
    pageFields: listUpTo(4, name).optional().describe("Report filters, which show in the saved file."),
    values: filledList(8, pivotValue),
    groupings: listUpTo(8, pivotGrouping).optional(),
    filters: listUpTo(8, pivotFilter).optional().describe("At most one for each row or column field."),
    name: z
      .string()
      .regex(/^[\p{L}_\\][\p{L}\p{N}_.\\ ]{0,254}$/u)
      .optional(),
  }),
  operation("refresh_pivot", { sheetId }),
] as const;

const cfFormatSchema = z
  .strictObject({ fillColor: color, fontColor: color, bold: optionalFlag, italic: optionalFlag })
  .refine((format) => Object.keys(format).length > 0, "The rule format must set at least one property.");

const highlight = <const Kind extends string, Shape extends z.ZodRawShape>(kind: Kind, shape: Shape) =>
  z.strictObject({ kind: z.literal(kind), ...shape, format: cfFormatSchema });

export const cfRuleSchema = z.discriminatedUnion("kind", [
  highlight("number", {
    operator: z.enum([
      "greaterThan",
      "greaterThanOrEqual",
      "lessThan",
      "lessThanOrEqual",
      "equal",
      "notEqual",
      "between",
      "notBetween",
    ]),
    value: z.number(),
    value2: optionalNumber.describe("The upper bound of between and notBetween."),
  }),
  highlight("text", { operator: z.enum(["contains", "notContains", "beginsWith", "endsWith"]), text: name }),
  highlight("blank", { blank: z.boolean() }),
  highlight("duplicate", { unique: optionalFlag }),
  highlight("top10", { rank: integer(1, 1000), percent: optionalFlag, bottom: optionalFlag }),
  highlight("formula", { formula: formulaSchema }),
  z.strictObject({
    kind: z.literal("colorScale"),
    minColor: hexColorSchema,
    midColor: color,
    maxColor: hexColorSchema,
  }),
  z.strictObject({ kind: z.literal("dataBar"), color }),
]);
export type CfRule = z.infer<typeof cfRuleSchema>;

const isoDate = z.string().regex(/^\d{4}-\d{2}-\d{2}$/);

export const dvRuleSchema = z.discriminatedUnion("kind", [
  z.strictObject({
    kind: z.literal("list"),
    values: filledList(100, name)
      .refine(
        (values) => values.join().length <= MAX_LISTED_ITEMS,
        `The values take at most ${MAX_LISTED_ITEMS} characters together. Write a longer list into cells, and use listRef.`,
      )
      .describe(`At most ${MAX_LISTED_ITEMS} characters together; use listRef for more.`),
  }),
  z.strictObject({ kind: z.literal("listRef"), range }),
  z.strictObject({ kind: z.literal("numberBetween"), min: z.number(), max: z.number() }),
  z.strictObject({ kind: z.literal("dateBetween"), start: isoDate, end: isoDate }),
  z.strictObject({ kind: z.literal("checkbox") }),
  z.strictObject({ kind: z.literal("formula"), formula: formulaSchema }),
]);
export type DvRule = z.infer<typeof dvRuleSchema>;

export const RULE_OPERATIONS = [
  operation("set_filter", { sheetId, range }),
  operation("clear_filter", { sheetId }),
  operation("set_filter_criteria", {
    sheetId,
    column: columnLabelSchema,
    values: filledList(1000, shortText).nullable(),
  }),
  operation("add_conditional_format", { sheetId, range, rule: cfRuleSchema }),
  operation("clear_conditional_formats", { sheetId }),
  operation("set_data_validation", { sheetId, range, validation: dvRuleSchema.nullable() }),
] as const;

const pages = integer(0, 1000).optional().describe("Pages; 0 is automatic.");

export const PAGE_OPERATIONS = [
  operation("set_page_setup", {
    sheetId,
    orientation: z.enum(["portrait", "landscape"]).optional(),
    paperSize: integer(1, 118).optional().describe("The paper's number in the file format, such as 9 for A4."),
    scale: integer(10, 400).optional(),
    fitToWidth: pages,
    fitToHeight: pages,
    margins: z.enum(["normal", "wide", "narrow"]).optional(),
    printGridlines: optionalFlag,
    printHeadings: optionalFlag,
    printArea: range.nullable().optional(),
    printTitles: printTitleSpansSchema
      .nullable()
      .optional()
      .describe('Such as "$1:$2", "$A:$B", or both with a comma.'),
  }),
] as const;
