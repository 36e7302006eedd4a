/** Sends a document to a view in chunks. */
import { createHash } from "node:crypto";
import type { BridgePort } from "@quorvel/desktop";
import { MAX_CHUNK_BYTES } from "../../../../pptx-runtime/contract/index.ts";
import { randomToken } from "../random-token.ts";
import { type ResourceStreamOwner, refuse } from "./jobs.ts";

const ACK_TIMEOUT_MS = 10_000;

export class ResourceEgressJob {
  readonly token = randomToken("egress", 32);
  readonly owner: ResourceStreamOwner;
  readonly #port: BridgePort;
  #isClosed = false;
  #awaited: { readonly sequence: number; readonly end: () => void } | undefined;

  constructor(owner: ResourceStreamOwner, port: BridgePort) {
    this.owner = owner;
    this.#port = port;
    port.onMessage(() => this.abort("RESOURCE_EGRESS_PORT_MESSAGE_REJECTED"));
    port.onClose(() => this.abort("RESOURCE_EGRESS_PORT_CLOSED"));
  }

  /** Sends the document. `description` becomes a part of the "ready" record. */
  async stream(bytes: Uint8Array, description: object): Promise<void> {
    const { token } = this;
    const sha256 = createHash("sha256").update(bytes).digest("hex");
    const sizes = { byteLength: bytes.length, maxChunkBytes: MAX_CHUNK_BYTES };
    this.#port.postMessage({ type: "ready", token, sha256, ...sizes, ...description });
    for (let sequence = 0; sequence * MAX_CHUNK_BYTES < bytes.length; sequence++) {
      await this.#sendChunk(sequence, bytes.subarray(sequence * MAX_CHUNK_BYTES, (sequence + 1) * MAX_CHUNK_BYTES));
      if (this.#isClosed) throw new Error("RESOURCE_EGRESS_ABORTED");
    }
    this.#isClosed = true;
    this.#port.postMessage({ type: "complete", token, sha256 });
    this.#port.close();
  }

  /** Handles an acknowledgement. False if it came too early, too late or twice. */
  acknowledge(sequence: number): boolean {
    if (this.#awaited?.sequence !== sequence) return false;
    this.#awaited.end();
    return true;
  }

  abort(code: string): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    this.#awaited?.end();
    refuse(this.#port, code);
  }

  #sendChunk(sequence: number, bytes: Uint8Array): Promise<void> {
    return new Promise((resolve) => {
      const timer = setTimeout(() => this.abort("RESOURCE_EGRESS_ACK_TIMEOUT"), ACK_TIMEOUT_MS).unref();
      const end = () => {
        clearTimeout(timer);
        this.#awaited = undefined;
        resolve();
      };
      this.#awaited = { sequence, end };
      this.#port.postMessage({ type: "chunk", sequence, bytes });
    });
  }
}
