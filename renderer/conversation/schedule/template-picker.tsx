import { frequencyToTrigger } from "../../../shared/conversation/index.ts";
import { Dialog, Icon } from "../../ui-kit/index.ts";
import styles from "./schedule.module.css";
import { type TaskDraft, triggerText } from "./task-view.ts";
import { TASK_TEMPLATES } from "./templates.ts";
import { t } from "./texts.ts";

interface TemplatePickerProps {
  readonly onPick: (draft: TaskDraft) => void;
  readonly onClose: () => void;
}

export function TemplatePicker({ onPick, onClose }: TemplatePickerProps) {
  return (
    <Dialog title={t.chooseTemplate()} width={680} closesOnBackdrop onClose={onClose}>
      <Templates onPick={onPick} />
    </Dialog>
  );
}

export function Templates({ onPick }: Pick<TemplatePickerProps, "onPick">) {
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
