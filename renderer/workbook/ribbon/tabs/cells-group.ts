import type { RibbonGroup } from "../../../ui-kit/index.ts";
import { hasSelection, sends } from "../send.ts";
import type { RibbonState } from "../state.ts";
import { t } from "./messages.ts";

export const insertRows = sends("insert-rows", { label: t.insertRows, icon: "insertRowAbove" });
export const insertColumns = sends("insert-columns", { label: t.insertColumns, icon: "insertColumnLeft" });
export const insertDown = sends("insert-cells-down", { label: t.insertDown });
export const insertRight = sends("insert-cells-right", { label: t.insertRight });
export const deleteRows = sends("delete-rows", { label: t.deleteRows });
export const deleteColumns = sends("delete-columns", { label: t.deleteColumns });
export const deleteUp = sends("delete-cells-up", { label: t.deleteUp });
export const deleteLeft = sends("delete-cells-left", { label: t.deleteLeft });
export const rowHeight = sends("row-height-open", { label: t.rowHeight });
export const fitRows = sends("fit-rows", { label: t.fitRows });
export const columnWidth = sends("col-width-open", { label: t.columnWidth });
export const fitColumns = sends("fit-columns", { label: t.fitColumns });
export const hideRows = sends("hide-rows", { label: t.hideRows });
export const showRows = sends("show-rows", { label: t.showRows });
export const hideColumns = sends("hide-columns", { label: t.hideColumns });
export const showColumns = sends("show-columns", { label: t.showColumns });
export const formatCells = sends("format-cells", { label: t.formatCells, icon: "options", keys: ["Mod+1"] });

export const CELLS_GROUP: RibbonGroup<RibbonState> = {
  id: "cells",
  label: t.cells,
  icon: "table",
  items: [
    {
      kind: "stack",
      items: [
        {
          kind: "menu",
          label: t.insertCells,
          icon: "insertRowAbove",
          enabled: hasSelection,
          items: [insertRows, insertColumns, "separator", insertDown, insertRight],
        },
        {
          kind: "menu",
          label: t.deleteCells,
          icon: "deleteCells",
          enabled: hasSelection,
          items: [deleteRows, deleteColumns, "separator", deleteUp, deleteLeft],
        },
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
