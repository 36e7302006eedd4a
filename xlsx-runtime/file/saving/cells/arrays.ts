/**
 * Writes array formulas. Traditional ones fill a fixed range, and dynamic ones spill as far as their result reaches.
 */
import { getAttr, SPREADSHEET_NS, xmlTag } from "../../../../ooxml/index.ts";
import {
  AreasByRow,
  areaAddress,
  areaContains,
  type CellArea,
  type CellPosition,
  cellArea,
  cellCountOf,
  parseArea,
} from "../../../../shared/workbook/index.ts";
import { isWhatIfFormula, readWhatIfTable, shiftAreaPieces, worksOnArrays } from "../../../formulas/index.ts";
import type { Draft, DraftSheet } from "../draft/draft.ts";
import { words } from "../draft/markup.ts";
import type { XmlNode } from "../draft/node.ts";
import { officeType } from "../draft/parts.ts";
import { changeAt, finalValue, newContent } from "./changes.ts";
import { rewritten, storedFormulas, withFunctionPrefixes } from "./formulas.ts";
import { type CellChange, rowsWithin } from "./row-changes.ts";

const TYPE = "XLDAPR";
const ORDER = words("metadataTypes metadataStrings mdxMetadata futureMetadata cellMetadata valueMetadata extLst");
const TYPE_FLAGS = words(
  "copy pasteAll pasteValues merge splitFirst rowColShift clearFormats clearComments assign coerce cellMeta",
);
const TYPE_XML = xmlTag("metadataType", {
  name: TYPE,
  minSupportedVersion: 120_000,
  ...Object.fromEntries(TYPE_FLAGS.map((flag) => [flag, 1])),
});
const PROPERTIES_XML =
  '<bk><extLst><ext uri="{bdbb8cdc-fa1e-496e-a857-3c3f30c029c3}"><xda:dynamicArrayProperties xmlns:xda="http://schemas.microsoft.com/office/spreadsheetml/2017/dynamicarray" fDynamic="1" fCollapsed="0"/></ext></extLst></bk>';

/** Whether the save writes into a cell of the area other than `first`. */
function isWrittenInto({ cells, fills }: DraftSheet, area: CellArea, first: CellPosition): boolean {
  if (cellCountOf(area) === 1) return false;
  if (fills.touch(area)) return true;
  for (const row of rowsWithin(cells, area)) {
    for (const [column, { content }] of cells.get(row) ?? [])
      if (content && areaContains(area, row, column) && (row !== first.row || column !== first.column)) return true;
  }
  return false;
}

/** Finds stored array formulas whose spill range has to be written again, and the areas that they no longer fill. */
function settleStoredArrays(draft: Draft, sheet: DraftSheet): { spilling: Set<CellChange>; left: CellArea[] } {
  const [spilling, left] = [new Set<CellChange>(), [] as CellArea[]];
  const isChanged = sheet.cells.size + sheet.fills.size + sheet.shifts.length > 0;
  const { bytes } = sheet.xml;
  const hasArrays = sheet.hasSpills || bytes.includes("array") || bytes.includes("dataTable");
  if (!isChanged || !hasArrays) return { spilling, left };
  const rewriteSpill = (text: string, place: CellPosition) => {
    const change = changeAt(sheet, place.row, place.column);
    const value = finalValue(draft, sheet, place.row, place.column);
    change.content ??= { value, formula: withFunctionPrefixes(draft, rewritten(sheet, text, place)) };
    spilling.add(change);
  };
  for (const { tag, text, cell, placed } of storedFormulas(sheet)) {
    const kind = getAttr(tag, "t");
    const stored = (kind === "array" || kind === "dataTable") && parseArea(getAttr(tag, "ref"));
    const shown = placed && sheet.cells.get(placed.row)?.get(placed.column)?.spill;
    if (!stored) {
      // The formula was saved before its result was known, so it had no spill range yet.
      if (shown && text && !newContent(sheet, placed.row, placed.column)) rewriteSpill(text, placed);
      continue;
    }
    const spills = getAttr(sheet.xml.bytes.toString("utf8", cell.start, cell.tagEnd), "cm") !== undefined;
    const pieces = sheet.shifts.reduce((areas, shift) => areas.flatMap((one) => shiftAreaPieces(one, shift)), [stored]);
    const [area, torn] = pieces;
    const content = placed && newContent(sheet, placed.row, placed.column);
    if (kind === "dataTable") {
      if (content || !placed) left.push(...pieces);
      continue;
    }
    const isWhole = area && placed && !torn && area.startRow === placed.row && !isWrittenInto(sheet, area, placed);
    if (isWhole && !content && !shown) continue;
    // A fixed array can't remain if some of its cells were overwritten. It becomes a dynamic one, as on the page.
    const spillsNow = spills || !content;
    // Arrays of a single cell leave no area. Some programs write one for each cell of a long list, which would make
    // lookups slow.
    const isOwnCell = (piece: CellArea) =>
      cellCountOf(piece) === 1 && areaContains(piece, placed?.row ?? -1, placed?.column ?? -1);
    if (spillsNow) left.push(...pieces.filter((piece) => !isOwnCell(piece)));
    if (!placed || (content && !content.formula)) continue;
    if (spillsNow) rewriteSpill(text, placed);
    else if (isWhole && cellCountOf(area) > 1)
      changeAt(sheet, placed.row, placed.column).array = { ref: areaAddress(area) };
  }
  return { spilling, left };
}

