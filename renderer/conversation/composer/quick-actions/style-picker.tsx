import { slideStyle } from "../../../../shared/slide-styles/index.ts";
import { Popover } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import { pickerTrigger } from "./picker-trigger.tsx";
import styles from "./quick-actions.module.css";
import { nameOfStyle, StyleGrid } from "./style-grid.tsx";

interface StylePickerProps {
  readonly chosenId: string | undefined;
  readonly onChoose: (id: string | undefined) => void;
}

export function StylePicker({ chosenId, onChoose }: StylePickerProps) {
  const chosen = slideStyle(chosenId);
  return (
    <Popover
      label={t.slideStyles()}
      trigger={pickerTrigger("palette", t.style(), chosen && nameOfStyle(chosen))}
      side="top"
      shrinks
      className={styles.stylePopup}
    >
      {(close) => (
        <StyleGrid
          chosenId={chosen?.id}
          onChoose={(id) => {
            close();
            onChoose(id);
          }}
        />
      )}
    </Popover>
  );
}
