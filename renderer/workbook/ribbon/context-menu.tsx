/** The menu on the right button over cells, headers and the sheets' tabs. */
import { IContextMenuService } from "@univerjs/ui";
import { MenuAt, type MenuEntry, type MenuItems } from "../../ui-kit/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import { hasSelection } from "./send.ts";
import { isSheetTab, sheetMenu } from "./sheet-menu.ts";
import { type ContextMenuPlace, type RibbonState, ribbonStore, useRibbon } from "./state.ts";
import * as cells from "./tabs/cells-group.ts";
import { copy, cut, PASTE_SPECIAL, paste } from "./tabs/clipboard-group.ts";
import { clearContents, filter, sortAsc, sortCustom, sortDesc } from "./tabs/editing-group.ts";
import { editNote, followLink, link } from "./tabs/insert-tab.ts";
import { t } from "./tabs/messages.ts";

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
  cells: [
    ...CLIPBOARD,
    {
      kind: "submenu",
      label: t.insertCells,
      items: [cells.insertRows, cells.insertColumns, "separator", cells.insertDown, cells.insertRight],
    },
    {
      kind: "submenu",
      label: t.deleteCells,
      items: [cells.deleteRows, cells.deleteColumns, "separator", cells.deleteUp, cells.deleteLeft],
    },
    clearContents,
    "separator",
    { kind: "submenu", label: t.sort, icon: "sort", items: [sortAsc, sortDesc, sortCustom] },
    filter,
    "separator",
    editNote,
    followLink,
    link,
    "separator",
    cells.formatCells,
  ],
  rows: [
    ...CLIPBOARD,
    cells.insertRows,
    cells.deleteRows,
    clearContents,
    "separator",
    cells.rowHeight,
    cells.fitRows,
    cells.hideRows,
    cells.showRows,
    "separator",
    cells.formatCells,
  ],
  columns: [
    ...CLIPBOARD,
    cells.insertColumns,
    cells.deleteColumns,
    clearContents,
    "separator",
    cells.columnWidth,
    cells.fitColumns,
    cells.hideColumns,
    cells.showColumns,
    "separator",
    cells.formatCells,
  ],
};

/** The framework knows what was hit, and has selected it by then. */
export function followContextMenu({ univer }: GridRuntime, grid: HTMLElement | null): { dispose(): void } {
  const close = () => ribbonStore.setState({ contextMenu: null });
  function open({ clientX, clientY }: MouseEvent, over: ContextMenuPlace["over"]) {
    close();
    // The press that asked for it must be over, or it would count as one beside the menu.
    requestAnimationFrame(() => ribbonStore.setState({ contextMenu: { x: clientX, y: clientY, over } }));
  }
  const overTabs = (event: MouseEvent) => isSheetTab(event.target) && open(event, "sheets");
  grid?.addEventListener("contextmenu", overTabs);
  const overCells = univer
    .__getInjector()
    .get(IContextMenuService)
    .registerContextMenuHandler({
      handleContextMenu: (event, kind) =>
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
