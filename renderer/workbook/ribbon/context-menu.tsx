/** The context menu of cells, headers and sheet tabs. */
import { IContextMenuService } from "@univerjs/ui";
import { defineMessages, MenuAt, type MenuEntry, type MenuItems } from "../../ui-kit/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import * as cells from "./commands/cells.tsx";
import { copy, cut, PASTE_SPECIAL, paste } from "./commands/clipboard.ts";
import { clearContents } from "./commands/editing.tsx";
import { formatCells } from "./commands/format-cells.tsx";
import { followLink, link } from "./commands/links.tsx";
import { editNote } from "./commands/notes.ts";
import { sheetMenu } from "./commands/sheets.tsx";
import { columnWidth, fitColumns, fitRows, rowHeight } from "./commands/sizes.tsx";
import { filter, sortAsc, sortCustom, sortDesc } from "./commands/sort-filter.ts";
import { isPointingAtCells, isSheetTab } from "./sheet-tabs.ts";
import { type ContextMenuPlace, hasSelection, type RibbonState, ribbonStore, useRibbon } from "./state.ts";

const t = defineMessages({
  pasteSpecial: ["选择性粘贴", "Paste Special"],
  sort: ["排序", "Sort"],
});

type Entries = readonly MenuEntry<RibbonState>[];

const CLIPBOARD: Entries = [
  cut,
  copy,
  paste,
  { kind: "submenu", label: t.pasteSpecial, enabled: hasSelection, items: PASTE_SPECIAL },
  "separator",
];

const MENUS: Readonly<Record<ContextMenuPlace["over"], MenuItems<RibbonState>>> = {
  sheets: sheetMenu,
  pasting: PASTE_SPECIAL,
  cells: [
    ...CLIPBOARD,
    { kind: "submenu", ...cells.INSERTING },
    { kind: "submenu", ...cells.DELETING },
    clearContents,
    "separator",
    { kind: "submenu", label: t.sort, icon: "sort", items: [sortAsc, sortDesc, sortCustom] },
    filter,
    "separator",
    editNote,
    followLink,
    link,
    "separator",
    formatCells,
  ],
  rows: [
    ...CLIPBOARD,
    cells.insertRows,
    cells.deleteRows,
    clearContents,
    "separator",
    rowHeight,
    fitRows,
    cells.hideRows,
    cells.showRows,
    "separator",
    formatCells,
  ],
  columns: [
    ...CLIPBOARD,
    cells.insertColumns,
    cells.deleteColumns,
    clearContents,
    "separator",
    columnWidth,
    fitColumns,
    cells.hideColumns,
    cells.showColumns,
    "separator",
    formatCells,
  ],
};

/** Opens the context menu. The grid has already selected what was clicked. */
export function followContextMenu(runtime: GridRuntime, grid: HTMLElement | null): { dispose(): void } {
  const close = () => ribbonStore.setState({ contextMenu: null });
  function open({ clientX, clientY }: MouseEvent, over: ContextMenuPlace["over"]) {
    close();
    // The menu opens after the mouse event, which would otherwise count as a click beside the menu and close it.
    requestAnimationFrame(() => ribbonStore.setState({ contextMenu: { x: clientX, y: clientY, over } }));
  }
  const overTabs = (event: MouseEvent) => isSheetTab(event.target) && open(event, "sheets");
  grid?.addEventListener("contextmenu", overTabs);
  const overCells = runtime.univer
    .__getInjector()
    .get(IContextMenuService)
    .registerContextMenuHandler({
      // While people select cells for a formula, a right click there doesn't change the selection.
      handleContextMenu: (event, kind) =>
        !isPointingAtCells(runtime) &&
        open(event, /rowHeader$/.test(kind) ? "rows" : /colHeader$/.test(kind) ? "columns" : "cells"),
      hideContextMenu: close,
      get visible() {
        return ribbonStore.getState().contextMenu !== null;
      },
    });
  return {
    dispose() {
      grid?.removeEventListener("contextmenu", overTabs);
      overCells.dispose();
    },
  };
}

export function GridContextMenu() {
  const place = useRibbon((state) => state.contextMenu);
  if (!place) return null;
  return <MenuAt point={place} items={MENUS[place.over]} onClose={() => ribbonStore.setState({ contextMenu: null })} />;
}
