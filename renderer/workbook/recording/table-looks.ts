/**
 * Separates the cells' own formats from those of their table. The grid copies formats as displayed, so cells that were
 * copied within a table have its colours.
 */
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
import { type LazyWorkbook, pivotsOn, storedTables } from "../view/index.ts";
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

/**
 * Whether a format is complete, as with pasted cells and the format painter. People's own changes only set some
 * properties.
 */
export const isWholeFormat = (style: object): boolean => "pd" in style && "tr" in style && "ff" in style;

/** Whether a change writes contents. Typed contents come with the displayed format of the cell. */
export const isContent = (given: unknown): boolean => isRecord(given) && ("v" in given || "f" in given || "p" in given);

/** Whether a change may bring a table's colours into a cell. */
export const bringsLook = (given: unknown): boolean =>
  isRecord(given) && Boolean(given.s) && (isContent(given) || (isRecord(given.s) && isWholeFormat(given.s)));

/** Whether a change removes a cell's own format, so that the table's becomes visible. */
export function uncoversLook(given: unknown): boolean {
  if (!isRecord(given)) return given === null;
  if (!isRecord(given.s)) return "s" in given && !given.s;
  const { bg, bd } = given.s as IStyleData;
  return ("bg" in given.s && !bg?.rgb) || ("bd" in given.s && !Object.values(bd ?? {}).every(Boolean));
}

/** The file's tables on a sheet, in their present places. */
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

/** A new table in the form of the file's tables. */
export function describedTable(
  added: Omit<AddedTable, "sheetId" | "name" | "columnNames">,
  themeColors: LazyWorkbook["file"]["themeColors"],
): SheetTable {
  const { area, style = "", bandedRows, hasTotals, lacksHeader, inFile } = added;
  const rows = { headerRowCount: lacksHeader ? 0 : 1, totalsRowCount: Number(hasTotals ?? false) };
  if (inFile) return { ...inFile.table, range: area, ...rows };
  // New tables have no special formats for the first and last column.
  const { firstColumnFill, lastColumnFill, ...look } = builtInLook(style, themeColors);
  return { range: area, ...rows, showRowStripes: bandedRows, showColumnStripes: false, ...look };
}

/** The format of new pivot tables. */
export const newPivotLook = ({ file }: Pick<LazyWorkbook, "file">): TableLook =>
  builtInLook("PivotStyleLight16", file.themeColors);

function pivotLooksOn(state: LazyWorkbook, sheetId: SheetId): (TableLook & { readonly range: CellArea })[] {
  const parts = new Map(state.file.sheets.flatMap(({ pivotTables }) => pivotTables).map((part) => [part.path, part]));
  return pivotsOn(state, sheetId).map((pivot) => {
    const { headerFill, headerFontColor, stripeFill, wholeTableFill } =
      ("path" in pivot && parts.get(pivot.path)) || newPivotLook(state);
    return { range: pivot.location, headerFill, headerFontColor, stripeFill, wholeTableFill };
  });
}

/** Removes all colours of a table from a format, since it isn't known from which of its cells the format was copied. */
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

/** Maps a cell of inserted rows or columns to the one before them, from which it took its format. */
function beforeInserted(ops: readonly StructuralOp[]): (row: number, column: number) => readonly [number, number] {
  const last = ops.flatMap((op) => (op.kind === "insert-rows" || op.kind === "insert-cols" ? [op] : [])).at(-1);
  return (row, column) => {
    const line = last?.kind === "insert-rows" ? row : column;
    if (!last || line < last.index || line >= last.index + last.count) return [row, column];
    return last.kind === "insert-rows" ? [last.index - 1, column] : [row, last.index - 1];
  };
}

/** The tables that are being moved, in their new places, by the range of the moved cells. */
export const comingTables = new WeakMap<IRange, readonly SheetTable[]>();

/**
 * Returns a function that removes a table's colours from a copied format. Undefined on a sheet without tables. `coming`
 * has tables that are being moved with the cells.
 */
export function ownFormats(
  state: LazyWorkbook,
  sheetId: SheetId,
  coming: readonly SheetTable[] = [],
): ((row: number, column: number, style: IStyleData) => IStyleData) | undefined {
  const shown = [
    ...[...tablesOn(state, sheetId), ...coming].map((table) => ({ area: table.range, strip: withoutLook(table) })),
    // Headings and totals of pivot tables are bold in the cells' own formats, for programs that don't apply the table's
    // style.
    ...pivotLooksOn(state, sheetId).map((pivot) => ({ area: pivot.range, strip: withoutLook(pivot, []) })),
  ];
  if (shown.length === 0) return undefined;
  const tables = shown.map(({ area, strip }) => {
    // The results are remembered, since thousands of cells in a long list share a format.
    const known = new Map<IStyleData, IStyleData>();
    // If the copied cell only had the table's colours, the target gets none of its own.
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
