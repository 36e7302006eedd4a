/** Builds the records of a save from the journal, and from the state that only the grid has. */
import { CellValueType, type ICellData, type Nullable, ObjectMatrix } from "@univerjs/core";
import { ERROR_TYPE_SET, ErrorType, FormulaDataModel } from "@univerjs/engine-formula";
import {
  type CellArea,
  type CellPosition,
  cellArea,
  MAX_RESULT_TEXT,
  MAX_SAVE_EDITS,
  type WorkbookSavePayload,
} from "../../../shared/workbook/index.ts";
import { takesRanges } from "../../../xlsx-runtime/formulas/index.ts";
import {
  readBackConditionalFormats,
  readBackDataValidations,
  readBackDefinedNames,
  readBackFilters,
  readBackNotes,
} from "../features/index.ts";
import { cellsWithFormulas, computesArrays, fixedSizeOf, outdatedFormulas } from "../formulas/index.ts";
import { type GridRuntime, hasContent } from "../grid/index.ts";
import {
  buildSheetOps,
  cellKey,
  hasNewInputs,
  placeOfKey,
  remainingChartEdits,
  type SheetId,
  toFileIndex,
} from "../journal/index.ts";
import { hostResults, type LazyWorkbook, type SaveRecords, storedVisuals, unitIdOf } from "../view/index.ts";
import { visualAddition } from "./added-visuals.ts";
import { compactStructuralOps } from "./compact-ops.ts";

type Results = WorkbookSavePayload["formulaValues"];

const ERRORS: ReadonlySet<unknown> = ERROR_TYPE_SET;

/**
 * The result to send. Null, for one that is too long, leaves the cell without a result, so that it is computed when the
 * file is opened.
 */
function sendable(value: Results[number]["value"]): Results[number]["value"] {
  const hasRoom =
    typeof value === "string" ? value.length <= MAX_RESULT_TEXT : typeof value !== "number" || Number.isFinite(value);
  return hasRoom ? value : null;
}

function positionsIn({ startRow, startColumn, endRow, endColumn }: CellArea): CellPosition[] {
  const positions: CellPosition[] = [];
  for (let row = startRow; row <= endRow; row++)
    for (let column = startColumn; column <= endColumn; column++) positions.push({ row, column });
  return positions;
}

/**
 * The results that differ from those in the file, for programs that don't compute formulas themselves. Results of new
 * array formulas are always sent, since the file has to mark these formulas.
 */
