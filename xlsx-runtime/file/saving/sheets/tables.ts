import { escapeXmlText, SPREADSHEET_NS, xmlTag } from "../../../../ooxml/index.ts";
import { maxOf } from "../../../../shared/index.ts";
import {
  areaAddress,
  areaContains,
  areasTouch,
  type CellArea,
  cellAddress,
  grownArea,
  grownWithTable,
  isSameArea,
  movedArea,
  parseArea,
  type WorkbookSavePayload,
  type WorkbookTableAdd,
} from "../../../../shared/workbook/index.ts";
import {
  claimName,
  grownTable,
  nameOwnTable,
  renameTable,
  renameTableColumns,
  resolveTableReferences,
  type Shift,
  sheetNameMatches,
  shiftTable,
  type TableShape,
} from "../../../formulas/index.ts";
import { unescaped } from "../../reading/attributes.ts";
import { changeAt, finalValue, newContent, storedCellAt } from "../cells/changes.ts";
import { type Draft, type DraftSheet, type FormulaRewrite, SHEET_ORDER, worksheetOf } from "../draft/draft.ts";
import { refuse } from "../draft/errors.ts";
import { listTag, storedText } from "../draft/markup.ts";
import type { XmlNode } from "../draft/node.ts";
import { officeType } from "../draft/parts.ts";
import { addressesOf } from "../references/addresses.ts";
import { pivotSources, rewriteAllFormulas } from "../references/everywhere.ts";
import { shiftFilters } from "../references/filters.ts";
import { changeMerges } from "./merges.ts";
import { matchQueryFields } from "./query-tables.ts";

interface Table {
  readonly path: string;
  readonly root: XmlNode;
  readonly name: string;
  readonly area: CellArea;
}

export function tablesOf({ parts }: Draft, sheet: DraftSheet): Table[] {
  return parts.linked(sheet.path, "table").flatMap((path) => {
    const root = parts.tree(path);
    const area = parseArea(root.attr("ref"));
    return area ? [{ path, root, area, name: root.attr("displayName") ?? root.attr("name") ?? "" }] : [];
  });
}

function shapeOf({ root, area }: Table): TableShape {
  const [headerRows, totalsRows] = [root.int("headerRowCount") ?? 1, root.int("totalsRowCount") ?? 0];
  return { area, headerRows, totalsRows, columns: root.find("tableColumn").map(columnName) };
}

export const tableShapes = (draft: Draft, sheet: DraftSheet): TableShape[] => tablesOf(draft, sheet).map(shapeOf);

const allTables = (draft: Draft) => draft.sheets.flatMap((sheet) => tablesOf(draft, sheet));
const columnName = (column: XmlNode) => unescaped(column.attr("name") ?? "");
const storedName = (name: string) => storedText(name).replaceAll("\n", "_x000a_");
export const nextTableId = (draft: Draft) =>
  maxOf(
    allTables(draft).map(({ root }) => root.int("id") ?? 0),
    0,
  ) + 1;

/** The names that a new table can't have: those of other tables and all defined names. */
export function takenTableNames(draft: Draft): Set<string> {
  const tables = draft.sheets.flatMap((sheet) => (sheet.removed ? [] : tablesOf(draft, sheet)));
  return new Set(
    [...tables.map(({ name }) => name), ...draft.book.find("definedName").map((name) => name.attr("name") ?? "")].map(
      (name) => name.toLowerCase(),
    ),
  );
}

/**
 * Rewrites formulas that refer to a table or to some of its columns. Within the table, some programs omit its name, as
 * in [Net]. `rewrite` always gets the full form, but an unchanged formula stays as it was written.
 */
function rewriteNaming(
  sheet: DraftSheet,
  { name, root }: Table,
  columns: readonly string[],
  rewrite: FormulaRewrite,
): FormulaRewrite {
  return (formula, place) => {
    if (!formula.includes("[")) return rewrite(formula, place);
    const { row, column } = place;
    // The place of a cell is its final one, and the table already has its final place, too.
    const area = place.sheet === sheet && row !== undefined ? parseArea(root.attr("ref")) : undefined;
    const isOwn = area && areaContains(area, row ?? area.startRow, column ?? area.startColumn);
    const named = isOwn ? nameOwnTable(formula, name, columns) : formula;
    const rewritten = rewrite(named, place);
    return rewritten === named ? formula : rewritten;
  };
}

const columnRenaming = (sheet: DraftSheet, table: Table, names: ReadonlyMap<string, string | null>): FormulaRewrite =>
  rewriteNaming(sheet, table, [...names.keys()], (formula) => renameTableColumns(formula, table.name, names));

