/** The menu on the right button over cells and headers. */
import { IContextMenuService } from "@univerjs/ui";
import { MenuAt, type MenuEntry } from "../../ui-kit/index.ts";
import type { GridRuntime } from "../grid/index.ts";
import { hasSelection } from "./send.ts";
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

const MENUS: Readonly<Record<ContextMenuPlace["over"], Entries>> = {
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
export function followContextMenu({ univer }: GridRuntime): { dispose(): void } {
  const close = () => ribbonStore.setState({ contextMenu: null });
  return univer
    .__getInjector()
    .get(IContextMenuService)
    .registerContextMenuHandler({
      handleContextMenu({ clientX, clientY }, kind) {
        const over = /rowHeader$/.test(kind) ? "rows" : /colHeader$/.test(kind) ? "columns" : "cells";
        close();
        // The press that asked for it must be over, or it would count as one beside the menu.
        requestAnimationFrame(() => ribbonStore.setState({ contextMenu: { x: clientX, y: clientY, over } }));
      },
      hideContextMenu: close,
      get visible() {
        return ribbonStore.getState().contextMenu !== null;
      },
    });
}

export function GridContextMenu() {
  const place = useRibbon((state) => state.contextMenu);
  if (!place) return null;
  return <MenuAt point={place} items={MENUS[place.over]} onClose={() => ribbonStore.setState({ contextMenu: null })} />;
}
