/** The messages that the person has picked for sharing. They can pick from only one thread at a time. */
import { create } from "zustand";

interface ShareSelection {
  readonly threadId?: string | undefined;
  /** The ids of the picked messages. */
  readonly selectedGroupIds: ReadonlySet<string>;
  /** The person has picked the whole thread, of which some messages may not be loaded yet. */
  readonly isWholeWanted: boolean;
}

const NOTHING: ShareSelection = { selectedGroupIds: new Set(), isWholeWanted: false };

export const useShareSelection = create<ShareSelection>(() => NOTHING);

export function startSharing(threadId: string, picked: readonly string[] | "all" = []): void {
  const isWholeWanted = picked === "all";
  useShareSelection.setState({ threadId, selectedGroupIds: new Set(isWholeWanted ? [] : picked), isWholeWanted });
}

export function stopSharing(): void {
  useShareSelection.setState({ threadId: undefined, ...NOTHING });
}

export function pickGroups(ids: readonly string[], checked: boolean): void {
  useShareSelection.setState(({ selectedGroupIds }) => {
    const picked = new Set(selectedGroupIds);
    for (const id of ids) checked ? picked.add(id) : picked.delete(id);
    return { selectedGroupIds: picked, isWholeWanted: false };
  });
}

export function useIsSharing(threadId: string): boolean {
  return useShareSelection((state) => state.threadId === threadId);
}
