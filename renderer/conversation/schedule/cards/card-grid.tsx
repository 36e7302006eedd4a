import { type SyntheticEvent, useMemo } from "react";
import { Button, type IconName, Popover, Switch, ThreadTaskIcon } from "../../../ui-kit/index.ts";
import { TASK_TYPES } from "../../composer/index.ts";
import { Card, CardGrid } from "../../screen-kit/index.ts";
import { OutcomeBadge } from "../detail/state-badge.tsx";
import { momentText } from "../moment-text.ts";
import { RunLink } from "../run-link.tsx";
import { getTaskEditability, nextRunOf, type ScheduleTask, sortedByNextRun } from "../task-view.ts";
import { t } from "../texts.ts";
import styles from "./cards.module.css";

const keepToItself = (event: SyntheticEvent) => event.stopPropagation();

interface CardActions {
  readonly onSelect: (task: ScheduleTask) => void;
  readonly onRun: (task: ScheduleTask) => void;
  readonly onEdit: (task: ScheduleTask) => void;
  readonly onEditInConversation: (task: ScheduleTask) => void;
  readonly onToggle: (task: ScheduleTask) => void;
  readonly onDelete: (task: ScheduleTask) => void;
}

interface ScheduleCardGridProps extends CardActions {
  readonly tasks: readonly ScheduleTask[];
  /** The ids of tasks that are being switched on or off. */
  readonly togglingIds: ReadonlySet<string>;
  /** The ids of tasks that are being started by hand. */
  readonly triggeringIds: ReadonlySet<string>;
}

export function ScheduleCardGrid({ tasks, togglingIds, triggeringIds, ...actions }: ScheduleCardGridProps) {
  const ordered = useMemo(() => sortedByNextRun(tasks), [tasks]);
  return (
    <CardGrid label={t.title()} isWide>
      {ordered.map((task) => (
        <ScheduleCard
          key={task.taskId}
          task={task}
          isToggling={togglingIds.has(task.taskId)}
          isTriggering={triggeringIds.has(task.taskId)}
          {...actions}
        />
      ))}
    </CardGrid>
  );
}

const TRIGGER_ICONS = { once: "clock", interval: "repeat", cron: "calendar" } as const satisfies Record<
  string,
  IconName
>;

interface ScheduleCardProps extends CardActions {
  readonly task: ScheduleTask;
  readonly isToggling: boolean;
  readonly isTriggering: boolean;
}

/** The card of a task. A click anywhere but on its controls opens the task's details. */
function ScheduleCard({ task, isToggling, isTriggering, ...actions }: ScheduleCardProps) {
  const { taskName, prompt, frequency, trigger, enabled, triggerState, source, lastRunAt, lastRunOutcome, lastResult } =
    task;
  const editability = useMemo(() => getTaskEditability(task), [task]);
  return (
    <Card
      picture={
        <span className={styles.icon}>
          <ThreadTaskIcon title={taskName} taskTypes={TASK_TYPES} fallback={TRIGGER_ICONS[trigger.type]} size={20} />
        </span>
      }
      name={taskName}
      opens={() => actions.onSelect(task)}
      badges={frequency}
      toggle={
        <Switch
          aria-label={t.enable({ name: taskName })}
          checked={enabled && triggerState !== "ended"}
          disabled={isToggling || triggerState === "ended"}
          onChange={() => actions.onToggle(task)}
        />
      }
      isOff={task.status === "paused"}
      text={prompt}
      actions={
        <>
          <Button variant="link" loading={isTriggering} onClick={() => actions.onRun(task)}>
            {t.runNow()}
          </Button>
          {editability.editable ? (
            <Button variant="ghost" onClick={() => actions.onEdit(task)}>
              {t.edit()}
            </Button>
          ) : (
            <UnsupportedEditTooltip reason={editability.reason} onGoEdit={() => actions.onEditInConversation(task)} />
          )}
          {source === "dynamic" && (
            <Button variant="ghost" onClick={() => actions.onDelete(task)}>
              {t.delete()}
            </Button>
          )}
        </>
      }
    >
      <dl className={styles.times}>
        <dt>{t.next()}</dt>
        <dd>{nextText(task)}</dd>
        <dt>{t.last()}</dt>
        <dd>
          {lastRunAt !== null && lastRunOutcome !== null ? (
            <>
              {momentText(lastRunAt)}
              <OutcomeBadge outcome={lastRunOutcome} />
              {lastResult && (
                <span className={styles.result}>
                  <RunLink {...lastResult} />
                </span>
              )}
            </>
          ) : (
            t.neverRan()
          )}
        </dd>
      </dl>
    </Card>
  );
}

/** Says when the task runs next, or why it doesn't. */
export function nextText(task: ScheduleTask): string {
  const next = nextRunOf(task);
  if (next !== undefined) return momentText(next);
  if (task.triggerState === "ended") return t.ended();
  return task.enabled && task.triggerState === "thread-deleted" ? t.threadDeleted() : t.paused();
}

interface UnsupportedEditTooltipProps {
  readonly reason: string;
  readonly onGoEdit: () => void;
}

/**
 * A tooltip for the edit button of a task that the form can't show. It says why, and offers to have an agent change the
 * task.
 */
function UnsupportedEditTooltip({ reason, onGoEdit }: UnsupportedEditTooltipProps) {
  return (
    <Popover
      label={t.edit()}
      side="top"
      opensOnHover
      className={styles.unsupported}
      trigger={<Button variant="ghost">{t.edit()}</Button>}
    >
      {(close) => (
        <div data-schedule-unsupported-edit-tooltip="1">
          <p>{reason}</p>
          <Button
            onPointerDown={keepToItself}
            onClick={(event) => {
              event.stopPropagation();
              close();
              onGoEdit();
            }}
          >
            {t.goEdit()}
          </Button>
        </div>
      )}
    </Popover>
  );
}
