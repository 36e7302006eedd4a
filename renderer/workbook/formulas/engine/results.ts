/** Adjusts the results of formulas before the engine writes them into the grid. */
import {
  CellValueType,
  type ICellData,
  IUniverInstanceService,
  type Nullable,
  UniverInstanceType,
  type Workbook,
} from "@univerjs/core";
import {
  ArrayValueObject,
  BaseReferenceObject,
  type BaseValueObject,
  BooleanValueObject,
  ERROR_TYPE_SET,
  ErrorType,
  ErrorValueObject,
  FormulaDataModel,
  type FunctionVariantType,
  IFormulaRuntimeService,
  IHyperlinkEngineFormulaService,
  NumberValueObject,
  StringValueObject,
} from "@univerjs/engine-formula";
import { cellCountOf } from "../../../../shared/workbook/index.ts";
import { readsOtherWorkbooks } from "../../../../xlsx-runtime/formulas/index.ts";
import { linkedUnitsOf, singleValueOf } from "../../../../xlsx-runtime/functions/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";
import { type CellKey, cellKey, toFileIndex } from "../../journal/index.ts";
import { type LazyWorkbook, type Ref, unitIdOf } from "../../view/index.ts";
import { ChangedInputs } from "./changed-inputs.ts";
import { fitToSize, fixedSizeOf } from "./fixed-arrays.ts";

/** A formula that refers to an empty cell shows 0, and not an empty cell. */
function emptyResultToZero(result: FunctionVariantType): FunctionVariantType {
  if (result instanceof BaseReferenceObject) {
    const { startRow, endRow, startColumn, endColumn } = result.getRangePosition();
    const isOneCell = startRow === endRow && startColumn === endColumn;
    return isOneCell && result.getFirstCell().isNull() ? zero() : result;
  }
  if (result instanceof ArrayValueObject) return emptyCellsToZero(result);
  return isEmpty(result) ? zero() : result;
}

const ERRORS: ReadonlySet<unknown> = ERROR_TYPE_SET;
const zero = () => NumberValueObject.create(0);
const isEmpty = (value: Nullable<BaseValueObject>) => !value || value.isNull();

function emptyCellsToZero(array: ArrayValueObject): ArrayValueObject {
  const values = array.getArrayValue();
  if (!values.some((row) => row.some((value) => isEmpty(value)))) return array;
  return ArrayValueObject.create({
    calculateValueList: values.map((row) => row.map((value) => (isEmpty(value) ? zero() : value))),
    rowCount: array.getRowCount(),
    columnCount: array.getColumnCount(),
    unitId: "",
    sheetId: "",
    row: 0,
    column: 0,
  });
}

function isMany(result: FunctionVariantType): boolean {
  if (result instanceof ArrayValueObject) return result.getRowCount() * result.getColumnCount() > 1;
  return result instanceof BaseReferenceObject && cellCountOf(result.getRangePosition()) > 1;
}

/** The value of a result, if it is a single number with a format taken over from the formula's inputs. */
function formattedNumber(result: FunctionVariantType): NumberValueObject | undefined {
  if (isMany(result)) return undefined;
  const array = result instanceof ArrayValueObject ? result.get(0, 0) : result;
  const value = array instanceof BaseReferenceObject ? array.getFirstCell() : array;
  return value instanceof NumberValueObject && value.getPattern() ? value : undefined;
}

const withArrays = new WeakSet<ICellData>();

/** Whether the cell's formula computes with arrays, even if its result is a single value. */
export const computesArrays = (cell: ICellData): boolean => withArrays.has(cell);

