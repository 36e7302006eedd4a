/** The tools with their descriptions for agents. */
import type { Tool } from "@modelcontextprotocol/sdk/types.js";
import { z } from "zod";
import {
  WORKBOOK_OPERATION_GROUPS,
  XLSX_TOOL_NAMES,
  type XlsxToolName,
  type XlsxToolProfile,
  xlsxReadToolSchemas,
} from "../../../shared/workbook/index.ts";
import { GUIDE_NAMES } from "./guides.ts";
import { type OperationGroup, operationLines } from "./signatures.ts";

/** The groups of operations that are explained in the tool's description. The others have guides. */
const COMMON: readonly OperationGroup[] = ["cells", "rows-and-columns", "sheets-and-names"];

const DESCRIPTIONS: Readonly<Record<XlsxToolName, () => string>> = {
  get_workbook_context: () =>
    "Lists the open workbook's sheets with their IDs and sizes, its defined names and data queries, and what the person has selected. Begin with it.",
  read_range: () => "Reads the values and formulas of a range.",
  read_formats: () => "Reads how the cells of a range are formatted. Cells without a format of their own are left out.",
  read_sheet_features: () =>
    "Lists what a sheet has besides its cells, such as merged cells, tables, charts, pictures, pivot tables, filters, rules and notes, with the IDs by which operations name them.",
  read_cells: () => "Reads single cells that lie apart.",
  find_cells: () =>
    "Finds cells by text or regular expression in their values, formulas or both, or those that show an error. Without a sheetId it searches all sheets.",
  aggregate_range: () =>
    "Counts, sums and averages a range, with its smallest, largest and most frequent values, without reading all of it to you.",
  trace_precedents: () => "Lists the cells that a cell's formula uses.",
  trace_dependents: () => "Lists the cells whose formulas use a cell.",
  select_range: () => "Selects a range and scrolls to it, to show it to the person. It takes their own selection away.",
  load_guide: () => `Explains operations, with advice. Guides: ${GUIDE_NAMES.join(", ")}.`,
  propose_operations: planDescription,
};

function planDescription(): string {
  const common = COMMON.map((group) => operationLines(group).join("\n")).join("\n");
  const others = Object.entries(WORKBOOK_OPERATION_GROUPS)
    .filter(([group]) => !COMMON.some((name) => name === group))
    .map(([group, operations]) => `${group}: ${operations.map(({ shape }) => shape.op.value).join(", ")}`);
  return `Changes the workbook. The operations run in order; when one is refused, those before it stay done. Read what you build on first, and check the result afterwards. Fields with ? may be left out. Rows count from 1, columns are letters, ranges are written as A1:C9, colours as #336699, dates as 2024-03-31, formulas begin with =. A sheet is named by its ID or its name. Formulas take in new rows and columns between the first and the last that they cover. Tables, and totals right after a list, also take in the records that you write after its last one. The answer names those that did; mend whatever else should cover them. The start of set_range is its top-left cell; the target of fill_range covers a whole number of copies of its source.

${common}

Load their guide before you use one of these:
${others.join("\n")}`;
}

function inputSchemaOf(name: XlsxToolName): Tool["inputSchema"] {
  if (name !== "propose_operations") {
    const { $schema: _, ...schema } = z.toJSONSchema(xlsxReadToolSchemas[name], { io: "input" });
    return JSON.parse(JSON.stringify(schema));
  }
  // The schema is kept short, since the description needs only a tenth of the space for the same information.
  const op = {
    type: "string",
    enum: Object.values(WORKBOOK_OPERATION_GROUPS)
      .flat()
      .map(({ shape }) => shape.op.value),
  };
  const operation = { type: "object", properties: { op }, required: ["op"] };
  return {
    type: "object",
    properties: {
      operations: { type: "array", minItems: 1, maxItems: 1000, items: operation },
      summary: { type: "string", description: "What they do, in a few words for the person." },
    },
    required: ["operations", "summary"],
  };
}

/** The tools that each profile doesn't have. */
const REFUSED: Readonly<Record<XlsxToolProfile, readonly XlsxToolName[]>> = {
  read_only: ["propose_operations", "select_range"],
  edit: ["select_range"],
  navigation: [],
};

let all: readonly Tool[] | undefined;

export function toolsFor(profile: XlsxToolProfile): Tool[] {
  all ??= XLSX_TOOL_NAMES.map((name) => ({
    name,
    description: DESCRIPTIONS[name](),
    inputSchema: inputSchemaOf(name),
  }));
  return all.filter(({ name }) => !REFUSED[profile].some((refused) => refused === name));
}
