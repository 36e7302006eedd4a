import { areaAround, type CellArea, type CellScalar } from "../../../../shared/workbook/index.ts";
import type { ChartBlock, SelectedLines } from "../../drawings/index.ts";

type ReadValues = (area: CellArea) => Promise<readonly (readonly (CellScalar | undefined)[])[]>;

/** Reads several areas as one block of cells. The cells between the areas, which may be many, aren't read. */
export async function readBlock(
  areas: readonly CellArea[],
  selected: SelectedLines | undefined,
  readValues: ReadValues,
): Promise<ChartBlock> {
  const area = areas.reduce(areaAround);
  const { startRow, startColumn } = area;
  const values = Array.from({ length: area.endRow - startRow + 1 }, () =>
    Array.from({ length: area.endColumn - startColumn + 1 }, (): CellScalar => null),
  );
  const read = await Promise.all(areas.map(async (part) => ({ part, rows: await readValues(part) })));
  for (const { part, rows } of read)
    for (const [down, row] of rows.entries())
      values[part.startRow - startRow + down]?.splice(
        part.startColumn - startColumn,
        row.length,
        ...row.map((value) => value ?? null),
      );
  return { area, values, selected };
}