/** Intercepts every result that the engine computes. */
export function installResults({ univer }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = univer.__getInjector();
  const engine = injector.get(IFormulaRuntimeService);
  const units = injector.get(IUniverInstanceService);
  const formulas = injector.get(FormulaDataModel);

  /** Whether the current formula has been written since the file was last saved. */
  function isWritten({ file, editJournal }: LazyWorkbook): boolean {
    const { currentUnitId: unitId, currentSubUnitId: sheetId, currentRow: row, currentColumn: column } = engine;
    const edit = editJournal.cells.get(sheetId)?.get(cellKey(row, column));
    return unitId === unitIdOf(file) && edit?.hasValue === true;
  }

  /**
   * The file's key for the cell of the current formula. Undefined if the formula was written since the file was opened.
   */
  function keyInFile(workbook: LazyWorkbook): CellKey | undefined {
    const { currentUnitId: unitId, currentSubUnitId: sheetId, currentRow: row, currentColumn: column } = engine;
    if (unitId !== unitIdOf(workbook.file) || isWritten(workbook)) return undefined;
    const ops = workbook.editJournal.structuralOps.get(sheetId) ?? [];
    const [fileRow, fileColumn] = [toFileIndex(ops, "row", row), toFileIndex(ops, "column", column)];
    if (fileRow === undefined || fileColumn === undefined) return undefined;
    const key = cellKey(fileRow, fileColumn);
    return workbook.formulasOfFile.get(sheetId)?.has(key) ? key : undefined;
  }

  let changedInputs: ChangedInputs | undefined;

  /**
   * The result that the file stores for the current formula, used if the engine lacks one of its functions. It is
   * valid, also for formulas that read the cell, until one of its inputs changes.
   */
  function resultInFile(workbook: LazyWorkbook): BaseValueObject | undefined {
    const key = keyInFile(workbook);
    const { currentUnitId: unitId, currentSubUnitId: sheetId, currentRow: row, currentColumn: column } = engine;
    const value = key && workbook.cachedFormulaValues.get(sheetId)?.get(key);
    const unit = units.getUnit<Workbook>(unitId, UniverInstanceType.UNIVER_SHEET);
    if (value === undefined || value === null || !unit) return undefined;
    changedInputs ??= new ChangedInputs(unit, workbook.editJournal, formulas);
    if (changedInputs.hasAny(sheetId, row, column)) return undefined;
    if (typeof value === "number") return NumberValueObject.create(value);
    if (typeof value === "boolean") return BooleanValueObject.create(value);
    return ERRORS.has(value) ? ErrorValueObject.create(value as ErrorType) : StringValueObject.create(value);
  }

  function currentCell(): Nullable<ICellData> {
    const { currentUnitId: unitId, currentSubUnitId: sheetId, currentRow: row, currentColumn: column } = engine;
    const unit = units.getUnit<Workbook>(unitId, UniverInstanceType.UNIVER_SHEET);
    return unit?.getSheetBySheetId(sheetId)?.getCellMatrix().getValue(row, column);
  }

  /**
   * Whether the current formula comes from the file and isn't marked as an array formula. It then has a single value.
   */
  const isUnmarked = (workbook: LazyWorkbook) => keyInFile(workbook) !== undefined && !currentCell()?.ref;

  /** Whether the current formula refers to another workbook, whose values the file may not have stored. */
  function isOfOtherWorkbook(): boolean {
    const { currentUnitId: unitId, currentSubUnitId: sheetId, currentRow: row, currentColumn: column } = engine;
    return readsOtherWorkbooks(formulas.getFormulaStringByCell(row, column, sheetId, unitId) ?? "");
  }

  const restoreData = wrapMethod(formulas, "getCalculateData", (getData) => () => {
    changedInputs = undefined;
    const data = getData();
    const linked = lazyWorkbookRef.current && linkedUnitsOf(lazyWorkbookRef.current.file);
    Object.assign(data.allUnitData, linked?.allUnitData);
    Object.assign(data.unitSheetNameMap, linked?.unitSheetNameMap);
    return data;
  });
  function noteArrays(cell: ICellData): void {
    const { currentUnitId: unitId, currentSubUnitId: sheetId, currentRow: row, currentColumn: column } = engine;
    if (engine.getUnitArrayFormulaEmbeddedMap()[unitId]?.[sheetId]?.[row]?.[column]) withArrays.add(cell);
    else withArrays.delete(cell);
  }

  /**
   * If cells block a result from spilling, the engine overwrites their newly computed values with the old ones. Returns
   * a function that restores the new values in this case.
   */
  function keepBlockingCells(result: FunctionVariantType): () => void {
    const { currentUnitId: unitId, currentSubUnitId: sheetId, currentRow: row, currentColumn: column } = engine;
    const computed = engine.getUnitData()[unitId]?.[sheetId];
    if (!computed || !(result instanceof ArrayValueObject || result instanceof BaseReferenceObject)) return () => {};
    const { startRow, startColumn, endRow, endColumn } = result.getRangePosition();
    const kept: (readonly [row: number, column: number, cell: ICellData])[] = [];
    for (let y = row; y <= row + endRow - startRow; y++)
      for (let x = column; x <= column + endColumn - startColumn; x++) {
        const cell = y === row && x === column ? undefined : computed.getValue(y, x);
        if (cell) kept.push([y, x, cell]);
      }
    return () => {
      if (computed.getValue(row, column)?.v === ErrorType.SPILL) for (const one of kept) computed.setValue(...one);
    };
  }

  const restoreResults = wrapMethod(engine, "setRuntimeData", (setInEngine) => (result) => {
    const setResult = (final: FunctionVariantType) => {
      const putBack = keepBlockingCells(final);
      setInEngine(final);
      putBack();
    };
    if (result instanceof ErrorValueObject && result.getErrorType() === ErrorType.NAME) {
      const known = lazyWorkbookRef.current && resultInFile(lazyWorkbookRef.current);
      return setResult(known ?? (isOfOtherWorkbook() ? ErrorValueObject.create(ErrorType.REF) : result));
    }
    const cell = currentCell();
    if (cell) noteArrays(cell);
    const size = fixedSizeOf(cell);
    if (size) return setResult(emptyResultToZero(fitToSize(result, size)));
    const workbook = lazyWorkbookRef.current;
    const own =
      workbook && isMany(result) && isUnmarked(workbook)
        ? singleValueOf(result, { row: engine.currentRow, column: engine.currentColumn })
        : result;
    // Cells that were saved keep their format. Only a formula that is written takes over the format of its inputs.
    const number = workbook && formattedNumber(own);
    setResult(number && !isWritten(workbook) ? NumberValueObject.create(number.getValue()) : emptyResultToZero(own));
  });
  // The text of a HYPERLINK formula is also its value, which other formulas read and a save writes.
  const restoreLinks = wrapMethod(
    injector.get(IHyperlinkEngineFormulaService),
    "generateCellValue",
    (generate) =>
      (...link) => {
        const cell = generate(...link);
        return cell.p ? { ...cell, v: link[1], t: CellValueType.STRING } : cell;
      },
  );
  return inReverse([restoreData, restoreResults, restoreLinks]);
}
