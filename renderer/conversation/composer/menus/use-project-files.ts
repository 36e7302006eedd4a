import { useEffect, useState } from "react";
import type { RouteAnswer } from "../../../../shared/conversation/index.ts";
import { runUnobserved } from "../../../../shared/index.ts";
import { callBackend } from "../../backend-access/index.ts";

type Entries = RouteAnswer<"listFiles">["entries"];

/** Read anew each time a folder is given. A failure only leaves nothing to suggest. */
export function useProjectFiles(path: string | undefined): Entries {
  const [entries, setEntries] = useState<Entries>([]);
  useEffect(() => {
    if (!path) return;
    const life = new AbortController();
    runUnobserved(async () => {
      setEntries((await callBackend("listFiles", { query: { path, maxDepth: 4 } }, { signal: life.signal })).entries);
    });
    return () => life.abort();
  }, [path]);
  return entries;
}
