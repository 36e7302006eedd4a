/** What a search has found in the threads' messages. */
import { create } from "zustand";
import { useOpenThreadId } from "../base/index.ts";

interface Finding {
  /** Empty while nothing is searched for. */
  readonly search: string;
  /** By thread, the words with what stands around them. */
  readonly found: ReadonlyMap<string, string>;
  /** Goes up each time that the next place in the open thread is asked for. */
  readonly step: number;
}

export const NO_FINDING: Finding = { search: "", found: new Map(), step: 0 };

export const useFinding = create(() => NO_FINDING);

export function seekNext(): void {
  useFinding.setState(({ step }) => ({ step: step + 1 }));
}

/** The words, if they were found in the open thread. */
export function useSoughtHere(): string | undefined {
  const threadId = useOpenThreadId() ?? "";
  return useFinding(({ search, found }) => (found.has(threadId) ? search : undefined));
}