function placeTableColumns(draft: Draft, sheet: DraftSheet, table: Table, names: readonly string[]): void {
  const list = table.root.ensure("tableColumns");
  const columns = list.all("tableColumn");
  const placed = names.map((name) => columns.find((column) => columnName(column) === name));
  if (placed.length === columns.length && placed.every((column, at) => column === columns[at])) return;
  let id = maxOf(
    columns.map((column) => column.int("id") ?? 0),
    0,
  );
  list.drop("tableColumn");
  for (const [at, name] of names.entries())
    list.add(placed[at] ?? xmlTag("tableColumn", { id: ++id, name: storedName(name) }));
  list.recount();
  matchQueryFields(draft.parts, table.path);
  const removed = columns.filter((column) => !list.children.includes(column));
  if (removed.length > 0)
    rewriteAllFormulas(
      draft,
      columnRenaming(sheet, table, new Map(removed.map((column) => [columnName(column).toLowerCase(), null]))),
    );
}

function dropTable({ parts }: Draft, sheet: DraftSheet, path: string): void {
  const id = parts.links(sheet.path).find(({ target }) => target === path)?.id;
  sheet.frame
    .find("tablePart")
    .find(({ linkIds }) => linkIds[0] === id)
    ?.prune();
  parts.unlink(sheet.path, (link) => link.id === id);
}

const isCalled = (name: string) => (table: { readonly name: string }) =>
  table.name.toLowerCase() === name.toLowerCase();

/**
 * Removes a table, but not its cells. References to the table become references to these cells, unless the table has
 * only moved.
 */
function removeTable(
  draft: Draft,
  { sheetId, name, movedAs }: WorkbookSavePayload["tableRemovals"][number],
  comesBack: boolean,
): void {
  const sheet = worksheetOf(draft, sheetId);
  const table = tableNamed(tablesOf(draft, sheet), name);
  dropTable(draft, sheet, table.path);
  if (comesBack) return;
  if (movedAs) {
    const remains = draft.sheets.some((one) => !one.removed && tablesOf(draft, one).some(isCalled(movedAs)));
    rewriteAllFormulas(draft, (formula) => renameTable(formula, name, remains ? movedAs : undefined));
    return;
  }
  const shape = shapeOf(table);
  const known = { name: table.name, sheetName: sheet.name, ...shape };
  const isNamed = (text: string) => text.toLowerCase().includes(table.name.toLowerCase());
  rewriteAllFormulas(
    draft,
    rewriteNaming(sheet, table, shape.columns, (formula, { sheet: own, row }) =>
      isNamed(formula) ? resolveTableReferences(formula, [known], { sheetName: own?.name, row }) : formula,
    ),
  );
  const ref = areaAddress({ ...shape.area, endRow: shape.area.endRow - shape.totalsRows });
  for (const source of pivotSources(draft))
    if (source.attr("name")?.toLowerCase() === table.name.toLowerCase())
      source.set({ name: null, ref, sheet: sheet.name });
}

type Growth = WorkbookSavePayload["tableGrowths"][number];

function tableNamed(tables: readonly Table[], name: string): Table {
  return tables.find(isCalled(name)) ?? refuse(`There is no table "${name}".`);
}

/** A table that moves with its cells. It belongs to no sheet until all cells are in their final places. */
interface MovingTable {
  readonly table: Table;
  readonly to: WorkbookTableAdd;
  /** The sources of pivot tables that refer to the table's records by address. */
  readonly sources: readonly XmlNode[];
}

const withoutTotals = ({ root, area }: Pick<Table, "root" | "area">): CellArea => ({
  ...area,
  endRow: area.endRow - (root.int("totalsRowCount") ?? 0),
});

/**
 * Takes moving tables from their sheets. This comes before changes of rows, columns and sheets, which must not affect
 * the old places. A table that is no longer in the file is added as a new one.
 */
export function detachMovingTables(
  draft: Draft,
  { tableAdditions, tableRemovals }: WorkbookSavePayload,
): MovingTable[] {
  return tableAdditions.flatMap((to) => {
    if (!to.isMoved) return [];
    const removal = tableRemovals.find(isCalled(to.name));
    const sheets = removal ? [worksheetOf(draft, removal.sheetId)] : draft.sheets;
    const sheet = sheets.find((one) => tablesOf(draft, one).some(isCalled(to.name)));
    if (!sheet) return [];
    const table = tableNamed(tablesOf(draft, sheet), to.name);
    const records = areaAddress(withoutTotals(table));
    const sources = pivotSources(draft).filter(
      (source) =>
        sheetNameMatches(source.attr("sheet") ?? "", sheet.formerName ?? sheet.name) && source.attr("ref") === records,
    );
    dropTable(draft, sheet, table.path);
    return [{ table, to, sources }];
  });
}