function computedByGrid(
  runtime: GridRuntime,
  state: LazyWorkbook,
  { withResults, isComputed = true }: PayloadOptions,
): Results {
  const results: Results = [];
  const unitId = unitIdOf(state.file);
  // Results of outdated formulas are sent as missing, which is better than an old value.
  const outdated = isComputed ? {} : (outdatedFormulas(runtime)[unitId] ?? {});
  const isAsInFile = !hasNewInputs(state.editJournal);
  // Errors don't replace valid results of the file, since the grid's engine lacks some functions.
  const isWorse = (value: unknown, before: unknown) => before !== undefined && isAsInFile && ERRORS.has(value);
  const arrays = runtime.univer.__getInjector().get(FormulaDataModel);
  const workbook = runtime.api.getActiveWorkbook();
  const styles = workbook?.getWorkbook().getStyles();
  for (const sheet of workbook?.getSheets() ?? []) {
    const sheetId = sheet.getSheetId();
    const ops = state.editJournal.structuralOps.get(sheetId) ?? [];
    const stored = state.cachedFormulaValues.get(sheetId);
    // A formula that is written again loses its result in the file, so that has to be sent.
    const edits = state.editJournal.cells.get(sheetId);
    const outdatedRows = outdated[sheetId];
    const cells = sheet.getSheet().getCellMatrix();
    const isOutdatedAt = (row: number, column: number) => outdatedRows?.[row]?.[column] !== undefined;
    const keyInFile = (row: number, column: number) => {
      const [fileRow, fileColumn] = [toFileIndex(ops, "row", row), toFileIndex(ops, "column", column)];
      return fileRow === undefined || fileColumn === undefined ? undefined : cellKey(fileRow, fileColumn);
    };
    const valueInFile = (row: number, column: number) => {
      const key = keyInFile(row, column);
      return key && stored?.get(key);
    };
    const compare = (
      row: number,
      column: number,
      cell: Nullable<ICellData>,
      { isOutdated, spill }: { readonly isOutdated: boolean; readonly spill: CellArea | undefined },
    ) => {
      if (!cell) return;
      const edit = edits?.get(cellKey(row, column));
      const { v = null } = isOutdated ? {} : cell;
      if (!isOutdated && v === null && !edit?.hasValue) return;
      const value = v !== null && cell.t === CellValueType.BOOLEAN ? Boolean(v) : v;
      const before = valueInFile(row, column);
      const isKept = value === before ? !edit : !edit?.hasValue && isWorse(value, before);
      if (isKept && !spill) return;
      const isNew = edit?.hasValue && !edit.style?.numberFormat;
      const numberFormat = isNew ? styles?.getStyleByCell(cell)?.n?.pattern : undefined;
      const isPlain = !numberFormat || numberFormat === "General";
      const isAnchor = spill?.startRow === row && spill.startColumn === column;
      results.push({
        sheetId,
        row,
        column,
        value: sendable(value),
        ...(!isPlain && { numberFormat }),
        ...(isAnchor && { spill }),
      });
    };
    const isInFile = ({ row, column }: CellPosition) =>
      valueInFile(row, column) !== undefined && !edits?.get(cellKey(row, column))?.hasValue;
    const areas = arrays.getArrayFormulaRange()[unitId]?.[sheetId];
    const spilled = arrays.getArrayFormulaCellData()[unitId]?.[sheetId];
    /** Whether the file has a result in this cell from a formula that doesn't fill it any more. */
    const isLeft = ({ row, column }: CellPosition) =>
      !hasContent(cells.getValue(row, column)) && !spilled?.[row]?.[column] && isInFile({ row, column });
    /** The cells in which the file has further results of the formula that fills this area now. */
    const leftBeside = (area: CellArea): CellPosition[] => {
      const { startRow: row, startColumn: column } = area;
      let { endRow, endColumn } = area;
      while (isLeft({ row: endRow + 1, column })) endRow++;
      while (isLeft({ row, column: endColumn + 1 })) endColumn++;
      const isSmaller = endRow > area.endRow || endColumn > area.endColumn;
      return isSmaller ? positionsIn({ ...area, endRow, endColumn }).filter(isLeft) : [];
    };
    /** Formulas that came with the file only fill several cells if they are marked. */
    const canSpill = (row: number, column: number) => {
      const key = keyInFile(row, column);
      const isOfFile = key !== undefined && state.formulasOfFile.get(sheetId)?.has(key) === true;
      return cells.getValue(row, column)?.ref !== undefined || !isOfFile;
    };
    const compareFormula = (row: number, column: number) => {
      const cell = cells.getValue(row, column);
      const isOutdated = isOutdatedAt(row, column);
      const filled = cell?.v === ErrorType.SPILL ? undefined : areas?.[row]?.[column];
      const beside = filled ? positionsIn(filled).filter((one) => one.row !== row || one.column !== column) : [];
      const edit = edits?.get(cellKey(row, column));
      const { startRow, startColumn, endRow, endColumn } = filled ?? cellArea(row, column);
      const area = { startRow, startColumn, endRow, endColumn };
      const left = canSpill(row, column) ? leftBeside(area) : [];
      const isSmaller = left.length > 0;
      const isArray =
        areas?.[row]?.[column] || isSmaller || (cell && computesArrays(cell) && !takesRanges(edit?.formula ?? ""));
      // A new array formula, or one whose range has changed in the file.
      const isNew = edit?.hasValue || isSmaller || !beside.every(isInFile);
      const isKept = fixedSizeOf(cell) !== undefined && !edit?.hasValue;
      const isSpill = isArray && isNew && !isOutdated && !isKept;
      const spill = isSpill ? area : undefined;
      if (!spill && !withResults) return;
      compare(row, column, cell, { isOutdated, spill });
      if (spill) for (const one of left) results.push({ sheetId, ...one, value: null });
      // A copy of a sheet takes over the results of fixed arrays, as the file has them.
      for (const one of beside)
        if (spill || isKept || isInFile(one))
          compare(one.row, one.column, spilled?.[one.row]?.[one.column], { isOutdated, spill });
    };
    if (withResults) cellsWithFormulas(runtime, sheet.getSheet()).forValue(compareFormula);
    else new ObjectMatrix(areas).forValue(compareFormula);
  }
  if (results.length <= MAX_SAVE_EDITS) return results;
  // Unknown functions come first if there are too many results. Otherwise, the file would keep old results that can't
  // be recomputed here.
  const isUnknown = ({ value }: Results[number]) => value === ErrorType.NAME;
  return [...results.filter(isUnknown), ...results.filter((one) => !isUnknown(one))].slice(0, MAX_SAVE_EDITS);
}

/** The results of formulas, and of the cells that these fill. */
function computedByHost(state: LazyWorkbook): Results {
  return [...state.recalc.overlay.keys()].flatMap((sheetId) =>
    [...hostResults(state, sheetId)].flatMap(([key, { value }]) =>
      value === undefined ? [] : [{ sheetId, ...placeOfKey(key), value: sendable(value) }],
    ),
  );
}

