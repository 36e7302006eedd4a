import { useState } from "react";
import { Checkbox, Dialog, defineMessages, showDialog } from "../../../ui-kit/index.ts";
import { markCells } from "../../dialogs/index.ts";
import { recordsOf } from "../../formulas/index.ts";
import { keepTyping } from "../../grid/index.ts";
import { dropEmptyRecords, whyRowsCannotMove } from "../../grid-extensions/index.ts";
import {
  dataAreaOf,
  hasHeaderRow,
  loadForCommand,
  movableAreaOf,
  rangeOf,
  tableOfRecords,
} from "../../tables/index.ts";
import { type GridTarget, onSelection, readyToOpen, type ViewCommandContext } from "../../view/index.ts";
import { defineAction, defineCommand, send } from "../command.ts";
import { inOneStep } from "./one-step.ts";

const t = defineMessages({
  appRemoveDuplicatesNote: [
    "所有列都相同的行只保留第一行，其余行会从所选区域中删除。",
    "Of rows that are the same in every column, only the first stays in the selected range.",
  ],
  appMyDataHasHeaders: ["数据包含标题", "My data has headers"],
  removeDuplicates: ["删除重复值", "Remove Duplicates"],
  appRemoveDuplicatesNone: ["没有找到重复的行。", "No duplicate rows were found."],
  appRemoveDuplicatesDone: [
    "删除了 {removed} 行重复内容，保留 {kept} 行。",
    "Removed {removed} duplicate rows and kept {kept}.",
  ],
});

/**
 * The key for comparing rows. It distinguishes numbers from texts with the same digits, but not upper from lower case.
 */
function keyOf(values: readonly unknown[]): string {
  return JSON.stringify(values.map((value) => (typeof value === "string" ? value.toLowerCase() : (value ?? ""))));
}

/** Removes repeated rows, and moves the remaining ones up within the area. With "1", the first row is a heading. */
async function dropRows(target: GridTarget, headers: string, context: ViewCommandContext) {
  const area = await dataAreaOf(target, context);
  const { api, workbook, sheet } = target;
  const first = area.startRow + (headers === "1" ? 1 : 0);
  const state = context.lazyWorkbookRef.current;
  const table = tableOfRecords(state, sheet, { ...area, startRow: first });
  // In a table, the rows below the selected ones also move up, so that the table ends with its last record.
  const body = { ...area, startRow: first, endRow: table ? recordsOf(table).endRow : area.endRow };
  if (!(await loadForCommand(target, { ...body, startRow: area.startRow }, context))) return;
  const height = area.endRow - first + 1;
  if (height < 2) return context.setMessage(t.appRemoveDuplicatesNone());
  const width = area.endColumn - area.startColumn + 1;
  const rows = sheet.getRange(first, area.startColumn, height, width).getRawValues();
  const seen = new Set<string>();
  const kept: number[] = [];
  const removed: number[] = [];
  rows.forEach((values, at) => {
    const key = keyOf(values);
    (seen.has(key) ? removed : kept).push(first + at);
    seen.add(key);
  });
  if (removed.length === 0) return context.setMessage(t.appRemoveDuplicatesNone());
  for (let row = area.endRow + 1; row <= body.endRow; row++) kept.push(row);
  const objection = whyRowsCannotMove(target.runtime, sheet, body);
  if (objection) return context.setMessage(objection);
  inOneStep(target, () => {
    // Rows move with their formats and formulas. The repeated ones move to the end, where they are cleared.
    const order = Object.fromEntries([...kept, ...removed].map((from, at) => [first + at, from]));
    const place = { unitId: workbook.getId(), subUnitId: sheet.getSheetId() };
    api.syncExecuteCommand("sheet.command.reorder-range", { ...place, range: rangeOf(body), order });
    const rest = rangeOf({ ...body, startRow: first + kept.length });
    api.syncExecuteCommand("sheet.command.clear-selection-all", { ...place, ranges: [rest] });
    if (state && table) dropEmptyRecords(target.runtime, state, sheet, table, removed.length);
  });
  context.setMessage(t.appRemoveDuplicatesDone({ removed: removed.length, kept: rows.length - removed.length }));
}

const drop = defineAction("remove-duplicates", onSelection(dropRows));

interface RemoveDuplicatesProps {
  readonly startsWithHeaders: boolean;
  readonly onClose: () => void;
}

function RemoveDuplicatesDialog({ startsWithHeaders, onClose }: RemoveDuplicatesProps) {
  const [hasHeaders, setHasHeaders] = useState(startsWithHeaders);
  function submit() {
    send(drop, hasHeaders ? 1 : 0);
    onClose();
  }
  return (
    <Dialog
      title={t.removeDuplicates()}
      description={t.appRemoveDuplicatesNote()}
      width={400}
      closesOnBackdrop
      onClose={onClose}
      onSubmit={submit}
    >
      <Checkbox label={t.appMyDataHasHeaders()} checked={hasHeaders} onChange={setHasHeaders} />
    </Dialog>
  );
}

async function openRemoveDuplicates(target: GridTarget, _: string, context: ViewCommandContext) {
  await keepTyping(target.workbook);
  const area = await readyToOpen(context, (waiting) => movableAreaOf(target, waiting));
  if (!area) return;
  if (area.startRow === area.endRow) return context.setMessage(t.appRemoveDuplicatesNone());
  const markAsBefore = markCells(target, area);
  const startsWithHeaders = hasHeaderRow(target, area, context);
  const closed = showDialog((close) => (
    <RemoveDuplicatesDialog startsWithHeaders={startsWithHeaders} onClose={() => close()} />
  ));
  void closed.then(markAsBefore);
}

export const removeDuplicates = defineCommand("remove-duplicates-open", {
  label: t.removeDuplicates,
  icon: "duplicateRows",
  run: onSelection(openRemoveDuplicates),
});
