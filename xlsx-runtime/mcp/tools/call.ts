/** Runs a tool: the arguments are validated here, and the page with the workbook does the work. */
import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js";
import { z } from "zod";
import { TELLS_CHANGES, UNCHANGED } from "../../../shared/agent-tools/index.ts";
import { isXlsxToolName, type XlsxAgentReplyEnvelope, xlsxReadToolSchemas } from "../../../shared/workbook/index.ts";
import { lostDigitsRemark, numberForAgents } from "../../numbers/index.ts";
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
  if (!isXlsxToolName(name)) return refused(`No tool named ${name}.`);
  const input = xlsxReadToolSchemas[name].safeParse(given);
  if (!input.success) return refused(`Invalid input.\n${z.prettifyError(input.error)}${rangeHint(input.error)}`);
  if (name === "load_guide") return said(guides(xlsxReadToolSchemas.load_guide.parse(given).guides));
  try {
    const reply = await host.callWorkbook(caller.agent, name, input.data, caller.seen);
    const { workbookSessionId, rendererEpoch, endRevision, tellsChanges } = reply;
    caller.seen = { workbookSessionId, rendererEpoch, revision: endRevision };
    const answer = answerOf(reply);
    return tellsChanges ? { ...answer, _meta: { ...answer._meta, [TELLS_CHANGES]: true } } : answer;
  } catch (error) {
    return said(failureForAgent(error), true);
  }
}

function answerOf({ error, result }: XlsxAgentReplyEnvelope): CallToolResult {
  if (!error) return said(textOf(result));
  const text = [`${error.code}: ${error.message}`, textOf(result)].filter(Boolean).join("\n");
  return result === undefined ? refused(text) : said(text, true);
}

/** Explains errors for references such as a1:b2, B:B and Sheet1!A1, since the pattern's own message isn't helpful. */
function rangeHint({ issues }: z.ZodError): string {
  return issues.some(({ message }) => message === "invalid range")
    ? "\nA range is two cells in capital letters, such as A1:C10. The sheet is named by sheetId, not in the range."
    : "";
}

/** Tells the caller that the workbook was not changed. */
function refused(text: string): CallToolResult {
  return { ...said(text, true), _meta: { [UNCHANGED]: true } };
}

function said(text: string, isError = false): CallToolResult {
  return { content: [{ type: "text", text }], ...(isError && { isError }) };
}

/** Converts a result to JSON. Numbers that have lost digits are written as texts, since JSON would add wrong digits. */
function textOf(result: unknown): string {
  if (typeof result === "string") return result;
  const told = (_: string, value: unknown) =>
    typeof value === "number" && lostDigitsRemark(value) ? numberForAgents(value) : value;
  return JSON.stringify(result, told) ?? "";
}
