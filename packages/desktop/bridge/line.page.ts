/** Exchanges messages with the main process, on the side of the bridge script. */
import type { createCodec } from "./codec.page.ts";
import type { FromPage, ToPage } from "./wire-messages.ts";

interface PageLine {
  post(message: FromPage): void;
  listen(listener: (message: ToPage) => void): void;
  /** Keeps an object for the main process, which gets it by the returned number. */
  hold(object: object): number;
  // Called by the main process:
  take(heldId: number): object | undefined;
  receiveText(text: string): void;
  receiveFile(input: HTMLInputElement): Promise<void>;
}

/** The globals of the isolated world. */
export interface IsolatedWorld {
  desktopTransmit(text: string): void;
  desktopLine?: PageLine;
  desktopBridge?: unknown;
}

/** Connects the main frame of a page, which is `depth` frames below the top. Frames within it aren't connected. */
export function openLine(makeCodec: typeof createCodec, depth: 0 | 1): void {
  if ((depth === 0 ? window : parent) !== top) return;
  const world = globalThis as unknown as IsolatedWorld;
  const codec = makeCodec();
  const listeners: ((message: ToPage) => void)[] = [];
  const heldObjects = new Map<number, object>();
  let lastHeld = 0;

  function toBase64(bytes: Uint8Array): string {
    let binary = "";
    for (let at = 0; at < bytes.length; at += 8192) {
      binary += Reflect.apply(String.fromCharCode, undefined, bytes.subarray(at, at + 8192));
    }
    return btoa(binary);
  }

  function fromBase64(text: string): Uint8Array<ArrayBuffer> {
    const binary = atob(text);
    const bytes = new Uint8Array(binary.length);
    for (let at = 0; at < bytes.length; at++) bytes[at] = binary.charCodeAt(at);
    return bytes;
  }

  function deliver(message: unknown): void {
    for (const listener of listeners) listener(message as ToPage);
  }

  const line: PageLine = {
    post(message) {
      const encoded = codec.encode(message);
      if (codec.fitsInline(encoded)) world.desktopTransmit(codec.toText(encoded, toBase64));
      else world.desktopTransmit(`#${line.hold(new Blob(codec.toPieces(encoded)))}`);
    },
    listen: (listener) => void listeners.push(listener),
    hold(object) {
      heldObjects.set(++lastHeld, object);
      return lastHeld;
    },
    take(heldId) {
      const object = heldObjects.get(heldId);
      heldObjects.delete(heldId);
      return object;
    },
    receiveText: (text) => deliver(codec.decode(codec.fromText(text, fromBase64))),
    async receiveFile({ files }) {
      for (const file of files ?? []) deliver(codec.decode(codec.fromBytes(new Uint8Array(await file.arrayBuffer()))));
    },
  };
  world.desktopLine = line;
}
