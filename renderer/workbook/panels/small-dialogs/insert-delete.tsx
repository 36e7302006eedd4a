import { useState } from "react";
import { Dialog, defineMessages, RadioGroup } from "../../../ui-kit/index.ts";

const t = defineMessages({
  insert: ["插入", "Insert"],
  delete: ["删除", "Delete"],
  down: ["活动单元格下移", "Shift cells down"],
  right: ["活动单元格右移", "Shift cells right"],
  up: ["下方单元格上移", "Shift cells up"],
  left: ["右侧单元格左移", "Shift cells left"],
  rows: ["整行", "Entire row"],
  columns: ["整列", "Entire column"],
});

/** By the commands that they stand for. */
const CHOICES: Readonly<Record<"insert" | "delete", readonly (readonly [command: string, label: () => string])[]>> = {
  insert: [
    ["insert-cells-down", t.down],
    ["insert-cells-right", t.right],
    ["insert-rows", t.rows],
    ["insert-columns", t.columns],
  ],
  delete: [
    ["delete-cells-up", t.up],
    ["delete-cells-left", t.left],
    ["delete-rows", t.rows],
    ["delete-columns", t.columns],
  ],
};

interface InsertDeleteDialogProps {
  readonly kind: keyof typeof CHOICES;
  readonly onCommand: (command: string) => void;
  readonly onClose: () => void;
}

export function InsertDeleteDialog({ kind, onCommand, onClose }: InsertDeleteDialogProps) {
  const choices = CHOICES[kind];
  const [command, setCommand] = useState(choices[0]?.[0] ?? "");
  function submit() {
    onClose();
    onCommand(command);
  }
  return (
    <Dialog title={t[kind]()} width={320} closesOnBackdrop onClose={onClose} onSubmit={submit}>
      <RadioGroup
        aria-label={t[kind]()}
        value={command}
        options={choices.map(([value, label]) => ({ value, label: label() }))}
        onChange={setCommand}
      />
    </Dialog>
  );
}
