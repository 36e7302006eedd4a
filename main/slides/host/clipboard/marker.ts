import { createHmac, randomBytes, timingSafeEqual } from "node:crypto";

export type CopyKind = "slide" | "elements";

const PREFIX = "quorvel-pptx-clipboard:v1";
const MAX_MARKER_BYTES = 256;

/** What stands on the system clipboard for a copy that this process holds. No other process can make or check one. */
export class PptxClipboardMarker {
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
