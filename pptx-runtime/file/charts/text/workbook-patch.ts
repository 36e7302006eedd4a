/**
 * Writes texts and numbers into the cells of an embedded workbook, whichever program created it. Only the cells' sheets
 * and tables change.
 */
import {
  attributesXml,
  escapeXmlText,
  relsPathFor,
  removeAttr,
  resolveTarget,
  sliceSpan,
  xmlTag,
} from "../../../../ooxml/index.ts";
import { columnNumber } from "../worksheet.ts";
import { formulaCell, formulaCells } from "./formula-cell.ts";
import { patchXml, type SpanPatch, textPatches } from "./span-patches.ts";
import { joinedContent, type XmlSpanNode } from "./span-tree.ts";
import { WORKBOOK_PATH, WorkbookParts, workbookRefusal } from "./workbook-parts.ts";
import { updateTables } from "./workbook-tables.ts";

export interface WorkbookTextEdit {
  readonly formula: string;
  /** The cell's position in the formula's range. */
  readonly index: number;
  readonly text: string;
  /** The cell's text as the chart has cached it, which the cell must still have. */
  readonly source: string;
}

export interface WorkbookNumberEdit extends Pick<WorkbookTextEdit, "formula" | "index"> {
  /** Null empties the cell. */
  readonly value: number | null;
  /**
   * The number of points in the chart. It omits the cells of hidden rows, and then the positions differ from those in
   * the range.
   */
  readonly pointCount: number;
}

export type WorkbookEdit = WorkbookTextEdit | WorkbookNumberEdit;

/** A cell's text before an edit, and the content of its `is` element afterwards. */
interface StringRewrite {
  readonly oldText: string;
  readonly body: string;
  /** Attribute text that declares the namespaces in which the body was written. */
  readonly declarations?: string;
}

const SHARED_STRINGS_PATH = "xl/sharedStrings.xml";
const STRING_CELL_TYPES = new Set(["s", "inlineStr", "str"]);

export function patchWorkbook(bytes: Uint8Array, edits: readonly WorkbookEdit[]): Uint8Array {
  const parts = new WorkbookParts(bytes);
  const bySheet = editsBySheet(parts, edits);
  const sharedStrings = parts.has(SHARED_STRINGS_PATH) ? parts.read(SHARED_STRINGS_PATH).children[0] : undefined;
  for (const [path, byCell] of bySheet) {
    const sheet = parts.read(path);
    // The order is reversed, so that the first of two cells with the same address is used.
    const cells = new Map(
      sheet
        .descendants("s:c")
        .reverse()
        .map((cell) => [cell.attr("r"), cell]),
    );
    const patches = [...byCell].flatMap(([address, edit]) =>
      "value" in edit
        ? numberPatches(sheet, cells.get(address), address, edit.value)
        : cellPatch(cells.get(address), address, edit, sharedStrings),
    );
    const typedOver = [...byCell].flatMap(([address, edit]) => ("value" in edit ? (cells.get(address) ?? []) : []));
    parts.patch(path, sheet, [...patches, ...sharedFormulaPatches(sheet, typedOver)]);
    updateTables(
      parts,
      path,
      new Map([...byCell].flatMap(([address, edit]) => ("text" in edit ? [[address, edit]] : []))),
    );
  }
  if (edits.some((edit) => "value" in edit)) parts.recalculate();
  return parts.pack();
}

/** The edits by the path of the sheet's part and by cell address. */
function editsBySheet(parts: WorkbookParts, edits: readonly WorkbookEdit[]): Map<string, Map<string, WorkbookEdit>> {
  const sheetPath = sheetPaths(parts);
  const bySheet = new Map<string, Map<string, WorkbookEdit>>();
  for (const edit of edits) {
    if ("value" in edit && formulaCells(edit.formula).length !== edit.pointCount) {
      throw workbookRefusal(`Some cells of ${edit.formula} are hidden.`);
    }
    const { sheet, cell } = formulaCell(edit.formula, edit.index);
    const path = sheetPath(sheet);
    const byCell = bySheet.get(path) ?? new Map<string, WorkbookEdit>();
    const earlier = byCell.get(cell) ?? edit;
    if (contentOf(earlier) !== contentOf(edit)) {
      throw workbookRefusal(`Conflicting translations for workbook cell ${cell}.`);
    }
    bySheet.set(path, byCell.set(cell, edit));
  }
  return bySheet;
}

function contentOf(edit: WorkbookEdit): string {
  return JSON.stringify("value" in edit ? edit.value : [edit.text, edit.source]);
}

export function sheetPaths(parts: WorkbookParts): (sheetName: string) => string {
  const sheets = parts.read(WORKBOOK_PATH).descendants("s:sheet");
  const rels = parts.read(relsPathFor(WORKBOOK_PATH)).children[0]?.children ?? [];
  return (name) => {
    const sheet = sheets.find((candidate) => candidate.attr("name") === name);
    if (!sheet) throw workbookRefusal(`Missing chart workbook sheet: ${name}`);
    const rel = rels.find((candidate) => candidate.attr("Id") === sheet.attr("r:id"));
    if (!rel || rel.attr("TargetMode") === "External")
      throw workbookRefusal("Unsupported chart workbook sheet relationship.");
    return resolveTarget(WORKBOOK_PATH, rel.attr("Target") ?? "");
  };
}