function attachMovedTable(draft: Draft, { table, to, sources }: MovingTable): void {
  const { area, columnNames } = to;
  const [{ root, path }, sheet] = [table, worksheetOf(draft, to.sheetId)];
  clearAreaFor(draft, sheet, to);
  const before = shapeOf(table);
  const columns = root.find("tableColumn").map(columnName);
  root.set({ ref: areaAddress(area) });
  placeTableColumns(draft, sheet, table, columnNames);
  settleRows(table, before, {
    headerRows: to.lacksHeader ? 0 : before.headerRows,
    totalsRows: Number(to.hasTotals ?? false),
  });
  const records = areaAddress(withoutTotals({ root, area }));
  root.child("autoFilter")?.set({ ref: records });
  for (const asked of root.find("filterColumn")) {
    const colId = columnNames.indexOf(columns[asked.int("colId") ?? 0] ?? "");
    if (colId < 0) asked.remove();
    else asked.set({ colId });
  }
  moveSorting(root, before.area, area);
  for (const source of sources) source.set({ ref: records, sheet: sheet.name });
  listTable(draft, sheet, path);
}

/** Adjusts the stored sorting of a moved table. It is dropped if the table has gained or lost rows or columns. */
function moveSorting(root: XmlNode, from: CellArea, to: CellArea): void {
  if (!isSameArea(movedArea(from, from, to), to)) root.drop("sortState");
  for (const sorting of root.find("sortState", "sortCondition")) {
    const sorted = parseArea(sorting.attr("ref"));
    if (sorted) sorting.set({ ref: areaAddress(movedArea(sorted, from, to)) });
  }
}

/** Puts moving tables in their new places, when all cells have their final ones. */
export function replaceTables(draft: Draft, records: WorkbookSavePayload, moving: readonly MovingTable[]): void {
  const { tableAdditions, tableRemovals } = records;
  const isMoving = ({ name }: { readonly name: string }) => moving.some(({ to }) => isCalled(name)(to));
  for (const one of moving) attachMovedTable(draft, one);
  for (const table of tableRemovals)
    if (!isMoving(table)) removeTable(draft, table, !table.movedAs && tableAdditions.some(isCalled(table.name)));
  for (const sheet of draft.sheets) reconcileHeaders(draft, sheet);
  for (const table of tableAdditions) if (!isMoving(table)) addTable(draft, table);
  unmergeInTables(draft, records);
}

/**
 * Splits merged cells that were moved or pasted into a table, or that a table has come to cover. With them, other
 * programs call the file damaged.
 */
function unmergeInTables(draft: Draft, { structuralOps, tableGrowths, tableAdditions }: WorkbookSavePayload): void {
  const merges = structuralOps.filter(({ kind }) => kind === "merge-cells");
  const changed = new Set([...merges, ...tableGrowths, ...tableAdditions].map(({ sheetId }) => sheetId));
  for (const sheetId of changed) {
    const sheet = worksheetOf(draft, sheetId);
    const tables = tablesOf(draft, sheet);
    changeMerges(
      sheet,
      tables.map(({ area }) => ({ kind: "unmerge-cells", sheetId, range: area })),
    );
  }
}

/**
 * Changes the sizes of tables. This comes before rows and columns move, since the records refer to the tables' original
 * places.
 */
export function growTables(draft: Draft, { tableGrowths, tableRemovals, tableAdditions }: WorkbookSavePayload): void {
  // The record of a moved table already has its final size.
  const growths = tableGrowths.filter(({ name }) => !tableAdditions.some((to) => to.isMoved && isCalled(name)(to)));
  for (const growth of growths) growTable(draft, growth);
  for (const { sheetId, name } of growths) {
    const tables = tablesOf(draft, worksheetOf(draft, sheetId));
    const table = tableNamed(tables, name);
    const isRemoved = (other: Table) =>
      tableRemovals.some((gone) => gone.sheetId === sheetId && gone.name.toLowerCase() === other.name.toLowerCase());
    const { area } = table;
    if (tables.some((other) => other !== table && !isRemoved(other) && areasTouch(other.area, area)))
      refuseEnd(name, area);
  }
}

const refuseEnd = (name: string, { endRow, endColumn }: CellArea): never =>
  refuse(`The table "${name}" can't end in ${cellAddress(endRow, endColumn)}.`);

