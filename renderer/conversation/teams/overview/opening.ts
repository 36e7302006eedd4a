/** The overview's place in the panel beside a thread, and which of the thread's runs it shows. */
import { create } from "zustand";
import { changePanel, getPanel, setRightPanelMode } from "../../panel/index.ts";
import { getTeamRuns } from "../runtime-store.ts";
import { roundsOf } from "../team-run.ts";

/** A run that the person has gone back to. It holds in its own thread only. */
interface ChosenRun {
  readonly threadId?: string;
  readonly runId?: string;
}

export const useChosenRun = create<ChosenRun>(() => ({}));

/** Choosing the latest gives the choice up, so that the next one is shown when it begins. */
export function chooseRun(threadId: string, runId: string): void {
  const [latest] = roundsOf(getTeamRuns(threadId));
  useChosenRun.setState(runId === latest?.runId ? {} : { threadId, runId }, true);
}

export function openOverview(threadId: string, runId?: string): void {
  if (runId) chooseRun(threadId, runId);
  changePanel(threadId, { hasTeamOverview: true });
  setRightPanelMode(threadId, "teamOverview", { userInitiated: true });
}

export function closeOverview(threadId: string): void {
  changePanel(threadId, { hasTeamOverview: false });
}

export function toggleOverview(threadId: string): void {
  if (getPanel(threadId).rightPanelMode === "teamOverview") setRightPanelMode(threadId, "status");
  else openOverview(threadId);
}
