/** Whose work is open under a team's reply. A reply that scrolls out of sight is taken down, so this is kept outside it. */
import { create } from "zustand";
import { suppressFollowing } from "../messages/index.ts";

/** Stands in the place of a member's name, which is never empty. */
export const GROUP_CHAT = "";

const usePickedByRun = create<Readonly<Record<string, string | undefined>>>(() => ({}));

/** Picking what is open closes it. */
export function usePicked(runId: string): readonly [picked: string | undefined, pick: (next: string) => void] {
  const picked = usePickedByRun((byRun) => byRun[runId]);
  function pick(next: string) {
    suppressFollowing();
    usePickedByRun.setState({ [runId]: next === picked ? undefined : next });
  }
  return [picked, pick];
}
