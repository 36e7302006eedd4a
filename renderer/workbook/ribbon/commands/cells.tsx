/** Commands that insert, delete, hide and show rows, columns and cells. */
import { Direction, type IRange, mergeIntervals, RANGE_TYPE } from "@univerjs/core";
import {
  copyRangeStyles,
  InsertColCommand,
  InsertRowCommand,
  RemoveColCommand,
  RemoveRowCommand,
  SetColHiddenCommand,
  SetRowHiddenCommand,
  SetSpecificColsVisibleCommand,
  SetSpecificRowsVisibleCommand,
} from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import { IRepeatLastActionService } from "@univerjs/sheets-ui";
import { useState } from "react";
import { Dialog, defineMessages, RadioGroup, type RibbonGroup, UserError } from "../../../ui-kit/index.ts";
import { filterColumnsOfTable, tablesWithHeadings } from "../../features/index.ts";
import { recordsOf } from "../../formulas/index.ts";
import { historyOf, keepTyping } from "../../grid/index.ts";
import { shiftTables } from "../../grid-extensions/index.ts";
import { firstRowsOfList } from "../../plans/index.ts";
import { recordsOfCells, tableOfRecords, tablesMoved } from "../../tables/index.ts";
import {
  type CommandHandler,
  type GridTarget,
  gridCommand,
  onSelection,
  type ViewCommandContext,
} from "../../view/index.ts";
import { defineAction, defineCommand, sendCommand } from "../command.ts";
import { hasSelection, type RibbonState, type WorkbookCommand } from "../state.ts";
import { formatCells } from "./format-cells.tsx";
import { columnWidth, fitColumns, fitRows, rowHeight } from "./sizes.tsx";

const t = defineMessages({
  cells: ["单元格", "Cells"],
  insertCells: ["插入", "Insert"],
  insertRows: ["插入行", "Insert Rows"],
  insertColumns: ["插入列", "Insert Columns"],
  insertDown: ["插入单元格，下方下移", "Insert Cells, Shift Down"],
  insertRight: ["插入单元格，右侧右移", "Insert Cells, Shift Right"],
  deleteCells: ["删除", "Delete"],
  deleteRows: ["删除行", "Delete Rows"],
  deleteColumns: ["删除列", "Delete Columns"],
  deleteUp: ["删除单元格，下方上移", "Delete Cells, Shift Up"],
  deleteLeft: ["删除单元格，右侧左移", "Delete Cells, Shift Left"],
  shiftDown: ["活动单元格下移", "Shift cells down"],
  shiftRight: ["活动单元格右移", "Shift cells right"],
  shiftUp: ["下方单元格上移", "Shift cells up"],
  shiftLeft: ["右侧单元格左移", "Shift cells left"],
  insertRecords: ["插入表格行", "Insert Table Rows"],
  deleteRecords: ["删除表格行", "Delete Table Rows"],
  records: ["表格行", "Table rows"],
  inTable: [
    "这样会拆开一个表格。请只选择表格里的记录，或整行、整列",
    "This would tear a table apart. Select nothing but records of it, or entire rows or columns",
  ],
  allRecords: ["表格至少要有一条记录", "A table must keep at least one record"],
  unsavedRows: [
    "这里有表格的行还没有保存到文件里，暂时不能这样插入或删除。请先保存",
    "Some rows of a table aren't in the file yet, so this can't be done. Save the workbook first",
  ],
  filtered: [
    "下面有筛选时隐藏的行，单元格不能单独移动。请选择整行，或先清除筛选",
    "A filter hides rows below, so cells can't move by themselves. Choose entire rows, or clear the filter first",
  ],
  noPlace: [
    "整张工作表都选中了，这里没有地方再插入。请只选择要插入的那几行、几列或几个单元格",
    "All of the sheet is selected, so there is no place to insert anything. Select as many rows, columns or cells as you want to insert",
  ],
  wholeRows: ["整行", "Entire row"],
  wholeColumns: ["整列", "Entire column"],
  format: ["格式", "Format"],
  hideRows: ["隐藏行", "Hide Rows"],
  showRows: ["取消隐藏行", "Unhide Rows"],
  hideColumns: ["隐藏列", "Hide Columns"],
  showColumns: ["取消隐藏列", "Unhide Columns"],
});

/**
 * Changes each selected block of rows or columns. It begins with the last one, which doesn't move those before it. All
 * changes are a single undo step, and are undone if one of them is refused.
 */
