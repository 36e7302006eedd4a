import type { SyntheticEvent } from "react";
import { Button, Popover } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import styles from "./cards.module.css";

interface UnsupportedEditTooltipProps {
  readonly reason: string;
  readonly onGoEdit: () => void;
}

const keepToItself = (event: SyntheticEvent) => event.stopPropagation();

/** Around the edit button of a task that the form can't show: it says why, and leads to an agent who can change it. */
export function UnsupportedEditTooltip({ reason, onGoEdit }: UnsupportedEditTooltipProps) {
  return (
    <Popover
      label={t.edit()}
      side="top"
      opensOnHover
      className={styles.unsupported}
      trigger={<Button variant="ghost">{t.edit()}</Button>}
    >
      {(close) => (
        <div data-schedule-unsupported-edit-tooltip="1">
          <p>{reason}</p>
          <Button
            onPointerDown={keepToItself}
            onClick={(event) => {
              event.stopPropagation();
              close();
              onGoEdit();
            }}
          >
            {t.goEdit()}
          </Button>
        </div>
      )}
    </Popover>
  );
}
