/**
 * The engine looks at every formula of the workbook for each edit, which takes it seconds in a long list. So it is given only
 * those that the edit can reach, and those that say the same in row after row as cells that share one: it parses that once.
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
} from "@univerjs/engine-formula";
import { getOrCreate } from "../../../../shared/index.ts";
import { qualifyNames, sheetNameMatches } from "../../../../xlsx-runtime/formulas/index.ts";
import { type Disposer, type GridRuntime, inReverse, wrapMethod } from "../../grid/index.ts";
import { type LazyWorkbook, type Ref, unitIdOf } from "../../view/index.ts";
import { changesToCompute, type Owed } from "./calculation-slices.ts";
import { type FormulaRun, formulaRuns, type Reading, readingsOfRun } from "./formula-runs.ts";
import { ownNamesOfSheets } from "./sheet-names.ts";

/** Rows of a run, counted from its first. */
interface Stretch {
  from: number;
  to: number;
}

interface Reader extends Reading {
  readonly run: FormulaRun;
}

export interface SheetKey {
  readonly unitId: string;
  readonly sheetId: string;
}

const keyOf = ({ unitId, sheetId }: SheetKey) => `${unitId} ${sheetId}`;

/** With more to compare, the engine itself is as fast. */
const MOST_COMPARED = 3_000_000;

const orElse = (value: number, other: number) => (Number.isFinite(value) ? value : other);

/** The rows of a run that read the area. */
function readersWithin({ run, area, startStep, endStep }: Reader, { range }: IUnitRange): Stretch | undefined {
  const startColumn = orElse(range.startColumn, 0);
  const endColumn = orElse(range.endColumn, Number.MAX_SAFE_INTEGER);
  if (area.startColumn > endColumn || area.endColumn < startColumn) return undefined;
  const startRow = orElse(range.startRow, 0);
  const endRow = orElse(range.endRow, Number.MAX_SAFE_INTEGER);
  // Each end stays, or moves along with the rows.
  if ((startStep === 0 && area.startRow > endRow) || (endStep === 0 && area.endRow < startRow)) return undefined;
  const from = endStep === 0 ? 0 : Math.max(0, startRow - area.endRow);
  const to = startStep === 0 ? run.items.length - 1 : Math.min(run.items.length - 1, endRow - area.startRow);
  return from <= to ? { from, to } : undefined;
}

/** For each run what of it the changed areas reach, maybe a little more. Undefined when that takes too long to tell. */
export function affectedRows(
  runs: readonly FormulaRun[],
  dirty: readonly IUnitRange[],
  idOfSheet: (unitId: string, name: string) => string | undefined,
  arrays: IArrayFormulaRangeType = {},
): Map<FormulaRun, Stretch> | undefined {
  const affected = new Map<FormulaRun, Stretch>();
  const readers = new Map<string, Reader[]>();
  const runsOn = new Map<string, FormulaRun[]>();
  const open: IUnitRange[] = [...dirty];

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
    const whole = { from: 0, to: run.items.length - 1 };
    const readings = readingsOfRun(run);
    if (!readings) reach(run, whole);
    for (const reading of readings ?? []) {
      const sheetId = reading.qualifier === undefined ? run.sheetId : idOfSheet(run.unitId, reading.qualifier);
      if (sheetId) getOrCreate(readers, keyOf({ unitId: run.unitId, sheetId }), () => []).push({ ...reading, run });
      // Another workbook, or a span of sheets.
      else reach(run, whole);
    }
  }
  let compared = 0;
  for (let changed = open.pop(); changed; changed = open.pop()) {
    const { range } = changed;
    const [onSheet, ofSheet] = [readers.get(keyOf(changed)) ?? [], runsOn.get(keyOf(changed)) ?? []];
    compared += onSheet.length + ofSheet.length;
    if (compared > MOST_COMPARED) return undefined;
    for (const run of ofSheet) {
      if (run.column < orElse(range.startColumn, 0) || run.column > orElse(range.endColumn, run.column)) continue;
      const from = Math.max(0, orElse(range.startRow, 0) - run.startRow);
      const to = Math.min(run.items.length - 1, orElse(range.endRow, Number.MAX_SAFE_INTEGER) - run.startRow);
      if (from <= to) reach(run, { from, to });
    }
    for (const reader of onSheet) {
      const rows = readersWithin(reader, changed);
      if (!rows) continue;
      // A running total reads the row above it: all below follow, and would be found one by one.
      const readsItself =
        reader.run.sheetId === changed.sheetId &&
        reader.area.startColumn <= reader.run.column &&
        reader.area.endColumn >= reader.run.column;
      reach(reader.run, readsItself ? { from: 0, to: reader.run.items.length - 1 } : rows);
    }
  }
  return affected;
}

