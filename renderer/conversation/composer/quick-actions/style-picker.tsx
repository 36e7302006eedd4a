import { slideStyle } from "../../../../shared/slide-styles/index.ts";
import { Button, Icon, Popover } from "../../../ui-kit/index.ts";
import { t } from "../texts.ts";
import styles from "./quick-actions.module.css";
import { nameOfStyle, StyleGrid } from "./style-grid.tsx";

interface StylePickerProps {
  readonly chosenId: string | undefined;
  readonly onChoose: (id: string | undefined) => void;
}

export function StylePicker({ chosenId, onChoose }: StylePickerProps) {
  const chosen = slideStyle(chosenId);
  const trigger = (
    <Button
      variant="ghost"
      icon="palette"
      className={styles.option}
      aria-pressed={chosen !== undefined}
      aria-label={chosen ? t.chosenStyle({ name: nameOfStyle(chosen) }) : t.style()}
    >
      {chosen ? nameOfStyle(chosen) : t.style()}
      <Icon name="chevronDown" size={12} />
    </Button>
  );
  return (
    <Popover label={t.slideStyles()} trigger={trigger} side="top" shrinks className={styles.stylePopup}>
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
