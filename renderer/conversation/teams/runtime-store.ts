/** The team runs of all threads that the page follows. Unchanged parts of a run stay the same objects. */
import { create } from "zustand";
import type { ChatMessage } from "../../../shared/conversation/index.ts";
import { onThreadStatesShown } from "../chat/index.ts";
import { shareStructure } from "./share-structure.ts";
import { type TeamRun, type TeamRuns, teamRunsOf } from "./team-run.ts";

const NO_RUNS: TeamRuns = {};

const useRunsByThread = create<Readonly<Record<string, TeamRuns>>>(() => ({}));

export function useTeamRuns(threadId: string): TeamRuns {
  return useRunsByThread((byThread) => byThread[threadId] ?? NO_RUNS);
}

export function getTeamRuns(threadId: string): TeamRuns {
  return useRunsByThread.getState()[threadId] ?? NO_RUNS;
}

export function useTeamRun(threadId: string, runId: string | undefined): TeamRun | undefined {
  return useRunsByThread((byThread) => (runId === undefined ? undefined : byThread[threadId]?.[runId]));
}

/** Updates a thread's runs from its messages, which contain everything that the page knows about them. */
function syncTeamRunsToRuntime(threadId: string, messages: readonly ChatMessage[]): void {
  const before = getTeamRuns(threadId);
  const runs = shareStructure(before, teamRunsOf(messages));
  if (runs !== before) useRunsByThread.setState({ [threadId]: runs });
}

/** Keeps the team runs up to date while someone is signed in. */
export function followTeamRuns(): () => void {
  return onThreadStatesShown((shown, before) => {
    for (const threadId of new Set([...shown.keys(), ...before.keys()])) {
      const messages = shown.get(threadId)?.messages;
      if (messages !== before.get(threadId)?.messages) syncTeamRunsToRuntime(threadId, messages ?? []);
    }
  });
}
