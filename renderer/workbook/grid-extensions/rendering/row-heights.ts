import { DataValidationRenderMode, DataValidationType, type IStyleData, WrapStrategy } from "@univerjs/core";
import { DEFAULT_PADDING_DATA, FontCache, getFontStyleString, SpreadsheetSkeleton } from "@univerjs/engine-render";
import { SheetDataValidationModel } from "@univerjs/sheets-data-validation";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { LINE } from "./line-heights.ts";

/** Rows of office programs are airier than their letters. */
const ROOM = 1.2;
/** How much higher than an empty row a line may measure and still stay in it, as the usual fonts' do. */
const FITS = 1.2;

let isPatched = false;
let validations: SheetDataValidationModel | undefined;

/**
 * A row that fits its content is never lower than an empty one, and so does not shrink when something is typed. It also
 * has room for the letters of a title that is merged across columns, which the grid itself leaves out.
 */
export function patchRowHeights(): void {
  if (isPatched) return;
  isPatched = true;
  const skeletons = SpreadsheetSkeleton.prototype;
  const { calculateAutoHeightForCell: heightOf } = skeletons;
  skeletons.calculateAutoHeightForCell = function (row, column) {
    const least = this.worksheet.getConfig().defaultRowHeight;
    const withRoom = (height: number) => (height <= FITS * least ? least : Math.round(ROOM * height));
    const turned = turnedHeight(this, row, column);
    const lying = turned === undefined ? lineHeight(this, row, column) : turned;
    const known = isTitle(this, row, column) ? titleHeight(this, row, column) : lying;
    if (known === null) return undefined;
    const height = known ?? heightOf.call(this, row, column);
    if (!height) return undefined;
    const line = known === undefined ? wrappedLine(this, row, column) : undefined;
    if (line === undefined) return withRoom(height);
    // Several lines have their room already.
    return height < 1.5 * line ? withRoom(line) : Math.max(least, Math.round(height));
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

/** A text with formats of its own that is one paragraph, without pictures. */
const ONE_LINE = /^[^\r\b]*\r\n$/;

/** The first cell of a merge that stays in one row. */
function isTitle({ worksheet }: SpreadsheetSkeleton, row: number, column: number): boolean {
  const { isMergedMainCell, startRow, endRow } = worksheet.getCellInfoInMergeData(row, column);
  return isMergedMainCell && startRow === endRow;
}

/**
 * Undefined for a cell that has more than a line of text; null when it is empty. The grid would first have everything
 * compute how the cell looks, which took most of the time that a long list needed to be sorted.
 */
function lineHeight({ worksheet }: SpreadsheetSkeleton, row: number, column: number): number | null | undefined {
  if (isDrawnByRule(worksheet, row, column)) return undefined;
  const cell = worksheet.getCellRaw(row, column);
  const rich = cell?.p?.body;
  if (rich && !ONE_LINE.test(rich.dataStream)) return undefined;
  if (!rich && (cell?.v === undefined || cell.v === null)) return null;
  const { isMerged, isMergedMainCell } = worksheet.getCellInfoInMergeData(row, column);
  const style = worksheet.getComposedCellStyleByCellData(row, column, cell);
  // A number is broken by its format alone, also where texts are.
  const isNumber = !rich && typeof cell?.v === "number" && !style.n?.pattern.includes("\n");
  const isUnbroken = style.tb !== WrapStrategy.WRAP || isNumber;
  const isLine = isUnbroken && !style.tr?.a && !style.tr?.v;
  if (!isLine || isMerged || isMergedMainCell) return undefined;
  const sizes = rich?.textRuns?.flatMap(({ ts }) => ts?.fs ?? style.fs ?? []) ?? [];
  return heightOfLine(sizes.length > 0 ? { ...style, fs: Math.max(...sizes) } : style);
}

/** What one line takes of a text that may have several. */
function wrappedLine({ worksheet }: SpreadsheetSkeleton, row: number, column: number): number | undefined {
  const cell = worksheet.getCellRaw(row, column);
  if (cell?.p || isDrawnByRule(worksheet, row, column)) return undefined;
  const style = worksheet.getComposedCellStyleByCellData(row, column, cell);
  return style.tb === WrapStrategy.WRAP && !style.tr?.a && !style.tr?.v ? heightOfLine(style) : undefined;
}

const DRAWN: readonly string[] = [DataValidationType.CHECKBOX, DataValidationType.LIST];

/** Boxes, and the entries of lists shown as labels, have heights of their own. */
function isDrawnByRule(worksheet: SpreadsheetSkeleton["worksheet"], row: number, column: number): boolean {
  const rule = validations?.getRuleByLocation(worksheet.getUnitId(), worksheet.getSheetId(), row, column);
  return rule !== undefined && DRAWN.includes(rule.type) && rule.renderMode !== DataValidationRenderMode.ARROW;
}

/** Of a line of text that is turned, which the grid takes for one that lies. Null where it may go on over other rows. */
function turnedHeight({ worksheet }: SpreadsheetSkeleton, row: number, column: number): number | null | undefined {
  const raw = worksheet.getCellRaw(row, column);
  if (raw?.v === undefined || raw.v === null || raw.p) return undefined;
  const style = worksheet.getComposedCellStyleByCellData(row, column, raw);
  if (!style.tr?.a || style.tr.v || style.tb === WrapStrategy.WRAP) return undefined;
  if (worksheet.getMergedCell(row, column)) return null;
  const text = String(worksheet.getCell(row, column)?.v ?? "");
  const { width } = FontCache.getMeasureText(text, getFontStyleString(style).fontCache);
  const angle = (style.tr.a * Math.PI) / 180;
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
