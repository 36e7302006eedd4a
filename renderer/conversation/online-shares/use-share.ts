import { useEffect, useState } from "react";
import { SharePendingError } from "./errors.ts";
import { createShare, finishShareCreation, type ShareRequest, type ShareResult } from "./share-client.ts";
import { makeShareCodes, type ShareCodes } from "./share-codes.ts";

type Outcome = { readonly share: ShareResult; readonly codes: ShareCodes } | { readonly failure: Error };

/** Shares once it is told what, and anew with each retry. What is online already is not shared twice. */
export function useShare(request: ShareRequest | undefined): [outcome: Outcome | undefined, retry: () => void] {
  const [outcome, setOutcome] = useState<Outcome>();
  const [pending, setPending] = useState<SharePendingError>();
  const [attempt, setAttempt] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt shares anew, and knows of the one before it
  useEffect(() => {
    if (!request) return;
    const run = new AbortController();
    const { signal } = run;
    async function share(sought: ShareRequest) {
      const result = pending
        ? await finishShareCreation(pending.created, pending.accountKey, signal)
        : await createShare(sought, signal);
      return { share: result, codes: await makeShareCodes(result, signal) };
    }
    setOutcome(undefined);
    share(request).then(setOutcome, (failure) => {
      if (signal.aborted) return;
      setPending(failure instanceof SharePendingError ? failure : undefined);
      setOutcome({ failure });
    });
    return () => run.abort();
  }, [request, attempt]);
  return [outcome, () => setAttempt(attempt + 1)];
}
