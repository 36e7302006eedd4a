import { useEffect, useState } from "react";
import { useSearchParams } from "react-router";
import { frequencyToTrigger } from "../../../shared/conversation/index.ts";
import { Button, Dialog, EmptyState, Icon, Popover, SegmentedControl } from "../../ui-kit/index.ts";
import { ListScreen, NotLoaded } from "../screen-kit/index.ts";
import { deleteTask, editInConversation, runTask, toggleTask } from "./actions.ts";
import { CalendarView } from "./calendar/calendar-view.tsx";
import { ScheduleCardGrid } from "./cards/card-grid.tsx";
import { DeleteTaskDialog } from "./detail/delete-task-dialog.tsx";
import { TaskDetail } from "./detail/task-detail.tsx";
import { TaskEditor } from "./form/task-editor.tsx";
import styles from "./schedule.module.css";
import { followSchedules, refreshSchedules, useSchedules } from "./schedule-list.ts";
import { type ScheduleTask, type TaskDraft, triggerText } from "./task-view.ts";
import { TASK_TEMPLATES } from "./templates.ts";
import { t } from "./texts.ts";
import { type SourceView, useScheduleDialogs } from "./use-schedule-dialogs.ts";

/** Wraps an action on a task, and gives the ids of the tasks for which it is under way. */
function useBusyIds(act: (task: ScheduleTask) => Promise<boolean>) {
  const [ids, setIds] = useState<ReadonlySet<string>>(new Set());
  async function run(task: ScheduleTask): Promise<boolean> {
    setIds((before) => new Set(before).add(task.taskId));
    const hasWorked = await act(task);
    setIds((before) => new Set([...before].filter((id) => id !== task.taskId)));
    return hasWorked;
  }
  return [ids, run] as const;
}

export function SchedulePage() {
  const { tasks, status } = useSchedules();
  const dialogs = useScheduleDialogs(tasks);
  const [search, setSearch] = useSearchParams();
  const view: SourceView = search.get("view") === "calendar" ? "calendar" : "card";
  const [togglingIds, toggle] = useBusyIds(toggleTask);
  const [triggeringIds, trigger] = useBusyIds(runTask);
  const [deletingIds, remove] = useBusyIds(deleteTask);
  useEffect(followSchedules, []);

  function edit(task: ScheduleTask) {
    if (!dialogs.openEditTask(task)) editInConversation(task);
  }
  const { selectedTask, deleteTarget, draft, editedTask } = dialogs;
  const actions = (
    <div className={styles.buttons}>
      <Button onClick={dialogs.openPicker}>{t.templates()}</Button>
      <Button variant="primary" icon="add" onClick={() => dialogs.openCreateTask()}>
        {t.create()}
      </Button>
    </div>
  );
  return (
    <ListScreen title={t.title()} description={t.description()} actions={actions} isWide>
      <div className={styles.toolbar}>
        <SegmentedControl
          label={t.title()}
          value={view}
          items={[
            { value: "card", label: t.cards() },
            { value: "calendar", label: t.calendar() },
          ]}
          onChange={(next) => setSearch(next === "card" ? {} : { view: next }, { replace: true })}
        />
        <Popover
          label={t.missed()}
          align="end"
          opensOnHover
          className={styles.explanation}
          trigger={
            <button type="button" className={styles.hint}>
              <Icon name="info" />
              {t.missed()}
            </button>
          }
        >
          {t.missedHint()}
        </Popover>
      </div>
      {status !== "ready" ? (
        <NotLoaded status={status} failure={t.loadFailed()} load={refreshSchedules} />
      ) : view === "calendar" ? (
        <CalendarView tasks={tasks} onSelect={dialogs.selectTask} />
      ) : tasks.length > 0 ? (
        <ScheduleCardGrid
          tasks={tasks}
          togglingIds={togglingIds}
          triggeringIds={triggeringIds}
          onSelect={dialogs.selectTask}
          onRun={trigger}
          onEdit={edit}
          onEditInConversation={editInConversation}
          onToggle={toggle}
          onDelete={(task) => dialogs.openDeleteTask(task, "card")}
        />
      ) : (
        <>
          <EmptyState icon="calendar" title={t.none()} description={t.noneText()} />
          <Templates onPick={dialogs.openCreateTask} />
        </>
      )}

      {selectedTask && (
        <TaskDetail
          task={selectedTask}
          isTriggering={triggeringIds.has(selectedTask.taskId)}
          onRun={() => trigger(selectedTask)}
          onEdit={() => edit(selectedTask)}
          onDelete={() => dialogs.openDeleteTask(selectedTask, view)}
          onClose={() => dialogs.selectTask(undefined)}
        />
      )}
      {dialogs.isPickerOpen && (
        <TemplatePicker
          onPick={(template) => {
            dialogs.closePicker();
            dialogs.openCreateTask(template);
          }}
          onClose={dialogs.closePicker}
        />
      )}
      {draft && <TaskEditor draft={draft} task={editedTask} close={dialogs.closeTaskEditor} />}
      <DeleteTaskDialog
        task={deleteTarget}
        deleting={deleteTarget !== undefined && deletingIds.has(deleteTarget.taskId)}
        sourceView={dialogs.deleteSource}
        onClose={dialogs.closeDeleteDialog}
        onConfirm={async () => {
          if (deleteTarget && (await remove(deleteTarget))) dialogs.closeDeleteDialog();
        }}
      />
    </ListScreen>
  );
}

interface TemplatePickerProps {
  readonly onPick: (draft: TaskDraft) => void;
  readonly onClose: () => void;
}

function TemplatePicker({ onPick, onClose }: TemplatePickerProps) {
  return (
    <Dialog title={t.chooseTemplate()} width={680} closesOnBackdrop onClose={onClose}>
      <Templates onPick={onPick} />
    </Dialog>
  );
}

function Templates({ onPick }: Pick<TemplatePickerProps, "onPick">) {
  return (
    <ul aria-label={t.templates()} className={styles.templates}>
      {TASK_TEMPLATES.map(({ icon, draft }) => (
        <li key={draft.taskName}>
          <button type="button" onClick={() => onPick(draft)}>
            <Icon name={icon} size={20} />
            <strong>{draft.taskName}</strong>
            <small>{triggerText(frequencyToTrigger(draft))}</small>
            <span>{draft.prompt}</span>
          </button>
        </li>
      ))}
    </ul>
  );
}
