/** Corrects how the grid displays numbers. */
import { CellValueType, type ICellData, InterceptorEffectEnum, type IStyleData, type Nullable } from "@univerjs/core";
import { FontCache, getFontStyleString } from "@univerjs/engine-render";
import {
  INTERCEPTOR_POINT,
  InterceptCellContentPriority,
  type ISheetLocation,
  SheetInterceptorService,
} from "@univerjs/sheets";
import { formattedText, numberColor, shownNumber, storedDigits } from "../../../xlsx-runtime/numbers/index.ts";
import { type GridRuntime, hasContent, whenSheetsStart } from "../grid/index.ts";
import type { LazyWorkbook, Ref } from "../view/index.ts";
import { isReadToDraw, patchDrawing } from "./as-drawn.ts";
import { offerFullContent } from "./edited-content.ts";
import { padWithFillCharacter } from "./fill-characters.ts";
import { generalDisplayWithin } from "./general.ts";
import { installTypedNumbers } from "./typed-numbers.ts";

/** This priority runs it after the grid's own formatting. */
const PRIORITY = InterceptCellContentPriority.DATA_VALIDATION - 1;
const MARGIN = 5;

function measureWith(style: Nullable<IStyleData>): (text: string) => number {
  const font = getFontStyleString(style ?? undefined);
  return (text) => FontCache.getTextSize(text, font).width;
}

function widthOf({ worksheet, row, col }: ISheetLocation): number {
  const merged = worksheet.getMergedCell(row, col);
  let width = 0;
  for (let column = merged?.startColumn ?? col; column <= (merged?.endColumn ?? col); column++)
    width += worksheet.getColumnManager().getColumnWidth(column);
  return width;
}

/** The format of a cell, which may come from its row or column. */
function styleIn(cell: ICellData, { workbook, worksheet, row, col }: ISheetLocation): IStyleData | undefined {
  const own = workbook.getStyles().getStyleByCell(cell) ?? undefined;
  const isOwn = own?.n || !(worksheet.getColumnStyle(col) || worksheet.getRowStyle(row));
  return isOwn ? own : worksheet.getComposedCellStyleByCellData(row, col, cell);
}

interface Shown {
  readonly text: string;
  readonly color?: string | undefined;
}

function shownIn(cell: ICellData, location: ISheetLocation, date1904: boolean): Shown | undefined {
  const own = location.worksheet.getCellRaw(location.row, location.col);
  // A spilled result isn't stored in the cell itself, so its value is taken from the displayed cell.
  const raw = hasContent(own) ? own : { ...cell, s: own?.s ?? cell.s };
  if (typeof raw?.v !== "number" || raw.t === CellValueType.BOOLEAN) return undefined;
  const style = styleIn(raw, location);
  const pattern = style?.n?.pattern;
  if (pattern && pattern !== "General") {
    const text =
      (isReadToDraw() && pattern.includes("*")
        ? padWithFillCharacter(pattern, raw.v, widthOf(location), measureWith(style), date1904)
        : undefined) ?? shownNumber(pattern, raw.v, date1904);
    return text === undefined ? undefined : { text, color: numberColor(pattern, raw.v) };
  }
  // This is a fast path, since short numbers always fit, and most are short.
  if (String(raw.v).length <= 4) return undefined;
  if (!isReadToDraw()) return { text: storedDigits(raw.v) };
  const measure = measureWith(style);
  const width = widthOf(location) - MARGIN;
  const room = Math.max(1, Math.floor(width / measure("0")));
  // A decimal point is narrower than a digit, so one more character may fit.
  const longer = generalDisplayWithin(raw.v, room + 1);
  return { text: measure(longer) <= width ? longer : generalDisplayWithin(raw.v, room) };
}

function textShownIn(cell: ICellData, location: ISheetLocation): Shown | undefined {
  if (typeof cell.v !== "string" || cell.v === "" || cell.t === CellValueType.BOOLEAN) return undefined;
  const pattern = styleIn(cell, location)?.n?.pattern;
  const text = pattern ? formattedText(pattern, cell.v) : undefined;
  return text === undefined ? undefined : { text };
}

/** Installs the corrections. Returns a function that removes them. */
export function installNumberDisplay(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): () => void {
  patchDrawing();
  const date1904 = () => lazyWorkbookRef.current?.file.date1904 === true;
  return whenSheetsStart(runtime, () => {
    const interceptors = runtime.univer.__getInjector().get(SheetInterceptorService);
    const registration = interceptors.intercept(INTERCEPTOR_POINT.CELL_CONTENT, {
      id: "quorvel-number-display",
      priority: PRIORITY,
      effect: InterceptorEffectEnum.Value | InterceptorEffectEnum.Style,
      handler(cell, location, next) {
        if (!cell || cell.p) return next(cell);
        const shown =
          cell.t === CellValueType.NUMBER ? shownIn(cell, location, date1904()) : textShownIn(cell, location);
        if (!shown) return next(cell);
        const { text, color } = shown;
        if (text === cell.v && !color) return next(cell);
        return next({
          ...cell,
          v: text,
          ...(color && { interceptorStyle: { ...cell.interceptorStyle, cl: { rgb: color } } }),
        });
      },
    });
    const editing = offerFullContent(interceptors, date1904);
    const typedNumbers = installTypedNumbers(runtime, date1904);
    return () => {
      typedNumbers();
      registration.dispose();
      editing();
    };
  });
}