const eachBlock = (
  axis: "rows" | "columns",
  change: (target: GridTarget, block: IRange, context: ViewCommandContext) => Promise<boolean>,
): CommandHandler =>
  onSelection(async (target, _, context) => {
    const { runtime, workbook, sheet, range, ranges } = target;
    await keepTyping(workbook);
    const [start, end, count] =
      axis === "rows"
        ? (["startRow", "endRow", sheet.getMaxRows()] as const)
        : (["startColumn", "endColumn", sheet.getMaxColumns()] as const);
    // The grid may leave out the bounds of whole rows and columns.
    const spans = ranges.map((one): [number, number] => [
      one[start] || 0,
      Number.isNaN(one[end]) ? count - 1 : one[end],
    ]);
    const history = historyOf(runtime);
    const join = history.joinSteps(workbook.getId());
    let isDone = false;
    try {
      for (const [first, last] of mergeIntervals(spans).toReversed()) {
        isDone = await change(target, { ...range.getRange(), [start]: first, [end]: last }, context);
        if (!isDone) break;
      }
    } catch (error) {
      isDone = false;
      throw error;
    } finally {
      const step = join();
      if (step && !isDone) history.undoStep(step);
    }
  });

/** The parameters for inserting as many rows or columns as are selected, with the formats of the one before them. */
function newLines(sheet: FWorksheet, { startRow, endRow, startColumn, endColumn }: IRange, axis: "rows" | "columns") {
  const isRows = axis === "rows";
  const model = sheet.getSheet();
  const range = isRows
    ? { startRow, endRow, startColumn: 0, endColumn: model.getColumnCount() - 1, rangeType: RANGE_TYPE.ROW }
    : { startRow: 0, endRow: model.getRowCount() - 1, startColumn, endColumn, rangeType: RANGE_TYPE.COLUMN };
  const before = (isRows ? startRow : startColumn) - 1;
  return {
    unitId: sheet.getWorkbook().getUnitId(),
    subUnitId: sheet.getSheetId(),
    direction: isRows ? Direction.UP : Direction.LEFT,
    range,
    cellValue: copyRangeStyles(model, range.startRow, range.endRow, range.startColumn, range.endColumn, isRows, before),
  };
}

/** Refuses to insert as many rows or columns as the sheet has, since that would push all contents out of it. */
function refuseWholeSheet(sheet: FWorksheet, { startRow, endRow, startColumn, endColumn }: IRange, towards: Towards) {
  const [count, all] =
    towards === "below"
      ? [endRow - startRow + 1, sheet.getMaxRows()]
      : [endColumn - startColumn + 1, sheet.getMaxColumns()];
  if (count >= all) throw new UserError(t.noPlace());
}

const HIDING = {
  rows: { hide: SetRowHiddenCommand.id, show: SetSpecificRowsVisibleCommand.id },
  columns: { hide: SetColHiddenCommand.id, show: SetSpecificColsVisibleCommand.id },
} as const;

/** Hides or shows the rows or columns of the selected cells. */
function setHidden(axis: "rows" | "columns", act: "hide" | "show"): CommandHandler {
  return onSelection(async ({ api, workbook, sheet, ranges }) => {
    await keepTyping(workbook);
    const whole =
      axis === "rows"
        ? { startColumn: 0, endColumn: sheet.getMaxColumns() - 1, rangeType: RANGE_TYPE.ROW }
        : { startRow: 0, endRow: sheet.getMaxRows() - 1, rangeType: RANGE_TYPE.COLUMN };
    return api.executeCommand(HIDING[axis][act], {
      unitId: workbook.getId(),
      subUnitId: sheet.getSheetId(),
      ranges: ranges.map((range) => ({ ...range, ...whole })),
    });
  });
}

type Towards = Parameters<typeof tablesMoved>[3];

/** The cells to insert or delete. Within a table, they are as wide as the table. */
function shiftedCells({ sheet, range }: GridTarget, { lazyWorkbookRef }: ViewCommandContext, towards: Towards): IRange {
  const selected = range.getRange();
  return towards === "below" ? { ...selected, ...recordsOfCells(lazyWorkbookRef.current, sheet, selected) } : selected;
}

/**
 * The reason why cells can't be shifted here: records would be torn apart, or rows hidden by a filter would stay
 * behind.
 */
function staysReason(target: GridTarget, context: ViewCommandContext, towards: Towards) {
  const { sheet, range } = target;
  const state = context.lazyWorkbookRef.current;
  if (!tablesMoved(state, sheet, shiftedCells(target, context, towards), towards)) return t.inTable();
  const model = sheet.getSheet();
  if (towards !== "below") return undefined;
  for (const table of state ? tablesWithHeadings(state, sheet) : [])
    if (
      table.area.endRow >= range.getRow() &&
      state &&
      filterColumnsOfTable(state, sheet.getSheetId(), table).length > 0
    )
      return t.filtered();
  for (let row = range.getRow(); row < model.getRowCount(); row++) if (model.getRowFiltered(row)) return t.filtered();
  return undefined;
}

