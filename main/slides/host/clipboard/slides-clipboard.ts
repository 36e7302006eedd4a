/**
 * Keeps copied slides and elements in the API service. The system clipboard only shows whether they are still what was
 * copied last.
 */
import { createHmac, randomBytes, timingSafeEqual } from "node:crypto";
import type { Clipboard } from "@quorvel/desktop";
import { ended, MIB } from "../../../../shared/index.ts";

type CopyKind = "slide" | "elements";

const PREFIX = "quorvel-pptx-clipboard:v1";
const MAX_MARKER_BYTES = 256;

/**
 * Marks the system clipboard while this process has the copied content. Other processes can neither create nor verify
 * the marker.
 */
class PptxClipboardMarker {
  readonly #key = randomBytes(32);

  create(kind: CopyKind): Uint8Array {
    return this.#signed(kind, randomBytes(16).toString("base64url"));
  }

  verify(bytes: Uint8Array, expectedKind: CopyKind): boolean {
    if (bytes.length > MAX_MARKER_BYTES) return false;
    const [, , , nonce = ""] = Buffer.from(bytes).toString().split(":");
    const expected = this.#signed(expectedKind, nonce);
    return expected.length === bytes.length && timingSafeEqual(expected, bytes);
  }

  #signed(kind: CopyKind, nonce: string): Buffer {
    const message = `${PREFIX}:${kind}:${nonce}`;
    return Buffer.from(`${message}:${createHmac("sha256", this.#key).update(message).digest("base64url")}`);
  }
}

type ClipboardContent =
  | { readonly kind: "slide" | "internal" | "none" }
  | { readonly kind: "image"; readonly png: Uint8Array }
  | { readonly kind: "text"; readonly text: string };

type SystemClipboard = Pick<Clipboard, "read" | "write">;

const MAX_IMAGE_BYTES = 64 * MIB;
const MAX_TEXT_BYTES = MIB;

const formatOf = (kind: CopyKind) => `application/x-quorvel-slides-${kind}`;

export class SlidesClipboard {
  readonly #system: SystemClipboard;
  readonly #marker = new PptxClipboardMarker();
  #pendingWrite: Promise<unknown> = Promise.resolve();

  constructor(system: SystemClipboard) {
    this.#system = system;
  }

  /**
   * Writes the marker. A copy doesn't wait for the system clipboard, nor does it fail with it: the next paste then uses
   * the content of other programs.
   */
  mark(kind: CopyKind): void {
    const write = () => this.#system.write({ [formatOf(kind)]: this.#marker.create(kind) });
    this.#pendingWrite = ended(this.#pendingWrite.then(write));
  }

  async content(): Promise<ClipboardContent> {
    await this.#pendingWrite;
    if (await this.#isMarked("slide")) return { kind: "slide" };
    if (await this.#isMarked("elements")) return { kind: "internal" };

    const png = (await this.#holdsTable()) ? new Uint8Array() : await this.#read("image/png");
    if (png.length > MAX_IMAGE_BYTES) throw new Error("Clipboard image exceeds the 64 MiB limit");
    if (png.length > 0) return { kind: "image", png };

    const bytes = await this.#read("text/plain");
    if (bytes.length > MAX_TEXT_BYTES) throw new Error("Clipboard text exceeds the 1 MiB limit");
    const text = new TextDecoder().decode(bytes);
    return text.trim() ? { kind: "text", text } : { kind: "none" };
  }

  async #isMarked(kind: CopyKind): Promise<boolean> {
    return this.#marker.verify(await this.#read(formatOf(kind)), kind);
  }

  /**
   * Whether the clipboard contains a table. Spreadsheets also add a picture of the copied cells, but its content
   * couldn't be edited.
   */
  async #holdsTable(): Promise<boolean> {
    return /<table[\s>]/i.test(new TextDecoder().decode(await this.#read("text/html")));
  }

  /** Reads a format. Empty if it is absent or can't be read. */
  async #read(format: string): Promise<Uint8Array> {
    return (await this.#system.read(format).catch(() => undefined)) ?? new Uint8Array();
  }
}
