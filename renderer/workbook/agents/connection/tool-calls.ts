/** Runs the tool calls of agents, and creates the texts of the results. */
import type { z } from "zod";
import {
  areaAddress,
  type XlsxToolInput,
  type XlsxToolName,
  xlsxReadToolSchemas,
} from "../../../../shared/workbook/index.ts";
import { areaOf, cellText } from "../../plans/index.ts";
import { NO_WORKBOOK } from "../reading/access.ts";
import { describeFormat } from "../reading/format-record.ts";
import { expandRangeAddresses } from "../reading/range-addresses.ts";
import { formatValueStatistics } from "../reading/statistics.ts";
import type { XlsxToolHost } from "../tool-host.ts";

const MAX_FOUND = 50;
const TOP_VALUES = 10;

async function readRange(host: XlsxToolHost, { range, sheetId }: XlsxToolInput<"read_range">): Promise<string> {
  const area = areaOf(range);
  const cells = await host.readCells(expandRangeAddresses(area), sheetId);
  const filled = [...cells].filter(([, { value, formula }]) => formula !== undefined || value !== null);
  if (filled.length === 0) return `${areaAddress(area)} is empty.`;
  const lines = filled.map(([address, cell]) => `${address}: ${cellText(cell)}`);
  return [...lines, ...(filled.length < cells.size ? ["The other cells are empty."] : [])].join("\n");
}

async function readFormats(host: XlsxToolHost, { range, sheetId }: XlsxToolInput<"read_formats">): Promise<string> {
  const formats = await host.readFormats(expandRangeAddresses(areaOf(range)), sheetId);
  const lines = [...formats].map(([address, format]) => `${address}: ${describeFormat(format)}`);
  return lines.join("\n") || "No explicit formats in this range.";
}

type CallTool = (host: XlsxToolHost, input: unknown) => unknown;

function tool<Schema extends z.ZodType>(
  schema: Schema,
  call: (host: XlsxToolHost, input: z.output<Schema>) => unknown,
): CallTool {
  return (host, input) => call(host, schema.parse(input));
}

const inputs = xlsxReadToolSchemas;

const READ_TOOLS: Readonly<Record<Exclude<XlsxToolName, "propose_operations" | "load_guide">, CallTool>> = {
  get_workbook_context: tool(inputs.get_workbook_context, (host) => {
    const info = host.getActiveSheetInfo();
    if (!info) throw new Error(NO_WORKBOOK);
    return info;
  }),
  read_range: tool(inputs.read_range, readRange),
  read_formats: tool(inputs.read_formats, readFormats),
  read_sheet_features: tool(inputs.read_sheet_features, (host, { sheetId }) => host.readSheetFeatures(sheetId)),
  read_cells: tool(inputs.read_cells, async (host, { addresses, sheetId }) => {
    const cells = await host.readCells(addresses, sheetId);
    return addresses
      .map((address) => {
        const cell = cells.get(address);
        return `${address}: ${cell ? cellText(cell) : "(unknown)"}`;
      })
      .join("\n");
  }),
  find_cells: tool(
    inputs.find_cells,
    (host, { query = "", regex = false, look_in, sheetId, errors_only, max_results }) =>
      host.findCells({
        query,
        regex,
        lookIn: look_in ?? "both",
        errorsOnly: errors_only ?? false,
        maxResults: max_results ?? MAX_FOUND,
        ...(sheetId !== undefined && { sheetId }),
      }),
  ),
  aggregate_range: tool(inputs.aggregate_range, async (host, { range, sheetId, topValues = TOP_VALUES }) =>
    formatValueStatistics(range, await host.aggregateRange(range, sheetId, topValues), topValues),
  ),
  trace_precedents: tool(inputs.trace_precedents, (host, { sheetId, address }) =>
    host.tracePrecedents(sheetId, address),
  ),
  trace_dependents: tool(inputs.trace_dependents, (host, { sheetId, address }) =>
    host.traceDependents(sheetId, address),
  ),
  select_range: tool(inputs.select_range, async (host, { sheetId, range }) => {
    const selected = await host.selectRange(sheetId, areaOf(range));
    if (!selected.ok) throw new Error(selected.error);
    return `Selected ${range} on "${selected.sheetName}".`;
  }),
};

type ReadTool = keyof typeof READ_TOOLS;

export function isReadTool(name: string): name is ReadTool {
  return Object.hasOwn(READ_TOOLS, name);
}

/** Throws an error if the input is invalid. */
export async function callReadTool(host: XlsxToolHost, name: ReadTool, input: unknown): Promise<unknown> {
  return READ_TOOLS[name](host, input);
}
