import { useEffect, useState } from "react";
import { BackendError, callBackend } from "../../backend-access/index.ts";
import type { GeneratedFileEntry } from "../generated-files.ts";

const RETRY_PAUSE_MS = 1500;
const MAX_RETRIES = 3;

export type FileMeta =
  | { readonly status: "checking" | "missing" | "error" }
  | { readonly status: "exists"; readonly generatedAt: number; readonly size: number };

/** Asked again when the file is delivered again, and a few times of a backend that doesn't answer. */
export function useFileMeta({ path, fallbackGeneratedAt }: GeneratedFileEntry): FileMeta {
  const [meta, setMeta] = useState<FileMeta>({ status: "checking" });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new delivery is a reason to ask again
  useEffect(() => {
    const life = new AbortController();
    let timer: ReturnType<typeof setTimeout> | undefined;
    async function load(retriesLeft: number) {
      try {
        setMeta({ status: "exists", ...(await callBackend("fileMeta", { body: { path } }, { signal: life.signal })) });
      } catch (error) {
        if (life.signal.aborted) return;
        const status = error instanceof BackendError ? error.status : 0;
        if (retriesLeft > 0 && (status === 0 || status >= 500))
          timer = setTimeout(load, RETRY_PAUSE_MS, retriesLeft - 1);
        else setMeta({ status: status === 404 ? "missing" : "error" });
      }
    }
    void load(MAX_RETRIES);
    return () => {
      life.abort();
      clearTimeout(timer);
    };
  }, [path, fallbackGeneratedAt]);
  return meta;
}
