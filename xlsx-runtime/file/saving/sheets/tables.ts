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

/** Tables and defined names share one set of names. */
export function takenTableNames(draft: Draft): Set<string> {
  const tables = draft.sheets.flatMap((sheet) => (sheet.removed ? [] : tablesOf(draft, sheet)));
  return new Set(
    [...tables.map(({ name }) => name), ...draft.book.find("definedName").map((name) => name.attr("name") ?? "")].map(
      (name) => name.toLowerCase(),
    ),
  );
}

/**
 * Rewrites formulas that name a table or these columns of it. In the table itself, some programs write [Net] alone, which
 * `rewrite` gets with the table's name. What it leaves as it is stays as it was written.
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
    // Cells come as they are finally placed, and so does the table by then.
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

/** Its cells stay, and what named the table or its columns names them from then on. */
export function removeTable(
  draft: Draft,
  { sheetId, name }: WorkbookSavePayload["tableRemovals"][number],
  comesBack: boolean,
): void {
  const sheet = worksheetOf(draft, sheetId);
  const table = tablesOf(draft, sheet).find((one) => one.name.toLowerCase() === name.toLowerCase());
  if (!table) refuse(`There is no table "${name}".`);
  dropTable(draft, sheet, table.path);
  if (comesBack) return;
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
  return tables.find((one) => one.name.toLowerCase() === name.toLowerCase()) ?? refuse(`There is no table "${name}".`);
}

/** Before rows and columns move, for they say where the tables were in the file. One may take the place of another. */
export function growTables(
  draft: Draft,
  { tableGrowths, tableRemovals }: Pick<WorkbookSavePayload, "tableGrowths" | "tableRemovals">,
): void {
  for (const growth of tableGrowths) growTable(draft, growth);
  for (const { sheetId, name } of tableGrowths) {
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
  // One that has lost its headings may hold a single record.
  const firstRecord = area.startRow + shapeOf(table).headerRows;
  if (area.endRow < firstRecord || area.endColumn < area.startColumn) refuseEnd(name, area);
  const withoutTotals = (whole: CellArea) => ({ ...whole, endRow: whole.endRow - (root.int("totalsRowCount") ?? 0) });
  root.set({ ref: areaAddress(area) });
  root.child("autoFilter")?.set({ ref: areaAddress(withoutTotals(area)) });
  for (const sorting of size.down ? root.find("sortState", "sortCondition") : []) {
    const sorted = parseArea(sorting.attr("ref"));
    if (sorted) sorting.set({ ref: areaAddress(grownArea(sorted, { rows: 0, columns: 0, down: size.down })) });
  }
  // Their headings are in its cells, and name them before the save is over.
  if (size.columns !== 0) placeTableColumns(draft, sheet, table, columns);
  for (const source of pivotSources(draft)) {
    const taken = sheetNameMatches(source.attr("sheet") ?? "", sheet.formerName ?? "") && parseArea(source.attr("ref"));
    if (taken) source.set({ ref: areaAddress(grownWithTable(taken, withoutTotals(table.area), size)) });
  }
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
    if (after.totalsRows !== shape.totalsRows) root.set({ totalsRowCount: null });
    if (after.headerRows !== shape.headerRows) root.set({ headerRowCount: 0 }).drop("autoFilter");
    root.set({ ref: areaAddress(after.area) });
    shiftFilters(root, shift);
    root
      .child("autoFilter")
      ?.set({ ref: areaAddress({ ...after.area, endRow: after.area.endRow - after.totalsRows }) });
  }
}

/** The names that header cells give, made distinct. Cells that say anything else are rewritten: the two must agree. */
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

export function reconcileHeaders(draft: Draft, sheet: DraftSheet): void {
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
    // Formulas of this save may have been written before the header was.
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

/** What the last row of a table says below a column. The table tells it once more. */
function totalOf(draft: Draft, sheet: DraftSheet, row: number, column: number) {
  const { formula, value } = newContent(sheet, row, column) ?? storedCellAt(draft, sheet, row, column) ?? {};
  return formula
    ? { attributes: { totalsRowFunction: "custom" }, content: xmlTag("totalsRowFormula", {}, escapeXmlText(formula)) }
    : { attributes: { totalsRowLabel: value === null || value === undefined ? undefined : storedName(String(value)) } };
}

export function addTable(draft: Draft, added: WorkbookTableAdd): void {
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
  const merges = sheet.frame.find("mergeCell").flatMap((merge) => parseArea(merge.attr("ref")) ?? []);
  if ([...tablesOf(draft, sheet).map((table) => table.area), ...merges].some((other) => areasTouch(other, area)))
    refuse(`The table "${name}" overlaps another table or merged cells.`);
  // A table brings its own filter, and two on the same cells make the file unreadable.
  const filtered = parseArea(sheet.frame.child("autoFilter")?.attr("ref"));
  const inherited = filtered && areasTouch(filtered, area) ? sheet.frame.child("autoFilter") : undefined;
  inherited?.remove();
  const criteria =
    filtered?.startColumn === area.startColumn
      ? (inherited?.all("filterColumn").filter((column) => (column.int("colId") ?? 0) < columnNames.length) ?? [])
      : [];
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
      ...{ xmlns: SPREADSHEET_NS, id: nextTableId(draft), name, displayName: name, ref },
      ...(lacksHeader && { headerRowCount: 0 }),
      ...(hasTotals ? { totalsRowCount: 1 } : { totalsRowShown: 0 }),
    },
    filter + listTag("tableColumns", columns) + look,
  );
  const id = parts.link(
    sheet.path,
    "table",
    parts.create("xl/tables/table1.xml", officeType("spreadsheetml.table"), xml),
  );
  parts.declareLinks(sheet.frame);
  const list = sheet.frame.ensure("tableParts", SHEET_ORDER);
  list.add(xmlTag("tablePart", { "r:id": id }));
  list.recount();
}
