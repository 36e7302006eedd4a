/** The ops that make and change tables. Rows and columns count from 0, the covered cells of a merge included. */
import { compact } from "../../../../shared/index.ts";
import {
  editTableStructure,
  mergeTableCells,
  setTableCellAnchor,
  setTableColWidth,
  setTableRowHeight,
} from "../../../file/index.ts";
import { isFiniteNumber, readChoice, TEXT_ANCHORS, withinFormat } from "../../fields.ts";
import { needs, refusal } from "../../guided-error.ts";
import { defineOp } from "../../op.ts";
import { addTableOp } from "./add-table.ts";
import { resolveTable } from "./resolve-table.ts";
import { setTableCellOp } from "./set-table-cell.ts";
import { setTableStyleOp } from "./set-table-style.ts";

const MERGE_KINDS = ["merge-right", "merge-down", "split"] as const;
const STRUCTURE_KINDS = ["insert-row", "delete-row", "insert-col", "delete-col"] as const;

const tableMergeOp = defineOp({
  scope: "slide",
  buildsOnContent: true,
  validate(op, ctx) {
    const table = resolveTable(ctx, op);
    const { row, col } = op;
    if (typeof op.kind !== "string" || !isFiniteNumber(row) || !isFiniteNumber(col))
      throw needs(op, '"kind", "row" and "col"');
    return { ...table, kind: readChoice(op, "kind", MERGE_KINDS), row, col };
  },
  apply({ index, el, kind, row, col }, { opened }, op) {
    const edited = mergeTableCells(opened, index, el.id, { kind, row, col });
    if (!edited) throw refusal(op, `${kind} is not possible at (${row}, ${col}) — check merge boundaries`);
    return { after: { elementId: edited.elementId } };
  },
});

const tableStructureOp = defineOp({
  scope: "slide",
  buildsOnContent: true,
  validate(op, ctx) {
    const table = resolveTable(ctx, op);
    if (typeof op.kind !== "string" || !isFiniteNumber(op.index)) throw needs(op, '"kind" and "index"');
    const kind = readChoice(op, "kind", STRUCTURE_KINDS);
    return { ...table, change: compact({ kind, index: op.index, before: op.before ? true : undefined }) };
  },
  apply({ index, el, change }, { opened }, op) {
    const edited = editTableStructure(opened, index, el.id, change);
    if (!edited) throw refusal(op, `${change.kind} at index ${change.index} failed (merges crossing the boundary?)`);
    return { after: { elementId: edited.elementId } };
  },
});

const setTableRowHeightOp = defineOp({
  scope: "slide",
  buildsOnContent: true,
  validate(op, ctx) {
    const table = resolveTable(ctx, op);
    const { row, hEmu } = op;
    if (!isFiniteNumber(row) || !isFiniteNumber(hEmu)) throw needs(op, '"row" and "hEmu"');
    return { ...table, row, hEmu: withinFormat(op, "hEmu", hEmu) };
  },
  apply({ slide, el, row, hEmu }, _ctx, op) {
    if (setTableRowHeight(slide, el.id, row, hEmu)) return {};
    throw refusal(op, `row ${row} does not exist on "${el.id}"`);
  },
});

const setTableColWidthOp = defineOp({
  scope: "slide",
  buildsOnContent: true,
  validate(op, ctx) {
    const table = resolveTable(ctx, op);
    const { col, wEmu } = op;
    if (!isFiniteNumber(col) || !isFiniteNumber(wEmu)) throw needs(op, '"col" and "wEmu"');
    return { ...table, col, wEmu: withinFormat(op, "wEmu", wEmu) };
  },
  apply({ slide, el, col, wEmu }, _ctx, op) {
    if (setTableColWidth(slide, el.id, col, wEmu)) return {};
    throw refusal(op, `column ${col} does not exist on "${el.id}"`);
  },
});

const setTableCellAnchorOp = defineOp({
  scope: "slide",
  buildsOnContent: true,
  validate(op, ctx) {
    const table = resolveTable(ctx, op);
    const { row, col } = op;
    if (!isFiniteNumber(row) || !isFiniteNumber(col)) throw needs(op, '"row" and "col"');
    return { ...table, row, col, anchor: readChoice(op, "anchor", TEXT_ANCHORS) };
  },
  apply({ slide, el, row, col, anchor }, _ctx, op) {
    if (setTableCellAnchor(slide, el.id, row, col, anchor)) return {};
    throw refusal(op, `cell (${row}, ${col}) does not exist on "${el.id}"`);
  },
});

export const TABLE_OPS = {
  addTable: addTableOp,
  setTableCell: setTableCellOp,
  tableMerge: tableMergeOp,
  tableStructure: tableStructureOp,
  setTableRowHeight: setTableRowHeightOp,
  setTableCellAnchor: setTableCellAnchorOp,
  setTableColWidth: setTableColWidthOp,
  setTableStyle: setTableStyleOp,
};
