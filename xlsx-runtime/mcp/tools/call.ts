/** One call of a tool: checked here, done by the page that shows the workbook. */
import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js";
import { z } from "zod";
import { isXlsxToolName, xlsxReadToolSchemas } from "../../../shared/workbook/index.ts";
import type { Caller } from "../callers.ts";
import { failureForAgent } from "../failures.ts";
import type { XlsxMcpHost } from "../host.ts";
import { guides } from "./guides.ts";

export async function callTool(
  host: XlsxMcpHost,
  caller: Caller,
  name: string,
  given: unknown = {},
): Promise<CallToolResult> {
  if (!isXlsxToolName(name)) return said(`No tool named ${name}.`, true);
  const input = xlsxReadToolSchemas[name].safeParse(given);
  if (!input.success) return said(`Invalid input.\n${z.prettifyError(input.error)}`, true);
  if (name === "load_guide") return said(guides(xlsxReadToolSchemas.load_guide.parse(given).guides));
  try {
    const reply = await host.callWorkbook(caller.agent, name, input.data, caller.seen);
    const { workbookSessionId, rendererEpoch, endRevision, error, result } = reply;
    caller.seen = { workbookSessionId, rendererEpoch, revision: endRevision };
    if (!error) return said(textOf(result));
    return said([`${error.code}: ${error.message}`, textOf(result)].filter(Boolean).join("\n"), true);
  } catch (error) {
    return said(failureForAgent(error), true);
  }
}

function said(text: string, isError = false): CallToolResult {
  return { content: [{ type: "text", text }], ...(isError && { isError }) };
}

function textOf(result: unknown): string {
  return typeof result === "string" ? result : (JSON.stringify(result) ?? "");
}
