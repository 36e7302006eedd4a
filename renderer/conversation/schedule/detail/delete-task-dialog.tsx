import { Dialog } from "../../../ui-kit/index.ts";
import type { ScheduleTask } from "../task-view.ts";
import { t } from "../texts.ts";
import type { SourceView } from "../use-schedule-dialogs.ts";

interface DeleteTaskDialogProps {
  /** The task to delete. The dialog is open while there is one. */
  readonly task: ScheduleTask | undefined;
  readonly deleting: boolean;
  readonly sourceView: SourceView;
  readonly onClose: () => void;
  readonly onConfirm: () => void;
}

export function DeleteTaskDialog({ task, deleting, sourceView, onClose, onConfirm }: DeleteTaskDialogProps) {
  if (!task) return null;
  return (
    <Dialog
      role="alertdialog"
      width={400}
      danger
      title={t.deleteTitle()}
      description={sourceView === "calendar" ? t.deleteFromCalendar() : t.deleteText()}
      submitLabel={t.delete()}
      cancelLabel={t.cancel()}
      busy={deleting}
      onSubmit={onConfirm}
      onClose={() => deleting || onClose()}
    />
  );
}
