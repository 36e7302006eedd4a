import { expect, it } from "vitest";
import { AreasByRow, areaContains, areasTouch, type CellArea, FORMULA_MAX_ROW } from "./index.ts";

it("for each cell, the area that was added last is found", () => {
  const [rows, columns] = [40, 4];
  let seed = 7;
  const next = (count: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % count;
  };
  const random = (): CellArea => {
    const [startRow, startColumn] = [next(rows), next(columns)];
    return { startRow, startColumn, endRow: startRow + next(rows - startRow), endColumn: startColumn + next(2) };
  };
  const added = [
    { startRow: 3, endRow: FORMULA_MAX_ROW, startColumn: 0, endColumn: 0 },
    ...Array.from({ length: 30 }, random),
    { startRow: 0, endRow: 0, startColumn: 1, endColumn: 1 },
  ];
  const areas = new AreasByRow(added.slice(0, 10));
  for (const [count, area] of added.entries()) {
    if (count >= 10) areas.add(area);
    const present = added.slice(0, Math.max(count + 1, 10));
    for (const row of [...Array(rows).keys(), FORMULA_MAX_ROW]) {
      for (let column = 0; column < columns; column++)
        expect(areas.at(row, column)).toBe(present.findLast((one) => areaContains(one, row, column)));
    }
    const sought = random();
    expect(areas.touch(sought)).toBe(present.some((one) => areasTouch(one, sought)));
  }
});