/** Writes the spilled results of a formula as values of the other cells, and returns the spill range. */
function claimSpill(sheet: DraftSheet, { row, column }: CellPosition): CellArea {
  const own = cellArea(row, column);
  const area = sheet.cells.get(row)?.get(column)?.spill ?? own;
  const claimed: CellChange[] = [];
  for (let down = area.startRow; down <= area.endRow; down++) {
    for (const across of sheet.cells.get(down)?.keys() ?? []) {
      if (!areaContains(area, down, across) || (down === row && across === column)) continue;
      const content = newContent(sheet, down, across);
      // The cell was typed after the page had computed the formula, so it blocks the spill.
      if (content && (content.formula || content.value !== null)) return own;
      claimed.push(changeAt(sheet, down, across));
    }
  }
  for (const change of claimed) change.content = { value: change.result ?? null };
  return area;
}

/** Writes a what-if table. If its input values are missing, as in a partial copy, only its results are kept. */
function settleWhatIf(sheet: DraftSheet, { row, column }: CellPosition, formula: string): void {
  const change = changeAt(sheet, row, column);
  const table = readWhatIfTable(formula, { row, column });
  if (!table) {
    claimSpill(sheet, { row, column });
    change.content = { value: change.result ?? null };
    return;
  }
  change.whatIf = table;
  const area = parseArea(table.ref) ?? cellArea(row, column);
  for (let down = row; down <= area.endRow; down++)
    for (const [across, { content, result }] of sheet.cells.get(down) ?? [])
      if (areaContains(area, down, across) && !content?.formula && result !== undefined)
        changeAt(sheet, down, across).content = { value: result };
}

/** Writes all array formulas of a sheet. This comes last, when every formula has its final text. */
export function settleArrays(draft: Draft, sheet: DraftSheet): void {
  const { spilling, left } = settleStoredArrays(draft, sheet);
  let metadata: number | undefined;
  for (const { row, column, change, formula } of sheet.cells.formulas()) {
    if (isWhatIfFormula(formula)) {
      settleWhatIf(sheet, { row, column }, formula);
      continue;
    }
    const { needsMark = false, marked } = change.content ?? {};
    const computesArrays = needsMark || (marked === undefined && worksOnArrays(formula));
    if (change.array || !(change.spill || spilling.has(change) || computesArrays)) continue;
    if (change.content && marked !== undefined) change.content = { ...change.content, formula: marked };
    metadata ??= spillMetadataIndex(draft);
    change.array = { ref: areaAddress(claimSpill(sheet, { row, column })), metadata };
  }
  // Former results are cleared. They would remain as constants, and block the formula from spilling there again.
  const cleared = left.map((area) => ({ ...area, sheetId: sheet.id, value: null }));
  sheet.fills = new AreasByRow([...cleared, ...sheet.fills]);
}

function indexIn(list: XmlNode, matches: (item: XmlNode) => boolean, xml: string): number {
  const known = list.children.findIndex(matches);
  if (known >= 0) return known;
  list.add(xml);
  list.recount();
  return list.children.length - 1;
}

/** The index for the `cm` attribute of cells with dynamic arrays. Existing metadata keep their indexes. */
function spillMetadataIndex({ parts, bookPath }: Draft): number {
  let [path] = parts.linked(bookPath, "sheetMetadata");
  if (!path) {
    path = parts.create(
      "xl/metadata.xml",
      officeType("spreadsheetml.sheetMetadata"),
      `<metadata xmlns="${SPREADSHEET_NS}"/>`,
    );
    parts.link(bookPath, "sheetMetadata", path);
  }
  const root = parts.tree(path);
  const isOurs = (node: XmlNode) => node.attr("name") === TYPE;
  const t = indexIn(root.ensure("metadataTypes", ORDER), isOurs, TYPE_XML) + 1;
  const v = indexIn(
    root.all("futureMetadata").find(isOurs) ?? root.add(xmlTag("futureMetadata", { name: TYPE }), ORDER),
    (block) => block.find("dynamicArrayProperties").some((one) => one.int("fDynamic") && !one.int("fCollapsed")),
    PROPERTIES_XML,
  );
  const names = (block: XmlNode) => block.children.every((record) => record.int("t") === t && record.int("v") === v);
  return indexIn(root.ensure("cellMetadata", ORDER), names, `<bk>${xmlTag("rc", { t, v })}</bk>`) + 1;
}
