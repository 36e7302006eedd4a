import { useEffect, useMemo, useState } from "react";
import { toast } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { NO_FINDING, useFinding, useThreadList } from "../threads/index.ts";
import { useSidebar } from "./sidebar-state.ts";
import { t } from "./texts.ts";
import { groupThreads, type ThreadGroup } from "./thread-groups.ts";

const TYPING_PAUSE_MS = 150;
const CLOCK_MS = 60_000;

/**
 * Searches the messages. The last result stays until the next one has arrived, so that the list doesn't flicker with
 * each key.
 */
function useMessageSearch(search: string) {
  const finding = useFinding();
  useEffect(() => {
    if (!search) return useFinding.setState(NO_FINDING);
    const run = new AbortController();
    const timer = setTimeout(async () => {
      const answer = await callBackend("listThreads", { query: { search } }, { signal: run.signal }).catch(() => {});
      if (run.signal.aborted) return;
      if (!answer) toast(t.searchFailed(), { tone: "warning" });
      useFinding.setState({
        search,
        found: new Map(answer?.saying?.map(({ threadId, passage }) => [threadId, passage])),
      });
    }, TYPING_PAUSE_MS);
    return () => {
      clearTimeout(timer);
      run.abort();
    };
  }, [search]);
  return { found: finding.found, isSearching: search !== finding.search };
}

const midnight = () => new Date().setHours(0, 0, 0, 0);

/** Today's date. It changes at midnight, even if the computer was asleep then. */
function useToday(): number {
  const [today, setToday] = useState(midnight);
  useEffect(() => {
    const timer = setInterval(() => setToday(midnight), CLOCK_MS);
    return () => clearInterval(timer);
  }, []);
  return today;
}

export function useThreadGroups(): { readonly groups: readonly ThreadGroup[]; readonly isSearching: boolean } {
  const threads = useThreadList((list) => list.threads);
  const query = useSidebar((sidebar) => sidebar.query.trim());
  const filter = useSidebar((sidebar) => sidebar.filter);
  const { found, isSearching } = useMessageSearch(query);
  const today = useToday();
  const groups = useMemo(
    () => groupThreads(threads.values(), { filter, query, found }, new Date(today)),
    [threads, filter, query, found, today],
  );
  return { groups, isSearching };
}
