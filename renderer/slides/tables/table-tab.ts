import type { MenuEntry, RibbonTab } from "../../ui-kit/index.ts";
import { arrangeMenu } from "../arrange/index.ts";
import type { EditorState } from "../editor/index.ts";
import { ALIGNMENTS, ANCHORS } from "../text/index.ts";
import { CELL_SIZE_GROUP } from "./cell-size.tsx";
import { clearCells, SELECT_COMMANDS } from "./choosing.ts";
import { PAINT_MENUS, STYLE_FLAGS } from "./look.tsx";
import { MERGE_ONWARD, mergeCells, splitCells } from "./merging.ts";
import { onTable, selectedTable } from "./selected-table.ts";
import { DELETE_TRACKS, deleteTable, INSERT_COLUMNS, INSERT_ROWS } from "./structure.ts";
import { styleGallery } from "./style-gallery.tsx";
import { t } from "./texts.ts";

export const TABLE_TAB: RibbonTab<EditorState> = {
  id: "table",
  label: t.table,
  when: (state) => selectedTable(state) !== undefined,
  groups: [
    {
      id: "styles",
      label: t.styles,
      icon: "table",
      items: [{ kind: "stack", ticks: true, items: STYLE_FLAGS }, styleGallery, { kind: "stack", items: PAINT_MENUS }],
    },
    {
      id: "tracks",
      label: t.rowsAndColumns,
      icon: "tableRows",
      items: [
        { kind: "menu", label: t.select, icon: "select", ...onTable(), items: SELECT_COMMANDS },
        { kind: "menu", label: t.delete, icon: "deleteCells", ...onTable(), items: [...DELETE_TRACKS, deleteTable] },
        { kind: "stack", items: INSERT_ROWS },
        { kind: "stack", items: INSERT_COLUMNS },
      ],
    },
    {
      id: "merging",
      label: t.merging,
      icon: "mergeCells",
      items: [
        { kind: "stack", items: [mergeCells, splitCells] },
        { kind: "stack", items: MERGE_ONWARD },
      ],
    },
    CELL_SIZE_GROUP,
    {
      id: "alignment",
      label: t.alignment,
      icon: "anchorMiddle",
      items: [{ kind: "rows", rows: [ALIGNMENTS.slice(0, 3), ANCHORS.map((anchor) => ({ ...anchor, ...onTable() }))] }],
    },
    { id: "arrange", label: t.table, icon: "layers", items: [arrangeMenu] },
  ],
};

const hidden = (state: EditorState) => !selectedTable(state);

export const TABLE_ENTRIES: readonly MenuEntry<EditorState>[] = [
  { kind: "submenu", label: t.insert, icon: "insertRowBelow", hidden, items: [...INSERT_ROWS, ...INSERT_COLUMNS] },
  { kind: "submenu", label: t.delete, icon: "deleteCells", hidden, items: [clearCells, ...DELETE_TRACKS, deleteTable] },
  { kind: "submenu", label: t.select, icon: "select", hidden, items: SELECT_COMMANDS },
  ...[mergeCells, splitCells].map((command) => ({ ...command, hidden })),
];
