import type { ConsolidateFunction } from "./by-labels.ts";

interface PositionedArea {
  readonly width: number;
  readonly height: number;
  readonly cellReference: (row: number, column: number) => string;
}

/** One formula for each place of the largest area, over the cells that the others have there. */
export function buildConsolidateByPosition(name: ConsolidateFunction, areas: readonly PositionedArea[]): string[][] {
  const height = Math.max(0, ...areas.map((area) => area.height));
  const width = Math.max(0, ...areas.map((area) => area.width));
  return Array.from({ length: height }, (_, row) =>
    Array.from({ length: width }, (_, column) => {
      const cells = areas
        .filter((area) => row < area.height && column < area.width)
        .map((area) => area.cellReference(row, column));
      return `=${name.toUpperCase()}(${cells.join(",")})`;
    }),
  );
}
