import { BorderStyleTypes, BorderType, type IStyleData } from "@univerjs/core";
import { SetBorderBasicCommand } from "@univerjs/sheets";
import type { FWorksheet } from "@univerjs/sheets/facade";
import {
  areaAddress,
  type CellArea,
  cellCountOf,
  FORMULA_MAX_ROW,
  type FormatPatch,
  type WorkbookStyleEdit,
} from "../../../../shared/workbook/index.ts";
import { makeRoom, roomFor } from "../../grid/index.ts";
import { styleEditToGridStyle } from "../../journal/index.ts";
import { assertNothingLost } from "../merged-cells.ts";
import { areaOf, MAX_WRITTEN_CELLS } from "../range-checks.ts";
import { idsOf, type PlacedCell, runCommand, writeGridCells } from "./grid-cells.ts";
import { changeJournal, type Executors, inPlace, type PlanTarget, sheetOf } from "./target.ts";

/**
 * The rotation as files store it: 0 to 90 for upward text, 91 to 180 for downward text, and 255 for stacked letters.
 */
function fileRotation(rotation: number | "vertical" | null): number {
  if (rotation === "vertical") return 255;
  return rotation === null || rotation >= 0 ? (rotation ?? 0) : 90 - rotation;
}

interface NormalFont {
  readonly fontFamily?: string | undefined;
  readonly fontSize?: number | undefined;
}

/**
 * The style change without borders, which differ from cell to cell. Clearing a font gives the cell the workbook's
 * default font.
 */
export function styleEditOf(format: FormatPatch, normal: NormalFont = {}): WorkbookStyleEdit {
  const { bold, italic, underline, strikethrough, wrapText, fontColor, fillColor } = format;
  return {
    ...(bold !== undefined && { bold: bold === true }),
    ...(italic !== undefined && { italic: italic === true }),
    ...(underline !== undefined && { underline: underline === true }),
    ...(strikethrough !== undefined && { strikethrough: strikethrough === true }),
    ...(wrapText !== undefined && { wrapText: wrapText === true }),
    ...(fontColor !== undefined && { fontColor }),
    ...(fillColor !== undefined && { fillColor }),
    ...(format.fontFamily !== undefined && { fontFamily: format.fontFamily ?? normal.fontFamily ?? "Calibri" }),
    ...(format.fontSize !== undefined && { fontSize: format.fontSize ?? normal.fontSize ?? 11 }),
    ...(format.numberFormat !== undefined && { numberFormat: format.numberFormat ?? "General" }),
    ...(format.horizontalAlign !== undefined && { horizontalAlignment: format.horizontalAlign }),
    ...(format.verticalAlign !== undefined && { verticalAlignment: format.verticalAlign ?? "bottom" }),
    ...(format.textRotation !== undefined && { textRotation: fileRotation(format.textRotation) }),
    ...(format.indent !== undefined && { indent: format.indent ?? 0 }),
  };
}

const BORDERS = {
  all: BorderType.ALL,
  top: BorderType.TOP,
  bottom: BorderType.BOTTOM,
  left: BorderType.LEFT,
  right: BorderType.RIGHT,
  none: BorderType.NONE,
} as const;

function setBorders(
  target: PlanTarget,
  sheet: FWorksheet,
  area: CellArea,
  { type, color = "#000000" }: NonNullable<FormatPatch["border"]>,
): void {
  const style = type === "none" ? BorderStyleTypes.NONE : BorderStyleTypes.THIN;
  const value = { type: BORDERS[type], color, style };
  runCommand(target, SetBorderBasicCommand.id, { ...idsOf(target, sheet), ranges: [area], value });
}

function setStyle(target: PlanTarget, sheet: FWorksheet, area: CellArea, s: IStyleData): void {
  const cells: PlacedCell[] = [];
  for (let row = area.startRow; row <= area.endRow; row++)
    for (let column = area.startColumn; column <= area.endColumn; column++) cells.push({ row, column, data: { s } });
  writeGridCells(target, sheet, cells);
}

export const FORMAT_EXECUTORS = {
  async format_range(target, { sheetId, range, format }) {
    const sheet = sheetOf(target, sheetId);
    const wanted = areaOf(range);
    const isWholeColumns = wanted.startRow === 0 && wanted.endRow === FORMULA_MAX_ROW;
    const area = isWholeColumns ? { ...wanted, endRow: sheet.getMaxRows() - 1 } : wanted;
    if (!isWholeColumns && cellCountOf(area) > MAX_WRITTEN_CELLS)
      throw new Error(
        `format_range range ${areaAddress(area)} covers more than 200,000 cells — format whole columns (such as A1:A${FORMULA_MAX_ROW + 1}) or several ranges.`,
      );
    const edit = styleEditOf(format, target.state.file.styles[0]);
    const style = styleEditToGridStyle(edit);
    makeRoom(sheet, area);
    if (Object.keys(style).length > 0) setStyle(target, sheet, area, style);
    if (format.border) setBorders(target, sheet, area, format.border);
    if (isWholeColumns && Object.keys(edit).length > 0) formatColumns(target, sheetId, area, edit);
  },

  async merge_cells(target, { sheetId, range }) {
    const area = areaOf(range);
    if (cellCountOf(area) === 1) return;
    const cells = await target.readCells(sheetId, area);
    target.assertCurrent();
    assertNothingLost(area, cells.entries());
    inPlace(target, () => roomFor(sheetOf(target, sheetId), area).merge());
  },

  unmerge_cells(target, { sheetId, range }) {
    inPlace(target, () => roomFor(sheetOf(target, sheetId), areaOf(range)).breakApart());
  },
} satisfies Partial<Executors>;

/** Formats whole columns, so that cells below the grid's last row have the format, too. */
function formatColumns(target: PlanTarget, sheetId: string, area: CellArea, style: WorkbookStyleEdit): void {
  const { structuralOps } = target.state.editJournal;
  const op = { kind: "set-col-style", start: area.startColumn, end: area.endColumn, style } as const;
  changeJournal(target, {
    outlivesSaves: true,
    redo: () => structuralOps.set(sheetId, [...(structuralOps.get(sheetId) ?? []), op]),
    undo: () =>
      structuralOps.set(
        sheetId,
        (structuralOps.get(sheetId) ?? []).filter((other) => other !== op),
      ),
  });
}
