import { useRef, useState } from "react";
import {
  computeNextRun,
  SCHEDULE_NAME_MAX_LENGTH,
  SCHEDULE_PROMPT_MAX_LENGTH,
  type TaskFrequency,
} from "../../../../shared/conversation/index.ts";
import { Dialog, Field, TextArea, TextInput } from "../../../ui-kit/index.ts";
import { saveTask } from "../actions.ts";
import { type ScheduleTask, settingsOf, type TaskDraft } from "../task-view.ts";
import { t } from "../texts.ts";
import { ConversationSelect } from "./conversation-select.tsx";
import { FrequencyFields } from "./frequency-fields.tsx";

interface Problems {
  readonly name?: string | undefined;
  readonly prompt?: string | undefined;
  readonly frequency?: string | undefined;
}

/** Whether the time is missing, since its field can be emptied. */
function lacksTime(frequency: TaskFrequency): boolean {
  if (frequency.type === "interval") return false;
  return frequency.type === "once" ? !frequency.executeTime.includes(":") : frequency.time.startsWith(":");
}

function problemOf(frequency: TaskFrequency, draft: TaskDraft): string | undefined {
  if (frequency.type === "weekday" && frequency.weekdays.length === 0) return t.needsWeekday();
  if (lacksTime(frequency)) return t.needsTime();
  return computeNextRun(settingsOf(draft).trigger) === undefined ? t.past() : undefined;
}

function problemsOf(draft: TaskDraft): Problems {
  return {
    name: draft.taskName.trim() ? undefined : t.needsName(),
    prompt: draft.prompt.trim() ? undefined : t.needsPrompt(),
    frequency: problemOf(draft.frequency, draft),
  };
}

interface TaskEditorProps {
  readonly draft: TaskDraft;
  /** The task to change. Without it, a new one is created. */
  readonly task: ScheduleTask | undefined;
  readonly close: () => void;
}

export function TaskEditor({ draft: initial, task, close }: TaskEditorProps) {
  const [draft, setDraft] = useState(initial);
  const [problems, setProblems] = useState<Problems>({});
  const [isSaving, setSaving] = useState(false);
  const nameBox = useRef<HTMLInputElement>(null);
  const promptBox = useRef<HTMLTextAreaElement>(null);
  const { taskName, prompt, frequency, sessionId } = draft;

  function enter(change: Partial<TaskDraft>) {
    setDraft({ ...draft, ...change });
    setProblems({});
  }
  async function submit() {
    const found = problemsOf(draft);
    setProblems(found);
    if (found.name) return nameBox.current?.focus();
    if (found.prompt) return promptBox.current?.focus();
    if (found.frequency) return;
    setSaving(true);
    if (await saveTask(draft, task)) close();
    else setSaving(false);
  }

  return (
    <Dialog
      title={task ? t.editTitle() : t.create()}
      description={draft.source === "template" ? t.fromTemplate() : undefined}
      width={560}
      submitLabel={task ? t.save() : t.submit()}
      busy={isSaving}
      onSubmit={submit}
      isChanged={draft !== initial}
      onClose={close}
    >
      <Field label={t.name()} error={problems.name}>
        <TextInput
          ref={nameBox}
          autoComplete="off"
          maxLength={SCHEDULE_NAME_MAX_LENGTH}
          placeholder={t.nameHint()}
          value={taskName}
          onValueChange={(next) => enter({ taskName: next })}
        />
      </Field>
      <Field label={t.prompt()} error={problems.prompt}>
        <TextArea
          ref={promptBox}
          rows={4}
          maxLength={SCHEDULE_PROMPT_MAX_LENGTH}
          placeholder={t.promptHint()}
          value={prompt}
          onValueChange={(next) => enter({ prompt: next })}
        />
      </Field>
      <FrequencyFields
        frequency={frequency}
        error={problems.frequency}
        onChange={(next) => enter({ frequency: next })}
      />
      <Field label={t.thread()}>
        <ConversationSelect label={t.thread()} value={sessionId} onChange={(next) => enter({ sessionId: next })} />
      </Field>
    </Dialog>
  );
}
