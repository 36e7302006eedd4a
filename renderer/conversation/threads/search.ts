/** The results of a search in the threads' messages. */
import { create } from "zustand";
import { useOpenThreadId } from "../base/index.ts";

interface Finding {
  /** The search text. Empty while there is no search. */
  readonly search: string;
  /** The found text with its surroundings, by thread. */
  readonly found: ReadonlyMap<string, string>;
  /** Increases each time that the person asks for the next match in the open thread. */
  readonly step: number;
}

export const NO_FINDING: Finding = { search: "", found: new Map(), step: 0 };

export const useFinding = create(() => NO_FINDING);

export function showNextMatch(): void {
  useFinding.setState(({ step }) => ({ step: step + 1 }));
}

/** The search text, if it was found in the open thread. */
export function useSoughtHere(): string | undefined {
  const threadId = useOpenThreadId() ?? "";
  return useFinding(({ search, found }) => (found.has(threadId) ? search : undefined));
}
