import type { ICellData } from "@univerjs/core";
import type { FWorkbook, FWorksheet } from "@univerjs/sheets/facade";
import {
  areaAddress,
  areasTouch,
  boundedArea,
  type CellArea,
  cellAddress,
  columnLabel,
  parseArea,
} from "../../../../shared/workbook/index.ts";
import { sheetPrefix } from "../../../../xlsx-runtime/formulas/index.ts";
import { UserError } from "../../../ui-kit/index.ts";
import { resolveReference } from "../../dialogs/index.ts";
import { formatAt, gridValue } from "../../grid/index.ts";
import { loadRangeIntoGrid } from "../../loader/index.ts";
import { type GridTarget, mayFill, type ViewCommandContext } from "../../view/index.ts";
import { buildConsolidateByLabels, type ConsolidateFunction, type LabelledArea } from "./by-labels.ts";
import { t } from "./texts.ts";

interface PositionedArea {
  readonly width: number;
  readonly height: number;
  readonly cellReference: (row: number, column: number) => string;
  /** The contents of the first rows, which may be headings. */
  readonly contents: readonly (readonly unknown[])[];
}

const isHeading = (content: unknown): content is string =>
  typeof content === "string" && content !== "" && Number.isNaN(Number(content));

/** The heading that all sources have in a cell. It is copied instead of being computed. */
function headingOf(cells: readonly unknown[]): string | undefined {
  const filled = cells.filter((content) => content !== null && content !== undefined && content !== "");
  return filled.every(isHeading) ? filled[0] : undefined;
}

/**
 * If a label only occurs in the first rows, its row contains the headings of the columns. Adding these up would result
 * in zero.
 */
function withHeadings(block: readonly string[][], areas: readonly (PositionedArea & LabelledArea)[]): string[][] {
  return block.map(([label = "", ...formulas]) => {
    const holding = areas.filter(({ labels }) => labels.includes(label));
    if (!holding.every(({ labels }) => labels.lastIndexOf(label) === 0)) return [label, ...formulas];
    const headings = formulas.map((_, at) => headingOf(holding.map(({ contents }) => contents[0]?.[at + 1])));
    return [label, ...formulas.map((formula, at) => headings[at] ?? formula)];
  });
}

/** The formulas for consolidating by position. Each one covers the same cell in all areas. */
function buildConsolidateByPosition(name: ConsolidateFunction, areas: readonly PositionedArea[]): string[][] {
  const height = Math.max(0, ...areas.map((area) => area.height));
  const width = Math.max(0, ...areas.map((area) => area.width));
  return Array.from({ length: height }, (_, row) =>
    Array.from({ length: width }, (_, column) => {
      const cells = areas
        .filter((area) => row < area.height && column < area.width)
        .map((area) => area.cellReference(row, column));
      const heading = headingOf(areas.map(({ contents }) => contents[row]?.[column]));
      if (heading !== undefined) return heading;
      return `=${name.toUpperCase()}(${cells.join(",")})`;
    }),
  );
}

export interface ConsolidateRequest {
  readonly function: ConsolidateFunction;
  readonly ranges: readonly string[];
  readonly byLabels: boolean;
}

/** The area for a reference, which is on the sheet `home` if it has no sheet name. */
function sourceOf(workbook: FWorkbook, home: FWorksheet, text: string) {
  const found = resolveReference(text, []);
  const area = parseArea(found?.address);
  const sheet = found?.sheet === undefined ? home : workbook.getSheetByName(found.sheet);
  if (!area || !sheet) throw new UserError(t.invalidRange({ range: text }));
  return { sheet, area: boundedArea(area, sheet.getMaxRows(), sheet.getMaxColumns()) };
}

/** Writes the result, beginning with the first cell of the target. Throws an error if that isn't possible. */
export async function consolidate(
  context: Pick<ViewCommandContext, "lazyWorkbookRef" | "setMessage">,
  { runtime, workbook, sheet, range }: GridTarget,
  request: ConsolidateRequest,
): Promise<void> {
  const destination = { row: range.getRow(), column: range.getColumn() };
  const sources = request.ranges.map((text) => sourceOf(workbook, sheet, text));
  const labels: string[][] = [];
  /**
   * Labels that are dates or numbers, by their displayed texts. They have to be written as numbers, because the
   * formulas wouldn't find them otherwise.
   */
  const numbers = new Map<string, ICellData>();
  const contents: unknown[][][] = [];
  // Each source is read as soon as it is loaded, since loading the next one may remove it from the grid.
  for (const [at, { sheet: home, area }] of sources.entries()) {
    const read = async (part: CellArea) => {
      if (!(await loadRangeIntoGrid(runtime, context.lazyWorkbookRef, home, part, context.setMessage)))
        throw new UserError(t.unread({ range: request.ranges[at] ?? "" }));
      return home.getRange(areaAddress(part));
    };
    if (request.byLabels) {
      const column = await read({ ...area, endColumn: area.startColumn });
      const shown = column.getDisplayValues();
      const ofArea = column.getRawValues().map(([value], down) => {
        if (typeof value !== "number") return shown[down]?.[0] ?? "";
        const pattern = formatAt(home.getSheet(), area.startRow + down, area.startColumn);
        const label = String(value);
        if (!numbers.has(label)) numbers.set(label, { v: value, ...(pattern && { s: { n: { pattern } } }) });
        return label;
      });
      labels.push(ofArea);
    }
    const cells = await read(request.byLabels ? { ...area, endRow: area.startRow } : area);
    contents.push(cells.getRawValues());
  }

  const areas = sources.map((source, at) => {
    const { startRow, startColumn, endRow, endColumn } = source.area;
    const prefix = sheetPrefix(source.sheet.getSheetName());
    return {
      width: endColumn - startColumn + 1,
      height: endRow - startRow + 1,
      labels: labels[at] ?? [],
      contents: contents[at] ?? [],
      cellReference: (row: number, column: number) => prefix + cellAddress(startRow + row, startColumn + column),
      columnReference(column: number) {
        const letters = columnLabel(startColumn + column);
        return `${prefix}$${letters}$${startRow + 1}:$${letters}$${endRow + 1}`;
      },
    };
  });
  const block = request.byLabels
    ? withHeadings(buildConsolidateByLabels(request.function, areas, destination), areas)
    : buildConsolidateByPosition(request.function, areas);

  const cellOf = (content: string, isLabel: boolean): ICellData => {
    if (isLabel) return numbers.get(content) ?? gridValue(content);
    return content.startsWith("=") ? { f: content } : { v: content };
  };
  const height = block.length;
  const width = block[0]?.length ?? 0;
  const target = {
    startRow: destination.row,
    startColumn: destination.column,
    endRow: destination.row + height - 1,
    endColumn: destination.column + width - 1,
  };
  if (sources.some((source) => source.sheet.getSheetId() === sheet.getSheetId() && areasTouch(source.area, target)))
    throw new UserError(t.overlaps());
  if (!(await mayFill(sheet, target))) return;
  sheet
    .getRange(destination.row, destination.column, height, width)
    .setValues(block.map((row) => row.map((content, at) => cellOf(content, request.byLabels && at === 0))));
  context.setMessage(t.done({ cell: cellAddress(destination.row, destination.column) }));
}
