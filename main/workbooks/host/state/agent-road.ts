/** What the host keeps of its agents: who works on which workbook, and what is on its way to a page. */
import type { XlsxAgentReplyEnvelope, XlsxAgentRequestEnvelope } from "../../../../shared/workbook/index.ts";
import type { XlsxCapabilityStore } from "../../../../xlsx-runtime/host/index.ts";
import type { XlsxMcpServer } from "../../../../xlsx-runtime/mcp/index.ts";

export interface XlsxPendingAgentRequest {
  /** The page that the request was sent to. */
  readonly senderId: number;
  readonly capability: string;
  readonly request: XlsxAgentRequestEnvelope;
  /** Its capability was given back meanwhile. One that merely lapsed doesn't take back a write that was made. */
  isRevoked: boolean;
  resolve(reply: XlsxAgentReplyEnvelope): void;
  reject(reason: Error): void;
}

/** A write whose outcome is not known yet. */
export interface XlsxInFlightWrite {
  readonly senderId: number;
  readonly workbookSessionId: string;
  /** Its page died meanwhile, so no reply to it counts any more. */
  crashed: boolean;
}

export interface AgentRoad {
  readonly capabilities: XlsxCapabilityStore;
  /** By thread, the handle of the workbook that it works on now. */
  readonly threadBindings: Map<string, string>;
  /** Both by request id. */
  readonly pendingRequests: Map<string, XlsxPendingAgentRequest>;
  readonly inFlightWrites: Map<string, XlsxInFlightWrite>;
  server?: Promise<XlsxMcpServer>;
}
