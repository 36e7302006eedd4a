/** Cells show the colours of their table without having them. What is copied from other cells of the grid brings those along. */
import type { IRange, IStyleData } from "@univerjs/core";
import {
  AutoFillCommand,
  InsertColByRangeCommand,
  InsertRowByRangeCommand,
  RefillCommand,
  SheetCopyDownCommand,
  SheetCopyRightCommand,
} from "@univerjs/sheets";
import { getOrCreate, isRecord } from "../../../shared/index.ts";
import { areaContains, type CellArea, type SheetTable, type TableLook } from "../../../shared/workbook/index.ts";
import { builtInLook } from "../../../xlsx-runtime/file/portable.ts";
import { type AddedTable, mapAreaToCurrent, type SheetId, type StructuralOp } from "../journal/index.ts";
import { filePivots, type LazyWorkbook, storedTables } from "../view/index.ts";
import type { Recording } from "./recorder.ts";

const COPYING: ReadonlySet<string> = new Set(
  [
    AutoFillCommand,
    InsertColByRangeCommand,
    InsertRowByRangeCommand,
    RefillCommand,
    SheetCopyDownCommand,
    SheetCopyRightCommand,
  ].map(({ id }) => id),
);

export const copiesFormats = ({ trigger }: Recording): boolean => trigger !== undefined && COPYING.has(trigger);

/** Pasted cells and painted formats bring every property, set or not. People set one at a time. */
export const isWholeFormat = (style: object): boolean => "pd" in style && "tr" in style && "ff" in style;

/** What is typed comes with the format in which the cell is shown. Who sets a format sets nothing else. */
export const isContent = (given: unknown): boolean => isRecord(given) && ("v" in given || "f" in given || "p" in given);

/** Whether a cell is given a format that may show the colours of a table's other rows. */
export const bringsLook = (given: unknown): boolean =>
  isRecord(given) && Boolean(given.s) && (isContent(given) || (isRecord(given.s) && isWholeFormat(given.s)));

/** Whether a cell loses a format of its own that may have covered those colours. */
export function uncoversLook(given: unknown): boolean {
  if (!isRecord(given)) return given === null;
  if (!isRecord(given.s)) return "s" in given && !given.s;
  const { bg, bd } = given.s as IStyleData;
  return ("bg" in given.s && !bg?.rgb) || ("bd" in given.s && !Object.values(bd ?? {}).every(Boolean));
}

/** With their areas as they are now. */
export function tablesOn({ file, editJournal }: LazyWorkbook, sheetId: SheetId): SheetTable[] {
  const ops = editJournal.structuralOps.get(sheetId) ?? [];
  const stored = storedTables({ file, editJournal }, sheetId);
  return [
    ...stored.flatMap((table) => {
      const range = mapAreaToCurrent(ops, table.range);
      return range ? [{ ...table, range }] : [];
    }),
    ...editJournal.tableAdds
      .filter((table) => table.sheetId === sheetId)
      .map((table) => describedTable(table, file.themeColors)),
  ];
}

/** A new table as the file's own are described. */
export function describedTable(
  added: Omit<AddedTable, "sheetId" | "name" | "columnNames">,
  themeColors: LazyWorkbook["file"]["themeColors"],
): SheetTable {
  const { area, style = "", bandedRows, hasTotals, lacksHeader, inFile } = added;
  const rows = { headerRowCount: lacksHeader ? 0 : 1, totalsRowCount: Number(hasTotals ?? false) };
  if (inFile) return { ...inFile.table, range: area, ...rows };
  // A save sets off no columns of it.
  const { firstColumnFill, lastColumnFill, ...look } = builtInLook(style, themeColors);
  return { range: area, ...rows, showRowStripes: bandedRows, showColumnStripes: false, ...look };
}

/** The look that a save gives to new pivot tables. */
export const newPivotLook = ({ file }: Pick<LazyWorkbook, "file">): TableLook =>
  builtInLook("PivotStyleLight16", file.themeColors);

