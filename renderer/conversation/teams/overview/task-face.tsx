import type { PanoramaTask, TeamTaskStatus } from "../../../../shared/conversation/index.ts";
import { AgentAvatar } from "../../agents/index.ts";
import { formatDuration, StatusIcon, type WorkStatus } from "../../messages/index.ts";
import type { TeamRun } from "../team-run.ts";
import { t } from "../texts.ts";
import { useFaceOf } from "../use-face-of.ts";
import styles from "./overview.module.css";

const ICONS: Record<TeamTaskStatus, WorkStatus> = {
  pending: "pending",
  planning: "pending",
  blocked: "pending",
  in_progress: "running",
  in_review: "running",
  completed: "done",
  failed: "failed",
  cancelled: "stopped",
};

export function TaskState({ task: { status, durationMs } }: { readonly task: PanoramaTask }) {
  return (
    <span className={styles.state} data-status={status}>
      <StatusIcon status={ICONS[status]} decorative />
      {status === "completed" && durationMs ? formatDuration(durationMs) : t[status]()}
    </span>
  );
}

interface TaskFaceProps {
  readonly run: TeamRun;
  readonly task: PanoramaTask;
  readonly isChosen: boolean;
  readonly onChoose: (taskId: string) => void;
}

/** A task with its member and its state. */
export function TaskFace({ run, task, isChosen, onChoose }: TaskFaceProps) {
  const faceOf = useFaceOf();
  const member = run.members.find(({ profile }) => profile.memberName === task.assignee);
  return (
    <button
      type="button"
      className={styles.task}
      data-status={task.status}
      aria-pressed={isChosen}
      title={task.title}
      onClick={() => onChoose(task.taskId)}
    >
      <span className={styles.title}>{task.title}</span>
      <span className={styles.who}>
        {member && <AgentAvatar agent={faceOf(member.profile)} size={16} />}
        <span className={styles.assignee}>{member?.profile.displayName ?? task.assignee}</span>
        <TaskState task={task} />
      </span>
    </button>
  );
}
