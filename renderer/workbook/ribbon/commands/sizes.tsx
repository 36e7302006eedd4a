/** Commands for the heights of rows and the widths of columns. */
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

/** The width in pixels of a column with this many characters. The number doesn't include the cell's margins. */
function columnPixels(characters: number, { lazyWorkbookRef }: ViewContext): number {
  const file = lazyWorkbookRef.current?.file;
  const digit = file ? measureMaxDigitWidth(file) : 7;
  return Math.round(characters < 1 ? characters * (digit + 5) : characters * digit + 5);
}

/** Sets the height of the selected rows, in points. */
const setHeight = defineAction(
  "row-height",
  onSelection(({ api, ranges }, points) =>
    api.executeCommand("sheet.command.set-row-height", { ranges, value: pointsToPixels(Number(points)) }),
  ),
);
/** Sets the width of the selected columns, in characters of the workbook's normal font. */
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
  row: { set: setHeight, max: 409.5, title: t.appRowHeight, label: t.appRowHeightLabel },
  column: { set: setWidth, max: 255, title: t.appColWidth, label: t.appColWidthLabel },
} as const;

/** Reads a size that was typed, with a point or a comma for the decimals. Returns undefined for an invalid one. */
export function parseSize(text: string, axis: keyof typeof AXES): number | undefined {
  const trimmed = text.trim().replace(",", ".");
  const size = Number(trimmed);
  return trimmed !== "" && Number.isFinite(size) && size >= 0 && size <= AXES[axis].max ? size : undefined;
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
