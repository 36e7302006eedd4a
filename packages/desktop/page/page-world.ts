/**
 * Manages the part of a page that is separate from its own scripts: the platform's scripts and the bridge. The page's
 * scripts can't access it. Calls of the bridge are only accepted from the present document of the main frame, and only
 * if that has the origin that the program has loaded.
 */
import { randomUUID } from "node:crypto";
import type { Protocol } from "devtools-protocol";
import { messageOf } from "../base/errors.ts";
import type { Emitter } from "../base/events.ts";
import { callText, scriptAsFunction } from "../base/script-text.ts";
import { ignore } from "../base/waiting.ts";
import { BridgeCalls } from "../bridge/bridge-calls.ts";
import type { BridgeDefinition } from "../bridge/bridge-host.ts";
import { readBridgeScript } from "../bridge/bridge-script.ts";
import { createCodec } from "../bridge/codec.page.ts";
import { DocumentLine } from "../bridge/document-line.ts";
import { openLine } from "../bridge/line.page.ts";
import type { MessageHub } from "../bridge/message-hub.ts";
import { createPortTable } from "../bridge/ports.page.ts";
import { runBridge } from "../bridge/run-bridge.page.ts";
import type { FromPage, Observation, PageConduct } from "../bridge/wire-messages.ts";
import { awaitBridge, linkWorlds } from "../bridge/world-link.page.ts";
import type { Target } from "../browser/browser.ts";
import type { Channel } from "../browser/connection.ts";
import { suppressBrowserHabits } from "./browser-habits.page.ts";
import type { PageEvents } from "./page-events.ts";
import type { PageSeat } from "./page-seat.ts";
import { watchDocument } from "./watch-document.page.ts";

const WORLD = "desktop";
const BINDING = "desktopTransmit";

interface WorldSetting<Page> {
  readonly page: Page;
  readonly seat: PageSeat;
  readonly bridge: BridgeDefinition | undefined;
  readonly hub: MessageHub<Page>;
  readonly events: Emitter<PageEvents>;
  /** Returns the address of the present document in the program's form. */
  url(): string;
  observe(observation: Observation): void;
}

interface LiveDocument<Page> {
  readonly contextId: number;
  readonly frameId: string;
  readonly line: DocumentLine;
  /** The handler of bridge calls. Undefined for a document of another origin, and for a page without a bridge. */
  readonly calls: BridgeCalls<Page> | undefined;
}

export class PageWorld<Page> {
  readonly #setting: WorldSetting<Page>;
  readonly #greeting = randomUUID();
  #conduct: PageConduct = { visible: true, inputBlocked: false, interceptedKeys: [] };
  #admitted: { readonly origin: string; readonly script: string } | undefined;
  #channel: Channel | undefined;
  #removeBridgeScript: () => void = ignore;
  #document: LiveDocument<Page> | undefined;

  constructor(setting: WorldSetting<Page>) {
    this.#setting = setting;
  }

  /** Prepares a paused target. The commands aren't awaited, since a paused target doesn't answer. */
  attach({ id, channel }: Target): void {
    this.#channel = channel;
    let documentOrigin = "";
    channel.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id !== id) return;
      documentOrigin = frame.securityOrigin;
      this.endDocument();
    });
    channel.on("Runtime.executionContextCreated", ({ context }) => {
      if (context.name === WORLD && context.auxData?.frameId === id) this.#begin(channel, id, context, documentOrigin);
    });
    channel.on("Runtime.bindingCalled", (call) => this.#channel === channel && this.#hear(call));
    channel.on("closed", () => this.#channel === channel && this.endDocument());
    const watch = [
      callText(openLine, createCodec, this.#setting.seat.depth),
      callText(watchDocument, suppressBrowserHabits),
    ];
    channel.post("Runtime.addBinding", { name: BINDING, executionContextName: WORLD });
    channel.post("Page.addScriptToEvaluateOnNewDocument", { source: watch.join(";"), worldName: WORLD });
    if (!this.#setting.bridge) return;
    const source = callText(awaitBridge, linkWorlds, this.#greeting);
    channel.post("Page.addScriptToEvaluateOnNewDocument", { source });
    this.#installBridgeScript();
  }

  /** Gives the bridge to all new documents of this origin, and no others. */
  admit(origin: string): void {
    const { bridge } = this.#setting;
    if (!bridge || origin === this.#admitted?.origin) return;
    const { platform } = process;
    const { startArguments = [], besideModules = false } = bridge;
    const start = { origin, platform, greeting: this.#greeting, startArguments, besideModules };
    this.#admitted = { origin, script: callText(runBridge, start, linkWorlds, createPortTable, this.#read(bridge)) };
    this.#installBridgeScript();
  }

  /** Sends an event. It is dropped if the present document has no bridge. */
  send(channel: string, args: unknown[]): void {
    if (this.#document?.calls) this.#document.line.send({ kind: "event", channel, args }).catch(ignore);
  }

  changeConduct(change: Partial<PageConduct>): void {
    this.#conduct = { ...this.#conduct, ...change };
    this.#document?.line.send({ kind: "conduct", conduct: this.#conduct }).catch(ignore);
  }

  endDocument(): void {
    this.#document?.calls?.end();
    this.#document = undefined;
  }

  #read(bridge: BridgeDefinition): () => void {
    try {
      return readBridgeScript(bridge);
    } catch (error) {
      this.#reportFailure(messageOf(error));
      return scriptAsFunction("");
    }
  }

  #reportFailure(error: string): void {
    const script = this.#setting.bridge?.script;
    this.#setting.events.emit(
      "bridge-failed",
      script && "path" in script ? { scriptPath: script.path, error } : { error },
    );
  }

  #installBridgeScript(): void {
    const channel = this.#channel;
    if (!channel || !this.#admitted) return;
    this.#removeBridgeScript();
    const request = { source: this.#admitted.script, worldName: WORLD };
    const added = channel.send("Page.addScriptToEvaluateOnNewDocument", request).catch(ignore);
    this.#removeBridgeScript = () =>
      void added.then((script) => script && channel.post("Page.removeScriptToEvaluateOnNewDocument", script));
  }

  #begin(channel: Channel, frameId: string, context: Protocol.Runtime.ExecutionContextDescription, origin: string) {
    const { seat, bridge, hub } = this.#setting;
    const line = new DocumentLine(channel, context.uniqueId, seat.browser.scratchFolder);
    const calls = bridge && origin === this.#admitted?.origin ? new BridgeCalls(line, hub, bridge.channels) : undefined;
    this.endDocument();
    this.#document = { contextId: context.id, frameId, line, calls };
    this.changeConduct({});
  }

  #hear({ name, executionContextId, payload }: Protocol.Runtime.BindingCalledEvent): void {
    const document = this.#document;
    if (name !== BINDING || document?.contextId !== executionContextId) return;
    const url = this.#setting.url();
    document.line
      .receive(payload, (message) => this.#dispatch(message, document, url))
      // If the document is gone, its large messages are lost, which is expected. For any other document, the error is
      // reported, since it would wait forever.
      .catch((error) => document === this.#document && this.#reportFailure(messageOf(error)));
  }

  #dispatch(message: FromPage, { calls, frameId }: LiveDocument<Page>, url: string): void {
    switch (message.kind) {
      case "title":
      case "focus":
      case "input":
      case "context-menu":
      case "outside-navigation":
      case "link-to-window":
        this.#setting.observe(message);
        break;
      case "bridge-failed":
        this.#reportFailure(String(message.error));
        break;
      default:
        calls?.carryOut(message, { page: this.#setting.page, frameId, isMainFrame: true, url });
    }
  }
}
