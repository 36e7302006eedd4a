/**
 * Exchanges messages with a document, on the side of the main process. Messages stay in order, however they are sent.
 */
import { randomUUID } from "node:crypto";
import { rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { ignore, Sequence } from "../base/waiting.ts";
import type { Channel } from "../browser/connection.ts";
import { objectIdOf, resultOf } from "../browser/evaluate.ts";
import { readStream } from "../browser/read-stream.ts";
import { createCodec, type Encoded } from "./codec.page.ts";
import type { FromPage, ToPage } from "./wire-messages.ts";

const codec = createCodec();

export class DocumentLine {
  readonly #channel: Channel;
  /**
   * The id of the document's context. Unlike its number, this is never used again, so the next document can't get any
   * messages of this one.
   */
  readonly #uniqueContextId: string;
  readonly #scratchFolder: string;
  readonly #outgoing = new Sequence();
  readonly #incoming = new Sequence();
  #queued = 0;

  constructor(channel: Channel, uniqueContextId: string, scratchFolder: string) {
    this.#channel = channel;
    this.#uniqueContextId = uniqueContextId;
    this.#scratchFolder = scratchFolder;
  }

  /**
   * Sends a message. Throws immediately if a value can't be sent. The promise rejects if a large message couldn't be
   * transferred.
   */
  send(message: ToPage): Promise<void> {
    const encoded = codec.encode(message);
    if (!codec.fitsInline(encoded)) {
      // The bytes are copied now, since the sender may change its buffers afterwards.
      const bytes = Buffer.concat(codec.toPieces(encoded));
      return this.#queue(() => this.#sendByFile(bytes));
    }
    const text = codec.toText(encoded, toBase64);
    const sendText = async () => void this.#call("receiveText", { value: text }).catch(ignore);
    return this.#queued === 0 ? sendText() : this.#queue(sendText);
  }

  /** Receives a message of the document, or the number of the blob that contains one. */
  receive(text: string, deliver: (message: FromPage) => void): Promise<void> {
    return this.#incoming.run(async () => {
      const encoded = text.startsWith("#")
        ? await this.#readBlob(Number(text.slice(1)))
        : codec.fromText(text, (line) => Buffer.from(line, "base64"));
      deliver(codec.decode(encoded) as FromPage);
    });
  }

  pathOfFile(heldId: number): Promise<string> {
    return this.#withHeld(heldId, async (objectId) => (await this.#channel.send("DOM.getFileInfo", { objectId })).path);
  }

  #queue(step: () => Promise<void>): Promise<void> {
    this.#queued += 1;
    return this.#outgoing.run(step).finally(() => {
      this.#queued -= 1;
    });
  }

  async #sendByFile(bytes: Uint8Array): Promise<void> {
    const file = join(this.#scratchFolder, randomUUID());
    const objectId = objectIdOf(
      await this.#channel.send("Runtime.evaluate", {
        expression: 'Object.assign(document.createElement("input"), { type: "file" })',
        uniqueContextId: this.#uniqueContextId,
      }),
    );
    try {
      await writeFile(file, bytes, { flag: "wx", mode: 0o600 });
      await this.#channel.send("DOM.setFileInputFiles", { objectId, files: [file] });
      resultOf(await this.#call("receiveFile", { objectId }));
    } finally {
      this.#channel.post("Runtime.releaseObject", { objectId });
      await rm(file, { force: true });
    }
  }

  #readBlob(heldId: number): Promise<Encoded> {
    return this.#withHeld(heldId, async (objectId) => {
      const { uuid } = await this.#channel.send("IO.resolveBlob", { objectId });
      return codec.fromBytes(await readStream(this.#channel, `blob:${uuid}`));
    });
  }

  async #withHeld<Value>(heldId: number, use: (objectId: string) => Promise<Value>): Promise<Value> {
    const objectId = objectIdOf(await this.#call("take", { value: heldId }));
    return use(objectId).finally(() => this.#channel.post("Runtime.releaseObject", { objectId }));
  }

  #call(method: "take" | "receiveText" | "receiveFile", argument: { value: unknown } | { objectId: string }) {
    return this.#channel.send("Runtime.callFunctionOn", {
      functionDeclaration: `(argument) => desktopLine.${method}(argument)`,
      arguments: [argument],
      uniqueContextId: this.#uniqueContextId,
      awaitPromise: method === "receiveFile",
    });
  }
}

function toBase64(bytes: Uint8Array): string {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString("base64");
}
