import type { PanoramaTask } from "../../../../shared/conversation/index.ts";
import { IconButton } from "../../../ui-kit/index.ts";
import { worksOf } from "../display-messages.ts";
import { WorkBubble } from "../member-bubble.tsx";
import { hasEnded, type TeamRun } from "../team-run.ts";
import { t } from "../texts.ts";
import { useSteady } from "../use-steady.ts";
import styles from "./overview.module.css";
import { TaskState } from "./task-face.tsx";

interface TaskDetailsProps {
  readonly threadId: string;
  readonly run: TeamRun;
  readonly task: PanoramaTask;
  readonly onClose: () => void;
}

/** Shows what was done for a task, or why there is nothing yet. */
export function TaskDetails({ threadId, run, task, onClose }: TaskDetailsProps) {
  const member = run.members.find(({ profile }) => profile.memberName === task.assignee);
  const work = useSteady(member && worksOf(member, run.tasks).find((one) => one.task === task));
  return (
    <section aria-label={task.title} className={styles.details}>
      <header>
        <h3 title={task.title}>{task.title}</h3>
        <TaskState task={task} />
        <IconButton icon="close" size="sm" label={t.closeWork()} onClick={onClose} />
      </header>
      {member && work ? (
        <WorkBubble
          threadId={threadId}
          carrierId={run.carrierMessageId}
          isRunning={run.status === "running"}
          speaker={member.profile}
          subject={undefined}
          work={work}
        />
      ) : (
        <p>{whyNothing(run, task)}</p>
      )}
    </section>
  );
}

function whyNothing({ tasks }: TeamRun, task: PanoramaTask): string {
  if (task.status === "in_progress") return t.starting();
  const before = tasks.filter(({ taskId, status }) => task.dependsOn.includes(taskId) && status !== "completed");
  const named = before.map(({ title }) => `“${title}”`).join(t.comma());
  if (hasEnded(task)) return named ? t.notStartedAfter({ tasks: named }) : t.notStarted();
  return named ? t.waitsFor({ tasks: named }) : t.waitsForMember({ name: task.assignee ?? "" });
}
