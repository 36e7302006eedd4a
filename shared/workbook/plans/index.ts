/** The requests of agents to an open workbook. */
export { type CfRule, cfRuleSchema, type DvRule, dvRuleSchema } from "./object-operations.ts";
export * from "./operations.ts";
export {
  cellAddressSchema,
  cellRangeSchema,
  columnLabelSchema,
  type FormatPatch,
  formatPatchSchema,
  MAX_GRID_COLUMNS,
  MAX_GRID_ROWS,
  rangeCellCount,
  withinGrid,
} from "./plan-values.ts";
export * from "./tool-profile.ts";
export * from "./tools.ts";
