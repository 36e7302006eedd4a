/** Passes agents' requests to the page, and the person's request for a fact-check to the host. */
import { isRecord } from "../../shared/index.ts";
import {
  type FactCheckAnswer,
  parseOrRefuse,
  parseXlsxAgentReplyEnvelope,
  parseXlsxAgentRequestEnvelope,
  type ResyncedWorkbook,
  type ResyncFailure,
  type WorkbookBridge,
  type XlsxAgentHandshake,
  xlsxAgentHandshakeSchema,
} from "../../shared/workbook/index.ts";
import type { Line } from "./line.ts";
import { checkedSession } from "./reads.ts";

type Agents = Pick<
  WorkbookBridge,
  | "onAgentRequest"
  | "replyAgentRequest"
  | "onAgentInvalidated"
  | "onWorkbookResynced"
  | "onAgentResyncFailed"
  | "onAgentHandshake"
  | "notifyAgentReady"
  | "notifyWorkbookOpened"
  | "requestFactCheck"
>;

export function createAgents(line: Line): Agents {
  const { ask, on } = line;
  let current: XlsxAgentHandshake | undefined;
  /** The handshake that has arrived before the page listened. */
  let waiting: XlsxAgentHandshake | undefined;
  let handler: ((handshake: XlsxAgentHandshake) => void) | undefined;

  on("agentHandshake", (payload) => xlsxAgentHandshakeSchema.parse(payload))((handshake) => {
    current = handshake;
    if (handler) handler(handshake);
    else waiting = handshake;
  });
  const onAgentInvalidated = on("agentInvalidated", (reason) =>
    typeof reason === "string" ? reason : "Xlsx agent invalidated",
  );
  onAgentInvalidated(() => {
    current = undefined;
  });

  const onWorkbookResynced = on("workbookResynced", checkedWorkbook);
  /**
   * The workbook that was reopened after a crash. It arrives when the page has loaded, possibly before the page
   * listens.
   */
  let recovered: ResyncedWorkbook | undefined;
  const stopKeeping = onWorkbookResynced((workbook) => {
    recovered = workbook;
  });

  return {
    onAgentRequest: on("agentRequest", parseXlsxAgentRequestEnvelope),
    replyAgentRequest: async (reply) => ask("replyAgentRequest", parseXlsxAgentReplyEnvelope(reply)),
    onAgentInvalidated,
    onWorkbookResynced(next) {
      stopKeeping();
      if (recovered) next(recovered);
      recovered = undefined;
      return onWorkbookResynced(next);
    },
    onAgentResyncFailed: on("agentResyncFailed", checkedFailure),
    onAgentHandshake(next) {
      handler = next;
      const early = waiting;
      waiting = undefined;
      if (early) next(early);
      return () => {
        if (handler === next) handler = undefined;
        waiting = undefined;
      };
    },
    notifyAgentReady: async (handshake) =>
      ask("notifyAgentReady", parseOrRefuse(xlsxAgentHandshakeSchema, handshake, "Invalid Xlsx agent handshake")),
    notifyWorkbookOpened: async (sessionId) => ask("notifyWorkbookOpened", checkedSession(sessionId)),
    requestFactCheck: factChecks(line, () => current),
  };
}

function isResynced(payload: unknown): payload is ResyncedWorkbook {
  return (
    isRecord(payload) &&
    typeof payload.sessionId === "string" &&
    payload.sessionId !== "" &&
    typeof payload.path === "string" &&
    Array.isArray(payload.sheets)
  );
}

function checkedWorkbook(payload: unknown): ResyncedWorkbook {
  if (!isResynced(payload)) throw new TypeError("Not a workbook");
  return payload;
}

function checkedFailure(payload: unknown): ResyncFailure {
  if (!isRecord(payload) || typeof payload.code !== "string" || payload.code === "")
    throw new TypeError("Not a failure");
  return { code: payload.code };
}

/** A request has the same id until it has succeeded, so that the main process recognises a repeated one. */
function factChecks({ ask }: Line, current: () => XlsxAgentHandshake | undefined): () => Promise<FactCheckAnswer> {
  let pending: { readonly binding: string; readonly requestId: string } | undefined;
  return async () => {
    const handshake = current();
    if (!handshake) return { ok: false, error: "请等待工作簿加载完成" };
    const { workbookSessionId, rendererEpoch } = handshake;
    const binding = `${workbookSessionId}:${rendererEpoch}`;
    if (pending?.binding !== binding) pending = { binding, requestId: crypto.randomUUID() };
    const sent = pending;
    const answer = await ask("requestFactCheck", { workbookSessionId, rendererEpoch, requestId: sent.requestId });
    if (!isRecord(answer) || typeof answer.ok !== "boolean")
      return { ok: false, error: "无法确认消息发送结果，请重试" };
    if (answer.ok && pending === sent) pending = undefined;
    return { ok: answer.ok, ...(typeof answer.error === "string" && { error: answer.error }) };
  };
}
