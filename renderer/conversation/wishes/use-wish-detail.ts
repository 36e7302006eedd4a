import { useCallback, useEffect, useRef, useState } from "react";
import { errorMessage } from "../../../shared/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";
import { type BoostResult, type StatusResult, withBoost, withStatus } from "./wish-actions.ts";
import { normalizeWish, type WishRecord } from "./wish-record.ts";

interface Detail {
  readonly wish?: WishRecord;
  readonly isLoading: boolean;
  readonly error?: string;
}

/** Loads a wish from the service. */
export function useWishDetail(id: string | undefined) {
  const [detail, setDetail] = useState<Detail>({ isLoading: false });
  const latest = useRef<AbortController>(undefined);

  const load = useCallback(async () => {
    latest.current?.abort();
    const run = new AbortController();
    latest.current = run;
    if (id === undefined) return setDetail({ isLoading: false });
    setDetail(({ wish }) => ({ ...(wish?.id === id && { wish }), isLoading: true }));
    try {
      const wish = normalizeWish(await callBackend("getWish", { params: { id } }, { signal: run.signal }));
      if (!run.signal.aborted) setDetail({ wish, isLoading: false });
    } catch (error) {
      if (run.signal.aborted) return;
      setDetail(({ wish }) => ({
        ...(wish && { wish }),
        isLoading: false,
        error: errorMessage(error) || "Unknown error",
      }));
      throw error;
    }
  }, [id]);

  /** Failures show only in `error`. */
  const refresh = useCallback(() => load().catch(() => {}), [load]);

  useEffect(() => {
    load().catch((error) =>
      reportErrorToast(error, { fallbackTitle: t.detailFailed(), fallbackMessage: t.tryLater() }),
    );
    return () => latest.current?.abort();
  }, [load]);

  const change = (next: (wish: WishRecord) => WishRecord) =>
    setDetail((before) => (before.wish ? { ...before, wish: next(before.wish) } : before));
  return {
    ...detail,
    refresh,
    updateBoostState: (result: BoostResult) => change((wish) => withBoost(wish, result)),
    updateStatusState: (result: StatusResult) => change((wish) => withStatus(wish, result)),
  };
}
