import { errorMessage } from "../../../../shared/index.ts";
import { type CellArea, type CellScalar, cellAddress } from "../../../../shared/workbook/index.ts";
import type { CellRecord, PlacedRecord } from "../../reading/index.ts";
import type { FindQuery, FindResult, FoundCell, SheetEntry } from "../tool-host.ts";
import {
  engineCells,
  listSheets,
  NO_WORKBOOK,
  openedFile,
  readShownCells,
  sheetDimensions,
  type WorkbookAccess,
} from "./access.ts";

const ERROR_VALUES: ReadonlySet<CellScalar> = new Set([
  "#DIV/0!",
  "#N/A",
  "#NAME?",
  "#NULL!",
  "#NUM!",
  "#REF!",
  "#VALUE!",
  "#SPILL!",
  "#CALC!",
  "#CYCLE!",
  "#CONNECT!",
  "#ERROR!",
]);

type Matches = (cell: CellRecord) => boolean;

function textMatcher({ query, regex }: FindQuery): (text: string) => boolean {
  if (!regex) {
    const wanted = query.toLowerCase();
    return (text) => text.toLowerCase().includes(wanted);
  }
  try {
    const pattern = new RegExp(query, "i");
    return (text) => pattern.test(text);
  } catch (error) {
    throw new Error(`Invalid regex: ${errorMessage(error) || query}`);
  }
}

function matcherOf(query: FindQuery): Matches {
  if (query.errorsOnly) return ({ value }) => ERROR_VALUES.has(value);
  const matches = textMatcher(query);
  const { lookIn } = query;
  return ({ value, formula, date, time }) =>
    (lookIn !== "formulas" && value !== null && [String(value), date, time].some((text) => text && matches(text))) ||
    (lookIn !== "values" && formula !== undefined && matches(formula));
}

/**
 * The number of cells that are read at a time. In a large sheet, the first matches are returned before the rest is
 * read.
 */
const CHUNK_CELLS = 200_000;
/** The maximum number of cells that are searched in a sheet. */
const MAX_SEARCHED_CELLS = 20_000_000;

async function* cellsOf(access: WorkbookAccess, sheet: SheetEntry): AsyncGenerator<readonly PlacedRecord[]> {
  const stored = openedFile(access) ? undefined : access.engine.getSnapshot().sheets.find(({ id }) => id === sheet.id);
  if (stored) return yield engineCells(access, stored);
  const { rows, columns } = sheetDimensions(access, sheet.id);
  const height = Math.max(1, Math.floor(CHUNK_CELLS / Math.max(1, columns)));
  const last = Math.min(rows, Math.floor(MAX_SEARCHED_CELLS / Math.max(1, columns)));
  for (let startRow = 0; startRow < last; startRow += height) {
    const area: CellArea = {
      startRow,
      endRow: Math.min(last, startRow + height) - 1,
      startColumn: 0,
      endColumn: columns - 1,
    };
    yield (await readShownCells(access, sheet.id, area)).entries();
  }
  if (last < rows) throw new Error("The sheet is too large to be searched to its end.");
}

export async function findCells(access: WorkbookAccess, query: FindQuery): Promise<FindResult> {
  const matches: FoundCell[] = [];
  const incompleteSheets: string[] = [];
  const failed = (error: string): FindResult => ({ matches: [], truncated: false, incompleteSheets: [], error });
  const list = listSheets(access);
  if (!list) return failed(NO_WORKBOOK);
  const sheets = list.sheets.filter(({ id }) => query.sheetId === undefined || id === query.sheetId);
  if (sheets.length === 0) return failed(`Unknown sheet: ${query.sheetId}`);
  let isMatch: Matches;
  try {
    isMatch = matcherOf(query);
  } catch (error) {
    return failed(errorMessage(error));
  }
  for (const sheet of sheets) {
    try {
      for await (const cells of cellsOf(access, sheet))
        for (const { row, column, cell } of cells) {
          if (!isMatch(cell)) continue;
          if (matches.length === query.maxResults) return { matches, truncated: true, incompleteSheets };
          matches.push({ sheetName: sheet.name, address: cellAddress(row, column), ...cell });
        }
    } catch {
      incompleteSheets.push(sheet.name);
    }
  }
  return { matches, truncated: false, incompleteSheets };
}
