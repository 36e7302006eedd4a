import { useState } from "react";
import { getTaskEditability, type ScheduleTask, type TaskDraft } from "./task-view.ts";

/** The view from which a dialog was opened. */
export type SourceView = "card" | "calendar";

const BLANK: TaskDraft = {
  source: "blank",
  taskName: "",
  prompt: "",
  frequency: { type: "daily", time: "09:00:00" },
  enabled: true,
  sessionId: null,
};

/**
 * Holds which dialogs of the page are open, and for which tasks. It stores only ids, because the tasks may change
 * meanwhile.
 */
export function useScheduleDialogs(tasks: readonly ScheduleTask[]) {
  const [selectedId, setSelectedId] = useState<string>();
  const [deleteTarget, setDeleteTarget] = useState<ScheduleTask>();
  const [deleteSource, setDeleteSource] = useState<SourceView>("card");
  const [isPickerOpen, setPickerOpen] = useState(false);
  const [draft, setDraft] = useState<TaskDraft>();
  const [editedTask, setEditedTask] = useState<ScheduleTask>();
  const selectedTask = tasks.find(({ taskId }) => taskId === selectedId);

  return {
    selectedTask,
    selectTask: (task: ScheduleTask | undefined) => setSelectedId(task?.taskId),

    deleteTarget,
    deleteSource,
    openDeleteTask(task: ScheduleTask, view: SourceView) {
      if (task.source !== "dynamic") return;
      setDeleteTarget(task);
      setDeleteSource(view);
    },
    closeDeleteDialog: () => setDeleteTarget(undefined),

    isPickerOpen,
    openPicker: () => setPickerOpen(true),
    closePicker: () => setPickerOpen(false),

    /** The contents of the form, which is open while this is defined. */
    draft,
    editedTask,
    /** Opens the form for a task. Returns false if the form can't show the task. */
    openEditTask(task: ScheduleTask): boolean {
      const editability = getTaskEditability(task);
      if (!editability.editable) return false;
      setSelectedId(undefined);
      setEditedTask(task);
      setDraft(editability.draft);
      return true;
    },
    openCreateTask(filledIn: TaskDraft = BLANK) {
      setEditedTask(undefined);
      setDraft(filledIn);
    },
    closeTaskEditor() {
      setDraft(undefined);
      setEditedTask(undefined);
    },
  };
}
