import type { ScheduleOutcome } from "../../../../shared/conversation/index.ts";
import { Icon } from "../../../ui-kit/index.ts";
import type { OccurrenceState } from "../calendar/runs-by-day.ts";
import { OUTCOME_TEXTS } from "../run-state.ts";
import { t } from "../texts.ts";
import styles from "./detail.module.css";

interface Badge {
  readonly label: string;
  /** The colour of the badge's dot. */
  readonly dot: string;
  readonly hasClock?: true;
}

const GREEN = "rgba(173,217,127,1)";
const RED = "#C62828";
const GREY = "#C2C2C2";

function occurrenceStateBadge(state: OccurrenceState): Badge {
  switch (state) {
    case "completed":
      return { label: t.completed(), dot: GREEN };
    case "failed":
      return { label: t.failed(), dot: RED };
    case "skipped":
      return { label: t.skipped(), dot: GREY };
    case "paused":
      return { label: t.paused(), dot: GREY };
    default:
      return { label: t.pending(), dot: GREY, hasClock: true };
  }
}

const DOTS: Readonly<Record<ScheduleOutcome, string>> = {
  running: "var(--ui-accent)",
  completed: GREEN,
  failed: RED,
  interrupted: RED,
  stopped: GREY,
  skipped: GREY,
};

function Shown({ label, dot, hasClock }: Badge) {
  return (
    <span className={styles.badge}>
      {hasClock ? <Icon name="clock" size={12} /> : <i style={{ background: dot }} />}
      {label}
    </span>
  );
}

export function StateBadge({ state }: { readonly state: OccurrenceState }) {
  return <Shown {...occurrenceStateBadge(state)} />;
}

/** The badge for a single run, of which more states are known than of a task. */
export function OutcomeBadge({ outcome }: { readonly outcome: ScheduleOutcome }) {
  return <Shown label={OUTCOME_TEXTS[outcome]()} dot={DOTS[outcome]} />;
}
