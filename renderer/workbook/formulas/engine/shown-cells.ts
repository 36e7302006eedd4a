/** Cells that show something other than the result that the engine computed. */
import { CellValueType, type ICellDataForSheetInterceptor, InterceptorEffectEnum, type Nullable } from "@univerjs/core";
import { ERROR_TYPE_SET, ErrorType } from "@univerjs/engine-formula";
import { INTERCEPTOR_POINT, type ISheetLocation, SheetInterceptorService } from "@univerjs/sheets";
import type { CellScalar } from "../../../../shared/workbook/index.ts";
import type { Disposer, GridRuntime } from "../../grid/index.ts";
import { cellKey, hasNewInputs } from "../../journal/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { fileFormulaAt } from "../reading/cell-formula.ts";

const WORD = /[\p{L}_][\p{L}\p{N}_.]*(\s*\()?/gu;

type Cell = ICellDataForSheetInterceptor;
type Position = Pick<ISheetLocation, "subUnitId" | "row" | "col">;

/** `show` returns what a cell shows instead of its own content, or undefined if the cell stays as it is. */
function interceptCells(
  { univer }: GridRuntime,
  options: { readonly id: string; readonly priority: number; readonly isFinal?: boolean },
  show: (cell: Nullable<Cell>, position: Position) => Cell | undefined,
): Disposer {
  const { id, priority, isFinal = false } = options;
  const registration = univer
    .__getInjector()
    .get(SheetInterceptorService)
    .intercept(INTERCEPTOR_POINT.CELL_CONTENT, {
      id,
      priority,
      effect: InterceptorEffectEnum.Value,
      handler(cell, position, next) {
        const shown = show(cell, position);
        return shown && isFinal ? shown : next(shown ?? cell);
      },
    });
  return () => registration.dispose();
}

const ERRORS: ReadonlySet<unknown> = ERROR_TYPE_SET;

function typed(value: NonNullable<CellScalar>): Pick<ICellDataForSheetInterceptor, "v" | "t"> {
  if (typeof value === "boolean") return { v: value ? 1 : 0, t: CellValueType.BOOLEAN };
  return { v: value, t: typeof value === "number" ? CellValueType.NUMBER : CellValueType.STRING };
}

/**
 * If the engine can't compute a formula, but the file stores a result, the cell shows that result until an input of the
 * formula may have changed.
 */
export function installCachedValueInterceptor(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  return interceptCells(runtime, { id: "quorvel-cached-formula-values", priority: 9997 }, (cell, position) => {
    if (!cell || !ERRORS.has(cell.v)) return undefined;
    const cached = lazyWorkbookRef.current && cachedValueOf(cell, position, lazyWorkbookRef.current);
    return cached === undefined || cached === null || cached === cell.v ? undefined : { ...cell, ...typed(cached) };
  });
}

function cachedValueOf(
  { v, f }: Cell,
  { subUnitId, row, col }: Position,
  { editJournal, cachedFormulaValues }: LazyWorkbook,
): CellScalar | undefined {
  // From plain arithmetic, `#VALUE!` is the real result, such as that of a number plus a text. Other errors may come from
  // something that the engine can't compute.
  if (v === ErrorType.VALUE && f && isPlainArithmetic(f)) return undefined;
  return hasNewInputs(editJournal) ? undefined : cachedFormulaValues.get(subUnitId)?.get(cellKey(row, col));
}

/**
 * Files written by programs that don't compute have no results. Until these are computed, their cells show "…", not
 * nothing.
 */
export function installUncomputedCells(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  return interceptCells(
    runtime,
    { id: "quorvel-uncomputed-cells", priority: 9998 },
    (cell, { subUnitId, row, col }) => {
      if (!(cell?.f || cell?.si) || cell.p || (cell.v !== undefined && cell.v !== null)) return undefined;
      const workbook = lazyWorkbookRef.current;
      const isOfFile = workbook?.formulaMode && workbook.formulasOfFile.get(subUnitId)?.has(cellKey(row, col));
      return isOfFile ? { ...cell, v: "…", t: CellValueType.STRING } : undefined;
    },
  );
}

/** Cells show their formulas on the sheets for which `showsFormulas` returns true. */
export function installShowFormulasInterceptor(
  runtime: GridRuntime,
  lazyWorkbookRef: Ref<LazyWorkbook>,
  showsFormulas: (sheetId: string) => boolean,
): Disposer {
  return interceptCells(
    runtime,
    { id: "quorvel-formula-view", priority: 9999, isFinal: true },
    (cell, { subUnitId, row, col }) => {
      if (!showsFormulas(subUnitId)) return undefined;
      const formula = cell?.f || fileFormulaAt(lazyWorkbookRef.current, subUnitId, row, col);
      if (!formula) return undefined;
      const { p: _richText, ...rest } = cell ?? {};
      return { ...rest, v: formula, t: CellValueType.STRING };
    },
  );
}

/** Whether a formula has only cells, numbers, texts, truth values and operators, all of which the engine can compute. */
function isPlainArithmetic(formula: string): boolean {
  const bare = formula
    .replace(/^=/, "")
    .replace(/"(?:[^"]|"")*"/g, '""')
    .replaceAll("$", "");
  if (/[[{#]/.test(bare)) return false;
  const local = bare.replace(/'(?:[^']|'')*'!|[\p{L}\p{N}_.]+!/gu, "").replace(/\d+(?:\.\d*)?E[+-]?\d+/gi, "0");
  return [...local.matchAll(WORD)].every(([word, call]) => !call && /^(?:[A-Z]{1,3}\d+|TRUE|FALSE)$/i.test(word));
}