/** The cell becomes an inline string, so that other cells which share its string keep their text. */
function cellPatch(
  cell: XmlSpanNode | undefined,
  address: string,
  edit: WorkbookTextEdit,
  sharedStrings: XmlSpanNode | undefined,
): SpanPatch {
  if (!cell) throw workbookRefusal(`Missing chart workbook cell: ${address}`);
  if (cell.child("s:f"))
    throw workbookRefusal(`Chart text cell ${address} contains a formula; edit its source manually.`);
  const type = cell.attr("t") ?? "";
  if (!STRING_CELL_TYPES.has(type)) {
    throw workbookRefusal(
      `Chart text references non-string workbook cell ${address}; numeric data cannot be changed by translation.`,
    );
  }
  const rewrite = type === "s" ? rewriteShared(cell, sharedStrings, edit.text) : rewriteOwn(cell, edit.text);
  if (!rewrite) throw workbookRefusal(`Missing shared string for chart workbook cell ${address}.`);
  if (rewrite.oldText !== edit.source) {
    throw workbookRefusal(
      `Chart text cache differs from workbook cell ${address}; preserve the source and report the mismatch.`,
    );
  }
  return { start: cell.start, end: cell.end, text: inlineCellXml(cell, rewrite) };
}

/** A cell without a value may be missing from its row. A number that is typed over a formula takes its place. */
function numberPatches(
  sheet: XmlSpanNode,
  cell: XmlSpanNode | undefined,
  address: string,
  value: number | null,
): SpanPatch[] {
  const array = cell?.child("s:f")?.attr("t") === "array" && cell.child("s:f")?.attr("ref");
  if (array && array !== address) throw workbookRefusal(`Chart data cell ${address} is part of an array formula.`);
  if (cell) return [{ start: cell.start, end: cell.end, text: numberCellXml(cell, value) }];
  if (value === null) return [];
  const [, letters = "", rowNumber = ""] = /^([A-Z]+)(\d+)$/.exec(address) ?? [];
  const row = sheet.descendants("s:row").find((candidate) => candidate.attr("r") === rowNumber);
  if (!row || row.closeStart === row.end) throw workbookRefusal(`Missing chart workbook row: ${rowNumber}`);
  const columnOf = (other: XmlSpanNode) => columnNumber((other.attr("r") ?? "").replace(/\d+$/, ""));
  const next = row.all("s:c").find((other) => columnOf(other) > columnNumber(letters));
  const start = next?.start ?? row.closeStart;
  const { prefix } = row;
  return [{ start, end: start, text: xmlTag(`${prefix}c`, { r: address }, xmlTag(`${prefix}v`, {}, String(value))) }];
}

/**
 * Patches for cells that share a formula with an overwritten one. If that cell had the formula's text, the others keep
 * only their values.
 */
export function sharedFormulaPatches(sheet: XmlSpanNode, typedOver: readonly XmlSpanNode[]): SpanPatch[] {
  const lost = new Set(
    typedOver.flatMap((cell) => {
      const formula = cell.child("s:f");
      return formula?.attr("t") === "shared" && formula.attr("ref") ? (formula.attr("si") ?? []) : [];
    }),
  );
  if (lost.size === 0) return [];
  const cells = sheet.descendants("s:c").filter((cell) => !typedOver.includes(cell));
  return cells.flatMap((cell) => {
    const formula = cell.child("s:f");
    return lost.has(formula?.attr("si") ?? "") && formula ? [{ start: formula.start, end: formula.end, text: "" }] : [];
  });
}

export function numberCellXml(cell: XmlSpanNode, value: number | null): string {
  const { xml, prefix } = cell;
  const startTag = removeAttr(xml.slice(cell.start, cell.openEnd), "t").replace(/\/?>$/, ">");
  const others = cell.children.filter(({ name }) => name !== "s:f" && name !== "s:is" && name !== "s:v");
  const kept = others.map((child) => sliceSpan(xml, child)).join("");
  const content = value === null ? "" : xmlTag(`${prefix}v`, {}, String(value));
  return `${startTag}${content}${kept}</${prefix}c>`;
}

export function inlineCellXml(cell: XmlSpanNode, { body, declarations = "" }: StringRewrite): string {
  const { xml, prefix } = cell;
  const startTag = removeAttr(xml.slice(cell.start, cell.openEnd), "t").replace(/\/?>$/, ' t="inlineStr">');
  const others = cell.children.filter(({ name }) => name !== "s:is" && name !== "s:v");
  const kept = others.map((child) => sliceSpan(xml, child)).join("");
  return `${startTag}<${prefix}is${declarations}>${body}</${prefix}is>${kept}</${prefix}c>`;
}

function rewriteShared(cell: XmlSpanNode, table: XmlSpanNode | undefined, text: string): StringRewrite | undefined {
  const index = cell.child("s:v")?.content.trim();
  const entry = index ? table?.all("s:si")[Number(index)] : undefined;
  if (!table || !entry) return undefined;
  return { ...rewriteRuns(entry, text), declarations: attributesXml(Object.fromEntries(table.namespaceDeclarations)) };
}

function rewriteOwn(cell: XmlSpanNode, text: string): StringRewrite {
  const inline = cell.child("s:is");
  if (inline) return rewriteRuns(inline, text);
  const body = `<${cell.prefix}t xml:space="preserve">${escapeXmlText(text)}</${cell.prefix}t>`;
  return { oldText: cell.child("s:v")?.content ?? "", body };
}

function rewriteRuns(string: XmlSpanNode, text: string): StringRewrite {
  const runs = string.descendants("s:t");
  const inner = { start: string.openEnd, end: string.closeStart };
  return { oldText: joinedContent(runs), body: patchXml(string.xml, textPatches(runs, text), inner) };
}
