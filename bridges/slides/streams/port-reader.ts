/** Reads the records of a resource port one by one. The message of an error is its code. */
import type { BridgePort } from "@quorvel/desktop";
import type { InternalMethod, InternalRequest } from "../../../pptx-runtime/contract/index.ts";
import { deferred, isRecord } from "../../../shared/index.ts";
import type { Bridge } from "../link/state.ts";

export const PORT_TIMEOUT_MS = 60_000;

export class PortReader {
  readonly port: BridgePort;
  /** The reason why there won't be any more records. */
  failure: Error | undefined;
  readonly #unread: unknown[] = [];
  #arrival = deferred();

  /** `family` is the beginning of the error codes that are created here. */
  constructor(port: BridgePort, family: "RESOURCE_STREAM" | "RESOURCE_EGRESS") {
    this.port = port;
    const fail = (code: unknown) => {
      this.failure ??= new Error(typeof code === "string" ? code : `${family}_FAILED`);
      this.#arrival.resolve();
    };
    port.onMessage((record) => {
      if (isRecord(record) && record.type === "error") return fail(record.code);
      this.#unread.push(record);
      this.#arrival.resolve();
    });
    port.onClose(() => fail(`${family}_PORT_CLOSED`));
  }

  async next(): Promise<unknown> {
    while (this.#unread.length === 0) {
      if (this.failure) throw this.failure;
      this.#arrival = deferred();
      await this.#arrival.promise;
    }
    return this.#unread.shift();
  }
}

export function openPort<Method extends InternalMethod<"message-port">>(
  { line, stamp }: Bridge,
  channel: string,
  method: Method,
  request: InternalRequest<Method>,
): BridgePort {
  return line.host.openPort(channel, { ...stamp, method, request });
}

export async function sha256Of(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", bytes));
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, "0")).join("");
}
