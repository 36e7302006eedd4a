import { type CellArea, cellAddress, cellCountOf } from "../../../../shared/workbook/index.ts";

const DEFAULT_LIMIT = 100_000;

/** Every cell's address, row by row. */
export function expandRangeAddresses(area: CellArea, cap = DEFAULT_LIMIT): string[] {
  if (!Number.isSafeInteger(cap) || cap < 1) throw new Error(`Invalid range expansion limit: ${cap}`);
  const count = cellCountOf(area);
  if (!Number.isSafeInteger(count) || count < 1 || count > cap)
    throw new Error(`Range too large: ${count} cells exceeds maximum of ${cap} cells`);
  const columns = area.endColumn - area.startColumn + 1;
  return Array.from({ length: count }, (_, at) =>
    cellAddress(area.startRow + Math.floor(at / columns), area.startColumn + (at % columns)),
  );
}
