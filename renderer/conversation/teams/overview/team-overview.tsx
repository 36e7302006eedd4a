/** Shows the tasks of a team's run in the panel, with their members and states. */
import { useState } from "react";
import type { PanoramaTask } from "../../../../shared/conversation/index.ts";
import { EmptyState, Icon, IconButton, later, Select, Spinner } from "../../../ui-kit/index.ts";
import { useThreadState } from "../../chat/index.ts";
import { type PanelTab, usePanel } from "../../panel/index.ts";
import { formatMoment } from "../../screen-kit/index.ts";
import { useTeamRuns } from "../runtime-store.ts";
import { roundsOf, type TeamRun } from "../team-run.ts";
import { t } from "../texts.ts";
import { countTasks } from "./counts.ts";
import { chooseRun, closeOverview, openOverview, toggleOverview, useChosenRun } from "./opening.ts";
import styles from "./overview.module.css";
import { TaskDetails } from "./task-details.tsx";

const TaskGraph = later(
  async () => (await import("./task-graph-view.tsx")).TaskGraph,
  () => <Spinner size={20} className={styles.loading} />,
);
const TAB_ID = "team-overview";

interface OfThread {
  readonly threadId: string;
}

interface OfRun extends OfThread {
  readonly run: TeamRun;
}

export function useOverviewTab(threadId: string): { readonly tabs: PanelTab[]; readonly activeId: string } {
  const isOpen = usePanel(threadId, ({ hasTeamOverview }) => hasTeamOverview);
  const tab: PanelTab = {
    id: TAB_ID,
    title: t.overview(),
    icon: <Icon name="workflow" />,
    activate: () => openOverview(threadId),
    close: () => closeOverview(threadId),
    content: () => <TeamOverview threadId={threadId} />,
  };
  return { tabs: isOpen ? [tab] : [], activeId: TAB_ID };
}

/** Opens the overview. It is shown only in threads in which a team has worked. */
export function OverviewButton({ threadId }: OfThread) {
  const isShown = usePanel(threadId, ({ rightPanelMode }) => rightPanelMode === "teamOverview");
  const hasRun = Object.keys(useTeamRuns(threadId)).length > 0;
  if (!hasRun) return null;
  return (
    <IconButton icon="workflow" label={t.overview()} aria-pressed={isShown} onClick={() => toggleOverview(threadId)} />
  );
}

function TeamOverview({ threadId }: OfThread) {
  const rounds = roundsOf(useTeamRuns(threadId));
  const chosen = useChosenRun();
  const isLoading = useThreadState(threadId, ({ historyStatus }) => historyStatus === "loading");
  const run = rounds.find(({ runId }) => chosen.threadId === threadId && runId === chosen.runId) ?? rounds[0];
  if (!run) {
    if (isLoading) return <Spinner size={20} className={styles.loading} />;
    return <EmptyState icon="workflow" title={t.noRun()} description={t.noRunHint()} className={styles.empty} />;
  }
  return (
    <div className={styles.overview}>
      <div className={styles.head} data-density="compact">
        {rounds.length > 1 ? (
          <Select
            label={t.round()}
            value={run.runId}
            options={rounds.map(({ runId, prompt, startedAt }) => ({
              value: runId,
              label: `${prompt || t.unnamedRound()} · ${formatMoment(startedAt)}`,
            }))}
            onChange={(runId) => chooseRun(threadId, runId)}
            className={styles.round}
          />
        ) : (
          <h2 title={run.prompt}>{run.prompt || t.unnamedRound()}</h2>
        )}
        <Counts tasks={run.tasks} />
      </div>
      {run.tasks.length > 0 ? (
        <Tasks key={run.runId} threadId={threadId} run={run} />
      ) : (
        <EmptyState icon="workflow" title={t.noTasks()} description={t.noTasksHint()} className={styles.empty} />
      )}
    </div>
  );
}

function Counts({ tasks }: { readonly tasks: readonly PanoramaTask[] }) {
  const { completed, running, waiting, failed } = countTasks(tasks);
  const parts = [
    { status: "completed", count: completed, text: t.countDone },
    { status: "in_progress", count: running, text: t.countRunning },
    { status: "pending", count: waiting, text: t.countWaiting },
    { status: "failed", count: failed, text: t.countFailed },
  ];
  return (
    <p className={styles.counts}>
      {parts.map(
        ({ status, count, text }) =>
          count > 0 && (
            <span key={status} data-status={status}>
              {text({ count })}
            </span>
          ),
      )}
    </p>
  );
}

function Tasks({ threadId, run }: OfRun) {
  const [chosenId, choose] = useState<string>();
  const task = run.tasks.find(({ taskId }) => taskId === chosenId);
  return (
    <>
      <TaskGraph run={run} chosenId={chosenId} onChoose={(id) => choose(id === chosenId ? undefined : id)} />
      {task && <TaskDetails threadId={threadId} run={run} task={task} onClose={() => choose(undefined)} />}
    </>
  );
}
