/** Uploads large data, such as the pages of an export. Each chunk is sent after the previous one was acknowledged. */
import {
  type IngressAnswer,
  type IngressRequest,
  MAX_CHUNK_BYTES,
  MAX_RESOURCE_BYTES,
  type ResourceIngressHandle,
  type ResourceStreamManifest,
  SLIDES_CHANNELS,
} from "../../../pptx-runtime/contract/index.ts";
import { clamp, isRecord, MIB, withDeadline } from "../../../shared/index.ts";
import { getRuntimeBootstrap } from "../link/bootstrap.ts";
import { invokeInternalBridge, notifyHost } from "../link/internal-calls.ts";
import type { Bridge } from "../link/state.ts";
import { openPort, PORT_TIMEOUT_MS, PortReader, sha256Of } from "./port-reader.ts";

type Answer<Type> = Extract<IngressAnswer, { type: Type }>;

export async function openResourceIngress(
  bridge: Bridge,
  manifest: ResourceStreamManifest,
): Promise<ResourceIngressHandle> {
  await getRuntimeBootstrap(bridge);
  const port = openPort(bridge, SLIDES_CHANNELS.resourceIngress, "openIngressPort", manifest);
  const reader = new PortReader(port, "RESOURCE_STREAM");
  const exchange = <Type extends IngressAnswer["type"]>(request: IngressRequest, answer: Type) => {
    port.postMessage(request);
    return waitFor(reader, answer);
  };

  const { token, maxChunkBytes } = await waitFor(reader, "ready").catch((error) => {
    port.close();
    throw error;
  });
  const chunkBytes = clamp(maxChunkBytes, MIB / 2, MAX_CHUNK_BYTES);
  let nextIndex = 0;
  let isClosed = false;

  const assertOpen = () => {
    if (isClosed) throw new Error("The resource stream is already closed");
    if (reader.failure) throw reader.failure;
  };
  const close = () => {
    isClosed = true;
    port.close();
  };

  return {
    token,
    async writeResource(index, given) {
      assertOpen();
      const bytes = bytesOf(given);
      if (index !== nextIndex || bytes.length === 0 || bytes.length > MAX_RESOURCE_BYTES) {
        throw new TypeError("Resource index or byte length is invalid");
      }
      // This is computed while the bytes are sent.
      const digest = sha256Of(bytes);
      await exchange({ type: "resource-start", index, byteLength: bytes.length }, "resource-ready");
      for (let sequence = 0; sequence * chunkBytes < bytes.length; sequence++) {
        const chunk = bytes.subarray(sequence * chunkBytes, (sequence + 1) * chunkBytes);
        await exchange({ type: "chunk", index, sequence, bytes: chunk }, "ack");
      }
      await exchange({ type: "resource-end", index, sha256: await digest }, "resource-complete");
      nextIndex += 1;
    },
    async complete() {
      assertOpen();
      if (nextIndex !== manifest.resourceCount) throw new Error("Not all declared resources were uploaded");
      const { hashes } = await exchange({ type: "complete" }, "complete");
      const receipt = await invokeInternalBridge(bridge, "commitIngress", { token, hashes: [...hashes] });
      if (receipt.token !== token) {
        notifyHost(bridge, "abortIngress", { token });
        throw new Error("The resource stream commit receipt is invalid");
      }
      close();
      return { token, hashes };
    },
    abort() {
      if (isClosed) return;
      notifyHost(bridge, "abortIngress", { token });
      close();
    },
  };
}

/** Copies bytes. Empty for any other value. */
export function bytesOf(value: unknown): Uint8Array<ArrayBuffer> {
  if (value instanceof ArrayBuffer) return new Uint8Array(value.slice(0));
  return new Uint8Array(value instanceof Uint8Array ? value : []);
}

async function waitFor<Type extends IngressAnswer["type"]>(reader: PortReader, type: Type): Promise<Answer<Type>> {
  const record = await withDeadline(reader.next(), PORT_TIMEOUT_MS, () => {
    throw new Error(`Resource stream timed out waiting for ${type}`);
  });
  const isAwaited = (value: unknown): value is Answer<Type> => isRecord(value) && value.type === type;
  if (isAwaited(record)) return record;
  throw new Error("RESOURCE_STREAM_MESSAGE_INVALID");
}
