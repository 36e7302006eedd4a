/** Converts between the ranges of the sparkline dialog and the sparklines' single cells. */
import {
  areaAddress,
  areaAround,
  areasTouch,
  type CellArea,
  cellAddress,
  cellCountOf,
  parseArea,
  type SparklineGroup,
} from "../../../../shared/workbook/index.ts";
import { readFormulaReferences, sheetNameMatches } from "../../../../xlsx-runtime/formulas/index.ts";
import { UserError } from "../../../ui-kit/index.ts";
import type { SheetId } from "../edit-journal.ts";
import { t } from "../texts.ts";

const MAX_CELLS = 10_000;
const MAX_SPARKLINES = 200;

interface NamedSheet {
  readonly id: SheetId;
  readonly name: string;
}

interface SparklineRange {
  readonly sheet: NamedSheet;
  readonly area: CellArea;
  /** The address without the sheet's name. */
  readonly ref: string;
}

interface SparklinePairing {
  /** The sheet that shows the sparklines. */
  readonly sheetId: SheetId;
  readonly cells: readonly { readonly cell: string; readonly sourceRef: string }[];
  readonly source: SparklineRange;
}

/** Resolves a range that was typed. Throws errors whose messages the dialog shows. */
export function resolveSparklineRange(
  sheets: readonly NamedSheet[],
  currentSheetId: SheetId,
  text: string,
): SparklineRange {
  const [reference, ...others] = readFormulaReferences(text.trim().toUpperCase());
  const current = sheets.find(({ id }) => id === currentSheetId);
  const isElsewhere = reference?.qualifier !== undefined && !sheetNameMatches(reference.qualifier, current?.name ?? "");
  const area = parseArea(text.trim().replace(/^.*!/s, ""));
  if (!current || !area || isElsewhere || others.length > 0 || (text.includes("!") && !reference?.qualifier))
    throw new UserError(t.dlgRangeRefInvalid());
  if (cellCountOf(area) > MAX_CELLS) throw new UserError(t.appCannotReadDataRange());
  return { sheet: current, area, ref: areaAddress(area) };
}

const sizeOf = ({ startRow, endRow, startColumn, endColumn }: CellArea) =>
  [endRow - startRow + 1, endColumn - startColumn + 1] as const;

/** One sparkline for each row or column of the data, or a single one for all of it. */
export function pairSparklineCells(
  sheets: readonly NamedSheet[],
  currentSheetId: SheetId,
  dataText: string,
  locationText: string,
): SparklinePairing {
  const data = resolveSparklineRange(sheets, currentSheetId, dataText);
  const location = resolveSparklineRange(sheets, currentSheetId, locationText);
  const [dataRows, dataColumns] = sizeOf(data.area);
  const [rows, columns] = sizeOf(location.area);
  const count = rows * columns;
  const isSingle = count === 1 && (dataRows === 1 || dataColumns === 1);
  const followsRows = !isSingle && columns === 1 && rows === dataRows;
  const followsColumns = !isSingle && !followsRows && rows === 1 && columns === dataColumns;
  if (count > MAX_SPARKLINES || !(isSingle || followsRows || followsColumns))
    throw new UserError(t.dlgSparklineSizeMismatch());
  if (data.sheet.id === location.sheet.id && areasTouch(data.area, location.area))
    throw new UserError(t.appPivotOverlapSource());
  const prefix = `'${data.sheet.name.replaceAll("'", "''")}'!`;
  const sliceAt = (at: number): CellArea => {
    if (isSingle) return data.area;
    const [row, column] = [data.area.startRow + at, data.area.startColumn + at];
    return followsRows
      ? { ...data.area, startRow: row, endRow: row }
      : { ...data.area, startColumn: column, endColumn: column };
  };
  const cells = Array.from({ length: count }, (_, at) => ({
    cell: followsRows
      ? cellAddress(location.area.startRow + at, location.area.startColumn)
      : cellAddress(location.area.startRow, location.area.startColumn + at),
    sourceRef: prefix + areaAddress(sliceAt(at)),
  }));
  return { sheetId: location.sheet.id, cells, source: data };
}

function around(areas: readonly CellArea[]): string {
  return areas.length === 0 ? "" : areaAddress(areas.reduce((all, area) => areaAround(all, area)));
}

/** The ranges of existing sparklines, as the dialog shows them. */
export function sparklineGroupRefs(groups: readonly Pick<SparklineGroup, "cells">[]): {
  readonly dataRef: string;
  readonly locationRef: string;
} {
  const cells = groups.flatMap((group) => group.cells);
  return {
    dataRef: around(cells.flatMap(({ sourceRef }) => parseArea(sourceRef.replace(/^.*!/s, "")) ?? [])),
    locationRef: around(cells.flatMap(({ cell }) => parseArea(cell) ?? [])),
  };
}