function growTable(draft: Draft, { sheetId, name, ...size }: Growth): void {
  const sheet = worksheetOf(draft, sheetId);
  const table = tableNamed(tablesOf(draft, sheet), name);
  const { root } = table;
  const { area, columns } = grownTable({ area: table.area, columns: root.find("tableColumn").map(columnName) }, size);
  // A table without headings may consist of a single record.
  const firstRecord = area.startRow + shapeOf(table).headerRows;
  if (area.endRow < firstRecord || area.endColumn < area.startColumn) refuseEnd(name, area);
  root.set({ ref: areaAddress(area) });
  root.child("autoFilter")?.set({ ref: areaAddress(withoutTotals({ root, area })) });
  for (const sorting of size.down ? root.find("sortState", "sortCondition") : []) {
    const sorted = parseArea(sorting.attr("ref"));
    if (sorted) sorting.set({ ref: areaAddress(grownArea(sorted, { rows: 0, columns: 0, down: size.down })) });
  }
  // New columns get their final names later in the save, from the cells with their headings.
  if (size.columns !== 0) placeTableColumns(draft, sheet, table, columns);
  for (const source of pivotSources(draft)) {
    const taken = sheetNameMatches(source.attr("sheet") ?? "", sheet.formerName ?? "") && parseArea(source.attr("ref"));
    if (taken) source.set({ ref: areaAddress(grownWithTable(taken, withoutTotals(table), size)) });
  }
}

type EdgeRows = Pick<TableShape, "headerRows" | "totalsRows">;

/** Updates the table's settings if its header row or its totals were removed. */
function settleRows({ root }: Table, before: EdgeRows, after: EdgeRows): void {
  if (after.totalsRows !== before.totalsRows) root.set({ totalsRowCount: null });
  if (after.headerRows !== before.headerRows) root.set({ headerRowCount: 0 }).drop("autoFilter");
}

export function shiftTables(draft: Draft, sheet: DraftSheet, shift: Shift): void {
  for (const table of tablesOf(draft, sheet)) {
    const { root, name, path } = table;
    const shape = shapeOf(table);
    const after = shiftTable(shape, shift);
    if (!after) {
      dropTable(draft, sheet, path);
      rewriteAllFormulas(draft, (formula) => renameTable(formula, name, undefined));
      continue;
    }
    if (shift.axis === "column") placeTableColumns(draft, sheet, table, after.columns);
    settleRows(table, shape, after);
    root.set({ ref: areaAddress(after.area) });
    shiftFilters(root, shift);
    root
      .child("autoFilter")
      ?.set({ ref: areaAddress({ ...after.area, endRow: after.area.endRow - after.totalsRows }) });
  }
}

/**
 * The column names given by the header cells, made unique. Cells with other contents are rewritten, since both must
 * agree.
 */
function headerNames(draft: Draft, sheet: DraftSheet, area: CellArea, former: readonly string[]): string[] {
  const values = former.map((_, at) => finalValue(draft, sheet, area.startRow, area.startColumn + at));
  const taken = new Set(former.filter((name, at) => name && name === values[at]).map((name) => name.toLowerCase()));
  const kept = new Set<string>();
  return values.map((value, at) => {
    const column = area.startColumn + at;
    const content = newContent(sheet, area.startRow, column);
    const wanted = String((content ? value : typeof value === "string" ? value : former[at]) ?? "").slice(0, 255);
    const isKept = wanted !== "" && wanted === former[at] && wanted === value && !kept.has(wanted.toLowerCase());
    const name = isKept ? wanted : claimName(wanted, taken);
    kept.add(name.toLowerCase());
    if (name !== value || content?.formula) changeAt(sheet, area.startRow, column).content = { value: name };
    return name;
  });
}

function reconcileHeaders(draft: Draft, sheet: DraftSheet): void {
  for (const table of tablesOf(draft, sheet)) {
    const { root, area } = table;
    const columns = root.find("tableColumn");
    const isEdited = columns.some((_, at) => newContent(sheet, area.startRow, area.startColumn + at));
    if (root.int("headerRowCount") === 0 || !(isEdited || root.changed)) continue;
    const renamed = new Map<string, string>();
    const names = headerNames(draft, sheet, area, columns.map(columnName));
    for (const [at, column] of columns.entries()) {
      const [from, to = from] = [columnName(column), names[at]];
      if (from === to) continue;
      renamed.set(from.toLowerCase(), to);
      column.set({ name: storedName(to) });
    }
    if (renamed.size === 0) continue;
    rewriteAllFormulas(draft, columnRenaming(sheet, table, renamed));
    // Formulas in this save may still use the old column names.
    const outdated = columnRenaming(
      sheet,
      table,
      new Map([...renamed].filter(([from]) => !names.some((name) => name.toLowerCase() === from))),
    );
    for (const own of draft.sheets) {
      for (const { row, column, change, content, formula } of own.cells.formulas())
        change.content = { ...content, formula: outdated(formula, { sheet: own, row, column }) };
    }
  }
}

