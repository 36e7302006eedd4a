/**
 * Remembers whose work is open below a team's reply. It is kept outside the rows, since those are unmounted when they
 * scroll out of sight.
 */
import { create } from "zustand";
import { suppressFollowing } from "../messages/index.ts";

/** Stands for the group chat in place of a member's name, which is never empty. */
export const GROUP_CHAT = "";

const usePickedByRun = create<Readonly<Record<string, string | undefined>>>(() => ({}));

/** The member whose work is open. Picking the same one again closes it. */
export function usePicked(runId: string): readonly [picked: string | undefined, pick: (next: string) => void] {
  const picked = usePickedByRun((byRun) => byRun[runId]);
  function pick(next: string) {
    suppressFollowing();
    usePickedByRun.setState({ [runId]: next === picked ? undefined : next });
  }
  return [picked, pick];
}
