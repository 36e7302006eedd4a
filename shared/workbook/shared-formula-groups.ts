/** Shared formulas. Each is sent once, as its master cell and the ranges of cells that follow it. */
import { z } from "zod";
import { firstIndex, getOrCreate } from "../index.ts";
import { areaContains, type CellPosition, cellKey } from "./addresses.ts";
import { encodedFormulaBytes, invalid, SIDECAR_RESPONSE_BYTES } from "./encoded-bytes.ts";
import { type CellArea, columnIndex, FORMULA_MAX_COLUMN, FORMULA_MAX_ROW, integer, rowIndex } from "./values.ts";

export const LEGACY_FORMULA_CELL_LIMIT = 100_000;

const runSchema = z
  .strictObject({ column: columnIndex, startRow: rowIndex, endRow: rowIndex })
  .refine((run) => run.startRow <= run.endRow);
const masterSchema = z.strictObject({
  si: integer(0, 0xffff_ffff),
  row: rowIndex,
  column: columnIndex,
  formula: z.string().min(2).startsWith("="),
  runs: z.array(z.unknown()),
});
export const sharedFormulaGroupSchema = masterSchema.extend({ runs: z.array(runSchema) });
export type SharedFormulaGroup = z.infer<typeof sharedFormulaGroupSchema>;
export type SharedFormulaRun = z.infer<typeof runSchema>;

interface GroupInterval {
  readonly startRow: number;
  readonly endRow: number;
  readonly group: SharedFormulaGroup;
  readonly master: boolean;
}

interface GroupIndex {
  /** The intervals of each column, in ascending order and without overlaps. */
  readonly columns: ReadonlyMap<number, readonly GroupInterval[]>;
  readonly masters: ReadonlySet<number>;
  at(row: number, column: number): GroupInterval | undefined;
}

function validateRun(input: unknown, before: SharedFormulaRun | undefined): SharedFormulaRun {
  const run = runSchema.safeParse(input).data ?? invalid("run fields");
  if (before && cellKey(run.startRow, run.column) <= cellKey(before.endRow, before.column))
    invalid("runs must be sorted and disjoint");
  return run;
}

function parseGroup(input: unknown): SharedFormulaGroup {
  const master = masterSchema.safeParse(input).data ?? invalid("master fields");
  const runs: SharedFormulaRun[] = [];
  for (const run of master.runs) runs.push(validateRun(run, runs.at(-1)));
  return { ...master, runs };
}

export function groupIndex(groups: readonly unknown[]): GroupIndex {
  const columns = new Map<number, GroupInterval[]>();
  const masters = new Set<number>();
  for (const group of groups.map(parseGroup)) {
    const add = (column: number, startRow: number, endRow: number, master = false) => {
      if (startRow <= endRow) getOrCreate(columns, column, () => []).push({ startRow, endRow, group, master });
    };
    masters.add(cellKey(group.row, group.column));
    add(group.column, group.row, group.row, true);
    for (const { column, startRow, endRow } of group.runs) {
      if (column === group.column) {
        add(column, startRow, Math.min(endRow, group.row - 1));
        add(column, Math.max(startRow, group.row + 1), endRow);
      } else add(column, startRow, endRow);
    }
  }
  for (const intervals of columns.values()) {
    intervals.sort((a, b) => a.startRow - b.startRow);
    if (intervals.some(({ startRow }, at) => startRow <= (intervals[at - 1]?.endRow ?? -1)))
      invalid("runs must be sorted and disjoint");
  }
  return { columns, masters, at: (row, column) => intervalAt(columns.get(column) ?? [], row) };
}

function intervalAt(intervals: readonly GroupInterval[], row: number): GroupInterval | undefined {
  const interval = intervals[firstIndex(intervals.length, (index) => (intervals[index]?.endRow ?? row) >= row)];
  return interval && interval.startRow <= row ? interval : undefined;
}

interface FormulaRead {
  readonly cells: readonly (CellPosition & { readonly formula?: string })[];
  readonly sharedGroups?: readonly SharedFormulaGroup[];
  readonly indexingComplete: boolean;
  readonly truncated?: boolean;
}

interface FormulaReadOptions {
  readonly kind: "range" | "formulas";
  readonly request?: { readonly compactSharedFormulas?: boolean; readonly range?: CellArea };
}

export function isFormulaReadComplete(result: Pick<FormulaRead, "indexingComplete" | "truncated">): boolean {
  return result.indexingComplete && result.truncated !== true;
}

/** Throws an error for the first problem in a result. */
export function validateFormulaRead(result: FormulaRead, options: FormulaReadOptions): void {
  const { kind, request } = options;
  const { cells, sharedGroups } = result;
  if (request && (sharedGroups !== undefined) !== (request.compactSharedFormulas === true))
    invalid("request/response mode mismatch");
  if (!sharedGroups) {
    if (kind === "formulas" && cells.length > LEGACY_FORMULA_CELL_LIMIT) invalid("legacy 100k cap");
    return;
  }
  const index = groupIndex(sharedGroups);
  if (!result.indexingComplete && cells.length + sharedGroups.length > 0) invalid("pending compact data");
  if (result.truncated && sharedGroups.length > 0) invalid("truncated groups cannot be published");
  if (request?.range) validateRangeRuns(sharedGroups, request.range);
  const mastersMet = validateCells(cells, index, options);
  if (kind === "formulas" && isFormulaReadComplete(result) && mastersMet !== index.masters.size)
    invalid("orphan master metadata");
  encodedFormulaBytes({ cells, sharedGroups });
  encodedFormulaBytes(result, SIDECAR_RESPONSE_BYTES);
}

function validateRangeRuns(groups: readonly SharedFormulaGroup[], range: CellArea): void {
  for (const { column, startRow, endRow } of groups.flatMap((group) => group.runs)) {
    if (!areaContains(range, startRow, column) || !areaContains(range, endRow, column))
      invalid("run outside requested range");
  }
}

const GRID: CellArea = { startRow: 0, startColumn: 0, endRow: FORMULA_MAX_ROW, endColumn: FORMULA_MAX_COLUMN };

/** Returns the number of master cells. */
function validateCells(cells: FormulaRead["cells"], index: GroupIndex, { kind, request }: FormulaReadOptions): number {
  const met = new Set<number>();
  for (const { row, column, formula } of cells) {
    if (!Number.isInteger(row) || !Number.isInteger(column) || !areaContains(GRID, row, column))
      invalid("cell coordinates");
    if (request?.range && !areaContains(request.range, row, column)) invalid("cell outside requested range");
    const interval = index.at(row, column);
    if (interval?.master) {
      if (formula !== interval.group.formula) invalid("master body mismatch");
      if (met.has(cellKey(row, column))) invalid("duplicate master cell");
      met.add(cellKey(row, column));
    } else if (interval && formula !== undefined) invalid("compact follower has expanded formula");
    if (kind === "formulas" && formula === undefined) invalid("formula index contains non-formula cell");
  }
  return met.size;
}
