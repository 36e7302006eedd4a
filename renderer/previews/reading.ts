/** Loading files for previews. */
import { useCallback, useEffect, useState } from "react";
import { ApiFailureSchema } from "../../shared/conversation/index.ts";
import { errorCode, errorMessage, MIB } from "../../shared/index.ts";
import { type PreviewHost, usePreviewHost } from "./host.ts";
import { fileUrl, type PreviewSource } from "./source.ts";
import { t } from "./texts.ts";

const BINARY_PREVIEW_MAX_BYTES = 64 * MIB;

export type Loaded<Value> =
  | { readonly status: "loading" }
  | { readonly status: "error"; readonly message: string; readonly code?: string }
  | { readonly status: "ok"; readonly value: Value };

/**
 * Calls `load` whenever it is another function, and aborts the previous call. The last value remains meanwhile, so that
 * the reader keeps their place when the file changes.
 */
export function useLoaded<Value>(load: (signal: AbortSignal) => Promise<Value>): Loaded<Value> {
  const [loaded, setLoaded] = useState<Loaded<Value>>({ status: "loading" });
  useEffect(() => {
    const run = new AbortController();
    const settle = (outcome: Loaded<Value>) => run.signal.aborted || setLoaded(outcome);
    load(run.signal).then(
      (value) => settle({ status: "ok", value }),
      (error) => settle({ status: "error", message: errorMessage(error) || t.loadFailed(), code: errorCode(error) }),
    );
    return () => run.abort();
  }, [load]);
  return loaded;
}

export function usePreviewText(source: PreviewSource): Loaded<string> {
  const { call } = usePreviewHost();
  return useLoaded(
    useCallback(
      async (signal) => {
        const body = { path: source.path, projectPath: source.projectPath };
        return (await call("readText", { body }, { signal })).content;
      },
      [call, source],
    ),
  );
}

export function assertPreviewable(size: number): void {
  if (size > BINARY_PREVIEW_MAX_BYTES) throw new Error(t.tooLarge());
}

/** Reads a file. The backend never sends more than the declared length. */
export async function readPreviewBytes(
  { fetch }: Pick<PreviewHost, "fetch">,
  source: PreviewSource,
  signal: AbortSignal,
): Promise<ArrayBuffer> {
  assertPreviewable(source.size);
  const response = await fetch(fileUrl(source), { signal });
  if (!response.ok) {
    const refusal = ApiFailureSchema.safeParse(await response.json().catch(() => undefined)).data;
    throw new Error(refusal?.error ?? `HTTP ${response.status}`);
  }
  if (Number(response.headers.get("Content-Length")) > BINARY_PREVIEW_MAX_BYTES) {
    await response.body?.cancel();
    throw new Error(t.tooLarge());
  }
  return response.arrayBuffer();
}

/** Reads and converts a file. `convert` must keep its identity. */
export function usePreviewBytes<Value>(
  source: PreviewSource,
  convert: (bytes: ArrayBuffer, signal: AbortSignal) => Value | Promise<Value>,
): Loaded<Value> {
  const host = usePreviewHost();
  return useLoaded(
    useCallback(
      async (signal) => convert(await readPreviewBytes(host, source, signal), signal),
      [host, source, convert],
    ),
  );
}
