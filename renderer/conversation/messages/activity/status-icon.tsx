import type { TaskStatus } from "../../../../shared/conversation/index.ts";
import { Icon, type IconName, Spinner } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import styles from "./activity.module.css";
import type { RunStatus } from "./tool-calls.ts";

export type WorkStatus = "pending" | "running" | "done" | "failed" | "stopped" | "skipped" | "unknown";

export const RUN_ICONS: Record<RunStatus, WorkStatus> = {
  streaming: "running",
  done: "done",
  interrupted: "stopped",
  failed: "failed",
};

const TASK_ICONS: Record<TaskStatus, WorkStatus> = {
  pending: "pending",
  in_progress: "running",
  completed: "done",
  failed: "failed",
  skipped: "skipped",
  cancelled: "stopped",
  unknown: "unknown",
};

export function taskIcon(status: TaskStatus, run: RunStatus): WorkStatus {
  return status === "in_progress" ? RUN_ICONS[run] : TASK_ICONS[status];
}

const ICONS: Partial<Record<WorkStatus, IconName>> = {
  done: "success",
  failed: "failure",
  skipped: "minus",
  unknown: "help",
};

/** The icon of a status. The rings of "pending" and "stopped" are drawn by the style sheet. */
export function StatusIcon({ status, decorative }: { readonly status: WorkStatus; readonly decorative?: boolean }) {
  const icon = ICONS[status];
  return (
    <span role="img" aria-label={t[status]()} aria-hidden={decorative} className={styles.status} data-status={status}>
      {status === "running" ? <Spinner decorative size={14} /> : icon && <Icon name={icon} />}
    </span>
  );
}
