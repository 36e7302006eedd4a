import { useState } from "react";
import { parseArea } from "../../../../shared/workbook/index.ts";
import { Button, Dialog, defineMessages, IconButton, TextInput } from "../../../ui-kit/index.ts";
import styles from "./allow-edit-dialog.module.css";
import type { AllowEditRanges } from "./allow-edit-ranges.ts";

const t = defineMessages({
  title: ["允许编辑区域", "Allow Edit Ranges"],
  note: ["工作表受保护后，这些区域仍然可以编辑。", "These ranges can still be edited once the sheet is protected."],
  name: ["标题", "Title"],
  range: ["引用单元格", "Cells"],
  add: ["添加区域", "Add Range"],
  remove: ["删除", "Remove"],
  defaultName: ["区域{n}", "Range{n}"],
  invalid: ["“{range}”不是有效的区域。", '"{range}" is not a valid range.'],
});

interface Row {
  readonly name: string;
  readonly sqref: string;
}

interface AllowEditDialogProps {
  readonly current: AllowEditRanges;
  /** The initial reference of a new row. */
  readonly selection: string;
  /** Applies the changes. Returns an error message, or null. */
  readonly apply: (rows: readonly Row[]) => string | null;
  readonly onClose: () => void;
}

export function AllowEditDialog({ current, selection, apply, onClose }: AllowEditDialogProps) {
  const [rows, setRows] = useState<readonly Row[]>(current.ranges.map(({ name, sqref }) => ({ name, sqref })));
  const [error, setError] = useState(current.error);
  function change(at: number, edit: Partial<Row>) {
    setRows(rows.map((row, index) => (index === at ? { ...row, ...edit } : row)));
    setError(null);
  }
  function submit() {
    const wrong = rows.find(
      ({ sqref }) =>
        !sqref
          .trim()
          .split(/\s+/)
          .every((one) => parseArea(one)),
    );
    const failure = wrong ? t.invalid({ range: wrong.sqref }) : apply(rows);
    setError(failure);
    if (failure === null) onClose();
  }
  return (
    <Dialog
      title={t.title()}
      description={t.note()}
      width={480}
      onClose={onClose}
      onSubmit={submit}
      submitDisabled={current.error !== null}
    >
      {rows.map((row, at) => (
        // The rows have no identity of their own, and only ever change in place.
        // biome-ignore lint/suspicious/noArrayIndexKey: see above
        <div key={at} className={styles.row}>
          <TextInput label={t.name()} value={row.name} onValueChange={(name) => change(at, { name })} />
          <TextInput label={t.range()} value={row.sqref} onValueChange={(sqref) => change(at, { sqref })} />
          <IconButton
            icon="delete"
            label={t.remove()}
            onClick={() => setRows(rows.filter((_, index) => index !== at))}
          />
        </div>
      ))}
      <Button
        icon="add"
        disabled={current.error !== null}
        className={styles.add}
        onClick={() => setRows([...rows, { name: t.defaultName({ n: rows.length + 1 }), sqref: selection }])}
      >
        {t.add()}
      </Button>
      {error && <p role="alert">{error}</p>}
    </Dialog>
  );
}
