import { Icon, keepFocus, Tooltip } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import styles from "./toolbar.module.css";

interface SendButtonsProps {
  readonly running: boolean;
  readonly isQueueing: boolean;
  readonly canSend: boolean;
  readonly onSend: () => void;
  readonly onStop?: () => void;
}

/**
 * The buttons to send a message and to stop a turn. While there is something to send, the rightmost one is always
 * "send".
 */
export function SendButtons({ running, isQueueing, canSend, onSend, onStop }: SendButtonsProps) {
  const label = isQueueing ? t.enqueue() : t.send();
  return (
    <>
      {running && onStop && (
        <Tooltip content={t.stop()} side="top">
          <button
            type="button"
            aria-label={t.stop()}
            className={styles.stop}
            onMouseDown={keepFocus}
            // This button takes the place of "send", so the second half of a double click there would stop the turn.
            onClick={({ detail }) => detail < 2 && onStop()}
          />
        </Tooltip>
      )}
      {(canSend || !running) && (
        <Tooltip content={label} keys="Enter" side="top">
          <button
            type="button"
            aria-label={label}
            className={styles.send}
            disabled={!canSend}
            onMouseDown={keepFocus}
            onClick={onSend}
          >
            <Icon name="arrowUp" size={18} />
          </button>
        </Tooltip>
      )}
    </>
  );
}
