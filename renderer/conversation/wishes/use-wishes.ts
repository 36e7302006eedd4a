import { useCallback, useEffect, useRef, useState } from "react";
import type { WishOrder, WishStatus, WishType } from "../../../shared/conversation/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { t } from "./texts.ts";
import { normalizeWish, type WishRecord } from "./wish-record.ts";

const PAGE_SIZE = 30;

export interface WishFilter {
  readonly isMine: boolean;
  readonly type: WishType | "";
  readonly status: WishStatus | "";
  readonly order: WishOrder;
}

interface ShownWishes {
  readonly wishes: readonly WishRecord[];
  readonly total: number;
  readonly isAdmin: boolean;
  readonly status: "loading" | "ready" | "failed";
}

const NONE: ShownWishes = { wishes: [], total: 0, isAdmin: false, status: "loading" };

/** Loads the wishes page by page. Another filter begins with the first page. */
export function useWishes(filter: WishFilter) {
  const [shown, setShown] = useState<ShownWishes>(NONE);
  const latest = useRef<AbortController>(undefined);

  /** Loads wishes. Returns undefined if something else was requested meanwhile. */
  const ask = useCallback(
    async (offset: number, limit: number): Promise<ShownWishes | undefined> => {
      latest.current?.abort();
      const run = new AbortController();
      latest.current = run;
      const { isMine, type, status, order } = filter;
      const query = { ...(isMine && { mine: "true" as const }), ...(type && { type }), ...(status && { status }) };
      try {
        const answer = await callBackend(
          "listWishes",
          { query: { ...query, order, offset, limit } },
          { signal: run.signal },
        );
        if (run.signal.aborted) return undefined;
        const wishes = answer.wishes.map(normalizeWish);
        return { wishes, total: answer.total, isAdmin: answer.is_admin ?? false, status: "ready" };
      } catch (error) {
        if (run.signal.aborted) return undefined;
        throw error;
      }
    },
    [filter],
  );

  const load = useCallback(
    async (limit: number) => {
      try {
        const page = await ask(0, limit);
        if (page) setShown(page);
      } catch {
        setShown({ ...NONE, status: "failed" });
      }
    },
    [ask],
  );

  async function loadMore() {
    try {
      const page = await ask(shown.wishes.length, PAGE_SIZE);
      if (!page) return;
      // Wishes that have moved down since the last page was loaded appear on both pages.
      const byId = new Map([...shown.wishes, ...page.wishes].map((wish) => [wish.id, wish]));
      setShown({ ...page, wishes: [...byId.values()] });
    } catch (error) {
      reportErrorToast(error, { fallbackTitle: t.listFailed(), fallbackMessage: t.tryLater() });
    }
  }

  function change(id: string, next: (wish: WishRecord) => WishRecord) {
    setShown((before) => ({ ...before, wishes: before.wishes.map((wish) => (wish.id === id ? next(wish) : wish)) }));
  }

  useEffect(() => {
    setShown(NONE);
    void load(PAGE_SIZE);
    return () => latest.current?.abort();
  }, [load]);
  /** Loads as many wishes as are shown, so that nobody loses their place in the list. */
  const reload = () => load(Math.max(PAGE_SIZE, shown.wishes.length));
  return { ...shown, reload, loadMore, change };
}
