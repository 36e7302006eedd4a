import type { KeyboardEvent } from "react";
import { IconButton } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import styles from "../toolbar/toolbar.module.css";
import type { Polish } from "./use-polish.ts";

/** Starts, stops and undoes the polishing. It is one button, so that the next step is always under the pointer. */
export function PolishButton({ polish }: { readonly polish: Polish }) {
  const { split, isRunning, isPolished, start, stop, undo } = polish;
  if (isRunning) {
    const onKeyDown = ({ key }: KeyboardEvent) => key === "Escape" && stop();
    return <IconButton icon="stop" label={t.stopPolish()} onClick={stop} onKeyDown={onKeyDown} />;
  }
  if (isPolished) return <IconButton icon="undo" label={t.undoPolish()} onClick={undo} />;
  const reason = split.disabledReason;
  return (
    <IconButton
      icon="magic"
      label={t.polish()}
      title={reason}
      aria-disabled={reason ? true : undefined}
      className={styles.polish}
      onClick={reason ? undefined : start}
    />
  );
}
