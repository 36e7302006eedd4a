import { useEffect, useState } from "react";
import type { Space } from "../../../shared/conversation/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { t } from "./texts.ts";

interface SpaceList {
  readonly spaces: readonly Space[];
  readonly loading: boolean;
  readonly error: string | null;
  readonly loaded: boolean;
}

/** Loads the list each time that it is enabled, or `reload` is called. */
export function useSpaces(enabled: boolean): SpaceList & { readonly reload: () => void } {
  const [list, setList] = useState<SpaceList>({ spaces: [], loading: false, error: null, loaded: false });
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt loads it anew
  useEffect(() => {
    if (!enabled) {
      setList((before) => ({ ...before, loading: false, loaded: false }));
      return;
    }
    const request = new AbortController();
    const end = (outcome: Pick<SpaceList, "spaces" | "error">) =>
      request.signal.aborted || setList({ ...outcome, loading: false, loaded: true });
    setList((before) => ({ ...before, loading: true, error: null }));
    callBackend("spaces", {}, { signal: request.signal }).then(
      ({ spaces }) => end({ spaces: Array.isArray(spaces) ? spaces : [], error: null }),
      () => end({ spaces: [], error: t.spacesFailed() }),
    );
    return () => request.abort();
  }, [enabled, attempt]);
  return { ...list, reload: () => setAttempt((count) => count + 1) };
}
