import { useEffect, useReducer, useState } from "react";
import type { ProjectEntry } from "../../../../shared/conversation/index.ts";
import { callBackend } from "../../backend-access/index.ts";

const TIMEOUT_MS = 15_000;

interface Listing {
  readonly entries: readonly ProjectEntry[];
  readonly status: "loading" | "loaded" | "error";
}

/** It is read again for each new `revision`. What was listed stays meanwhile, and after a failure. */
export function useProjectFileList(path: string, revision: string): Listing & { readonly reload: () => void } {
  const [listing, setListing] = useState<Listing>({ entries: [], status: "loading" });
  const [reloads, reload] = useReducer((count) => count + 1, 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the last two are reasons to read again
  useEffect(() => {
    const life = new AbortController();
    callBackend("listFiles", { query: { path, maxDepth: 8 } }, { signal: life.signal, timeoutMs: TIMEOUT_MS }).then(
      ({ entries }) => life.signal.aborted || setListing({ entries, status: "loaded" }),
      () => life.signal.aborted || setListing(({ entries }) => ({ entries, status: "error" })),
    );
    return () => life.abort();
  }, [path, revision, reloads]);
  return { ...listing, reload };
}
