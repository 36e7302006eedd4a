/**
 * The agents that the person has pinned. The backend stores them for all pages. Changes that couldn't be sent yet are
 * kept here, and are later merged with those of other pages.
 */
import { z } from "zod";
import { AsyncMutex, ended } from "../../../../shared/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { storedState } from "../../base/index.ts";

interface Pending {
  /** The ids of newly pinned agents, the latest first. */
  readonly added: readonly string[];
  readonly removed: readonly string[];
}

const idList = z.array(z.string());
export const usePinnedAgents = storedState("quorvel-pinned-agents", idList, []);
const usePending = storedState<Pending>(
  "quorvel-pinned-agents-untold",
  z.object({ added: idList, removed: idList }),
  // An earlier release stored pinned agents in the browser only, so all of them must still be sent.
  { added: usePinnedAgents.getState(), removed: [] },
);
const syncing = new AsyncMutex();

function applied(ids: readonly string[], { added, removed }: Pending): string[] {
  return [...new Set([...added, ...ids])].filter((id) => !removed.includes(id));
}

/**
 * Merges this page's changes with the backend's list. It never throws: changes that can't be sent are kept for the next
 * time.
 */
export function syncPinnedAgents(): Promise<unknown> {
  return ended(
    syncing.run(async () => {
      const told = usePending.getState();
      const { ids } = await callBackend("pinnedAgents");
      const all = applied(ids, told);
      if (told.added.length + told.removed.length > 0) await callBackend("setPinnedAgents", { body: { ids: all } });
      const { added, removed } = usePending.getState();
      const since = {
        added: added.filter((id) => !told.added.includes(id)),
        removed: removed.filter((id) => !told.removed.includes(id)),
      };
      usePending.setState(since, true);
      usePinnedAgents.setState(applied(all, since), true);
    }),
  );
}

export function togglePin(id: string): void {
  const isPinned = usePinnedAgents.getState().includes(id);
  const { added, removed } = usePending.getState();
  const [others, kept] = [added.filter((other) => other !== id), removed.filter((other) => other !== id)];
  const pending = isPinned ? { added: others, removed: [...kept, id] } : { added: [id, ...others], removed: kept };
  usePending.setState(pending, true);
  usePinnedAgents.setState(applied(usePinnedAgents.getState(), pending), true);
  void syncPinnedAgents();
}
