/**
 * For each edit, the engine goes through every formula of the workbook, which takes seconds in a long list. Here it is
 * given only the formulas that the edit can affect. Formulas that repeat from row to row are passed as shared formulas,
 * which the engine parses once.
 */
import { type IUnitRange, ObjectMatrix } from "@univerjs/core";
import {
  FormulaDataModel,
  type IArrayFormulaRangeType,
  IDefinedNamesService,
  IFormulaCurrentConfigService,
  type IFormulaData,
  type IFormulaDataItem,
  type IFormulaDatasetConfig,
  IFormulaDependencyGenerator,
  type IFormulaDependencyTree,
  type IUnitData,
} from "@univerjs/engine-formula";
import { getOrCreate } from "../../../../shared/index.ts";
import { sheetNameMatches } from "../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";
import type { LazyWorkbook, Ref } from "../../view/index.ts";
import { formulaUsesName } from "../reading/dependencies.ts";
import { changesToCompute, type PendingChange } from "./calculation-slices.ts";
import { onlySorted } from "./changed-areas.ts";
import { formulasToCompute } from "./formula-cells.ts";
import {
  type FormulaRun,
  formulaRuns,
  type IdOfSheet,
  keepsResultsWhenSorted,
  keyOf,
  type Reading,
  readingsOfRun,
  type SheetKey,
  type Stretch,
} from "./formula-runs.ts";
import { nameResolverOf } from "./name-resolver.ts";
import { type ComputedRows, orderRuns, readsOneDirection } from "./run-order.ts";
import { dependsOnPlaces, intersectingRows, readShifts } from "./shifted-lines.ts";

interface Reader extends Reading {
  readonly run: FormulaRun;
}

/** Beyond this number of comparisons, the engine's own search is as fast. */
const MAX_COMPARED = 3_000_000;

const finiteOr = (value: number, other: number) => (Number.isFinite(value) ? value : other);

/** The rows of a run whose formulas read the changed area through this reference. */
function readersWithin({ run, area, startStep, endStep }: Reader, { range }: IUnitRange): Stretch | undefined {
  const startColumn = finiteOr(range.startColumn, 0);
  const endColumn = finiteOr(range.endColumn, Number.MAX_SAFE_INTEGER);
  if (area.startColumn > endColumn || area.endColumn < startColumn) return undefined;
  const startRow = finiteOr(range.startRow, 0);
  const endRow = finiteOr(range.endRow, Number.MAX_SAFE_INTEGER);
  // From row to row, each end of the area either stays or moves down by one.
  if ((startStep === 0 && area.startRow > endRow) || (endStep === 0 && area.endRow < startRow)) return undefined;
  const from = endStep === 0 ? 0 : Math.max(0, startRow - area.endRow);
  const to = startStep === 0 ? run.texts.length - 1 : Math.min(run.texts.length - 1, endRow - area.startRow);
  return from <= to ? { from, to } : undefined;
}

/**
 * The rows of each run that depend on the changed areas, directly or through other formulas. A few more rows may be
 * included. Undefined if the search would take too long.
 */