/** The formulas of these rows, as the engine takes them. Those that say the same share the text of the first. */
function engineData(affected: ReadonlyMap<FormulaRun, Stretch>): IFormulaData {
  const sheets = new Map<string, SheetKey & { readonly cells: ObjectMatrix<IFormulaDataItem> }>();
  for (const [run, { from, to }] of affected) {
    const { unitId, sheetId, column, startRow, items } = run;
    const { cells } = getOrCreate(sheets, keyOf(run), () => ({
      unitId,
      sheetId,
      cells: new ObjectMatrix<IFormulaDataItem>(),
    }));
    const first = items[from];
    const isShared = from < to && readingsOfRun(run) !== undefined;
    const si = `${column} ${startRow + from}`;
    for (const [at, item] of items.slice(from, to + 1).entries())
      cells.setValue(
        startRow + from + at,
        column,
        isShared && first && !item.si ? { f: first.f, si, x: 0, y: at } : item,
      );
  }
  const data: IFormulaData = {};
  for (const { unitId, sheetId, cells } of sheets.values())
    data[unitId] = { ...data[unitId], [sheetId]: cells.getMatrix() };
  return data;
}

const isEmpty = (record: object | undefined) => !record || Object.keys(record).length === 0;

/** Whatever else has changed reaches formulas in ways that their texts don't tell. */
const onlyCellsChanged = (config: Owed & Partial<Pick<IFormulaDatasetConfig, "isCalculateTreeModel">>) =>
  !config.forceCalculate &&
  !config.isCalculateTreeModel &&
  isEmpty(config.dirtyNameMap) &&
  isEmpty(config.dirtyDefinedNameMap) &&
  isEmpty(config.dirtySuperTableMap) &&
  isEmpty(config.dirtyUnitFeatureMap);

/** A name may mean another thing on each sheet, and the engine doesn't know on which a formula stands. */
function withSheetsOfNames(data: IFormulaData, { file, editJournal }: LazyWorkbook): IFormulaData {
  const own = ownNamesOfSheets({ file, editJournal });
  const sheets = data[unitIdOf(file)];
  if (own.length === 0 || !sheets) return data;
  const { added, renamed } = editJournal.sheets;
  const qualified = Object.entries(sheets).map(([sheetId, cells]) => {
    const name = renamed.get(sheetId) ?? added.get(sheetId)?.name ?? file.sheets.find(({ id }) => id === sheetId)?.name;
    const names = new Set(own.flatMap((one) => (one.sheetName === name ? one.name.toLowerCase() : [])));
    if (name === undefined || names.size === 0) return [sheetId, cells] as const;
    const isOwn = (one: string) => names.has(one.toLowerCase());
    const matrix = new ObjectMatrix<IFormulaDataItem>();
    new ObjectMatrix(cells ?? {}).forValue((row, column, item) => {
      if (item) matrix.setValue(row, column, item.f ? { ...item, f: qualifyNames(item.f, name, isOwn) } : item);
    });
    return [sheetId, matrix.getMatrix()] as const;
  });
  return { ...data, [unitIdOf(file)]: Object.fromEntries(qualified) };
}

const readers = new WeakMap<GridRuntime, () => IFormulaData>();

/** Those whose results are out of date until the calculation under way has ended. */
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
  /** People's own functions read what only their definitions say. */
  const hasOwnFunctions = () =>
    [...new Set(runs.map(({ unitId }) => unitId))]
      .flatMap((unitId) => Object.values(names.getDefinedNameMap(unitId) ?? {}))
      .some(({ formulaOrRefString }) => /\bLAMBDA\s*\(/i.test(formulaOrRefString));
  const all = () => new Map(runs.map((run) => [run, { from: 0, to: run.items.length - 1 }]));
  const reachedFrom = (dirty: readonly IUnitRange[]) =>
    engineData(
      (hasOwnFunctions() ? undefined : affectedRows(runs, dirty, idOfSheet, model.getArrayFormulaRange())) ?? all(),
    );
  const runsOf = (data: IFormulaData) => {
    const workbook = lazyWorkbookRef.current;
    return formulaRuns(workbook ? withSheetsOfNames(data, workbook) : data);
  };
  readers.set(runtime, () => {
    const changes = changesToCompute(runtime);
    const before = runs;
    runs = runsOf(model.getFormulaData());
    const reached = changes.every(onlyCellsChanged)
      ? reachedFrom(changes.flatMap(({ dirtyRanges }) => dirtyRanges))
      : engineData(all());
    runs = before;
    return reached;
  });
  return inReverse([
    () => readers.delete(runtime),
    wrapMethod(current, "load", (load) => (config) => {
      runs = runsOf(config.formulaData);
      load({
        ...config,
        formulaData: onlyCellsChanged(config) ? reachedFrom(config.dirtyRanges) : engineData(all()),
      });
    }),
    // Formulas that fill several cells have done so, and it goes on with those that read them.
    wrapMethod(current, "loadDirtyRangesAndExcludedCell", (load) => (dirtyRanges, excluded) => {
      current.registerFormulaData(reachedFrom(dirtyRanges));
      load(dirtyRanges, excluded);
    }),
  ]);
}
