/** Questions of the host about a file and another version of it. The host repeats a question until it is answered. */
import type { RecoveryPrompt, WorkbookBridge } from "../../../shared/workbook/index.ts";
import { Button, Dialog, showDialog } from "../../ui-kit/index.ts";

interface Props {
  readonly prompt: RecoveryPrompt;
  /** True for the restore button, false for the discard button, null for neither. */
  readonly answer: (restore: boolean | null) => void;
}

function RecoveryPromptDialog({ prompt, answer }: Props) {
  const { title, body, fileName, savedAtMs, restoreLabel, discardLabel } = prompt;
  return (
    <Dialog
      role="alertdialog"
      title={title}
      description={
        <>
          <p>{body}</p>
          <p>
            {fileName} · {new Date(savedAtMs).toLocaleString(document.documentElement.lang || undefined)}
          </p>
        </>
      }
      footer={<Button onClick={() => answer(false)}>{discardLabel}</Button>}
      submitLabel={restoreLabel}
      onSubmit={() => answer(true)}
      onClose={() => answer(null)}
    />
  );
}

export function answerRecoveryPrompts(
  bridge: Pick<WorkbookBridge, "onRecoveryPrompt" | "replyRecoveryPrompt"> = window.workbookHost,
): () => void {
  const shown = new Set<string>();
  return bridge.onRecoveryPrompt((prompt) => {
    const { promptId } = prompt;
    if (shown.has(promptId)) return;
    shown.add(promptId);
    void showDialog<boolean | null>((close) => <RecoveryPromptDialog prompt={prompt} answer={close} />).then(
      (restore) => bridge.replyRecoveryPrompt(restore, promptId),
    );
  });
}
