/** How tall rows are, and how wide columns. */
import { useState } from "react";
import { Dialog, defineMessages, Field, TextInput } from "../../../ui-kit/index.ts";
import { measureMaxDigitWidth, pointsToPixels } from "../../grid/index.ts";
import { gridCommand, onSelection, type ViewContext } from "../../view/index.ts";
import { defineAction, defineCommand, send } from "../command.ts";

const t = defineMessages({
  rowHeight: ["行高…", "Row Height…"],
  fitRows: ["自动调整行高", "AutoFit Row Height"],
  columnWidth: ["列宽…", "Column Width…"],
  fitColumns: ["自动调整列宽", "AutoFit Column Width"],
  appRowHeight: ["行高", "Row Height"],
  appRowHeightLabel: ["行高（0 到 409.5 磅）", "Row height (0 to 409.5 points)"],
  appColWidth: ["列宽", "Column Width"],
  appColWidthLabel: ["列宽（0 到 255 个字符）", "Column width (0 to 255 characters)"],
});

/** What people enter leaves out the cell's margins. */
function columnPixels(characters: number, { lazyWorkbookRef }: ViewContext): number {
  const file = lazyWorkbookRef.current?.file;
  const digit = file ? measureMaxDigitWidth(file) : 7;
  return Math.round(characters < 1 ? characters * (digit + 5) : characters * digit + 5);
}

/** In points. */
const setHeight = defineAction(
  "row-height",
  onSelection(({ api, ranges }, points) =>
    api.executeCommand("sheet.command.set-row-height", { ranges, value: pointsToPixels(Number(points)) }),
  ),
);
/** In characters of the workbook's usual font. */
const setWidth = defineAction(
  "col-width",
  onSelection(({ api, ranges }, characters, context) =>
    api.executeCommand("sheet.command.set-worksheet-col-width", {
      ranges,
      value: columnPixels(Number(characters), context),
    }),
  ),
);

const AXES = {
  row: { set: setHeight, most: 409.5, title: t.appRowHeight, label: t.appRowHeightLabel },
  column: { set: setWidth, most: 255, title: t.appColWidth, label: t.appColWidthLabel },
} as const;

/** People may write the decimal point as a comma. Absent for what is no size. */
export function parseSize(text: string, axis: keyof typeof AXES): number | undefined {
  const trimmed = text.trim().replace(",", ".");
  const size = Number(trimmed);
  return trimmed !== "" && Number.isFinite(size) && size >= 0 && size <= AXES[axis].most ? size : undefined;
}

interface RowColSizeDialogProps {
  readonly axis: keyof typeof AXES;
  readonly onClose: () => void;
}

function RowColSizeDialog({ axis, onClose }: RowColSizeDialogProps) {
  const [text, setText] = useState("");
  const { set, title, label } = AXES[axis];
  const size = parseSize(text, axis);
  function submit() {
    if (size !== undefined) send(set, size);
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

export const rowHeight = defineCommand("row-height-open", {
  label: t.rowHeight,
  opens: ({ onClose }) => <RowColSizeDialog axis="row" onClose={onClose} />,
});
export const columnWidth = defineCommand("col-width-open", {
  label: t.columnWidth,
  opens: ({ onClose }) => <RowColSizeDialog axis="column" onClose={onClose} />,
});
export const fitRows = defineCommand("fit-rows", {
  label: t.fitRows,
  run: gridCommand("sheet.command.set-row-is-auto-height"),
});
export const fitColumns = defineCommand("fit-columns", {
  label: t.fitColumns,
  run: gridCommand("sheet.command.set-col-auto-width"),
});
