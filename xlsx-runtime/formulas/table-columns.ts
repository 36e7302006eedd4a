/** What a table's columns are called, also after some have come, gone or moved. */
import type { CellArea } from "../../shared/workbook/index.ts";

/** Takes the wanted name, or the first free one with a number after it. */
export function claimName(wanted: string, taken: Set<string>): string {
  let name = wanted || "Column1";
  for (let number = 2; taken.has(name.toLowerCase()); number++) name = (wanted || "Column") + number;
  taken.add(name.toLowerCase());
  return name;
}

/** `moved` tells where a column of the sheet is now, if it still is. */
export function columnsAfter(
  names: readonly string[],
  before: CellArea,
  after: CellArea,
  moved: (column: number) => number | undefined,
): string[] {
  const placed = new Map(names.map((name, at) => [moved(before.startColumn + at), name]));
  const taken = new Set(names.map((name) => name.toLowerCase()));
  return Array.from(
    { length: after.endColumn - after.startColumn + 1 },
    (_, at) => placed.get(after.startColumn + at) ?? claimName("", taken),
  );
}
