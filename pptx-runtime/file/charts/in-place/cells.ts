/** Rewrites a block of data in a sheet that has other content, too, and updates the worksheet table around it. */
import { escapeXmlText, removeAttr, sliceSpan, xmlTag } from "../../../../ooxml/index.ts";
import { cellAddress } from "../text/formula-cell.ts";
import type { SpanPatch } from "../text/span-patches.ts";
import type { XmlSpanNode } from "../text/span-tree.ts";
import { WorkbookParts, workbookRefusal } from "../text/workbook-parts.ts";
import { inlineCellXml, numberCellXml, sharedFormulaPatches, sheetPaths } from "../text/workbook-patch.ts";
import { resizeTables, updateTables } from "../text/workbook-tables.ts";
import { columnNumber } from "../worksheet.ts";
import { spanOf } from "./elements.ts";

/** The contents of cells by address; undefined for an empty cell. */
export type CellContents = ReadonlyMap<string, string | number | undefined>;

interface Writing {
  readonly address: string;
  readonly column: number;
  readonly row: number;
  readonly content: string | number | undefined;
  readonly cell: XmlSpanNode | undefined;
}

/** Writes the cells. Those with the same content `before` and `after` stay unchanged, including their formulas. */
export function rewriteCells(
  workbook: Uint8Array,
  sheetName: string,
  before: CellContents,
  after: CellContents,
): Uint8Array {
  const parts = new WorkbookParts(workbook);
  const path = sheetPaths(parts)(sheetName);
  const sheet = parts.read(path);
  const cells = new Map(sheet.descendants("s:c").map((cell) => [cell.attr("r") ?? "", cell]));
  const changed = [...new Set([...before.keys(), ...after.keys()])].filter(
    (address) => !before.has(address) || !after.has(address) || before.get(address) !== after.get(address),
  );
  const writings = changed.map((address): Writing => {
    const cell = cells.get(address);
    if (cell && !before.has(address) && ["s:v", "s:is", "s:f"].some((name) => cell.child(name))) {
      throw workbookRefusal(`Cell ${address} beside the chart's data is in use.`);
    }
    const formula = cell?.child("s:f");
    const isArray = formula?.attr("t") === "array" && formula.attr("ref") !== address;
    if (isArray || (formula && typeof after.get(address) === "string")) {
      throw workbookRefusal(`Chart data cell ${address} contains a formula; edit its source manually.`);
    }
    return { address, ...positionOf(address), content: after.get(address), cell };
  });

  const styleOf = ({ column, row }: Writing) => {
    const beside = [cellAddress(column, row - 1), cellAddress(column - 1, row)].find((address) => before.has(address));
    return beside === undefined ? undefined : cells.get(beside)?.attr("s");
  };
  const typedOver = writings.flatMap(({ cell }) => cell ?? []);
  parts.patch(path, sheet, [
    // These come first, since one can begin where the next cell does.
    ...missingCells(sheet, writings, styleOf),
    ...writings.flatMap(({ cell, content }) => (cell ? [{ ...spanOf(cell), text: cellXml(cell, content) }] : [])),
    ...sharedFormulaPatches(sheet, typedOver),
    // This element only tells the extent of the sheet, which has changed.
    ...sheet.descendants("s:dimension").map((dimension) => ({ ...spanOf(dimension), text: "" })),
  ]);
  resizeTables(parts, path, blockOf(before), blockOf(after));
  const texts = writings.flatMap(({ address, content }) =>
    content === undefined ? [] : [[address, { text: String(content) }] as const],
  );
  updateTables(parts, path, new Map(texts));
  parts.recalculate();
  return parts.pack();
}

function cellXml(cell: XmlSpanNode, content: string | number | undefined): string {
  return typeof content === "string"
    ? inlineCellXml(cell, { oldText: "", body: textXml(cell.prefix, content) })
    : numberCellXml(cell, content ?? null);
}

function textXml(prefix: string, text: string): string {
  return `<${prefix}t xml:space="preserve">${escapeXmlText(text)}</${prefix}t>`;
}

function missingCells(
  sheet: XmlSpanNode,
  writings: readonly Writing[],
  styleOf: (writing: Writing) => string | undefined,
): SpanPatch[] {
  const [data] = sheet.descendants("s:sheetData");
  if (!data || data.closeStart === data.end) throw workbookRefusal("Missing chart workbook rows.");
  const { prefix } = data;
  const newCell = (writing: Writing) => {
    const { address: r, content } = writing;
    const s = styleOf(writing);
    return typeof content === "string"
      ? xmlTag(`${prefix}c`, { r, s, t: "inlineStr" }, xmlTag(`${prefix}is`, {}, textXml(prefix, content)))
      : xmlTag(`${prefix}c`, { r, s }, xmlTag(`${prefix}v`, {}, String(content)));
  };
  const missing = writings
    .filter(({ cell, content }) => !cell && content !== undefined)
    .sort((a, b) => a.row - b.row || a.column - b.column);
  const rows = data.all("s:row");
  return [...new Set(missing.map(({ row }) => row))].flatMap((number): SpanPatch[] => {
    const added = missing.filter((writing) => writing.row === number);
    const row = rows.find((candidate) => Number(candidate.attr("r")) === number);
    if (!row) {
      const start = rows.find((candidate) => Number(candidate.attr("r")) > number)?.start ?? data.closeStart;
      return [{ start, end: start, text: xmlTag(`${prefix}row`, { r: number }, added.map(newCell).join("")) }];
    }
    // The range of columns in a row is only a hint, and no longer valid.
    const opening = removeAttr(sliceSpan(row.xml, { start: row.start, end: row.openEnd }), "spans");
    if (row.closeStart === row.end) {
      const text = `${opening.replace(/\/>$/, ">")}${added.map(newCell).join("")}</${row.element.name}>`;
      return [{ ...spanOf(row), text }];
    }
    const inserted = added.map((writing) => {
      const next = row.all("s:c").find((cell) => positionOf(cell.attr("r") ?? "").column > writing.column);
      const start = next?.start ?? row.closeStart;
      return { start, end: start, text: newCell(writing) };
    });
    return [{ start: row.start, end: row.openEnd, text: opening }, ...inserted];
  });
}

function positionOf(address: string): { column: number; row: number } {
  const [, letters = "", row = ""] = /^([A-Z]+)(\d+)$/.exec(address) ?? [];
  return { column: columnNumber(letters), row: Number(row) };
}

function blockOf(contents: CellContents): { right: number; bottom: number; left: number; top: number } {
  const positions = [...contents.keys()].map(positionOf);
  const [columns, rows] = [positions.map(({ column }) => column), positions.map(({ row }) => row)];
  return { left: Math.min(...columns), right: Math.max(...columns), top: Math.min(...rows), bottom: Math.max(...rows) };
}
