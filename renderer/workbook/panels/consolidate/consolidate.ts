import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import {
  areaAddress,
  areasTouch,
  boundedArea,
  cellAddress,
  columnLabel,
  parseArea,
} from "../../../../shared/workbook/index.ts";
import { sheetPrefix } from "../../../../xlsx-runtime/formulas/index.ts";
import { ToldError } from "../../../ui-kit/index.ts";
import { resolveReference } from "../../dialogs/index.ts";
import { loadRangeIntoGrid } from "../../loader/index.ts";
import { type GridTarget, mayFill, type ViewCommandContext } from "../../view/index.ts";
import { buildConsolidateByLabels, type ConsolidateFunction } from "./by-labels.ts";
import { t } from "./texts.ts";

interface PositionedArea {
  readonly width: number;
  readonly height: number;
  readonly cellReference: (row: number, column: number) => string;
}

/** One formula for each place of the largest area, over the cells that the others have there. */
function buildConsolidateByPosition(name: ConsolidateFunction, areas: readonly PositionedArea[]): string[][] {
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

export interface ConsolidateRequest {
  readonly function: ConsolidateFunction;
  readonly ranges: readonly string[];
  readonly byLabels: boolean;
}

/** `home` is meant where no sheet is named. */
function sourceOf(workbook: FWorkbook, home: FWorksheet, text: string) {
  const found = resolveReference(text, []);
  const area = parseArea(found?.address);
  const sheet = found?.sheet === undefined ? home : workbook.getSheetByName(found.sheet);
  if (!area || !sheet) throw new ToldError(t.invalidRange({ range: text }));
  return { sheet, area: boundedArea(area, sheet.getMaxRows(), sheet.getMaxColumns()) };
}

/** Writes the result from the target's first cell on. What stands in the way is thrown. */
export async function consolidate(
  context: Pick<ViewCommandContext, "lazyWorkbookRef" | "setMessage">,
  { runtime, workbook, sheet, range }: GridTarget,
  request: ConsolidateRequest,
): Promise<void> {
  const destination = { row: range.getRow(), column: range.getColumn() };
  const sources = request.ranges.map((text) => sourceOf(workbook, sheet, text));
  const labels: string[][] = [];
  // Each at once: what is loaded next may take its place in the grid.
  if (request.byLabels)
    for (const [at, source] of sources.entries()) {
      const column = { ...source.area, endColumn: source.area.startColumn };
      if (!(await loadRangeIntoGrid(runtime, context.lazyWorkbookRef, source.sheet, column, context.setMessage)))
        throw new ToldError(t.unread({ range: request.ranges[at] ?? "" }));
      const cells = source.sheet.getRange(areaAddress(column)).getDisplayValues();
      labels.push(cells.map(([label = ""]) => label));
    }

  const areas = sources.map((source, at) => {
    const { startRow, startColumn, endRow, endColumn } = source.area;
    const prefix = sheetPrefix(source.sheet.getSheetName());
    return {
      width: endColumn - startColumn + 1,
      height: endRow - startRow + 1,
      labels: labels[at] ?? [],
      cellReference: (row: number, column: number) => prefix + cellAddress(startRow + row, startColumn + column),
      columnReference(column: number) {
        const letters = columnLabel(startColumn + column);
        return `${prefix}$${letters}$${startRow + 1}:$${letters}$${endRow + 1}`;
      },
    };
  });
  const block = request.byLabels
    ? buildConsolidateByLabels(request.function, areas, destination)
    : buildConsolidateByPosition(request.function, areas);

  const height = block.length;
  const width = block[0]?.length ?? 0;
  const target = {
    startRow: destination.row,
    startColumn: destination.column,
    endRow: destination.row + height - 1,
    endColumn: destination.column + width - 1,
  };
  if (sources.some((source) => source.sheet.getSheetId() === sheet.getSheetId() && areasTouch(source.area, target)))
    throw new ToldError(t.overlaps());
  if (!(await mayFill(sheet, target))) return;
  sheet
    .getRange(destination.row, destination.column, height, width)
    .setValues(block.map((row) => row.map((content) => (content.startsWith("=") ? { f: content } : { v: content }))));
  context.setMessage(t.done({ cell: cellAddress(destination.row, destination.column) }));
}
