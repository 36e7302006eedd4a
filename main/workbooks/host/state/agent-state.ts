/** The host's state of its agents: which thread works on which workbook, and which requests are under way. */
import type { XlsxAgentReplyEnvelope, XlsxAgentRequestEnvelope } from "../../../../shared/workbook/index.ts";
import type { XlsxCapabilityStore } from "../../../../xlsx-runtime/host/index.ts";
import type { XlsxMcpServer } from "../../../../xlsx-runtime/mcp/index.ts";

export interface XlsxPendingAgentRequest {
  /** The page that the request was sent to. */
  readonly senderId: number;
  readonly capability: string;
  readonly request: XlsxAgentRequestEnvelope;
  /** The request's capability was revoked. One that has only expired doesn't invalidate a completed write. */
  isRevoked: boolean;
  resolve(reply: XlsxAgentReplyEnvelope): void;
  reject(reason: Error): void;
}

/** A write whose outcome is not known yet. */
export interface XlsxInFlightWrite {
  readonly senderId: number;
  readonly workbookSessionId: string;
  /** The page has crashed meanwhile, so no reply to the write counts any more. */
  crashed: boolean;
}

export interface AgentState {
  readonly capabilities: XlsxCapabilityStore;
  /** The handle of the workbook on which each thread is working. */
  readonly threadBindings: Map<string, string>;
  /** The requests and writes under way, both by request id. */
  readonly pendingRequests: Map<string, XlsxPendingAgentRequest>;
  readonly inFlightWrites: Map<string, XlsxInFlightWrite>;
  server?: Promise<XlsxMcpServer>;
}
