import { useId } from "react";
import { Button, defineMessages, IconButton, TextInput } from "../../ui-kit/index.ts";
import styles from "./range-picker.module.css";
import { useDraggableDialog } from "./use-draggable-dialog.ts";

const t = defineMessages({
  dlgSparklinePick: ["在表格中选择区域，或在这里输入", "Select cells in the sheet, or type a range"],
  dlgCancel: ["取消", "Cancel"],
  dlgOk: ["确定", "OK"],
});

interface RangePickerDialogProps {
  readonly title: string;
  readonly label?: string;
  readonly value: string;
  readonly onChange: (value: string) => void;
  readonly onDone: () => void;
  readonly onCancel: () => void;
}

/** Small and not modal, so that the cells behind it can be selected. */
export function RangePickerDialog({ title, label, value, onChange, onDone, onCancel }: RangePickerDialogProps) {
  const id = useId();
  const { card, position, header } = useDraggableDialog();
  return (
    <div ref={card} role="dialog" aria-labelledby={id} className={styles.card} style={position}>
      <div className={styles.header} {...header}>
        <h2 id={id}>{title}</h2>
        <IconButton icon="close" size="sm" label={t.dlgCancel()} onClick={onCancel} />
      </div>
      <TextInput label={label ?? t.dlgSparklinePick()} spellCheck={false} value={value} onValueChange={onChange} />
      <div className={styles.buttons}>
        <span>{label ?? t.dlgSparklinePick()}</span>
        <Button onClick={onCancel}>{t.dlgCancel()}</Button>
        <Button variant="primary" onClick={onDone}>
          {t.dlgOk()}
        </Button>
      </div>
    </div>
  );
}
