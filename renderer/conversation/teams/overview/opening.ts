/** Opens and closes the overview in the panel beside a thread, and holds which of the thread's runs it shows. */
import { create } from "zustand";
import { changePanel, getPanel, setRightPanelMode } from "../../panel/index.ts";
import { getTeamRuns } from "../runtime-store.ts";
import { roundsOf } from "../team-run.ts";

/** An earlier run that the person has chosen. The choice applies only to its thread. */
interface ChosenRun {
  readonly threadId?: string;
  readonly runId?: string;
}

export const useChosenRun = create<ChosenRun>(() => ({}));

/**
 * Chooses the run to show. Choosing the latest one removes the choice, so that the next run is shown when it begins.
 */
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
