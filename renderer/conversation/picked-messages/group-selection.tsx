import type { ReactNode } from "react";
import { BatchCheckbox, Tooltip } from "../../ui-kit/index.ts";
import styles from "./selection.module.css";
import { t } from "./texts.ts";

interface GroupSelectionState {
  readonly groupId: string;
  readonly checked: boolean;
  /** The message can't be picked yet, because its task is still running. */
  readonly disabled: boolean | undefined;
  readonly label: string;
}

interface GroupSelectionProps {
  /** Present while the person is picking messages. */
  readonly selection?: GroupSelectionState | undefined;
  readonly onChange: (groupId: string, checked: boolean) => void;
  readonly isUserMessage: boolean;
  readonly children: ReactNode;
}

/** Wraps a message, with a checkbox beside it while messages are being picked. */
export function GroupSelection({ selection, onChange, isUserMessage, children }: GroupSelectionProps) {
  return (
    <div className={styles.group} data-selecting={selection && ""}>
      {selection && <Box {...selection} onChange={onChange} isLower={isUserMessage} />}
      {children}
    </div>
  );
}

interface BoxProps extends GroupSelectionState, Pick<GroupSelectionProps, "onChange"> {
  readonly isLower: boolean;
}

function Box({ groupId, checked, disabled, label, onChange, isLower }: BoxProps) {
  return (
    <div className={styles.margin} data-lower={isLower}>
      <Tooltip content={t.notEnded()} disabled={!disabled}>
        <span className={styles.box}>
          <BatchCheckbox
            checked={checked}
            disabled={disabled}
            label={t.pick({ label })}
            onChange={() => onChange(groupId, !checked)}
          />
        </span>
      </Tooltip>
    </div>
  );
}
