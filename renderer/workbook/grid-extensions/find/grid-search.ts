/**
 * Extends the grid's search by wildcards, shared formulas and plain numbers. The grid itself finds numbers only as they
 * are displayed.
 */
import type { ICellData, Injector, Worksheet } from "@univerjs/core";
import { FindDirection, type IFindQuery, type IFindReplaceProvider } from "@univerjs/find-replace";
import { type CellArea, cellArea } from "../../../../shared/workbook/index.ts";
import { formatAt, hasContent, spilledResults } from "../../grid/index.ts";
import { richTextOf } from "../../numbers/index.ts";
import { contentOf } from "../clipboard/carried-cells.ts";
import type { FindDeps } from "./extended-find-model.ts";
import { type CellMatch, finderOf, findInCell } from "./matching.ts";
import { cellsWithFormulaText } from "./shared-formulas.ts";

interface GridFindModel {
  _findInRange(
    sheet: Worksheet,
    query: IFindQuery,
    range: CellArea,
    unitId: string,
    isKnown?: (row: number, column: number) => boolean,
  ): { readonly results: readonly CellMatch[] };
}

interface GridProvider {
  _injector: Pick<Injector, "createInstance">;
  _preprocessQuery(query: IFindQuery): IFindQuery;
}

const textIn = ({ p }: ICellData) => (p?.body ? richTextOf(p) : undefined);

/** Results that a formula in another cell has spilled. These can be found, but not replaced. */
type Results = ReturnType<typeof spilledResults>;

/**
 * Goes through the filled cells of an area. Reading them as they are drawn would take many times as long in a long
 * list.
 */
function* filledCells(sheet: Worksheet, results: Results, { startRow, startColumn, endRow, endColumn }: CellArea) {
  const cells = sheet.getCellMatrix();
  for (let row = startRow; row <= endRow; row++) {
    const [own, others] = [cells.getRow(row), results[row]];
    if ((!own && !others) || sheet.getRowFiltered(row)) continue;
    for (const key in others ? { ...own, ...others } : own) {
      const column = Number(key);
      if (column < startColumn || column > endColumn) continue;
      const content = hasContent(own?.[column]) ? own?.[column] : others?.[column];
      if (content) yield { row, column, content, isOwn: content === own?.[column] };
    }
  }
}

function matchesIn({ runtime, lazyWorkbookRef }: FindDeps): GridFindModel["_findInRange"] {
  const injector = runtime.univer.__getInjector();
  return (sheet, query, range, unitId, isKnown) => {
    const find = finderOf(query);
    const cellAt = cellsWithFormulaText(runtime, sheet);
    const date1904 = lazyWorkbookRef.current?.file.date1904 === true;
    const subUnitId = sheet.getSheetId();
    const results: CellMatch[] = [];
    for (const cell of filledCells(sheet, spilledResults(injector, sheet), range)) {
      const { row, column, content, isOwn } = cell;
      const formula = (isOwn && cellAt(row, column)?.f) || undefined;
      // If the engine can't compute a formula, its cell may show the result stored in the file.
      const isFailure = formula !== undefined && typeof content.v === "string" && content.v.startsWith("#");
      const value = textIn(content) ?? contentOf((isFailure && sheet.getCell(row, column)) || content);
      const format = typeof value === "boolean" ? undefined : formatAt(sheet, row, column);
      const answer = findInCell({ value, formula, format, date1904 }, find, query);
      if (!answer || isKnown?.(row, column)) continue;
      const merged = sheet.getMergedCell(row, column);
      if (merged && (merged.startRow !== row || merged.startColumn !== column)) continue;
      results.push({
        provider: "sheets-find-replace-provider",
        unitId,
        isFormula: formula !== undefined,
        replaceable: answer.replaceable && isOwn,
        range: {
          subUnitId,
          range: { ...cellArea(row, column), ...(merged && { endRow: merged.endRow, endColumn: merged.endColumn }) },
        },
      });
    }
    if (query.findDirection === FindDirection.COLUMN)
      results.sort(({ range: { range: one } }, { range: { range: other } }) => one.startColumn - other.startColumn);
    return { results };
  };
}

export function searchGridCells(deps: FindDeps, provider: IFindReplaceProvider): void {
  const search = provider as unknown as GridProvider;
  const injector = search._injector;
  // The provider's models start searching when they are created, so each is patched at that moment.
  search._injector = {
    createInstance: (...args: Parameters<Injector["createInstance"]>) =>
      Object.assign(injector.createInstance(...args) as object, { _findInRange: matchesIn(deps) }),
  } as typeof search._injector;
  // The grid would trim the searched text, and find every cell if only spaces were entered.
  search._preprocessQuery = (query) => query;
}
