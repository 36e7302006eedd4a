/**
 * Remembers the contents of a workbook as short hashes. Between two sessions of an agent, the person may change the
 * file, even in another program. The agent must not overwrite these changes.
 */
import { z } from "zod";
import { pause } from "../../../../shared/index.ts";
import { cellCountOf } from "../../../../shared/workbook/index.ts";
import { spellOutThisRow } from "../../../../xlsx-runtime/formulas/index.ts";
import type { CellPlace } from "../../plans/index.ts";
import type { CellRecord } from "../../reading/index.ts";
import { listSheets, readShownCells, sheetDimensions, type WorkbookAccess } from "../reading/access.ts";

/** The hashes by sheet name, with a text for each row. Sheets that are too large are left out. */
const rememberedSchema = z.record(z.string(), z.array(z.string()).nullable());
export type RememberedWorkbook = z.infer<typeof rememberedSchema>;

export const recalledSchema = z.object({ known: rememberedSchema, isCertain: z.boolean() });
export type RecalledWorkbook = z.infer<typeof recalledSchema>;

const LENGTH = 4;
const EMPTY = " ".repeat(LENGTH);
const UNKNOWN = "?".repeat(LENGTH);
const MAX_CELLS = 500_000;
/** The number of cells after which other work is processed, so that typing isn't delayed. */
const CELLS_AT_ONCE = 5000;

/**
 * The content of a cell in a normalised form. Other programs write formulas with other spaces and prefixes, and numbers
 * with fewer digits. Files don't have the short form of references to the same row of a table.
 */
function contentOf({ value, formula }: CellRecord): string {
  if (formula !== undefined)
    return spellOutThisRow(formula)
      .replace(/\s|_xlfn\.|_xlws\./g, "")
      .toUpperCase();
  return typeof value === "string" ? `"${value}` : Number(value).toPrecision(14);
}

function markOf(cell: CellRecord): string {
  const content = contentOf(cell);
  let hash = 0x811c9dc5;
  for (let at = 0; at < content.length; at++) hash = Math.imul(hash ^ content.charCodeAt(at), 0x01000193);
  return (hash >>> 0).toString(36).padStart(LENGTH, "0").slice(-LENGTH);
}

async function marksOn(access: WorkbookAccess, sheetId: string, unknown: readonly CellPlace[] = []) {
  const { rows, columns } = sheetDimensions(access, sheetId);
  const whole = { startRow: 0, startColumn: 0, endRow: rows - 1, endColumn: columns - 1 };
  if (rows > 0 && cellCountOf(whole) > MAX_CELLS) return null;
  const marks: string[][] = [];
  const put = (row: number, column: number, mark: string) => {
    marks[row] ??= [];
    marks[row][column] = mark;
  };
  const step = Math.max(1, Math.floor(CELLS_AT_ONCE / Math.max(1, columns)));
  for (let startRow = 0; startRow < rows; startRow += step) {
    if (startRow > 0) await pause(0);
    const area = { ...whole, startRow, endRow: Math.min(rows, startRow + step) - 1 };
    for (const { row, column, cell } of (await readShownCells(access, sheetId, area)).entries())
      put(row, column, markOf(cell));
  }
  for (const { row, column } of unknown) put(row, column, UNKNOWN);
  return Array.from(marks, (row = []) => Array.from(row, (mark = EMPTY) => mark).join(""));
}

/** Creates the record of a workbook. Cells whose contents the agent doesn't know are marked as unknown. */
export async function rememberCells(
  access: WorkbookAccess,
  unknown: readonly CellPlace[],
): Promise<RememberedWorkbook> {
  const remembered: RememberedWorkbook = {};
  for (const { id, name } of listSheets(access)?.sheets ?? [])
    remembered[name] = await marksOn(
      access,
      id,
      unknown.filter(({ sheetId }) => sheetId === id),
    );
  return remembered;
}

const countOf = (marks: readonly string[]) => marks.join("").replaceAll(EMPTY, "").length / LENGTH;

/**
 * The cells whose content differs from the remembered one. If the record may belong to another workbook, most of what it
 * remembers has to be unchanged.
 */
export async function changedCells(
  access: WorkbookAccess,
  { known: remembered, isCertain }: RecalledWorkbook,
): Promise<CellPlace[]> {
  const changed: CellPlace[] = [];
  let kept = 0;
  for (const { id: sheetId, name } of listSheets(access)?.sheets ?? []) {
    const [before, now] = [remembered[name] ?? [], remembered[name] === null ? null : await marksOn(access, sheetId)];
    kept += countOf(before);
    for (let row = 0; now && row < Math.max(before.length, now.length); row++) {
      const [was = "", is = ""] = [before[row], now[row]];
      if (was === is) continue;
      for (let at = 0; at < Math.max(was.length, is.length); at += LENGTH) {
        const mark = (marks: string) => marks.slice(at, at + LENGTH) || EMPTY;
        if (mark(was) === mark(is)) continue;
        changed.push({ sheetId, row, column: at / LENGTH });
        if (mark(was) !== EMPTY) kept--;
      }
    }
  }
  const remembers = countOf(Object.values(remembered).flatMap((rows) => rows ?? []));
  return isCertain || kept * 2 > remembers ? changed : [];
}
