/** The values of other workbooks that the file has stored for its formulas. */
import type { XmlElement } from "../../../ooxml/index.ts";
import { getOrCreate } from "../../../shared/index.ts";
import {
  areaAddress,
  type CellArea,
  type CellScalar,
  type DefinedName,
  type LinkedSheet,
  parseCell,
} from "../../../shared/workbook/index.ts";
import { BROKEN_REFERENCE, readFormulaReferences } from "../../formulas/index.ts";
import type { WorkbookPackage } from "../package/index.ts";
import { finite, itemsOf, unescaped } from "./attributes.ts";
import type { CellContext } from "./sheets/cells.ts";
import { FormulaResolver, formulaCells, masterFinder } from "./sheets/formulas.ts";

const LINKED_SHEET = /^\[(\d+)\](.+)$/;

export function readLinkedWorkbooks(
  { parts, workbook, workbookPath, sheets }: WorkbookPackage,
  context: CellContext,
  names: readonly DefinedName[],
): LinkedSheet[][] | undefined {
  const references = itemsOf(workbook, "externalReferences");
  if (references.length === 0) return undefined;
  const areas = new LinkedAreas();
  for (const { formula } of names) areas.add(formula);
  for (const { xml } of sheets) {
    if (!references.some((_, at) => xml.bytes.includes(`[${at + 1}]`))) continue;
    const resolver = new FormulaResolver(masterFinder(xml, context), false);
    for (const cell of formulaCells(xml, context)) {
      const { formula, value } = resolver.resolve(cell);
      // Without a valid result, nothing is known about the values.
      if (formula && value !== null && value !== BROKEN_REFERENCE) areas.add(formula);
    }
  }
  return references.map((reference, at) => {
    const book = parts.root(parts.linkOf(workbookPath, reference)?.target)?.child("externalBook");
    const data = new Map(itemsOf(book, "sheetDataSet").map((sheet) => [sheet.int("sheetId"), sheet]));
    return itemsOf(book, "sheetNames").map((sheet, index): LinkedSheet => {
      const name = unescaped(sheet.attr("val") ?? "");
      const found = data.get(index);
      const isKnown = found !== undefined && !found.flag("refreshError");
      return { name, cells: found ? cellsOf(found) : [], knownAreas: isKnown ? areas.of(at + 1, name) : [] };
    });
  });
}

function cellsOf(sheet: XmlElement): LinkedSheet["cells"] {
  return sheet.all("row").flatMap((row) =>
    row.all("cell").flatMap((cell) => {
      const at = parseCell(cell.attr("r"));
      const value = cachedValue(cell);
      return at && value !== null ? [{ ...at, value }] : [];
    }),
  );
}

function cachedValue(cell: XmlElement): CellScalar {
  const text = cell.child("v")?.text;
  if (text === undefined) return null;
  const type = cell.attr("t") ?? "n";
  if (type === "n") return finite(text) ?? null;
  return type === "b" ? text.trim() === "1" : unescaped(text);
}

/** The areas that formulas read, by workbook and sheet. */
class LinkedAreas {
  readonly #sheets = new Map<string, Map<string, CellArea>>();

  add(formula: string): void {
    if (!formula.includes("[")) return;
    for (const { qualifier, area } of readFormulaReferences(formula)) {
      const [, book, sheet] = LINKED_SHEET.exec(qualifier ?? "") ?? [];
      if (!book || !sheet) continue;
      getOrCreate(this.#sheets, `${book} ${sheet.toLowerCase()}`, () => new Map()).set(areaAddress(area), area);
    }
  }

  /** Formulas in a column often refer to adjacent cells, whose areas are joined. */
  of(book: number, sheet: string): CellArea[] {
    const found = [...(this.#sheets.get(`${book} ${sheet.toLowerCase()}`)?.values() ?? [])];
    const joined: CellArea[] = [];
    found.sort((a, b) => a.startColumn - b.startColumn || a.endColumn - b.endColumn || a.startRow - b.startRow);
    for (const area of found) {
      const last = joined.at(-1);
      const isBelow = last?.startColumn === area.startColumn && last.endColumn === area.endColumn;
      if (last && isBelow && area.startRow <= last.endRow + 1) last.endRow = Math.max(last.endRow, area.endRow);
      else joined.push({ ...area });
    }
    return joined;
  }
}
