/** Choosing cells without the pointer, and the keys that act on chosen cells rather than on their table. */
import { api, cellsIn, chooseCells, type EditorCommand, type EditorState, select } from "../editor/index.ts";
import { beginTextEditing, endTextEditing } from "../text/index.ts";
import { editTable, needsCell, onTable, targetOf, wholeRange, withTarget } from "./selected-table.ts";
import { t } from "./texts.ts";

function selectLine(name: "selectRow" | "selectColumn"): EditorCommand {
  return {
    id: `tables.${name}`,
    label: t[name],
    icon: name === "selectRow" ? "tableRows" : "tableColumns",
    ...onTable(needsCell),
    run: withTarget(({ table, range }) => {
      const [down, across] = name === "selectRow" ? [range, wholeRange(table)] : [wholeRange(table), range];
      endTextEditing();
      chooseCells(table.sourceId, { row: down.top, col: across.left }, { row: down.bottom, col: across.right });
    }),
  };
}

const selectTable: EditorCommand = {
  id: "tables.selectTable",
  label: t.selectTable,
  icon: "table",
  run: ({ selectedIds }) => {
    endTextEditing();
    select(selectedIds);
  },
};

export const SELECT_COMMANDS = [selectLine("selectRow"), selectLine("selectColumn"), selectTable];

const hasChosenCells = (state: EditorState) => !state.editingCell && targetOf(state)?.isWhole === false;

export const clearCells: EditorCommand = {
  id: "tables.clear",
  label: t.clearCells,
  icon: "eraser",
  keys: ["Delete", "Backspace"],
  hidden: (state) => !hasChosenCells(state),
  run: withTarget(({ table, range }) =>
    editTable(table, [
      ({ slideIndex, sourceId }) => {
        const texts = cellsIn(table, range).map(({ row, col }) => ({ sourceId, cell: { row, col }, paragraphs: [] }));
        return api.editTexts({ slideIndex, texts });
      },
    ]),
  ),
};

const editCell: EditorCommand = {
  id: "tables.editCell",
  label: t.editCell,
  keys: ["F2", "Enter"],
  inTextFields: false,
  enabled: (state) => state.tool.kind === "select" && !state.editingCell && targetOf(state) !== undefined,
  run: withTarget(({ table: { sourceId }, range }) =>
    beginTextEditing({ sourceId, row: range.top, col: range.left }, "all"),
  ),
};

export const TABLE_KEYS: readonly EditorCommand[] = [
  clearCells,
  editCell,
  { ...selectTable, id: "tables.leaveCells", keys: ["Escape"], enabled: hasChosenCells },
];