export function affectedRows(
  runs: readonly FormulaRun[],
  dirty: readonly IUnitRange[],
  idOfSheet: IdOfSheet,
  arrays: IArrayFormulaRangeType = {},
): Map<FormulaRun, Stretch> | undefined {
  const affected = new Map<FormulaRun, Stretch>();
  const readers = new Map<string, Reader[]>();
  const runsOn = new Map<string, FormulaRun[]>();
  const sorted = onlySorted(dirty);
  const shifted = readShifts(dirty);
  const open: IUnitRange[] = sorted ? [sorted] : [...(shifted?.changed ?? dirty)];

  function reach(run: FormulaRun, { from, to }: Stretch): void {
    const known = affected.get(run);
    if (known && known.from <= from && known.to >= to) return;
    const all = { from: Math.min(from, known?.from ?? from), to: Math.max(to, known?.to ?? to) };
    affected.set(run, all);
    const { unitId, sheetId, column, startRow } = run;
    const range = { startRow: startRow + all.from, endRow: startRow + all.to, startColumn: column, endColumn: column };
    open.push({ unitId, sheetId, range });
    const spilled = arrays[unitId]?.[sheetId];
    if (!spilled) return;
    for (let row = range.startRow; row <= range.endRow; row++) {
      const area = spilled[row]?.[column];
      if (area) open.push({ unitId, sheetId, range: area });
    }
  }

  for (const run of runs) {
    getOrCreate(runsOn, keyOf(run), () => []).push(run);
    const whole = { from: 0, to: run.texts.length - 1 };
    const readings = readingsOfRun(run);
    if (!readings || (shifted && dependsOnPlaces(run))) reach(run, whole);
    for (const reading of readings ?? []) {
      const sheetId = reading.qualifier === undefined ? run.sheetId : idOfSheet(run.unitId, reading.qualifier);
      if (!sheetId) {
        // The reference leads to another workbook or to a span of sheets.
        reach(run, whole);
        continue;
      }
      const read = { unitId: run.unitId, sheetId };
      getOrCreate(readers, keyOf(read), () => []).push({ ...reading, run });
      const beside = shifted && intersectingRows(run, reading, read, shifted);
      if (beside) reach(run, beside);
    }
  }
  let compared = 0;
  for (let changed = open.pop(); changed; changed = open.pop()) {
    const { range } = changed;
    const isStill = (run: FormulaRun) => changed === sorted && keepsResultsWhenSorted(run, sorted, idOfSheet);
    const [onSheet, ofSheet] = [readers.get(keyOf(changed)) ?? [], runsOn.get(keyOf(changed)) ?? []];
    compared += onSheet.length + ofSheet.length;
    if (compared > MAX_COMPARED) return undefined;
    for (const run of ofSheet) {
      if (run.column < finiteOr(range.startColumn, 0) || run.column > finiteOr(range.endColumn, run.column)) continue;
      const from = Math.max(0, finiteOr(range.startRow, 0) - run.startRow);
      const to = Math.min(run.texts.length - 1, finiteOr(range.endRow, Number.MAX_SAFE_INTEGER) - run.startRow);
      if (from <= to && !isStill(run)) reach(run, { from, to });
    }
    for (const reader of onSheet) {
      const rows = readersWithin(reader, changed);
      if (!rows || isStill(reader.run)) continue;
      const { run, area } = reader;
      const readsItself =
        run.sheetId === changed.sheetId && area.startColumn <= run.column && area.endColumn >= run.column;
      if (readsItself) {
        // A running total reads the row above it, so all rows below depend on it. One by one, they would take too long
        // to find.
        const whole = { from: 0, to: run.texts.length - 1 };
        const { above, below } = readsOneDirection(run, reader, whole);
        reach(run, { from: above ? rows.from : 0, to: below ? rows.to : whole.to });
      } else reach(run, rows);
    }
  }
  return affected;
}

/** The formulas of these rows in the engine's form. Those that repeat from row to row share the text of the first. */
function engineData(affected: ReadonlyMap<FormulaRun, Stretch>): IFormulaData {
  const sheets = new Map<string, SheetKey & { readonly cells: ObjectMatrix<IFormulaDataItem> }>();
  for (const [run, { from, to }] of affected) {
    const { unitId, sheetId, column, startRow, texts } = run;
    const { cells } = getOrCreate(sheets, keyOf(run), () => ({
      unitId,
      sheetId,
      cells: new ObjectMatrix<IFormulaDataItem>(),
    }));
    const first = texts[from] ?? "";
    const isShared = from < to && readingsOfRun(run) !== undefined;
    const si = `${column} ${startRow + from}`;
    for (const [at, f] of texts.slice(from, to + 1).entries())
      cells.setValue(startRow + from + at, column, isShared ? { f: first, si, x: 0, y: at } : { f });
  }
  const data: IFormulaData = {};
  for (const { unitId, sheetId, cells } of sheets.values())
    data[unitId] = { ...data[unitId], [sheetId]: cells.getMatrix() };
  return data;
}

const areaOf = ({ run: { unitId, sheetId, column, startRow }, from, to }: ComputedRows): IUnitRange => ({
  unitId,
  sheetId,
  range: { startRow: startRow + from, endRow: startRow + to, startColumn: column, endColumn: column },
});

/** The data that the engine needs to compute a formula. */
type Computed = Pick<
  IFormulaDependencyTree,
  "unitId" | "subUnitId" | "formula" | "refOffsetX" | "refOffsetY" | "row" | "column" | "rowCount" | "columnCount"
>;

/** The formulas in reverse order, since the engine computes its list from the end. */
function inEngineOrder(inOrder: readonly ComputedRows[], sheets: IUnitData): Computed[] {
  const formulas: Computed[] = [];
  for (const { run, from, to, isUpwards } of inOrder.toReversed()) {
    const { unitId, sheetId: subUnitId, column, startRow, texts } = run;
    const { rowCount = 0, columnCount = 0 } = sheets[unitId]?.[subUnitId] ?? {};
    const place = { unitId, subUnitId, column, rowCount, columnCount, formula: texts[from] ?? "", refOffsetX: 0 };
    for (let done = 0; done <= to - from; done++) {
      const at = isUpwards ? from + done : to - done;
      formulas.push({ ...place, row: startRow + at, refOffsetY: at - from });
    }
  }
  return formulas;
}

/** The cells that an array formula fills, without its own cell. */
function withoutFirstCell({ range, ...sheet }: IUnitRange): IUnitRange[] {
  const { startRow, endRow, startColumn, endColumn } = range;
  return [
    { startRow, endRow: startRow, startColumn: startColumn + 1, endColumn },
    { startRow: startRow + 1, endRow, startColumn, endColumn },
  ].flatMap((area) =>
    area.startRow <= area.endRow && area.startColumn <= area.endColumn ? { ...sheet, range: area } : [],
  );
}

