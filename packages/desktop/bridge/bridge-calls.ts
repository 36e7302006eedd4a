/** Handles the calls of a document's bridge, if their channel is in the bridge's list. */
import { DesktopError, messageOf } from "../base/errors.ts";
import { ignore } from "../base/waiting.ts";
import type { DocumentLine } from "./document-line.ts";
import type { MessageHub, Sender } from "./message-hub.ts";
import { createPortTable, type PortTable } from "./ports.page.ts";
import type { BridgeCall } from "./wire-messages.ts";

export class BridgeCalls<Page> {
  readonly #line: DocumentLine;
  readonly #hub: MessageHub<Page>;
  readonly #channels: ReadonlySet<string>;
  readonly #ports: PortTable;

  constructor(line: DocumentLine, hub: MessageHub<Page>, channels: readonly string[]) {
    this.#line = line;
    this.#hub = hub;
    this.#channels = new Set(channels);
    this.#ports = createPortTable((message) => void line.send(message).catch(ignore));
  }

  carryOut(call: Exclude<BridgeCall, { kind: "bridge-failed" }>, sender: Sender<Page>): void {
    switch (call.kind) {
      case "invoke":
        void this.#reply(call.id, () => {
          if (this.#channels.has(call.channel)) return this.#hub.answer(call.channel, sender, call.args);
          throw new DesktopError("DESKTOP_CHANNEL_REFUSED", `This page may not use '${call.channel}'`);
        });
        break;
      case "send":
        if (this.#channels.has(call.channel)) this.#hub.deliver(call.channel, sender, call.args);
        break;
      case "port-open": {
        const port = this.#ports.create(call.port);
        if (this.#channels.has(call.channel)) this.#hub.offerPort(call.channel, sender, port, call.message);
        else port.close();
        break;
      }
      case "file-path":
        void this.#reply(call.id, () => this.#line.pathOfFile(call.heldId).catch(() => ""));
        break;
      case "port-message":
      case "port-close":
        this.#ports.receive(call);
    }
  }

  /** Called when the document is gone. */
  end(): void {
    this.#ports.endAll();
  }

  async #reply(id: number, answer: () => unknown): Promise<void> {
    try {
      await this.#line.send({ kind: "reply", id, value: await answer() });
    } catch (thrown) {
      const error = thrown instanceof Error ? thrown : new Error(messageOf(thrown));
      await this.#line.send({ kind: "failure", id, error }).catch(ignore);
    }
  }
}