/** Inserts cells for a `by` of 1, and deletes them for -1. */
const shiftCells = (id: string, towards: Towards, by: 1 | -1): CommandHandler =>
  onSelection(async (target, choice, context) => {
    const { runtime, workbook, sheet, range } = target;
    await keepTyping(workbook);
    const reason = staysReason(target, context, towards);
    if (reason) throw new UserError(reason);
    const state = context.lazyWorkbookRef.current;
    const cells = shiftedCells(target, context, towards);
    if (by > 0) refuseWholeSheet(sheet, cells, towards);
    const shift = async () => {
      // The grid's command shifts the selected cells.
      sheet.getRange(cells).activate();
      await gridCommand(id)(context, choice);
      range.activate();
    };
    const table = towards === "below" ? tableOfRecords(state, sheet, cells) : undefined;
    const below = tablesMoved(state, sheet, cells, towards) ?? [];
    if (!state || (!table && below.length === 0)) return shift();
    const records = table && recordsOf(table);
    if (by < 0 && cells.startRow === records?.startRow && cells.endRow === records.endRow)
      throw new UserError(t.allRecords());
    if (!(await shiftTables(runtime, state, sheet, { ...cells, by, table, below }, shift)))
      throw new UserError(t.unsavedRows());
  });

export const insertRows = defineCommand("insert-rows", {
  label: t.insertRows,
  icon: "insertRowAbove",
  run: eachBlock("rows", ({ api, sheet }, block, { lazyWorkbookRef }) => {
    refuseWholeSheet(sheet, block, "below");
    const state = lazyWorkbookRef.current;
    const first = state && firstRowsOfList(state, sheet, block.startRow, block.endRow - block.startRow + 1);
    return api.executeCommand(InsertRowCommand.id, first ?? newLines(sheet, block, "rows"));
  }),
});
export const insertColumns = defineCommand("insert-columns", {
  label: t.insertColumns,
  icon: "insertColumnLeft",
  run: eachBlock("columns", ({ api, sheet }, block) => {
    refuseWholeSheet(sheet, block, "right");
    return api.executeCommand(InsertColCommand.id, newLines(sheet, block, "columns"));
  }),
});
const insertDown = defineCommand("insert-cells-down", {
  label: ({ table }) => (table ? t.insertRecords() : t.insertDown()),
  run: shiftCells("sheet.command.insert-range-move-down-confirm", "below", 1),
});
const insertRight = defineCommand("insert-cells-right", {
  label: t.insertRight,
  run: shiftCells("sheet.command.insert-range-move-right-confirm", "right", 1),
});
export const deleteRows = defineCommand("delete-rows", {
  label: t.deleteRows,
  run: eachBlock("rows", ({ api }, range) => api.executeCommand("sheet.command.remove-row-confirm", { range })),
});
export const deleteColumns = defineCommand("delete-columns", {
  label: t.deleteColumns,
  run: eachBlock("columns", ({ api }, range) => api.executeCommand("sheet.command.remove-col-confirm", { range })),
});
const deleteUp = defineCommand("delete-cells-up", {
  label: ({ table }) => (table ? t.deleteRecords() : t.deleteUp()),
  run: shiftCells("sheet.command.delete-range-move-up-confirm", "below", -1),
});
const deleteLeft = defineCommand("delete-cells-left", {
  label: t.deleteLeft,
  run: shiftCells("sheet.command.delete-range-move-left-confirm", "right", -1),
});

type Choice = readonly [label: () => string, command: WorkbookCommand];

interface ChangeCellsDialogProps {
  readonly title: string;
  readonly choices: readonly Choice[];
  readonly onClose: () => void;
}

function ChangeCellsDialog({ title, choices, onClose }: ChangeCellsDialogProps) {
  const [command, setCommand] = useState(choices[0]?.[1].id ?? "");
  function submit() {
    onClose();
    sendCommand(command);
  }
  return (
    <Dialog title={title} width={320} closesOnBackdrop onClose={onClose} onSubmit={submit}>
      <RadioGroup
        aria-label={title}
        value={command}
        options={choices.map(([label, { id }]) => ({ value: id, label: label() }))}
        onChange={setCommand}
      />
    </Dialog>
  );
}

/**
 * Asks how to insert or delete cells. `alone` are the commands that shift only the cells below, or those to the right.
 */
