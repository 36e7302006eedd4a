/**
 * Updates worksheet tables. Office applications keep a chart's data in such a table, whose part repeats the texts of
 * its header row and its totals row. A workbook in which the two differ counts as damaged.
 */
import {
  decodeCharRefs,
  intOr,
  parseRelationships,
  relsPathFor,
  resolveTarget,
  setAttr,
  sliceSpan,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { columnNumber, worksheetColumn } from "../worksheet.ts";
import type { SpanPatch } from "./span-patches.ts";
import type { XmlSpanNode } from "./span-tree.ts";
import { type WorkbookParts, workbookRefusal } from "./workbook-parts.ts";

/** The new texts of a sheet's cells, by address. */
type CellTexts = ReadonlyMap<string, { readonly text: string }>;

interface TableColumn {
  readonly node: XmlSpanNode;
  readonly name: string;
  /** The addresses of these cells. Undefined if the table has no such row. */
  readonly headerCell: string | undefined;
  readonly totalsCell: string | undefined;
}

const TABLE_RANGE = /^([a-z]+)(\d+)(?::[a-z]+(\d+))?$/i;
const MAX_NAME_LENGTH = 255;
const PART_WITH_FORMULAS = /^xl\/(?:workbook|(?:worksheets|tables)\/[^/]+)\.xml$/;
/** The elements that hold formulas: of cells, rules, table columns and defined names. */
const FORMULA = /<(?:\w+:)?(?:f|\w*[fF]ormula\d?|definedName)(?:\s[^<>]*)?>([^<]+)/g;

export function updateTables(parts: WorkbookParts, sheetPath: string, texts: CellTexts): void {
  for (const path of tablePaths(parts, sheetPath)) {
    const table = parts.read(path).child("s:table");
    if (!table) continue;
    const columns = columnsOf(table);
    checkRenames(parts, columns, texts);
    const patches = columns.flatMap((column) => columnPatch(column, texts));
    parts.patch(path, table, patches);
  }
}

interface Block {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/** Resizes a table that ended where the chart's data ended. `updateTables` then names its columns. */
export function resizeTables(parts: WorkbookParts, sheetPath: string, before: Block, after: Block): void {
  for (const path of tablePaths(parts, sheetPath)) {
    const table = parts.read(path).child("s:table");
    const [ref = "", left = "", top = "", lastRow = top] = TABLE_RANGE.exec(table?.attr("ref") ?? "") ?? [];
    const columns = table?.descendants("s:tableColumn") ?? [];
    const [list] = table?.descendants("s:tableColumns") ?? [];
    const right = columnNumber(left) + columns.length - 1;
    const isAround = columnNumber(left) <= before.left && Number(top) <= before.top && right >= before.right;
    if (!table || !list || !isAround || Number(lastRow) < before.bottom) continue;

    const width = columns.length + (right === before.right ? after.right - before.right : 0);
    const bottom = Number(lastRow) === before.bottom ? after.bottom : Number(lastRow);
    const newRef = `${left}${top}:${worksheetColumn(columnNumber(left) + width - 1)}${bottom}`;
    if (newRef === ref) continue;
    const highest = Math.max(...columns.map((column) => Number(column.attr("id"))));
    const added = Array.from({ length: Math.max(0, width - columns.length) }, (_, at) =>
      xmlTag(`${list.prefix}tableColumn`, { id: highest + at + 1, name: `Column${highest + at + 1}` }),
    );
    const kept = columns.slice(0, width).map((column) => sliceSpan(column.xml, column));
    const patches = [table, ...table.all("s:autoFilter")].map((node) => {
      const span = { start: node.start, end: node.openEnd };
      return { ...span, text: setAttr(sliceSpan(node.xml, span), "ref", newRef) };
    });
    const text = xmlTag(list.element.name, { count: width }, [...kept, ...added].join(""));
    parts.patch(path, table, [...patches, { start: list.start, end: list.end, text }]);
  }
}

function tablePaths(parts: WorkbookParts, sheetPath: string): string[] {
  const relsPath = relsPathFor(sheetPath);
  if (!parts.has(relsPath)) return [];
  return [...parseRelationships(parts.text(relsPath)).values()]
    .filter(({ type }) => type.endsWith("/table"))
    .map(({ target }) => resolveTarget(sheetPath, target))
    .filter((path) => parts.has(path));
}

function columnsOf(table: XmlSpanNode): TableColumn[] {
  const [, left, top, bottom = top] = TABLE_RANGE.exec(table.attr("ref") ?? "") ?? [];
  if (!left) return [];
  const hasHeader = intOr(table.attr("headerRowCount"), 1) > 0;
  const hasTotals = intOr(table.attr("totalsRowCount"), 0) > 0;
  return table.descendants("s:tableColumn").map((node, index) => {
    const letters = worksheetColumn(columnNumber(left) + index);
    return {
      node,
      name: node.attr("name") ?? "",
      headerCell: hasHeader ? `${letters}${top}` : undefined,
      totalsCell: hasTotals ? `${letters}${bottom}` : undefined,
    };
  });
}

function newText(cell: string | undefined, texts: CellTexts): string | undefined {
  return cell === undefined ? undefined : texts.get(cell)?.text;
}

function checkRenames(parts: WorkbookParts, columns: readonly TableColumn[], texts: CellTexts): void {
  const names = columns.map(({ name, headerCell }) => (newText(headerCell, texts) ?? name).toLowerCase());
  for (const { name, headerCell } of columns) {
    const text = newText(headerCell, texts);
    if (text === undefined) continue;
    const isUnique = names.indexOf(text.toLowerCase()) === names.lastIndexOf(text.toLowerCase());
    if (!text || text.length > MAX_NAME_LENGTH || !isUnique) {
      throw workbookRefusal(
        `Chart text cell ${headerCell} names a workbook table column; use 1 to ${MAX_NAME_LENGTH} characters that differ from the other column names.`,
      );
    }
    if (isNamedInFormula(parts, name)) {
      throw workbookRefusal(
        `Chart text cell ${headerCell} names a workbook table column that formulas use; edit its source manually.`,
      );
    }
  }
}

/**
 * Tells whether a formula uses a column's name. There, the name is in brackets, with a quote in front of each special
 * character.
 */
function isNamedInFormula(parts: WorkbookParts, columnName: string): boolean {
  const reference = `[${columnName.replace(/['#@[\]]/g, "'$&")}]`.toLowerCase();
  return parts.paths
    .filter((path) => PART_WITH_FORMULAS.test(path))
    .flatMap((path) => [...parts.text(path).matchAll(FORMULA)])
    .some(([, formula = ""]) => decodeCharRefs(formula).toLowerCase().includes(reference));
}

function columnPatch({ node, headerCell, totalsCell }: TableColumn, texts: CellTexts): SpanPatch[] {
  const startTag = node.xml.slice(node.start, node.openEnd);
  let text = startTag;
  for (const [attribute, cell] of Object.entries({ name: headerCell, totalsRowLabel: totalsCell })) {
    const value = newText(cell, texts);
    // In an attribute, a tab would be read as a space.
    if (value !== undefined) text = setAttr(text, attribute, value.replaceAll("\t", "_x0009_"));
  }
  return text === startTag ? [] : [{ start: node.start, end: node.openEnd, text }];
}
