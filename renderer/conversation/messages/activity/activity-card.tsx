/** Shows what an agent did before its answer: a line that sums it up, and below it the plan's tasks or the timeline. */
import { useEffect, useState } from "react";
import type { ChatMessage } from "../../../../shared/conversation/index.ts";
import { maxOf } from "../../../../shared/index.ts";
import { taskFoldKey } from "../disclosure.ts";
import { t } from "../texts.ts";
import { WaitingTime } from "../waiting-time.tsx";
import styles from "./activity.module.css";
import { Fold } from "./fold.tsx";
import { RUN_ICONS, StatusIcon, taskIcon } from "./status-icon.tsx";
import { activitySummaryLabel, runStatusOf } from "./summary.ts";
import { buildTaskRows, type TaskRow } from "./task-rows.ts";
import { segmentsOf, timelineOf } from "./timeline.ts";
import { TimelineView, type Turn } from "./timeline-view.tsx";

const TIPS = [t.queueTip, t.backgroundTip];
const TIP_MS = 10_000;

interface ActivityProps {
  readonly message: ChatMessage;
  /** Text from this time on is the answer, and is shown outside the card. */
  readonly answerFrom: number;
}

export function ActivityCard({ message, answerFrom }: ActivityProps) {
  const run = runStatusOf(message);
  // While a tool is at work nothing is said of the model's silence: the tool may take its time, or wait for the person.
  const isModelSilent = run === "streaming" && message.toolEvents?.at(-1)?.type !== "tool_use";
  const heading = (
    <>
      <StatusIcon status={RUN_ICONS[run]} decorative />
      <span className={styles.summary}>
        <span className={styles.label}>{activitySummaryLabel(message)}</span>
        {isModelSilent && <WaitingTime since={liveTime(message) || message.timestamp} />}
      </span>
    </>
  );
  return (
    <Fold foldKey={message.id} forced={run === "streaming"} heading={heading} className={styles.card}>
      <Work message={message} answerFrom={answerFrom} />
    </Fold>
  );
}

function Work({ message, answerFrom }: ActivityProps) {
  const turn: Turn = { messageId: message.id, run: runStatusOf(message), liveAt: liveTime(message) };
  const rows = buildTaskRows(message.extra?.taskProgress?.tasks ?? [], segmentsOf(message));
  const timeline = ({ segment }: TaskRow) => (segment ? timelineOf(segment, answerFrom) : []);
  if (!rows.some(({ kind }) => kind === "task")) return <TimelineView entries={rows.flatMap(timeline)} turn={turn} />;
  return (
    <>
      {rows.map((row) => {
        const entries = timeline(row);
        const status = taskIcon(row.status, turn.run);
        const heading = (
          <>
            <StatusIcon status={status} />
            <span className={styles.label}>{row.title}</span>
          </>
        );
        return (
          <Fold
            key={row.rowKey}
            foldKey={taskFoldKey(message.id, row.rowKey)}
            defaultExpanded={status === "running"}
            heading={heading}
            className={styles.task}
          >
            {entries.length > 0 && <TimelineView flat entries={entries} turn={turn} />}
          </Fold>
        );
      })}
      {turn.run === "streaming" && <TaskTips />}
    </>
  );
}

/** The time of the latest entry, while the message is streaming. */
function liveTime(message: ChatMessage): number | undefined {
  if (!message.isStreaming) return undefined;
  const lists = segmentsOf(message).flatMap((one) => [one.thinkingChunks, one.textChunks, one.toolEvents]);
  const ends = lists.map((list) => list?.at(-1)?.timestamp ?? 0);
  return maxOf(ends, 0);
}

function TaskTips() {
  const [shown, setShown] = useState(0);
  useEffect(() => {
    const timer = setInterval(() => setShown((index) => (index + 1) % TIPS.length), TIP_MS);
    return () => clearInterval(timer);
  }, []);
  return <p className={styles.tip}>{TIPS[shown]?.()}</p>;
}
