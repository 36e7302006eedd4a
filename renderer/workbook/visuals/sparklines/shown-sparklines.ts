/** The sparklines of a sheet, with their cells and sources. */
import { useEffect, useState } from "react";
import { type CellPosition, parseCell } from "../../../../shared/workbook/index.ts";
import { effectiveSparklineGroups, type ShownSparklineGroup } from "../../journal/index.ts";
import { type LazyWorkbook, view } from "../../view/index.ts";
import { locateSource, readSource } from "../data/source-cells.ts";

export interface PlacedSparkline extends CellPosition {
  readonly group: ShownSparklineGroup;
  readonly cell: string;
  readonly sourceRef: string;
}

export function placedSparklines(lazy: LazyWorkbook, sheetId: string): PlacedSparkline[] {
  return effectiveSparklineGroups(lazy, sheetId).flatMap((group) =>
    group.cells.flatMap(({ cell, sourceRef }) => {
      const place = parseCell(cell);
      return place ? [{ group, cell, sourceRef, ...place }] : [];
    }),
  );
}

type Values = readonly (number | null)[];

/** Reads the values of a sparkline. Empty cells and texts become null. Undefined if the source doesn't exist. */
export async function readSparkline(sourceRef: string): Promise<Values | undefined> {
  const lazy = view.lazyWorkbookRef.current;
  const source = locateSource(view, sourceRef);
  if (!lazy || !source) return undefined;
  const rows = await readSource(view, lazy, source);
  return rows.flat().map((value) => (typeof value === "number" ? value : null));
}

/** The values of a sparkline. They are read again at each revision. */
export function useSparklineValues(sourceRef: string, revision: number): Values {
  const [values, setValues] = useState<Values>([]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the cells may have changed at each revision
  useEffect(() => {
    let isWanted = true;
    readSparkline(sourceRef).then(
      (next) => {
        if (isWanted && next) setValues((shown) => (shown.join() === next.join() ? shown : next));
      },
      // If the cells can't be read, the sparkline keeps its values.
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [sourceRef, revision]);
  return values;
}
