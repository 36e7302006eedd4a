/**
 * What a previewed page names on the web. The page may say in an address what it knows, so hosts are asked only for
 * what the person wants; the backend asks those that they have allowed for good.
 */
import type { CallBackend } from "../host.ts";

export interface WebReader {
  text(address: string, signal?: AbortSignal): Promise<string | undefined>;
  dataUrl(address: string, signal?: AbortSignal): Promise<string | undefined>;
  /** The person wants whatever is named until `work` has ended. Later that stays loaded, and nothing joins it. */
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
