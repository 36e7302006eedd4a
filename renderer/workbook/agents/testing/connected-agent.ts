/** Sends requests of an agent to a workbook's page, in place of the host. */
import type { WorkbookBridge, XlsxAgentReplyEnvelope } from "../../../../shared/workbook/index.ts";
import { connectAgents } from "../connection/connect-agents.ts";

export const HANDSHAKE = { workbookSessionId: "w", rendererEpoch: 1, revision: 4, capability: "c1" };

type AgentSurface = Parameters<typeof connectAgents>[0];

export function connectAgent(surface: AgentSurface, notifyAgentReady: () => Promise<void>) {
  const handlers = new Map<string, (value: never) => void>();
  const waiting = new Map<string, (reply: XlsxAgentReplyEnvelope) => void>();
  const on = (name: string) => (handler: (value: never) => void) => {
    handlers.set(name, handler);
    return () => handlers.delete(name);
  };
  const relay = {
    onAgentRequest: on("request"),
    onAgentHandshake: on("handshake"),
    onAgentInvalidated: on("invalidated"),
    onWorkbookResynced: on("resynced"),
    onAgentResyncFailed: on("failed"),
    replyAgentRequest: async (reply: XlsxAgentReplyEnvelope) => waiting.get(reply.requestId)?.(reply),
    notifyAgentReady,
  } satisfies Partial<WorkbookBridge>;
  const connection = connectAgents(surface, relay);
  const send = (name: string, value: unknown) => handlers.get(name)?.(value as never);
  let last = 0;
  return {
    connection,
    send,
    ask(tool: string, input: object, envelope: object = {}): Promise<XlsxAgentReplyEnvelope> {
      const requestId = `r${++last}`;
      const reply = new Promise<XlsxAgentReplyEnvelope>((resolve) => waiting.set(requestId, resolve));
      send("request", { requestId, workbookSessionId: "w", rendererEpoch: 1, revision: 4, tool, input, ...envelope });
      return reply;
    },
  };
}
