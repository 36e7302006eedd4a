import { DataValidationRenderMode, DataValidationType, type IStyleData, WrapStrategy } from "@univerjs/core";
import { DEFAULT_PADDING_DATA, FontCache, getFontStyleString, SpreadsheetSkeleton } from "@univerjs/engine-render";
import { SheetDataValidationModel } from "@univerjs/sheets-data-validation";
import { RADIANS_PER_DEGREE } from "../../../../shared/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { LINE } from "./line-heights.ts";

/** The height of a row relative to its line of text, as in other office programs. */
const ROOM = 1.2;
/** A line of text may be taller than an empty row by this factor without enlarging it, as with the usual fonts. */
const FITS = 1.2;

let isPatched = false;
let validations: SheetDataValidationModel | undefined;

/**
 * Corrects how rows are fitted to their content. A row is never lower than an empty one, so that it doesn't shrink when
 * people type. Titles merged across columns count, too, which the grid ignores.
 */
export function patchRowHeights(): void {
  if (isPatched) return;
  isPatched = true;
  const skeletons = SpreadsheetSkeleton.prototype;
  const { calculateAutoHeightForCell: heightOf } = skeletons;
  skeletons.calculateAutoHeightForCell = function (row, column) {
    const defaultHeight = this.worksheet.getConfig().defaultRowHeight;
    const withRoom = (height: number) => (height <= FITS * defaultHeight ? defaultHeight : Math.round(ROOM * height));
    const turned = turnedHeight(this, row, column);
    const lying = turned === undefined ? lineHeight(this, row, column) : turned;
    const known = isTitle(this, row, column) ? titleHeight(this, row, column) : lying;
    if (known === null) return undefined;
    const height = known ?? heightOf.call(this, row, column);
    if (!height) return undefined;
    const line = known === undefined ? wrappedLine(this, row, column) : undefined;
    if (line === undefined) return withRoom(height);
    // A text of several lines already includes the space between them.
    return height < 1.5 * line ? withRoom(line) : Math.max(defaultHeight, Math.round(height));
  };
  const counts = Reflect.get(skeletons, "_hasUnMergedCellInRow") as (...args: number[]) => boolean;
  Reflect.set(
    skeletons,
    "_hasUnMergedCellInRow",
    function (this: SpreadsheetSkeleton, row: number, start: number, end: number) {
      return counts.call(this, row, start, end) || isTitle(this, row, start);
    },
  );
}

export function installValidationHeights({ univer }: GridRuntime): Disposer {
  validations = univer.__getInjector().get(SheetDataValidationModel);
  return () => {
    validations = undefined;
  };
}

/** Matches a rich text of one paragraph without pictures. */
const ONE_LINE = /^[^\r\b]*\r\n$/;

/** Whether the cell is the first one of a merge within a single row. */
function isTitle({ worksheet }: SpreadsheetSkeleton, row: number, column: number): boolean {
  const { isMergedMainCell, startRow, endRow } = worksheet.getCellInfoInMergeData(row, column);
  return isMergedMainCell && startRow === endRow;
}

/**
 * The height of a cell with a single line of text. Undefined for other cells, and null for empty ones. The grid would
 * first run all interceptors of the cell, which took most of the time when a long list was sorted.
 */
function lineHeight({ worksheet }: SpreadsheetSkeleton, row: number, column: number): number | null | undefined {
  if (isDrawnByRule(worksheet, row, column)) return undefined;
  const cell = worksheet.getCellRaw(row, column);
  const rich = cell?.p?.body;
  if (rich && !ONE_LINE.test(rich.dataStream)) return undefined;
  if (!rich && (cell?.v === undefined || cell.v === null)) return null;
  const { isMerged, isMergedMainCell } = worksheet.getCellInfoInMergeData(row, column);
  const style = worksheet.getComposedCellStyleByCellData(row, column, cell);
  // Text wrapping doesn't apply to numbers, which are only broken by their format.
  const isNumber = !rich && typeof cell?.v === "number" && !style.n?.pattern.includes("\n");
  const isUnbroken = style.tb !== WrapStrategy.WRAP || isNumber;
  const isLine = isUnbroken && !style.tr?.a && !style.tr?.v;
  if (!isLine || isMerged || isMergedMainCell) return undefined;
  const sizes = rich?.textRuns?.flatMap(({ ts }) => ts?.fs ?? style.fs ?? []) ?? [];
  return heightOfLine(sizes.length > 0 ? { ...style, fs: Math.max(...sizes) } : style);
}

/** The height of a cell with text wrapping, if its text fits into a single line. */
function wrappedLine({ worksheet }: SpreadsheetSkeleton, row: number, column: number): number | undefined {
  const cell = worksheet.getCellRaw(row, column);
  if (cell?.p || isDrawnByRule(worksheet, row, column)) return undefined;
  const style = worksheet.getComposedCellStyleByCellData(row, column, cell);
  return style.tb === WrapStrategy.WRAP && !style.tr?.a && !style.tr?.v ? heightOfLine(style) : undefined;
}

const DRAWN: readonly string[] = [DataValidationType.CHECKBOX, DataValidationType.LIST];

/** Whether a validation draws the cell, as with checkboxes and coloured labels, which have their own heights. */
function isDrawnByRule(worksheet: SpreadsheetSkeleton["worksheet"], row: number, column: number): boolean {
  const rule = validations?.getRuleByLocation(worksheet.getUnitId(), worksheet.getSheetId(), row, column);
  return rule !== undefined && DRAWN.includes(rule.type) && rule.renderMode !== DataValidationRenderMode.ARROW;
}

/**
 * The height of a rotated line of text, which the grid measures as a horizontal one. Null if it may extend over other
 * rows.
 */
function turnedHeight({ worksheet }: SpreadsheetSkeleton, row: number, column: number): number | null | undefined {
  const raw = worksheet.getCellRaw(row, column);
  if (raw?.v === undefined || raw.v === null || raw.p) return undefined;
  const style = worksheet.getComposedCellStyleByCellData(row, column, raw);
  if (!style.tr?.a || style.tr.v || style.tb === WrapStrategy.WRAP) return undefined;
  if (worksheet.getMergedCell(row, column)) return null;
  const text = String(worksheet.getCell(row, column)?.v ?? "");
  const { width } = FontCache.getMeasureText(text, getFontStyleString(style).fontCache);
  const angle = style.tr.a * RADIANS_PER_DEGREE;
  const length = width + (style.pd?.l ?? DEFAULT_PADDING_DATA.l) + (style.pd?.r ?? DEFAULT_PADDING_DATA.r);
  return Math.abs(Math.sin(angle)) * length + Math.abs(Math.cos(angle)) * heightOfLine(style);
}

function titleHeight({ worksheet }: SpreadsheetSkeleton, row: number, column: number): number | undefined {
  const cell = worksheet.getCell(row, column);
  if (cell?.v === undefined || cell.v === null) return undefined;
  return heightOfLine(worksheet.getComposedCellStyleByCellData(row, column, cell));
}

function heightOfLine(style: IStyleData): number {
  const { fontSize } = getFontStyleString(style);
  return LINE * fontSize + (style.pd?.t ?? DEFAULT_PADDING_DATA.t) + (style.pd?.b ?? DEFAULT_PADDING_DATA.b);
}
