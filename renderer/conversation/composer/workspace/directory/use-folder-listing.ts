import { useCallback, useEffect, useRef, useState } from "react";
import type { FolderListing } from "../../../../../shared/conversation/index.ts";
import { callBackend } from "../../../backend-access/index.ts";
import { reportErrorToast } from "../../../notices/index.ts";
import { t } from "./texts.ts";

/** Stands for the level above the drives. */
export const MY_COMPUTER = "__my_computer__";

interface Shown {
  readonly listing?: FolderListing;
  /** The drives are shown, not the folder that was listed last. */
  readonly isAtDrives: boolean;
  readonly hasFallenBack: boolean;
}

/** Begins at the given folder; where that is gone, at the person's home. */
export function useFolderListing(startPath: string | undefined) {
  const [shown, setShown] = useState<Shown>({ isAtDrives: false, hasFallenBack: false });
  const latest = useRef<AbortController>(undefined);

  const list = useCallback(async (path: string, hasFallenBack = false) => {
    latest.current?.abort();
    const run = new AbortController();
    latest.current = run;
    const listing = await callBackend("listFolders", { query: path ? { path } : {} }, { signal: run.signal });
    if (!run.signal.aborted) setShown({ listing, isAtDrives: false, hasFallenBack });
  }, []);

  const reportFailure = useCallback((error: unknown) => {
    if (!latest.current?.signal.aborted) reportErrorToast(error, { fallbackTitle: t.failed() });
  }, []);

  /** What can't be listed leaves the person where they are. */
  function open(path: string) {
    if (path === MY_COMPUTER) setShown((before) => ({ ...before, isAtDrives: true }));
    else void list(path).catch(reportFailure);
  }

  useEffect(() => {
    list(startPath ?? "")
      .catch((error) => (startPath && !latest.current?.signal.aborted ? list("", true) : Promise.reject(error)))
      .catch(reportFailure);
    return () => latest.current?.abort();
  }, [startPath, list, reportFailure]);
  return { ...shown, open };
}
