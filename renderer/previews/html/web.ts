/**
 * Files from the web that a previewed page refers to. An address could reveal data of the page, so files are only
 * requested if the person wants them. For hosts that they have allowed permanently, the backend does that without
 * asking.
 */
import type { CallBackend } from "../host.ts";

export interface WebReader {
  text(address: string, signal?: AbortSignal): Promise<string | undefined>;
  dataUrl(address: string, signal?: AbortSignal): Promise<string | undefined>;
  /**
   * Allows all requests until `work` has ended. The loaded files remain available afterwards, but no others are
   * requested.
   */
  whileWanted<Result>(work: () => Promise<Result>): Promise<Result>;
}

export function webReader(call: CallBackend): WebReader {
  const wanted = new Set<string>();
  let wantsAll = false;

  async function read(address: string, signal?: AbortSignal) {
    if (wantsAll) wanted.add(address);
    const body = { address, ...(wanted.has(address) && { consent: "file" as const }) };
    const file = await call("readWebFile", { body }, { signal }).catch(() => undefined);
    return file?.state === "here" ? file : undefined;
  }

  return {
    async text(address, signal) {
      const file = await read(address, signal);
      return file && new TextDecoder().decode(Uint8Array.from(atob(file.contentBase64), (one) => one.charCodeAt(0)));
    },
    async dataUrl(address, signal) {
      const file = await read(address, signal);
      return file && `data:${file.mediaType};base64,${file.contentBase64}`;
    },
    async whileWanted(work) {
      wantsAll = true;
      try {
        return await work();
      } finally {
        wantsAll = false;
      }
    },
  };
}
