/** What a search has found in the threads' messages. */
import { create } from "zustand";
import { useOpenThreadId } from "../navigation.ts";

interface Finding {
  /** Empty while nothing is searched for. */
  readonly search: string;
  readonly found: ReadonlySet<string>;
}

export const NO_FINDING: Finding = { search: "", found: new Set() };

export const useFinding = create(() => NO_FINDING);

/** The words, if they were found in the open thread. */
export function useSoughtHere(): string | undefined {
  const threadId = useOpenThreadId() ?? "";
  return useFinding(({ search, found }) => (found.has(threadId) ? search : undefined));
}
