import { Link } from "react-router";
import { mentionedAgent, type ScheduleRun, usualAgent } from "../../../../shared/conversation/index.ts";
import { Button, Dialog } from "../../../ui-kit/index.ts";
import { useAgents } from "../../agents/index.ts";
import { threadPath } from "../../base/index.ts";
import { useThread } from "../../threads/index.ts";
import { nextText } from "../cards/card-grid.tsx";
import { momentText } from "../moment-text.ts";
import { RunLink } from "../run-link.tsx";
import page from "../schedule.module.css";
import { useScheduleRuns } from "../schedule-list.ts";
import type { ScheduleTask } from "../task-view.ts";
import { t } from "../texts.ts";
import styles from "./detail.module.css";
import { OutcomeBadge } from "./state-badge.tsx";

const SHOWN_RUNS = 20;

/** Makes an element reachable by keyboard only if it has something to scroll. */
function scrollByKeyboard(element: HTMLElement | null): void {
  if (element && element.scrollHeight > element.clientHeight) element.tabIndex = 0;
}

interface TaskDetailProps {
  readonly task: ScheduleTask;
  readonly isTriggering: boolean;
  readonly onRun: () => void;
  readonly onEdit: () => void;
  readonly onDelete: () => void;
  readonly onClose: () => void;
}

export function TaskDetail({ task, isTriggering, onRun, onEdit, onDelete, onClose }: TaskDetailProps) {
  const isOnce = task.trigger.type === "once";
  const footer = (
    <>
      <Button onClick={onEdit}>{t.edit()}</Button>
      <Button variant="primary" loading={isTriggering} onClick={onRun}>
        {t.runNow()}
      </Button>
      {task.source === "dynamic" && (
        <Button variant="ghost" className={styles.aside} onClick={onDelete}>
          {t.delete()}
        </Button>
      )}
    </>
  );
  return (
    <Dialog title={task.taskName} width={560} closesOnBackdrop footer={footer} onClose={onClose}>
      <dl className={styles.facts}>
        <dt>{t.when()}</dt>
        <dd>{isOnce ? `${task.effectiveTime}，${task.frequency}` : task.frequency}</dd>
        <dt>{t.next()}</dt>
        <dd>{nextText(task)}</dd>
        {!isOnce && (
          <>
            <dt>{t.validity()}</dt>
            <dd>{task.effectiveTime}</dd>
          </>
        )}
        <dt>{t.resultsIn()}</dt>
        <dd>
          <Delivery task={task} />
        </dd>
        <dt>{t.answeredBy()}</dt>
        <dd>
          <Answerer task={task} />
        </dd>
        <dt>{t.prompt()}</dt>
        <dd ref={scrollByKeyboard} className={styles.prompt}>
          {task.prompt}
        </dd>
      </dl>
      <LatestRuns taskId={task.taskId} />
    </Dialog>
  );
}

function Delivery({ task: { deliveryThreadId, triggerState, sessionName } }: { readonly task: ScheduleTask }) {
  if (triggerState === "thread-deleted") return t.threadGone();
  return deliveryThreadId ? (
    <Link className={page.link} to={threadPath(deliveryThreadId)}>
      {sessionName}
    </Link>
  ) : (
    t.ownThread()
  );
}

/** Shows who will answer as things are now. An expert that the prompt mentions may have been deleted. */
function Answerer({ task: { deliveryThreadId, prompt } }: { readonly task: ScheduleTask }) {
  const agents = useAgents();
  const usual = usualAgent(agents, useThread(deliveryThreadId));
  return (mentionedAgent(agents, prompt, usual) ?? usual)?.displayName;
}

function LatestRuns({ taskId }: { readonly taskId: string }) {
  const { runs, hasFailed } = useScheduleRuns({ taskId, limit: SHOWN_RUNS });
  return (
    <section aria-label={t.latestRuns()} className={styles.runs}>
      <h3>{t.latestRuns()}</h3>
      {runs && runs.length > 0 ? (
        <ul>
          {runs.map((run) => (
            <li key={run.id}>
              <time dateTime={new Date(run.startedAt).toISOString()}>{momentText(run.startedAt)}</time>
              <OutcomeBadge outcome={run.outcome} />
              <RunPlace run={run} />
            </li>
          ))}
        </ul>
      ) : (
        <p>{hasFailed ? t.runsFailed() : runs && t.neverRan()}</p>
      )}
    </section>
  );
}

/** Links to the result of a run, or says why there is none. */
function RunPlace({ run: { id, threadId, reason } }: { readonly run: ScheduleRun }) {
  const thread = useThread(threadId);
  if (reason) return <span className={styles.reason}>{reason}</span>;
  return thread && thread.deletedAt === undefined ? <RunLink runId={id} threadId={thread.id} /> : null;
}
