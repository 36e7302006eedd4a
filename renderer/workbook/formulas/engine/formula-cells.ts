/**
 * Which cells of a sheet have formulas. To find them, the engine goes through all cells of the workbook several times for
 * each edit, which people feel in a long sheet.
 */
import {
  CommandType,
  type ICellData,
  type ICommandInfo,
  ICommandService,
  IUniverInstanceService,
  type Nullable,
  ObjectMatrix,
  UniverInstanceType,
  type Workbook,
  type Worksheet,
} from "@univerjs/core";
import { FormulaDataModel } from "@univerjs/engine-formula";
import {
  type IMoveRangeMutationParams,
  type IReorderRangeMutationParams,
  type ISetRangeValuesMutationParams,
  MoveRangeMutation,
  RemoveNumfmtMutation,
  ReorderRangeMutation,
  SetNumfmtMutation,
  SetRangeValuesMutation,
  SetWorksheetColWidthMutation,
  SetWorksheetRowAutoHeightMutation,
  SetWorksheetRowCountMutation,
  SetWorksheetRowHeightMutation,
  SetWorksheetRowIsAutoHeightMutation,
} from "@univerjs/sheets";
import {
  ReCalcSheetsFilterMutation,
  RemoveSheetsFilterMutation,
  SetSheetsFilterCriteriaMutation,
  SetSheetsFilterRangeMutation,
} from "@univerjs/sheets-filter";
import { areaContains, type CellArea } from "../../../../shared/workbook/index.ts";
import { type Disposer, type GridRuntime, inReverse, replacesCells, wrapMethod } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";

/** They come with nearly every edit, and leave all cells where they are. */
const HARMLESS: ReadonlySet<string> = new Set(
  [
    ReCalcSheetsFilterMutation,
    RemoveNumfmtMutation,
    RemoveSheetsFilterMutation,
    SetNumfmtMutation,
    SetSheetsFilterCriteriaMutation,
    SetSheetsFilterRangeMutation,
    SetWorksheetColWidthMutation,
    SetWorksheetRowAutoHeightMutation,
    SetWorksheetRowCountMutation,
    SetWorksheetRowHeightMutation,
    SetWorksheetRowIsAutoHeightMutation,
  ].map(({ id }) => id),
);

interface Known {
  readonly formulas: ObjectMatrix<ICellData>;
  /** What was written since. */
  written: Set<NonNullable<ISetRangeValuesMutationParams["cellValue"]>>;
}

const hasFormula = (cell: Nullable<ICellData>): cell is ICellData => Boolean(cell && (cell.f || cell.si));

function hasCellIn(cells: ObjectMatrix<ICellData>, area: CellArea): boolean {
  let isFound = false;
  cells.forValue((row, column) => {
    isFound = areaContains(area, row, column);
    return !isFound;
  });
  return isFound;
}

export function installFormulaCells({ univer }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = univer.__getInjector();
  const units = injector.get(IUniverInstanceService);
  const model = injector.get(FormulaDataModel);
  const commands = injector.get(ICommandService);
  let sheets = new WeakMap<Worksheet, Known>();
  let isReading = false;
  /** The cells of the change that is about to be made come with all that they hold. */
  let isTakenWhole = false;

  /** While a file comes into the grid, its cells are written past all commands. */
  const isWhole = () => {
    const workbook = lazyWorkbookRef.current;
    return !workbook || (workbook.formulaMode && workbook.flags.preloadComplete);
  };

  function formulasOf(sheet: Worksheet): ObjectMatrix<ICellData> {
    const cells = sheet.getCellMatrix();
    const known = sheets.get(sheet);
    if (!known) {
      const formulas = new ObjectMatrix<ICellData>();
      cells.forValue((row, column, cell) => {
        if (hasFormula(cell)) formulas.setValue(row, column, cell);
      });
      sheets.set(sheet, { formulas, written: new Set() });
      return formulas;
    }
    for (const written of known.written)
      new ObjectMatrix(written).forValue((row, column) => {
        const cell = cells.getValue(row, column);
        if (hasFormula(cell)) known.formulas.setValue(row, column, cell);
        else known.formulas.realDeleteValue(row, column);
      });
    known.written.clear();
    return known.formulas;
  }

  /** Lets the engine look at nothing but cells with formulas. */
  function amongFormulas<Result>(read: () => Result): Result {
    if (isReading) return read();
    if (!isWhole()) {
      sheets = new WeakMap();
      return read();
    }
    const all = units.getAllUnitsForType<Workbook>(UniverInstanceType.UNIVER_SHEET).flatMap((one) => one.getSheets());
    const restore = all.map((sheet) => {
      const formulas = formulasOf(sheet);
      return wrapMethod(sheet, "getCellMatrix", () => () => formulas);
    });
    isReading = true;
    try {
      return read();
    } finally {
      isReading = false;
      inReverse(restore)();
    }
  }

  /** Then the engine has nothing to write out: it would go through all formulas to find that, for each slice of a long list. */
  function sharesNone(unitId: string, sheetId: string, given: Parameters<typeof model.updateFormulaData>[2]): boolean {
    const cells = units.getUnit<Workbook>(unitId)?.getSheetBySheetId(sheetId)?.getCellMatrix();
    let isFound = false;
    new ObjectMatrix(given).forValue((row, column, cell) => {
      const before = cells?.getValue(row, column);
      isFound = Boolean(cell?.si || (before?.si && before.f));
      return !isFound;
    });
    return !isFound;
  }

  const notice = ({ id, type, params }: Readonly<ICommandInfo>) => {
    if (type !== CommandType.MUTATION || HARMLESS.has(id) || !params || !("unitId" in params)) return;
    isTakenWhole = replacesCells(params);
    const workbook = units.getUnit<Workbook>(String(params.unitId));
    const sheetOf = (sheetId: unknown) => workbook?.getSheetBySheetId(String(sheetId)) ?? undefined;
    if (id === MoveRangeMutation.id) {
      const { from, to } = params as IMoveRangeMutationParams;
      for (const { subUnitId } of [from, to]) {
        const changed = sheetOf(subUnitId);
        if (changed) sheets.delete(changed);
      }
      return;
    }
    const sheet = "subUnitId" in params ? sheetOf(params.subUnitId) : undefined;
    const known = sheet && sheets.get(sheet);
    if (!known) return;
    const isSorted = id === ReorderRangeMutation.id && isWhole();
    if (isSorted && !hasCellIn(formulasOf(sheet), (params as IReorderRangeMutationParams).range)) return;
    if (id !== SetRangeValuesMutation.id) sheets.delete(sheet);
    else {
      const { cellValue } = params as ISetRangeValuesMutationParams;
      if (cellValue) known.written.add(cellValue);
    }
  };
  // Some read the formulas just before a change, others right after it.
  const hooks = [commands.beforeCommandExecuted(notice), commands.onCommandExecuted(notice)];
  const disposers = [
    wrapMethod(model, "getFormulaData", (own) => () => amongFormulas(own)),
    wrapMethod(
      model,
      "updateFormulaData",
      (own) =>
        (...values) =>
          isTakenWhole && sharesNone(...values) ? {} : amongFormulas(() => own(...values)),
    ),
    wrapMethod(
      model,
      "getFormulaStringByCell",
      (own) =>
        (...values) =>
          amongFormulas(() => own(...values)),
    ),
  ];
  return () => {
    for (const hook of hooks) hook.dispose();
    inReverse(disposers)();
  };
}
