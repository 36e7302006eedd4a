/**
 * The connection to the main process. Each picture is sent once, and then only referred to. In the page, it has a
 * `blob:` address.
 */
import type { BridgeHost } from "@quorvel/desktop";
import {
  PICTURE_REFERENCE_PREFIX,
  type PictureMessage,
  replaceTexts,
  SentSlides,
  type SentSlidesMessage,
  SLIDES_CHANNELS,
} from "../../../pptx-runtime/contract/index.ts";
import { compact, isPlainRecord, mapValues } from "../../../shared/index.ts";
import { Listeners } from "./listeners.ts";

export type Host = Pick<BridgeHost, "startArguments" | "invoke" | "send" | "on" | "openPort" | "pathForFile">;

export class Line {
  readonly host: Host;
  readonly #addresses = new Map<string, string>();
  /** The pictures by their addresses. */
  readonly #pictures = new Map<string, { readonly reference: string; readonly blob: Blob }>();
  readonly #slides = new SentSlides();
  /**
   * The page's listeners for slides. A page that has one stores the slides itself, since everything that is passed to
   * it is copied.
   */
  readonly sentSlides = new Listeners<[SentSlidesMessage]>("Sent slides");

  constructor(host: Host) {
    this.host = host;
    host.on(SLIDES_CHANNELS.pictures, (message) => this.#take(message as PictureMessage | SentSlidesMessage));
  }

  /** The main process validates its answers, so the caller only states the type. */
  async invoke<Answer = unknown>(channel: string, ...args: unknown[]): Promise<Answer> {
    return this.withAddresses(await this.host.invoke(channel, ...args.map((arg) => this.#forWire(arg)))) as Answer;
  }

  on(channel: string, listener: (message: unknown) => void): () => void {
    return this.host.on(channel, (message) => listener(this.withAddresses(message)));
  }

  withAddresses<Value>(value: Value): Value {
    if (this.#addresses.size === 0) return value;
    return replaceTexts(value, (text, key) => {
      const isReference = key === "dataUrl" && text.startsWith(PICTURE_REFERENCE_PREFIX);
      return (isReference && this.#addresses.get(text)) || text;
    });
  }

  /**
   * Prepares an answer for the page. A page that listens for slides gets the numbers of those that it knows, and any
   * other page gets complete slides.
   */
  forPage<Value>(value: Value): Value {
    return this.sentSlides.isHeard ? value : this.#slides.complete(value);
  }

  async readPicture(address: string): Promise<Uint8Array | null> {
    const blob = this.#pictures.get(address)?.blob;
    return blob ? new Uint8Array(await blob.arrayBuffer()) : null;
  }

  /** Replaces pictures by references, and removes fields that are `undefined`, which JSON doesn't have. */
  #forWire(value: unknown): unknown {
    if (typeof value === "string") return (value.startsWith("blob:") && this.#pictures.get(value)?.reference) || value;
    if (Array.isArray(value)) return value.map((item) => this.#forWire(item));
    return isPlainRecord(value) ? compact(mapValues(value, (field) => this.#forWire(field))) : value;
  }

  #take(message: PictureMessage | SentSlidesMessage): void {
    if (message.kind !== "picture") {
      const known = this.withAddresses(message);
      if (this.sentSlides.isHeard) this.sentSlides.emit(known);
      else this.#slides.take(known);
    }
    if (message.kind === "slides") return;
    if (message.kind === "forget") {
      for (const address of this.#pictures.keys()) URL.revokeObjectURL(address.slice(0, address.indexOf("#")));
      this.#pictures.clear();
      this.#addresses.clear();
      return;
    }
    const { reference, mime, bytes } = message;
    const blob = new Blob([bytes], { type: mime });
    const address = `${URL.createObjectURL(blob)}#${mime}`;
    this.#addresses.set(reference, address);
    this.#pictures.set(address, { reference, blob });
  }
}
