import { useEffect, useId, useRef, useState } from "react";
import {
  allowsPptxCloseDialogAction,
  type PptxCloseDialogAction,
  type PptxCloseDialogState,
  processingState,
} from "../../shared/surfaces/index.ts";
import { Button } from "../ui-kit/index.ts";
import styles from "./close-dialog.module.css";
import { viewOf } from "./views.ts";

interface PptxCloseDialogProps {
  readonly state: PptxCloseDialogState;
  /** Called at most once. */
  readonly onChoose: (action: PptxCloseDialogAction) => void;
}

export function PptxCloseDialog({ state: asked, onChoose }: PptxCloseDialogProps) {
  const [chosen, setChosen] = useState<PptxCloseDialogAction>();
  const state = afterChoice(asked, chosen);
  const view = viewOf(state);
  const dialog = useRef<HTMLDialogElement>(null);
  const id = useId();
  useEffect(() => dialog.current?.showModal(), []);

  function choose(action: PptxCloseDialogAction) {
    if (chosen || !allowsPptxCloseDialogAction(state, action)) return;
    setChosen(action);
    onChoose(action);
  }

  if (!view) return null;
  const running = state.kind === "processing" ? state.decision : chosen;
  return (
    <dialog
      ref={dialog}
      role="alertdialog"
      closedby="none"
      aria-labelledby={`${id}heading`}
      aria-describedby={`${id}text`}
      className={styles.dialog}
      onKeyDown={({ key }) => key === "Escape" && choose("cancel")}
    >
      <h1 id={`${id}heading`}>{view.heading}</h1>
      <p id={`${id}text`}>{view.text}</p>
      <div className={styles.buttons}>
        {view.choices.map(([action, label], index) => (
          <Button
            key={action}
            variant={index === 0 ? "primary" : "default"}
            loading={action === running}
            disabled={running !== undefined && action !== running}
            onClick={() => choose(action)}
          >
            {label}
          </Button>
        ))}
      </div>
    </dialog>
  );
}

/** A decision shows as under way at once, as the main process is about to report it. */
function afterChoice(state: PptxCloseDialogState, action: PptxCloseDialogAction | undefined): PptxCloseDialogState {
  if (action === "save" || action === "discard") return processingState(action);
  return action === "retry" && state.kind === "close-failed"
    ? processingState(state.failure.decision, state.failure)
    : state;
}