/** All results to send. Those of the grid come last and override the host's, since sorting may have moved formulas. */
function resultsOf(runtime: GridRuntime, state: LazyWorkbook, options: PayloadOptions): Results {
  const { withResults, isComputed = true } = options;
  const shown = computedByGrid(runtime, state, options);
  return state.formulaMode || !isComputed || !withResults
    ? shown
    : [...computedByHost(state), ...shown].slice(-MAX_SAVE_EDITS);
}

interface PayloadOptions {
  /** Whether results are included. Recovery copies don't need them. */
  readonly withResults: boolean;
  /** Whether the engine has finished computing. */
  readonly isComputed?: boolean;
}

/** The difference between the present state and the file, without edits of cells, which are sent separately. */
export function buildSavePayload(runtime: GridRuntime, state: LazyWorkbook, options: PayloadOptions): SaveRecords {
  const activeSheetId = runtime.api.getActiveWorkbook()?.getActiveSheet().getSheetId();
  return {
    ...changesWithoutResults(runtime, state),
    formulaValues: resultsOf(runtime, state, options),
    ...(activeSheetId && { activeSheetId }),
  };
}

export type OtherChanges = Omit<SaveRecords, "formulaValues" | "activeSheetId">;

/**
 * The difference without the results of formulas. It is computed after each key press, and there can be too many
 * results for that.
 */
export function changesWithoutResults(runtime: GridRuntime, state: LazyWorkbook): OtherChanges {
  const journal = state.editJournal;
  const remains = (sheetId: SheetId) => !journal.sheets.removed.has(sheetId);
  const onSheets = <Item extends { readonly sheetId: SheetId }>(items: Iterable<Item>) =>
    [...items].filter(({ sheetId }) => remains(sheetId));
  const entries = <Value>(map: ReadonlyMap<SheetId, Value>) => [...map].filter(([sheetId]) => remains(sheetId));
  const sheetOps = buildSheetOps(journal);
  const stored = storedVisuals(state);
  const { colors, fonts } = journal.theme;
  return {
    structuralOps: entries(journal.structuralOps).flatMap(([sheetId, ops]) =>
      compactStructuralOps(ops).map((op) => ({ ...op, sheetId })),
    ),
    chartEdits: remainingChartEdits(journal).map(([chartPath, edit]) => ({ ...edit, chartPath })),
    visualEdits: onSheets(journal.visualEdits.values()).map(({ sheetId: _, ...edit }) => edit),
    visualAdditions: onSheets(journal.visualAdds).map((visual) => visualAddition(state, visual, stored)),
    tableRemovals: onSheets(journal.tableRemovals),
    tableAdditions: onSheets(journal.tableAdds).map(({ inFile, ...table }) => ({
      ...table,
      ...(inFile && { isMoved: true }),
    })),
    tableGrowths: onSheets(journal.tableGrowths.values()),
    pivotAdditions: onSheets(journal.pivotAdds).filter(({ sourceSheetId }) => remains(sourceSheetId)),
    sheetOps,
    sheetOrder:
      sheetOps.length > 0
        ? (runtime.api.getActiveWorkbook()?.getSheets() ?? []).map((sheet) => sheet.getSheetId())
        : [],
    filterStates: readBackFilters(runtime, state),
    hyperlinkEdits: entries(journal.hyperlinks).flatMap(([sheetId, links]) =>
      [...links].map(([key, target]) => {
        const { row, column } = placeOfKey(key);
        return { sheetId, row, column, target };
      }),
    ),
    cfStates: readBackConditionalFormats(runtime, state),
    dvStates: readBackDataValidations(runtime, state),
    pageSetupStates: entries(journal.pageSetup)
      .filter(([, setup]) => Object.keys(setup).length > 0)
      .map(([sheetId, setup]) => ({ ...setup, sheetId })),
    noteStates: readBackNotes(runtime, state),
    pivotCacheRefreshPaths: [...journal.pivotCacheRefresh],
    pivotRefreshUpdates: onSheets(journal.pivotRefreshUpdates.values()).map(({ source, ...update }) => ({
      ...update,
      ...(source && remains(source.sheetId) && { source }),
    })),
    sheetProtections: entries(journal.sheetProtection).map(([sheetId, wanted]) => ({ sheetId, ...wanted })),
    sparklineAdditions: onSheets(journal.sparklineAdds).map(({ id: _, groupId: __, ...change }) => change),
    definedNamesState: readBackDefinedNames(runtime, state),
    themeState: colors || fonts ? { ...(colors && { colors }), ...(fonts && { fonts }) } : null,
    workbookProtectionState: journal.workbookProtection.desired,
    protectedRangeStates: [...journal.protectedRangesDirty].filter(remains).map((sheetId) => ({
      sheetId,
      ranges: (state.sheetProtectedRanges.get(sheetId) ?? []).map(({ name, sqref }) => ({ name, sqref })),
    })),
  };
}