const asksHow = (
  id: string,
  label: () => string,
  alone: Readonly<Record<Towards, Choice>>,
  lines: readonly Choice[],
): WorkbookCommand =>
  defineCommand(id, {
    label,
    opens({ host, target, onClose }) {
      const context = host.commandContext();
      const offered = (["below", "right"] as const).filter((towards) => !staysReason(target, context, towards));
      const state = context.lazyWorkbookRef.current;
      const isRecords = tableOfRecords(state, target.sheet, shiftedCells(target, context, "below")) !== undefined;
      const cells = offered.map((towards): Choice => {
        const [label, command] = alone[towards];
        return [isRecords && towards === "below" ? t.records : label, command];
      });
      // The first choice is preselected. If the cells below can't be shifted, that is the entire row, since people
      // rarely want to shift cells to the right.
      const choices = offered[0] === "below" ? [...cells, ...lines] : [...lines, ...cells];
      return <ChangeCellsDialog title={label()} choices={choices} onClose={onClose} />;
    },
  });

const insertCells = asksHow(
  "insert-cells-open",
  t.insertCells,
  { below: [t.shiftDown, insertDown], right: [t.shiftRight, insertRight] },
  [
    [t.wholeRows, insertRows],
    [t.wholeColumns, insertColumns],
  ],
);
const deleteCells = asksHow(
  "delete-cells-open",
  t.deleteCells,
  { below: [t.shiftUp, deleteUp], right: [t.shiftLeft, deleteLeft] },
  [
    [t.wholeRows, deleteRows],
    [t.wholeColumns, deleteColumns],
  ],
);

/** Inserts or deletes at once where whole rows or columns are selected, and asks how otherwise. */
const change = (rows: WorkbookCommand, columns: WorkbookCommand, cells: WorkbookCommand) =>
  onSelection(({ sheet, range }) => {
    if (range.getWidth() >= sheet.getMaxColumns()) return sendCommand(rows.id);
    return sendCommand(range.getHeight() >= sheet.getMaxRows() ? columns.id : cells.id);
  });
defineAction("insert-open", change(insertRows, insertColumns, insertCells), {
  "Mod+Shift+Equal": "",
  "Mod+NumpadAdd": "",
});
defineAction("delete-open", change(deleteRows, deleteColumns, deleteCells), {
  "Mod+Minus": "",
  "Mod+NumpadSubtract": "",
});

const WHOLE_LINES: Readonly<Record<string, WorkbookCommand>> = {
  [InsertRowCommand.id]: insertRows,
  [InsertColCommand.id]: insertColumns,
  [RemoveRowCommand.id]: deleteRows,
  [RemoveColCommand.id]: deleteColumns,
};

/**
 * Repeats the last command. For rows and columns, the grid's own command would only use the selected cells, and tear
 * the rows apart.
 */
const repeatLast: CommandHandler = ({ gridRef }) => {
  const grid = gridRef.current;
  const last = grid?.univer.__getInjector().get(IRepeatLastActionService).getAction();
  const lines = WHOLE_LINES[last?.id ?? ""];
  return lines ? sendCommand(lines.id) : grid?.api.executeCommand("sheet.command.repeat-last-action");
};
defineAction("repeat-last", repeatLast, { F4: "" });

export const hideRows = defineCommand("hide-rows", {
  label: t.hideRows,
  gridKeys: ["Mod+Digit9"],
  run: setHidden("rows", "hide"),
});
export const showRows = defineCommand("show-rows", {
  label: t.showRows,
  gridKeys: ["Mod+Shift+Digit9"],
  run: setHidden("rows", "show"),
});
export const hideColumns = defineCommand("hide-columns", {
  label: t.hideColumns,
  gridKeys: ["Mod+Digit0"],
  run: setHidden("columns", "hide"),
});
export const showColumns = defineCommand("show-columns", {
  label: t.showColumns,
  gridKeys: ["Mod+Shift+Digit0"],
  run: setHidden("columns", "show"),
});

export const INSERTING = {
  label: t.insertCells,
  items: [insertRows, insertColumns, "separator", insertDown, insertRight],
} as const;
export const DELETING = {
  label: t.deleteCells,
  items: [deleteRows, deleteColumns, "separator", deleteUp, deleteLeft],
} as const;

export const CELLS_GROUP: RibbonGroup<RibbonState> = {
  id: "cells",
  label: t.cells,
  icon: "table",
  items: [
    {
      kind: "stack",
      items: [
        { kind: "menu", icon: "insertRowAbove", enabled: hasSelection, ...INSERTING },
        { kind: "menu", icon: "deleteCells", enabled: hasSelection, ...DELETING },
        {
          kind: "menu",
          label: t.format,
          icon: "options",
          enabled: hasSelection,
          items: [
            rowHeight,
            fitRows,
            columnWidth,
            fitColumns,
            "separator",
            hideRows,
            showRows,
            hideColumns,
            showColumns,
            "separator",
            formatCells,
          ],
        },
      ],
    },
  ],
};
