/** Random operations of agents, of all kinds and in all sheets. They are always the same for a seed. */
import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import {
  areaAddress,
  type CellArea,
  cellAddress,
  columnLabel,
  type WorkbookOperation,
  type WorkbookOperationName,
} from "../../../../shared/workbook/index.ts";
import { areaFrom, type OperationsByName } from "../../plans/index.ts";
import { dice } from "../../saving/testing/dice.ts";

/** Creates an operation of each kind. Undefined if the workbook has nothing that it could be applied to. */
type Makers = {
  readonly [Name in WorkbookOperationName]: (
    sheetId: string,
    sheet: FWorksheet,
  ) => Omit<OperationsByName[Name], "op"> | undefined;
};

/** The operations that need files from outside of the workbook, or a page. */
const LEFT_OUT = ["add_image", "edit_chart", "edit_shape", "delete_visual"] as const;

export function randomOperations(workbook: FWorkbook, seed: number): () => WorkbookOperation {
  const roll = dice(seed);
  const pick = <Item>(...items: readonly [Item, ...Item[]]): Item => items[roll(items.length)] ?? items[0];
  let tables: { readonly sheetId: string; readonly tableName: string }[] = [];
  let names: string[] = [];

  const place = (sheet: FWorksheet) => {
    const { endRow, endColumn } = sheet.getDataRange().getRange();
    return { row: roll(Math.min(endRow + 3, 400)), column: roll(Math.min(endColumn + 3, 30)) };
  };
  const block = (sheet: FWorksheet, maxRows = 5, maxColumns = 3): CellArea => {
    const { row, column } = place(sheet);
    return areaFrom(row, column, 1 + roll(maxRows), 1 + roll(maxColumns));
  };
  const address = (sheet: FWorksheet) => {
    const { row, column } = place(sheet);
    return cellAddress(row, column);
  };
  const range = (sheet: FWorksheet, ...size: [number?, number?]) => areaAddress(block(sheet, ...size));
  const column = (sheet: FWorksheet) => columnLabel(place(sheet).column);
  const other = () => {
    const sheets = workbook.getSheets();
    return sheets[roll(sheets.length)] ?? workbook.getActiveSheet();
  };
  const qualified = (sheet: FWorksheet) => `'${sheet.getSheetName().replaceAll("'", "''")}'!`;
  const formula = (sheet: FWorksheet) => {
    const from = other();
    const prefix = from.getSheetId() === sheet.getSheetId() ? "" : qualified(from);
    return `=${pick("SUM", "COUNT", "MAX")}(${prefix}${range(from)})`;
  };
  const value = (sheet: FWorksheet) =>
    pick<() => string | number | boolean | null>(
      () => roll(1000),
      () => roll(1000) / 8,
      () => `Text ${roll(30)}`,
      () => formula(sheet),
      () => `2026-0${1 + roll(9)}-1${roll(9)}`,
      () => `¥${1 + roll(9)},200`,
      () => `${roll(90)}%`,
      () => null,
    )();
  const heading = (sheet: FWorksheet) => ({ row: place(sheet).row + 1, count: 1 + roll(3) });
  const newName = () => `N_${roll(10_000)}`;
  const ofTable = () => (tables.length > 0 ? tables[roll(tables.length)] : undefined);

  const makers: Omit<Makers, (typeof LEFT_OUT)[number]> = {
    set_cell: (sheetId, sheet) => ({ sheetId, address: address(sheet), value: value(sheet) }),
    set_formula: (sheetId, sheet) => ({ sheetId, address: address(sheet), formula: formula(sheet) }),
    clear_cell: (sheetId, sheet) => ({ sheetId, address: address(sheet) }),
    set_range(sheetId, sheet) {
      const [rows, columns] = [1 + roll(4), 1 + roll(3)];
      const values = Array.from({ length: rows }, () => Array.from({ length: columns }, () => value(sheet)));
      return { sheetId, start: address(sheet), values };
    },
    clear_range: (sheetId, sheet) => ({ sheetId, range: range(sheet) }),
    fill_range(sheetId, sheet) {
      const source = block(sheet, 2, 2);
      const [height, width] = [source.endRow - source.startRow + 1, source.endColumn - source.startColumn + 1];
      const filled = areaFrom(source.startRow, source.startColumn, height * (1 + roll(4)), width * (1 + roll(2)));
      return { sheetId, source: areaAddress(source), target: areaAddress(filled) };
    },
    copy_range(sheetId, sheet) {
      const from = other();
      return { sheetId, sourceSheetId: from.getSheetId(), source: range(from), target: address(sheet) };
    },
    convert_to_values: (sheetId, sheet) => ({ sheetId, range: range(sheet) }),
    format_range(sheetId, sheet) {
      const format = pick(
        { bold: true, fillColor: "#FFEE00" },
        { numberFormat: "0.00" },
        { numberFormat: null, bold: null, fontColor: "#112233" },
        { border: { type: "all" as const } },
        { horizontalAlign: "center" as const, wrapText: true },
      );
      return { sheetId, range: range(sheet), format };
    },
    sort_range(sheetId, sheet) {
      const area = block(sheet, 8);
      const byColumn = columnLabel(area.startColumn);
      return { sheetId, range: areaAddress(area), byColumn, order: pick("asc", "desc"), hasHeader: roll(2) === 0 };
    },
    merge_cells: (sheetId, sheet) => ({ sheetId, range: range(sheet, 3) }),
    unmerge_cells: (sheetId, sheet) => ({ sheetId, range: range(sheet, 8, 6) }),
    find_replace: (sheetId, sheet) => ({
      sheetId,
      range: range(sheet, 20, 6),
      find: pick("1", "i", "Text"),
      replace: "2",
    }),
    set_hyperlink: (sheetId, sheet) => ({
      sheetId,
      address: address(sheet),
      target: pick("https://example.com/a", null),
    }),
    set_note: (sheetId, sheet) => ({ sheetId, address: address(sheet), text: pick(`Note ${roll(99)}`, null) }),
    insert_rows: (sheetId, sheet) => ({ sheetId, ...heading(sheet) }),
    delete_rows: (sheetId, sheet) => ({ sheetId, ...heading(sheet) }),
    insert_cols: (sheetId, sheet) => ({ sheetId, column: column(sheet), count: 1 + roll(2) }),
    delete_cols: (sheetId, sheet) => ({ sheetId, column: column(sheet), count: 1 }),
    set_row_height: (sheetId, sheet) => ({ sheetId, ...heading(sheet), heightPoints: 12 + roll(40) }),
    set_col_width: (sheetId, sheet) => ({ sheetId, column: column(sheet), count: 1, widthPx: 30 + roll(200) }),
    set_rows_hidden: (sheetId, sheet) => ({ sheetId, ...heading(sheet), hidden: roll(3) > 0 }),
    set_cols_hidden: (sheetId, sheet) => ({ sheetId, column: column(sheet), count: 1, hidden: roll(3) > 0 }),
    set_freeze: (sheetId) => ({ sheetId, rows: roll(3), columns: roll(2) }),
    add_sheet: () => (workbook.getSheets().length < 6 ? { name: `New ${roll(1000)}` } : undefined),
    delete_sheet: (sheetId) => (workbook.getSheets().length > 3 ? { sheetId } : undefined),
    duplicate_sheet: (sheetId) => (workbook.getSheets().length < 5 ? { sheetId } : undefined),
    rename_sheet: (sheetId) => ({ sheetId, name: `Peter's ${roll(1000)}` }),
    set_sheet_hidden: (sheetId) => ({ sheetId, hidden: roll(3) === 0 }),
    move_sheet: (sheetId) => ({ sheetId, position: 1 + roll(4) }),
    protect_sheet: (sheetId) => ({ sheetId, protected: roll(2) === 0 }),
    add_defined_name(_, sheet) {
      const name = newName();
      names.push(name);
      const { startRow, endRow, startColumn, endColumn } = block(sheet);
      const corner = (row: number, at: number) => `$${columnLabel(at)}$${row + 1}`;
      return { name, ref: `${qualified(sheet)}${corner(startRow, startColumn)}:${corner(endRow, endColumn)}` };
    },
    delete_defined_name() {
      const [name, ...others] = names;
      names = others;
      return name === undefined ? undefined : { name };
    },
    add_chart: (sheetId, sheet) => ({ sheetId, chartType: pick("column", "line", "pie"), dataRange: range(sheet) }),
    add_sparkline: (sheetId, sheet) => ({ sheetId, type: pick("line", "column"), dataRange: range(sheet, 1, 5) }),
    add_shape: (sheetId, sheet) => ({ sheetId, shapeType: "textbox", anchorCell: address(sheet), text: "Text" }),
    add_table(sheetId, sheet) {
      const name = `T_${roll(10_000)}`;
      tables.push({ sheetId, tableName: name });
      const { row, column: first } = place(sheet);
      return { sheetId, name, range: areaAddress(areaFrom(row, first, 3 + roll(5), 2 + roll(2))) };
    },
    add_table_row: () => withCount(ofTable()),
    add_table_column: () => withCount(ofTable(), { columnName: `More ${roll(99)}` }),
    delete_table_row: () => withCount(ofTable(), { row: 1 + roll(3) }),
    delete_table_column: () => withCount(ofTable(), { column: 1 + roll(2) }),
    delete_table() {
      const table = ofTable();
      tables = tables.filter((one) => one !== table);
      return table;
    },
    add_pivot: () => undefined,
    refresh_pivot: (sheetId) => ({ sheetId }),
    set_filter(sheetId, sheet) {
      const { row, column: first } = place(sheet);
      return { sheetId, range: areaAddress(areaFrom(row, first, 3 + roll(6), 1 + roll(3))) };
    },
    clear_filter: (sheetId) => ({ sheetId }),
    set_filter_criteria(sheetId, sheet) {
      const filtered = sheet.getFilter()?.getRange().getRange();
      if (!filtered) return undefined;
      const shown = String(sheet.getRange(filtered.startRow + 1, filtered.startColumn).getValue() ?? "");
      return { sheetId, column: columnLabel(filtered.startColumn), values: pick([shown], null) };
    },
    add_conditional_format(sheetId, sheet) {
      const format = { fillColor: "#FF0000", bold: true };
      const rule = pick(
        { kind: "number" as const, operator: "greaterThan" as const, value: roll(500), format },
        { kind: "formula" as const, formula: `=${address(sheet)}>5`, format },
        { kind: "duplicate" as const, format },
      );
      return { sheetId, range: range(sheet), rule };
    },
    clear_conditional_formats: (sheetId) => ({ sheetId }),
    set_data_validation(sheetId, sheet) {
      const validation = pick(
        { kind: "list" as const, values: ["甲", "乙"] },
        { kind: "listRef" as const, range: range(sheet, 5, 1) },
        { kind: "numberBetween" as const, min: 1, max: 1 + roll(99) },
        null,
      );
      return { sheetId, range: range(sheet), validation };
    },
    set_page_setup: (sheetId) => ({ sheetId, orientation: pick("portrait", "landscape"), scale: 50 + roll(50) }),
  };
  const all = Object.entries(makers) as [WorkbookOperationName, Makers[WorkbookOperationName]][];
  return () => {
    for (;;) {
      const sheet = other();
      const [op, make] = all[roll(all.length)] ?? [];
      const given = make?.(sheet.getSheetId(), sheet);
      if (given) return { op, ...given } as WorkbookOperation;
    }
  };
}

const withCount = <Table extends object, More extends object>(table: Table | undefined, more?: More) =>
  table && { ...table, ...(more as More), count: 1 };
