/** Updates formulas and names when people rename a table's columns by typing over their headings. */
import { ICommandService } from "@univerjs/core";
import { renameTableColumns } from "../../../../../xlsx-runtime/formulas/index.ts";
import type { GridRuntime } from "../../../grid/index.ts";
import { runWithoutPauses } from "../../../view/index.ts";
import type { GridTable } from "../workbook-tables.ts";
import { followingFormulas } from "./following-formulas.ts";
import { changesOfNames } from "./names.ts";

interface Renaming {
  readonly table: GridTable;
  /** The new names by the former ones in lower case. */
  readonly columns: ReadonlyMap<string, string>;
}

/**
 * Whether the other table lacks a column. Columns are compared by the names that they had before their headings were
 * edited.
 */
function isNewIn(one: GridTable, other: GridTable, column: string): boolean {
  const former = one.formerNames[one.columns.indexOf(column)];
  return former !== undefined && !other.formerNames.includes(former);
}

function renamingsOf(before: readonly GridTable[], now: readonly GridTable[]): Renaming[] {
  return now.flatMap((table) => {
    const was = before.find(({ name }) => name === table.name);
    const columns = new Map<string, string>();
    for (const [at, former] of table.formerNames.entries()) {
      const [from, to] = [was?.columns[was.formerNames.indexOf(former)], table.columns[at]];
      if (!was || !from || !to || from === to) continue;
      // This is no renaming if a column was inserted: a new column may take the name that another one had before.
      if (!isNewIn(table, was, from) && !isNewIn(was, table, to)) columns.set(from.toLowerCase(), to);
    }
    return columns.size > 0 ? [{ table, columns }] : [];
  });
}

export function followRenamedColumns(
  runtime: GridRuntime,
  before: readonly GridTable[],
  now: readonly GridTable[],
): void {
  const workbook = runtime.api.getActiveWorkbook()?.getWorkbook();
  const renamings = renamingsOf(before, now);
  if (!workbook || renamings.length === 0) return;
  const renamed = (formula: string) =>
    renamings.reduce((text, { table, columns }) => renameTableColumns(text, table.name, columns), formula);
  const work = followingFormulas(runtime, {
    workbook,
    sheets: workbook.getSheets(),
    sheetId: "",
    shifts: [],
    follow: renamed,
  });
  const names = changesOfNames(runtime, workbook.getUnitId(), renamed);
  const commands = runtime.univer.__getInjector().get(ICommandService);
  for (const { id, params } of [...runWithoutPauses(work).redos, ...names.redos])
    commands.syncExecuteCommand(id, params);
}
