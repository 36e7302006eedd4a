import { useState } from "react";
import { Dialog, Field, TextInput } from "../../../ui-kit/index.ts";
import { t } from "./messages.ts";

const AXES = {
  row: { command: "row-height", most: 409.5, title: t.appRowHeight, label: t.appRowHeightLabel },
  column: { command: "col-width", most: 255, title: t.appColWidth, label: t.appColWidthLabel },
} as const;

/** People may write the decimal point as a comma. Absent for what is no size. */
export function parseSize(text: string, axis: keyof typeof AXES): number | undefined {
  const trimmed = text.trim().replace(",", ".");
  const size = Number(trimmed);
  return trimmed !== "" && Number.isFinite(size) && size >= 0 && size <= AXES[axis].most ? size : undefined;
}

interface RowColSizeDialogProps {
  readonly axis: keyof typeof AXES;
  readonly onCommand: (command: string) => void;
  readonly onClose: () => void;
}

export function RowColSizeDialog({ axis, onCommand, onClose }: RowColSizeDialogProps) {
  const [text, setText] = useState("");
  const { command, title, label } = AXES[axis];
  const size = parseSize(text, axis);
  function submit() {
    onCommand(`${command}:${size}`);
    onClose();
  }
  return (
    <Dialog
      title={title()}
      width={320}
      closesOnBackdrop
      onClose={onClose}
      onSubmit={submit}
      submitDisabled={size === undefined}
    >
      <Field label={label()}>
        <TextInput autoFocus inputMode="decimal" value={text} onValueChange={setText} />
      </Field>
    </Dialog>
  );
}
