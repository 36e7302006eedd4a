import { useState } from "react";
import { parseArea } from "../../../shared/workbook/index.ts";
import { Checkbox, Dialog, defineMessages, Field, Select, TextInput } from "../../ui-kit/index.ts";
import { useClosingChange } from "../dialogs/index.ts";

const t = defineMessages({
  title: ["创建表格", "Create Table"],
  range: ["数据区域", "Range"],
  rangeHint: ["第一行会成为各列的标题。", "The first row becomes the columns' headers."],
  style: ["样式", "Style"],
  banded: ["隔行填充底色", "Banded rows"],
  invalidRange: ["请输入至少两行的区域，例如 A1:D10。", "Enter a range of at least two rows, such as A1:D10."],
  gray: ["灰色", "Gray"],
  blue: ["蓝色", "Blue"],
  orange: ["橙色", "Orange"],
  green: ["绿色", "Green"],
  light: ["浅色边框", "Light lines"],
});

const STYLES = {
  TableStyleMedium2: t.blue,
  TableStyleMedium3: t.orange,
  TableStyleMedium7: t.green,
  TableStyleMedium1: t.gray,
  TableStyleLight1: t.light,
} as const;
type Style = keyof typeof STYLES;
const STYLE_NAMES = Object.keys(STYLES) as Style[];

interface TableChoice {
  readonly range: string;
  readonly style: string;
  readonly bandedRows: boolean;
}

interface TableDialogProps {
  readonly start: string;
  /** A failure is shown, and the dialog stays open. */
  readonly onApply: (choice: TableChoice) => Promise<void>;
  readonly onClose: () => void;
}

export function TableDialog({ start, onApply, onClose }: TableDialogProps) {
  const [choice, setChoice] = useState<TableChoice>({ range: start, style: "TableStyleMedium2", bandedRows: true });
  const { error, setError, busy, make } = useClosingChange(onClose);
  function submit() {
    const area = parseArea(choice.range.trim().toUpperCase());
    if (!area || area.endRow === area.startRow) return setError(t.invalidRange());
    void make(() => onApply({ ...choice, range: choice.range.trim().toUpperCase().replaceAll("$", "") }));
  }
  return (
    <Dialog title={t.title()} width={380} onClose={onClose} onSubmit={submit} busy={busy}>
      <Field label={t.range()} hint={t.rangeHint()} {...(error && { error })}>
        <TextInput
          autoFocus
          spellCheck={false}
          value={choice.range}
          onValueChange={(range) => {
            setChoice({ ...choice, range });
            setError(undefined);
          }}
        />
      </Field>
      <Field label={t.style()}>
        <Select
          value={choice.style}
          options={STYLE_NAMES.map((value) => ({ value, label: STYLES[value]() }))}
          onChange={(style) => setChoice({ ...choice, style })}
        />
      </Field>
      <Checkbox
        label={t.banded()}
        checked={choice.bandedRows}
        onChange={(bandedRows) => setChoice({ ...choice, bandedRows })}
      />
    </Dialog>
  );
}
