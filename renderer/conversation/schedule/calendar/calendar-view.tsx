import { useMemo, useState } from "react";
import { dateText } from "../../../../shared/conversation/index.ts";
import { Button, EmptyState, Icon, IconButton } from "../../../ui-kit/index.ts";
import { useDayKeys } from "../day-keys.ts";
import { StateBadge } from "../detail/state-badge.tsx";
import { buildMonthGrid } from "../month-grid.ts";
import { useScheduleRuns } from "../schedule-list.ts";
import type { ScheduleTask } from "../task-view.ts";
import { t } from "../texts.ts";
import { WEEKDAY_LETTERS } from "../weekdays.ts";
import styles from "./calendar.module.css";
import { type CalendarDay, calendarDays, type ScheduleOccurrence } from "./occurrences.ts";

const SHOWN_ENTRIES = 3;
/** How many tasks a day shows as dots in a small window. */
const SHOWN_DOTS = 6;
const WEEK = 7;

/** All days of the weeks that overlap with the month. */
function shownDates(month: Date): Date[] {
  const cells = buildMonthGrid(month, undefined);
  const last = cells.findLastIndex(({ currentMonth }) => currentMonth);
  return cells.slice(0, Math.ceil((last + 1) / WEEK) * WEEK).map(({ date }) => date);
}

function dayTitle(date: Date): string {
  return t.onDay({ month: date.getMonth() + 1, day: date.getDate(), weekday: WEEKDAY_LETTERS[date.getDay()] ?? "" });
}

interface CalendarViewProps {
  readonly tasks: readonly ScheduleTask[];
  readonly onSelect: (task: ScheduleTask) => void;
}

/** A month, and beside it the details of one day. */
export function CalendarView({ tasks, onSelect }: CalendarViewProps) {
  const [chosen, setChosen] = useState(() => new Date());
  const { days: dayKeys, turn } = useDayKeys(chosen, setChosen);
  const month = dateText(chosen).slice(0, 7);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same for every day of a month
  const dates = useMemo(() => shownDates(chosen), [month]);
  const { runs = [], hasFailed } = useScheduleRuns({ since: startOf(dates[0] ?? chosen) });
  const days = useMemo(() => calendarDays(dates, tasks, runs, Date.now()), [dates, tasks, runs]);
  const chosenDay = days.find(({ date }) => dateText(date) === dateText(chosen));

  function select({ sourceTaskId }: ScheduleOccurrence) {
    const task = tasks.find(({ taskId }) => taskId === sourceTaskId);
    if (task) onSelect(task);
  }

  return (
    <div className={styles.calendar}>
      <section aria-label={t.calendar()} className={styles.month}>
        <header className={styles.header}>
          <h2 aria-live="polite">{t.month({ year: chosen.getFullYear(), month: chosen.getMonth() + 1 })}</h2>
          <IconButton icon="chevronLeft" label={t.previousMonth()} onClick={() => turn(-1)} />
          <Button onClick={() => setChosen(new Date())}>{t.today()}</Button>
          <IconButton icon="chevronRight" label={t.nextMonth()} onClick={() => turn(1)} />
        </header>
        <div aria-hidden className={styles.weekdays}>
          {[...WEEKDAY_LETTERS].map((letter) => (
            <span key={letter}>{letter}</span>
          ))}
        </div>
        {/* biome-ignore lint/a11y/useSemanticElements: a set of fields is something else */}
        <div role="group" className={styles.grid} {...dayKeys}>
          {days.map((day) => (
            <Day
              key={dateText(day.date)}
              day={day}
              isOther={day.date.getMonth() !== chosen.getMonth()}
              isChosen={day === chosenDay}
              onChoose={() => setChosen(day.date)}
              onSelect={select}
            />
          ))}
        </div>
        {hasFailed && <p role="alert">{t.runsFailed()}</p>}
      </section>
      {chosenDay && <Agenda day={chosenDay} onSelect={select} />}
    </div>
  );
}

function startOf(date: Date): number {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate()).getTime();
}

interface DayProps {
  readonly day: CalendarDay;
  /** The day belongs to the previous or next month. */
  readonly isOther: boolean;
  readonly isChosen: boolean;
  readonly onChoose: () => void;
  readonly onSelect: (occurrence: ScheduleOccurrence) => void;
}

/**
 * One day of the month. A click shows all its entries beside the calendar, where they can also be reached by keyboard.
 */
function Day({ day: { date, dayOfMonth, occurrences }, isOther, isChosen, onChoose, onSelect }: DayProps) {
  const hidden = occurrences.length > SHOWN_ENTRIES ? occurrences.length - SHOWN_ENTRIES + 1 : 0;
  const named = occurrences.length - hidden;
  return (
    <div className={styles.day} data-other={isOther || undefined} data-chosen={isChosen || undefined}>
      <button
        type="button"
        aria-pressed={isChosen}
        aria-label={t.tasksOn({ day: dayTitle(date), n: occurrences.length })}
        aria-current={dateText(date) === dateText(Date.now()) ? "date" : undefined}
        tabIndex={isChosen ? 0 : -1}
        className={styles.number}
        onClick={onChoose}
      >
        <span>{dayOfMonth}</span>
      </button>
      <div className={styles.entries}>
        {occurrences.slice(0, SHOWN_DOTS).map((occurrence, at) => (
          <button
            key={occurrence.taskId}
            type="button"
            tabIndex={-1}
            title={`${occurrence.timeLabel} ${occurrence.taskName}`}
            className={styles.entry}
            data-state={occurrence.state}
            data-dot-only={at >= named || undefined}
            onClick={() => onSelect(occurrence)}
          >
            {occurrence.mode === "single" && <time>{occurrence.timeLabel}</time>}
            <span className={styles.what}>{occurrence.taskName}</span>
          </button>
        ))}
        {hidden > 0 && <span className={styles.more}>{t.more({ n: hidden })}</span>}
      </div>
    </div>
  );
}

interface AgendaProps {
  readonly day: CalendarDay;
  readonly onSelect: (occurrence: ScheduleOccurrence) => void;
}

function Agenda({ day: { date, occurrences }, onSelect }: AgendaProps) {
  const title = dayTitle(date);
  return (
    <section aria-label={title} className={styles.agenda}>
      <h2>{title}</h2>
      {occurrences.length > 0 ? (
        <ul>
          {occurrences.map((occurrence) => (
            <li key={occurrence.taskId}>
              <button type="button" data-state={occurrence.state} onClick={() => onSelect(occurrence)}>
                <strong>{occurrence.taskName}</strong>
                <span>{occurrence.timeLabel}</span>
                <Progress occurrence={occurrence} />
              </button>
            </li>
          ))}
        </ul>
      ) : (
        <EmptyState title={t.nothingOn()} />
      )}
    </section>
  );
}

function Progress({ occurrence }: { readonly occurrence: ScheduleOccurrence }) {
  const { mode, state, lastExecutionText, nextExecutionText, nextExecutionTextHasIcon } = occurrence;
  return (
    <small>
      {mode === "single" && !lastExecutionText && <StateBadge state={state} />}
      {lastExecutionText && <span>{lastExecutionText}</span>}
      {nextExecutionText && (
        <span className={styles.next}>
          {nextExecutionTextHasIcon && <Icon name="clock" size={12} />}
          {nextExecutionText}
        </span>
      )}
    </small>
  );
}
