/** The requests of the agents' server to this host. */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { errorMessage, pause } from "../../../../shared/index.ts";
import type { XlsxAgentReplyEnvelope, XlsxHostRequest, XlsxToolName } from "../../../../shared/workbook/index.ts";
import type { OpenWorkbookInfo, SeenWorkbook, XlsxAgentIdentity } from "../../../../xlsx-runtime/mcp/index.ts";
import { changeDisplay, type HostedEditorIdentity } from "../../../editor-surface/index.ts";
import type { WorkbookHost } from "../state/host.ts";
import { findBySession, requireHosted } from "../state/hosted.ts";
import { issueCapability, releaseCapability, resolveCapability, workbookFor } from "./capabilities.ts";
import { dispatchAgentRequest } from "./requests.ts";

/** How long a large workbook may take to load. */
const READY_MS = 30_000;
const RETRY_MS = 250;

export function describeWorkbook(host: WorkbookHost, agent: XlsxAgentIdentity): OpenWorkbookInfo {
  const { identity, display, filePath, page } = workbookFor(host, agent);
  // Until the page has opened its first file, the workbook is known by the path for which the page was created.
  const path = host.sheets.getSheetsWorkbookPath(page) ?? (identity.generation === 1 ? filePath : undefined);
  return { identity, title: display.title, path };
}

/** Carries out an agent's call, with a capability of its own. */
export async function callWorkbook(
  host: WorkbookHost,
  agent: XlsxAgentIdentity,
  tool: XlsxToolName | XlsxHostRequest,
  input: unknown,
  seen?: SeenWorkbook,
): Promise<XlsxAgentReplyEnvelope> {
  const capability = await issueWhenReady(host, agent);
  try {
    const { workbookSessionId = "", rendererEpoch = 0 } = resolveCapability(host, capability) ?? {};
    const isSeen = seen?.workbookSessionId === workbookSessionId && seen.rendererEpoch === rendererEpoch;
    const revision = isSeen ? seen.revision : (findBySession(host, workbookSessionId)?.revision ?? 0);
    const request = { requestId: randomUUID(), workbookSessionId, rendererEpoch, revision, tool, input };
    return await dispatchAgentRequest(host, capability, request);
  } finally {
    releaseCapability(host, capability);
  }
}

const ViewSchema = z.object({
  activeSheetId: z.string(),
  selection: z.string().optional(),
  sheets: z.array(z.object({ id: z.string(), name: z.string() })),
});

/** Describes what the person sees in a workbook, for an agent of the thread that owns it. */
export async function describeView(host: WorkbookHost, workbook: HostedEditorIdentity): Promise<string | undefined> {
  const { ownerThreadId: threadId } = requireHosted(host, workbook);
  if (threadId === undefined) return undefined;
  const agent = { threadId, workbook, toolProfile: "read_only" } as const;
  const { result } = await callWorkbook(host, agent, "describe_view", {});
  const { activeSheetId, selection, sheets } = ViewSchema.parse(result);
  const name = sheets.find(({ id }) => id === activeSheetId)?.name;
  return `sheet ${JSON.stringify(name)}${selection ? `, with ${selection} selected` : ""}`;
}

async function issueWhenReady(host: WorkbookHost, agent: XlsxAgentIdentity): Promise<string> {
  for (const deadline = Date.now() + READY_MS; ; await pause(RETRY_MS)) {
    try {
      return issueCapability(host, agent);
    } catch (error) {
      if (Date.now() > deadline || !errorMessage(error).includes("not ready")) throw error;
    }
  }
}

/** Lets the page write the file, as when its user saves. For a new workbook, only the person can choose the path. */
export async function saveWorkbook(host: WorkbookHost, agent: XlsxAgentIdentity): Promise<string> {
  const { sheets } = host;
  const hosted = workbookFor(host, agent);
  if (sheets.getSheetsWorkbookPath(hosted.page) === undefined) throw new Error("The workbook has no place to save to");
  const saved = await sheets.requestSheetsSave(hosted.page);
  if ("failure" in saved) throw new Error(`The workbook was not saved: ${saved.failure}`);
  const { path } = saved;
  // An imported workbook continues as the file that was written, which must not be opened a second time.
  if (path !== hosted.display.path) changeDisplay(hosted, { path });
  return path;
}