const isEmpty = (record: object | undefined) => !record || Object.keys(record).length === 0;

/** Changes of names, tables or sheets affect formulas in ways that their texts don't show. */
const onlyCellsChanged = (config: PendingChange & Partial<Pick<IFormulaDatasetConfig, "isCalculateTreeModel">>) =>
  !config.forceCalculate &&
  !config.isCalculateTreeModel &&
  isEmpty(config.dirtyNameMap) &&
  isEmpty(config.dirtyDefinedNameMap) &&
  isEmpty(config.dirtySuperTableMap) &&
  isEmpty(config.dirtyUnitFeatureMap);

const readers = new WeakMap<GridRuntime, () => IFormulaData>();

/** The formulas whose results are out of date until the current calculation has ended. */
export function outdatedFormulas(runtime: GridRuntime): IFormulaData {
  return readers.get(runtime)?.() ?? {};
}

export function installAffectedFormulas(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const { univer, api } = runtime;
  const injector = univer.__getInjector();
  const current = injector.get(IFormulaCurrentConfigService);
  const model = injector.get(FormulaDataModel);
  const names = injector.get(IDefinedNamesService);
  let runs: readonly FormulaRun[] = [];
  const idOfSheet = (unitId: string, name: string) =>
    api
      .getWorkbook(unitId)
      ?.getSheets()
      .find((sheet) => sheetNameMatches(name, sheet.getSheetName()))
      ?.getSheetId();
  /**
   * Which cells a function defined with LAMBDA reads shows only in its definition, not in the formulas that call it.
   */
  const hasLambdas = () =>
    [...new Set(runs.map(({ unitId }) => unitId))]
      .flatMap((unitId) => Object.values(names.getDefinedNameMap(unitId) ?? {}))
      .some(({ formulaOrRefString }) => /\bLAMBDA\s*\(/i.test(formulaOrRefString));
  const all = () => new Map(runs.map((run) => [run, { from: 0, to: run.texts.length - 1 }]));
  const reachedFrom = (dirty: readonly IUnitRange[]) =>
    (hasLambdas() ? undefined : affectedRows(runs, dirty, idOfSheet, model.getArrayFormulaRange())) ?? all();
  const runsOf = (data: IFormulaData) => {
    const workbook = lazyWorkbookRef.current;
    return formulaRuns(data, workbook && nameResolverOf(runtime, workbook));
  };
  readers.set(runtime, () => {
    const changes = changesToCompute(runtime);
    const before = runs;
    runs = runsOf(formulasToCompute(runtime));
    const reached = changes.every(onlyCellsChanged)
      ? reachedFrom(changes.flatMap(({ dirtyRanges }) => dirtyRanges))
      : all();
    runs = before;
    return engineData(reached);
  });
  /**
   * The formulas that use names, if a name has changed. The engine receives them with the names replaced by their
   * cells, so it can't find them by name.
   */
  const formulasWithNames = ({ dirtyDefinedNameMap }: Pick<IFormulaDatasetConfig, "dirtyDefinedNameMap">) =>
    isEmpty(dirtyDefinedNameMap)
      ? []
      : runs.flatMap((run) =>
          run.texts[0] !== run.written && formulaUsesName(run.written)
            ? areaOf({ run, from: 0, to: run.texts.length - 1, isUpwards: false })
            : [],
        );
  /** The formulas whose order is known here. They are computed before those that the engine has to sort itself. */
  let first: readonly ComputedRows[] = [];
  return inReverse([
    () => readers.delete(runtime),
    wrapMethod(current, "load", (load) => (config) => {
      runs = runsOf(config.formulaData);
      const affected = onlyCellsChanged(config) ? reachedFrom(config.dirtyRanges) : all();
      const { inOrder, others } = config.isCalculateTreeModel
        ? { inOrder: [], others: affected }
        : orderRuns(affected, idOfSheet);
      first = inOrder;
      load({
        ...config,
        formulaData: engineData(others),
        dirtyRanges: [...config.dirtyRanges, ...inOrder.map(areaOf), ...formulasWithNames(config)],
      });
    }),
    // Array formulas have filled their cells, and the engine continues with the formulas that read these.
    wrapMethod(current, "loadDirtyRangesAndExcludedCell", (load) => (dirtyRanges) => {
      first = [];
      // Formulas that read the first cell of an array were computed after it. The engine would skip them here, even if
      // they also read other cells of an array, so only the other cells count as changed.
      const filled = dirtyRanges.flatMap(withoutFirstCell);
      current.registerFormulaData(engineData(reachedFrom(filled)));
      load(filled, {});
    }),
    wrapMethod(injector.get(IFormulaDependencyGenerator), "generate", (generate) => async (isModel) => {
      const others = await generate(isModel);
      for (const formula of inEngineOrder(first, current.getUnitData())) others.push(formula as IFormulaDependencyTree);
      return others;
    }),
  ]);
}
