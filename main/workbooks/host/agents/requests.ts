/** Sends agents' requests to the pages of workbooks. Each gets exactly one reply. */
import { errorMessage, isRecord } from "../../../../shared/index.ts";
import {
  parseXlsxAgentReplyEnvelope,
  parseXlsxAgentRequestEnvelope,
  type XlsxAgentReplyEnvelope,
  type XlsxAgentRequestEnvelope,
} from "../../../../shared/workbook/index.ts";
import { assertXlsxAgentReplyMatchesRequest } from "../../../../xlsx-runtime/host/index.ts";
import { touch } from "../reclaim/activity.ts";
import { captureAgentWrite, markRecoveryUnavailable } from "../recovery/capture.ts";
import type { XlsxPendingAgentRequest } from "../state/agent-state.ts";
import { assertActive, type WorkbookHost } from "../state/host.ts";
import { assertWritable, findBySession, isReady, send } from "../state/hosted.ts";
import { invalidateAgentRuntime } from "./fence.ts";

const WRITE = "propose_operations";

/** Sends a request. It has no time limit: it ends with the reply, or when a reply has become impossible. */
export function dispatchAgentRequest(
  host: WorkbookHost,
  capability: string,
  raw: unknown,
): Promise<XlsxAgentReplyEnvelope> {
  assertActive(host);
  const { agents } = host;
  const binding = agents.capabilities.resolve(capability);
  if (!binding) throw new Error("Xlsx capability is revoked or expired");
  const request = parseXlsxAgentRequestEnvelope(raw);
  const { requestId, workbookSessionId, rendererEpoch, tool } = request;
  if (!isAllowed(tool, binding.toolProfile))
    throw new Error("XLSX_TOOL_NOT_ALLOWED: tool is outside this request capability profile");
  if (workbookSessionId !== binding.workbookSessionId || rendererEpoch !== binding.rendererEpoch)
    throw new Error("Xlsx agent request identity is stale");
  const hosted = findBySession(host, workbookSessionId);
  if (hosted?.ownerThreadId !== binding.threadId || hosted.rendererEpoch !== rendererEpoch)
    throw new Error("Xlsx workbook binding is stale");
  assertWritable(host, hosted);
  if (!isReady(hosted)) throw new Error("Xlsx renderer is not ready");
  if (agents.pendingRequests.has(requestId)) throw new Error("Xlsx requestId is already in flight");

  return new Promise((resolve, reject) => {
    const senderId = hosted.page.id;
    agents.pendingRequests.set(requestId, { senderId, capability, request, isRevoked: false, resolve, reject });
    if (tool === WRITE) agents.inFlightWrites.set(requestId, { senderId, workbookSessionId, crashed: false });
    touch(host, hosted);
    if (send(hosted, "agentRequest", withPageCapability(request, hosted.agentCapability))) return;
    agents.pendingRequests.delete(requestId);
    agents.inFlightWrites.delete(requestId);
    reject(new Error("Xlsx renderer is unavailable"));
  });
}

function isAllowed(tool: string, toolProfile: string): boolean {
  if (tool === WRITE) return toolProfile !== "read_only";
  return tool !== "select_range" || toolProfile === "navigation";
}

/** Adds the page's capability, by which the page recognises writes that were meant for an earlier epoch. */
function withPageCapability(request: XlsxAgentRequestEnvelope, capability: string): XlsxAgentRequestEnvelope {
  const { tool, input } = request;
  return tool === WRITE && isRecord(input) ? { ...request, input: { ...input, capability } } : request;
}

/** Takes a page's reply. Even an invalid reply ends its request. */
export async function receiveAgentReply(host: WorkbookHost, senderId: number, raw: unknown): Promise<void> {
  const { pendingRequests, inFlightWrites } = host.agents;
  const requestId = isRecord(raw) ? String(raw.requestId) : "";
  const pending = pendingRequests.get(requestId);
  if (!pending) return;
  pendingRequests.delete(requestId);
  try {
    pending.resolve(await acceptReply(host, pending, senderId, raw));
  } catch (error) {
    pending.reject(error instanceof Error ? error : new Error(errorMessage(error)));
  } finally {
    inFlightWrites.delete(requestId);
    const hosted = findBySession(host, pending.request.workbookSessionId);
    if (hosted) touch(host, hosted);
  }
}

async function acceptReply(
  host: WorkbookHost,
  { senderId, request, isRevoked }: XlsxPendingAgentRequest,
  givenBy: number,
  raw: unknown,
): Promise<XlsxAgentReplyEnvelope> {
  if (givenBy !== senderId) throw new Error("Xlsx agent reply came from the wrong renderer");
  const write = host.agents.inFlightWrites.get(request.requestId);
  if (write?.crashed) throw crashedMeanwhile();
  if (isRevoked) throw new Error("Xlsx capability was revoked while request was in flight");
  const reply = parseXlsxAgentReplyEnvelope(raw);
  assertXlsxAgentReplyMatchesRequest(reply, request);
  const { workbookSessionId, rendererEpoch, endRevision, ok, result } = reply;
  const hosted = findBySession(host, workbookSessionId);
  if (hosted?.rendererEpoch !== rendererEpoch || endRevision < hosted.revision)
    throw new Error("Xlsx agent reply is stale");

  const partiallyApplied = !ok && isRecord(result) && result.partiallyApplied === true;
  if (ok || partiallyApplied) {
    try {
      await captureAgentWrite(host, hosted, request, partiallyApplied);
    } catch (error) {
      invalidateAgentRuntime(host, hosted, "Xlsx durable recovery capture failed", true);
      markRecoveryUnavailable(hosted, "XLSX_RECOVERY_PERSIST_FAILED");
      throw error;
    }
    // The page may have crashed while its write was stored on disk.
    if (write && (write.crashed || host.agents.inFlightWrites.get(request.requestId) !== write))
      throw crashedMeanwhile();
  }
  hosted.revision = Math.max(hosted.revision, endRevision);
  return reply;
}

function crashedMeanwhile(): Error {
  return new Error("Xlsx renderer crashed while request was in flight");
}
