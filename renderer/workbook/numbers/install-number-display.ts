/** Corrects how the grid writes numbers into its cells. */
import {
  CellValueType,
  type ICellDataForSheetInterceptor,
  InterceptorEffectEnum,
  type IStyleData,
  type Nullable,
} from "@univerjs/core";
import { FontCache, getFontStyleString } from "@univerjs/engine-render";
import {
  BEFORE_CELL_EDIT,
  INTERCEPTOR_POINT,
  InterceptCellContentPriority,
  type ISheetLocation,
  SheetInterceptorService,
} from "@univerjs/sheets";
import { type GridRuntime, whenSheetsStart } from "../grid/index.ts";
import type { LazyWorkbook, Ref } from "../view/index.ts";
import { dateFrom1904, installTypedDates } from "./days-from-1904.ts";
import { displayTextOverride } from "./display-text.ts";
import { padWithFillCharacter } from "./fill-characters.ts";
import { generalDisplayWithin } from "./general.ts";
import { installTypedNumbers } from "./typed-numbers.ts";

/** After the grid's own formatting. */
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

function textFor(cell: ICellDataForSheetInterceptor, location: ISheetLocation, date1904: boolean): string | undefined {
  const raw = worksheetCell(location);
  if (typeof raw?.v !== "number" || raw.t === CellValueType.BOOLEAN) return undefined;
  const style = location.workbook.getStyles().getStyleByCell(raw);
  const pattern = style?.n?.pattern;
  if (pattern && pattern !== "General") {
    const date = date1904 ? dateFrom1904(pattern, raw.v) : undefined;
    if (date !== undefined) return date;
    const padded = pattern.includes("*")
      ? padWithFillCharacter(pattern, raw.v, widthOf(location), measureWith(style))
      : undefined;
    return padded ?? displayTextOverride(pattern, raw.v, cell.v);
  }
  // Short numbers fit everywhere, and most numbers are short.
  if (String(raw.v).length <= 4) return undefined;
  const measure = measureWith(style);
  const room = Math.floor((widthOf(location) - MARGIN) / measure("0"));
  const text = generalDisplayWithin(raw.v, Math.max(1, room));
  return text === String(raw.v) ? undefined : text;
}

const worksheetCell = ({ worksheet, row, col }: ISheetLocation) => worksheet.getCellRaw(row, col);

/** Gives a function that ends it. */
export function installNumberDisplay(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): () => void {
  const date1904 = () => lazyWorkbookRef.current?.file.date1904 === true;
  return whenSheetsStart(runtime, () => {
    const interceptors = runtime.univer.__getInjector().get(SheetInterceptorService);
    const registration = interceptors.intercept(INTERCEPTOR_POINT.CELL_CONTENT, {
      id: "quorvel-number-display",
      priority: PRIORITY,
      effect: InterceptorEffectEnum.Value,
      handler(cell, location, next) {
        const text =
          cell && !cell.p && cell.t === CellValueType.NUMBER ? textFor(cell, location, date1904()) : undefined;
        return next(text === undefined ? cell : { ...cell, v: text });
      },
    });
    // A shortened number is edited with all its digits.
    const editing = interceptors.writeCellInterceptor.intercept(BEFORE_CELL_EDIT, {
      handler(cell, location, next) {
        const raw = worksheetCell(location);
        const pattern = location.workbook.getStyles().getStyleByCell(raw)?.n?.pattern ?? "General";
        return next(cell && pattern === "General" && typeof raw?.v === "number" ? { ...cell, v: raw.v } : cell);
      },
    });
    const typedDates = installTypedDates(interceptors, date1904);
    const typedNumbers = installTypedNumbers(interceptors, date1904);
    return () => {
      typedDates();
      typedNumbers();
      registration.dispose();
      editing();
    };
  });
}