function pivotLooksOn(state: LazyWorkbook, sheetId: SheetId): (TableLook & { readonly range: CellArea })[] {
  const parts = new Map(state.file.sheets.flatMap(({ pivotTables }) => pivotTables).map((part) => [part.path, part]));
  return [...filePivots(state), ...state.editJournal.pivotAdds]
    .filter((pivot) => pivot.sheetId === sheetId)
    .map((pivot) => {
      const { headerFill, headerFontColor, stripeFill, wholeTableFill } =
        ("path" in pivot && parts.get(pivot.path)) || newPivotLook(state);
      return { range: pivot.location, headerFill, headerFontColor, stripeFill, wholeTableFill };
    });
}

/** Which of the table's rows or columns the format was copied from is not known, so none of its colours stay. */
export function withoutLook(
  look: TableLook,
  bold = [look.headerFill, look.totalRowFill],
): (style: IStyleData) => IStyleData {
  const colorsOf = (kind: string) =>
    new Set(Object.entries(look).flatMap(([name, color]) => (name.endsWith(kind) ? [String(color)] : [])));
  const [fills, fonts, borders] = ["Fill", "FontColor", "BorderColor"].map(colorsOf);
  const has = (colors: ReadonlySet<string> | undefined, color: IStyleData["bg"]) => colors?.has(color?.rgb ?? "");
  return ({ bg, cl, bd, bl, ...own }) => {
    const edges = Object.entries(bd ?? {}).filter(([, edge]) => !has(borders, edge?.cl));
    return {
      ...own,
      ...(bl !== undefined && !(bg?.rgb && bold.includes(bg.rgb)) && { bl }),
      ...(bg && !has(fills, bg) && { bg }),
      ...(cl && !has(fonts, cl) && { cl }),
      ...(edges.length > 0 && { bd: Object.fromEntries(edges) }),
    };
  };
}

/** New rows and columns look like those before them, which may be the last of a table. */
function beforeInserted(ops: readonly StructuralOp[]): (row: number, column: number) => readonly [number, number] {
  const last = ops.flatMap((op) => (op.kind === "insert-rows" || op.kind === "insert-cols" ? [op] : [])).at(-1);
  return (row, column) => {
    const line = last?.kind === "insert-rows" ? row : column;
    if (!last || line < last.index || line >= last.index + last.count) return [row, column];
    return last.kind === "insert-rows" ? [last.index - 1, column] : [row, last.index - 1];
  };
}

/** By the cells that are moved, the tables that go along with them, as they will be there. */
export const comingTables = new WeakMap<IRange, readonly SheetTable[]>();

/**
 * What a cell has of a format that was copied to it. Absent on a sheet without tables, where that is all of it. Those that
 * are `coming` follow their cells.
 */
export function ownFormats(
  state: LazyWorkbook,
  sheetId: SheetId,
  coming: readonly SheetTable[] = [],
): ((row: number, column: number, style: IStyleData) => IStyleData) | undefined {
  const shown = [
    ...[...tablesOn(state, sheetId), ...coming].map((table) => ({ area: table.range, strip: withoutLook(table) })),
    // Its headings and totals are bold themselves, for programs that don't show its look.
    ...pivotLooksOn(state, sheetId).map((pivot) => ({ area: pivot.range, strip: withoutLook(pivot, []) })),
  ];
  if (shown.length === 0) return undefined;
  const tables = shown.map(({ area, strip }) => {
    // Of a long list, thousands of cells share a format.
    const known = new Map<IStyleData, IStyleData>();
    // Where only the table gave the copied cell its colours, the one that it is copied to has none of its own either.
    const bare = (style: IStyleData) => ({ ...(isWholeFormat(style) && { bg: null, cl: null }), ...strip(style) });
    return { area, own: (style: IStyleData) => getOrCreate(known, style, () => bare(style)) };
  });
  const lineBefore = beforeInserted(state.editJournal.structuralOps.get(sheetId) ?? []);
  return (row, column, style) => {
    const before = lineBefore(row, column);
    const table = tables.find(({ area }) => areaContains(area, row, column) || areaContains(area, ...before));
    return table?.own(style) ?? style;
  };
}