/** The total of a column, which the table stores in addition to the cell. */
function totalOf(draft: Draft, sheet: DraftSheet, row: number, column: number) {
  const { formula, value } = newContent(sheet, row, column) ?? storedCellAt(draft, sheet, row, column) ?? {};
  return formula
    ? { attributes: { totalsRowFunction: "custom" }, content: xmlTag("totalsRowFormula", {}, escapeXmlText(formula)) }
    : { attributes: { totalsRowLabel: value === null || value === undefined ? undefined : storedName(String(value)) } };
}

/**
 * Prepares the cells for a new table, which can't overlap other tables or a filter. It takes over the criteria of the
 * sheet's filter.
 */
function clearAreaFor(draft: Draft, sheet: DraftSheet, { name, area, columnNames }: WorkbookTableAdd): XmlNode[] {
  if (tablesOf(draft, sheet).some((table) => areasTouch(table.area, area)))
    refuse(`The table "${name}" overlaps another table.`);
  // Two filters on the same cells would make the file unreadable.
  const filtered = parseArea(sheet.frame.child("autoFilter")?.attr("ref"));
  const inherited = filtered && areasTouch(filtered, area) ? sheet.frame.child("autoFilter") : undefined;
  inherited?.remove();
  return filtered?.startColumn === area.startColumn
    ? (inherited?.all("filterColumn").filter((column) => (column.int("colId") ?? 0) < columnNames.length) ?? [])
    : [];
}

function listTable({ parts }: Draft, { path, frame }: DraftSheet, tablePath: string): void {
  const id = parts.link(path, "table", tablePath);
  parts.declareLinks(frame);
  const list = frame.ensure("tableParts", SHEET_ORDER);
  list.add(xmlTag("tablePart", { "r:id": id }));
  list.recount();
}

function addTable(draft: Draft, added: WorkbookTableAdd): void {
  const { sheetId, area, name, columnNames, style = "TableStyleMedium2", bandedRows } = added;
  const { hasTotals = false, lacksHeader = false } = added;
  const [{ parts }, sheet, ref] = [draft, worksheetOf(draft, sheetId), addressesOf([area])];
  if (!/^[\p{L}_\\][\p{L}\p{N}_.\\]*$/u.test(name) || takenTableNames(draft).has(name.toLowerCase()))
    refuse(`A table can't be named "${name}".`);
  if (
    columnNames.length !== area.endColumn - area.startColumn + 1 ||
    area.endRow - area.startRow < Number(!lacksHeader)
  )
    refuse(`The table "${name}" needs a name for each column, and a row of data.`);
  const criteria = clearAreaFor(draft, sheet, added);
  const names = lacksHeader ? columnNames : headerNames(draft, sheet, area, columnNames);
  const columns = names.map((column, at) => {
    const { attributes, content } = hasTotals ? totalOf(draft, sheet, area.endRow, area.startColumn + at) : {};
    return xmlTag("tableColumn", { id: at + 1, name: storedName(column), ...attributes }, content);
  });
  const look = xmlTag("tableStyleInfo", {
    name: style,
    showFirstColumn: 0,
    showLastColumn: 0,
    showRowStripes: Number(bandedRows),
    showColumnStripes: 0,
  });
  const filtersRef = areaAddress({ ...area, endRow: area.endRow - Number(hasTotals) });
  const filter = lacksHeader
    ? ""
    : xmlTag("autoFilter", { ref: filtersRef }, criteria.join("").replace(/(<\/?)\w+:/g, "$1"));
  const xml = xmlTag(
    "table",
    {
      xmlns: SPREADSHEET_NS,
      id: nextTableId(draft),
      name,
      displayName: name,
      ref,
      ...(lacksHeader && { headerRowCount: 0 }),
      ...(hasTotals ? { totalsRowCount: 1 } : { totalsRowShown: 0 }),
    },
    filter + listTag("tableColumns", columns) + look,
  );
  listTable(draft, sheet, parts.create("xl/tables/table1.xml", officeType("spreadsheetml.table"), xml));
}
