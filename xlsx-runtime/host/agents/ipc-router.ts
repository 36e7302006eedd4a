/** Passes the views' answers and their readiness to the agents' server. */
import type { DesktopPage, MessageHub, Sender, Unsubscribe } from "@quorvel/desktop";
import {
  WORKBOOK_CHANNELS,
  type XlsxAgentReplyEnvelope,
  type XlsxAgentRequestEnvelope,
} from "../../../shared/workbook/index.ts";

/** Receives a message that isn't validated yet. The sender is the id of the view's page. */
type Receiver = (senderId: number, message: unknown) => void | Promise<void>;

export class XlsxAgentIpcRouter {
  readonly #onReply: Receiver;
  readonly #onReady: Receiver;
  #registrations: Unsubscribe[] = [];

  constructor(onReply: Receiver, onReady: Receiver) {
    this.#onReply = onReply;
    this.#onReady = onReady;
  }

  register(messages: MessageHub<DesktopPage>): void {
    this.dispose();
    const deliver = (receive: Receiver) => async (sender: Sender<DesktopPage>, message: unknown) => {
      await receive(sender.page.id, message);
    };
    this.#registrations = [
      messages.handle(WORKBOOK_CHANNELS.replyAgentRequest, deliver(this.#onReply)),
      messages.handle(WORKBOOK_CHANNELS.notifyAgentReady, deliver(this.#onReady)),
    ];
  }

  dispose(): void {
    for (const unregister of this.#registrations.splice(0)) unregister();
  }
}

export function assertXlsxAgentReplyMatchesRequest(
  reply: XlsxAgentReplyEnvelope,
  request: XlsxAgentRequestEnvelope,
): void {
  const matches = (["requestId", "workbookSessionId", "rendererEpoch"] as const).every(
    (key) => reply[key] === request[key],
  );
  if (!matches) throw new Error("Xlsx agent reply does not match its request");
}
