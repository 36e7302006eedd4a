/**
 * The engine works out the dependencies of its formulas in one go, which blocks the page for seconds after a long list
 * was sorted. Here it does so in slices, and the page draws and takes input between them. An edit made meanwhile
 * cancels the calculation, whose results would go to the formulas' old places. The next calculation then includes what
 * the cancelled one left open.
 */
import {
  CommandType,
  type ICommandInfo,
  ICommandService,
  type IUnitRange,
  IUniverInstanceService,
  ObjectMatrix,
  type Workbook,
} from "@univerjs/core";
import {
  CalculateController,
  ErrorType,
  FormulaDataModel,
  FormulaDependencyTree,
  FormulaExecutedStateType,
  IActiveDirtyManagerService,
  ICalculateFormulaService,
  type IFormulaCurrentConfigService,
  type IFormulaData,
  type IFormulaDatasetConfig,
  IFormulaDependencyGenerator,
  type IFormulaDependencyTree,
  type IFormulaDirtyData,
  IFormulaRuntimeService,
  type IOtherFormulaManagerService,
} from "@univerjs/engine-formula";
import { SetRangeValuesMutation } from "@univerjs/sheets";
import { FormulaCalculationSessionService, TriggerCalculationController } from "@univerjs/sheets-formula";
import { type Disposer, type GridRuntime, inReverse, sortedAreaOf, wrapMethod } from "../../grid/index.ts";
import { afterLongWork, isAtLongWork, type LazyWorkbook, nextTask, type Ref } from "../../view/index.ts";
import { onlySorted } from "./changed-areas.ts";
import { formulasToCompute } from "./formula-cells.ts";
import { readFormulaTexts, readsBeyondReferences } from "./formula-runs.ts";
import { repeated } from "./iterations.ts";
import { nameResolverOf } from "./name-resolver.ts";
import { type FormulaPlace, forgetOuterResults } from "./rewritten-formulas.ts";

const SLICE_MS = 60;
const FORMULAS_PER_CHECK = 200;

interface Tree {
  readonly treeId: number;
  readonly formula: string;
  readonly isVirtual: boolean;
  readonly isCache: boolean;
  readonly row: number;
  readonly column: number;
  readonly rowCount: number;
  readonly columnCount: number;
  readonly subUnitId: string;
  readonly unitId: string;
  readonly refOffsetX: number;
  readonly refOffsetY: number;
  isDirty: boolean;
  addressFunctionNodes: unknown[];
  /** Set for the formulas of rules and features, which belong to no cell. */
  readonly formulaId?: string | null;
  readonly featureId?: string | null;
  pushRangeList(ranges: unknown): void;
  toRTreeItem(): unknown;
}

/** The private members of the engine's dependency generator that are used here. */
interface Generator {
  readonly _dependencyManagerService: {
    reset(): void;
    openKdTree(): void;
    closeKdTree(): void;
    addDependencyRTreeCache(tree: Tree): void;
    searchDependency(cells: unknown): ReadonlySet<number>;
  };
  readonly _dependencyTreeCache: Map<unknown, Tree>;
  readonly _dependencyRTreeCacheForAddressFunction: { clear(): void };
  readonly _currentConfigService: Pick<
    IFormulaCurrentConfigService,
    "isForceCalculate" | "getFormulaData" | "getUnitData"
  >;
  readonly _otherFormulaManagerService: Pick<IOtherFormulaManagerService, "getOtherFormulaData">;
  _updateRangeFlatten(): void;
  _getUpdateTreeListAndMakeDependency(): Tree[];
  _traverse(changed: Tree[], passed: Set<number>): Iterable<Tree>;
  _getAllDependencyJson(trees: readonly Tree[]): Parameters<IFormulaRuntimeService["setDependencyTreeModelData"]>[0];
  _generateTreeList(formulas: object, others: object, units: object): Promise<Tree[]>;
  _registerFormulas(units: string[], formulas: object, unitData: object, trees: Tree[]): void;
  _registerOtherFormulas(others: object, units: string[], trees: Tree[]): void;
  _registerFeatureFormulas(trees: Tree[]): void;
  _getTreeNode(tree: Tree): unknown;
  _includeTree(tree: Tree, node: unknown): boolean;
  _getAddressFunctionNodeList(node: unknown): unknown[];
  _getRangeListByNode(read: object): Promise<unknown>;
  _calculateListByFunctionRefNode(trees: Tree[]): Promise<void>;
  _calculateAddressFunction(known: unknown, tree: Tree): Promise<void>;
}

interface Lock {
  readonly _executeLock: { acquire(key: string, act: () => void): Promise<void> };
}

interface Starter {
  _calculate(changes: unknown): Promise<void>;
}

/** The engine's controller that collects changes for a moment before it starts a calculation. */
interface Trigger {
  readonly _waitingCommandQueue: readonly ICommandInfo[];
  _generateDirty(commands: readonly ICommandInfo[]): IFormulaDirtyData;
}

/** A change whose results have not been computed yet. */
export type PendingChange = Partial<Pick<IFormulaDatasetConfig, "forceCalculate">> &
  Pick<
    IFormulaDatasetConfig,
    "dirtyRanges" | "dirtyNameMap" | "dirtyDefinedNameMap" | "dirtySuperTableMap" | "dirtyUnitFeatureMap"
  >;

const pendingChanges = new WeakMap<GridRuntime, () => PendingChange[]>();

export function changesToCompute(runtime: GridRuntime): PendingChange[] {
  return pendingChanges.get(runtime)?.() ?? [];
}

class Cancelled extends Error {}

const placeOf = (sheetId: string, row: number, column: number) => `${sheetId} ${row} ${column}`;

const placeOfTree = ({ subUnitId, row, column }: Tree) => placeOf(subUnitId, row, column);

const isOfCell = ({ formulaId, featureId }: Tree) => !formulaId && !featureId;

/** A formula for the cell of a circular one. It gives the cell an error until its own formula has been computed. */
const circularError = ({ unitId, subUnitId, row, column, rowCount, columnCount }: Tree) => ({
  unitId,
  subUnitId,
  row,
  column,
  rowCount,
  columnCount,
  formula: `=${ErrorType.CYCLE}`,
  refOffsetX: 0,
  refOffsetY: 0,
});

function installSlices({ univer }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = univer.__getInjector();
  const service = injector.get(IFormulaDependencyGenerator);
  const generator = service as unknown as Generator;
  const engine = injector.get(IFormulaRuntimeService);
  const calculations = injector.get(FormulaCalculationSessionService);
  let sliceEnd = 0;
  let found = 0;
  /** The cells of circular references, which are read before they are computed. */
  let readEarly: ReadonlySet<string> = new Set();
  let onResult: ReturnType<typeof repeated> | undefined;

  /**
   * The order of computation if some formulas refer to themselves. Such a formula would continue from its last result
   * and give another one with each edit. So its cell starts as an error, which remains if the reference is truly
   * circular. If it isn't, as with `=ROW(A1)` in A1 or in a branch that isn't taken, the formula gets a proper result.
   * For circles of several formulas, this takes further rounds, down the sheet and up again.
   */
  function withCircles(lastFirst: readonly Tree[], circular: readonly Tree[], isLonger: boolean) {
    const cells = isLonger ? lastFirst.filter(isOfCell) : circular;
    readEarly = new Set(cells.map(placeOfTree));
    const down = cells.toSorted((one, other) => one.row - other.row || one.column - other.column);
    const again = isLonger ? [...down, ...down.toReversed(), ...lastFirst] : [];
    return [...lastFirst, ...again, ...circular.map(circularError)];
  }

  async function pauseIfDue(): Promise<void> {
    if (performance.now() < sliceEnd) return;
    await nextTask();
    // If there is no progress for a while, callers that wait for results assume that the calculation has ended.
    const { progress } = calculations.state;
    if (progress) calculations.updateProgress(progress);
    if (engine.isStopExecution()) throw new Cancelled();
    sliceEnd = performance.now() + SLICE_MS;
  }

  return inReverse([
    wrapMethod(engine, "setRuntimeData", (setResult) => (result) => {
      setResult(result);
      const { currentSubUnitId: sheetId, currentRow: row, currentColumn: column } = engine;
      // The engine caches the areas that it has read, and this cell has just changed.
      const place = readEarly.size > 0 ? placeOf(sheetId, row, column) : "";
      if (!readEarly.has(place)) return;
      engine.clearArrayObjectCache();
      onResult?.(place, result);
    }),
    wrapMethod(generator, "_generateTreeList", () => async (formulas, others, units) => {
      const trees: Tree[] = [];
      const known = generator._dependencyManagerService;
      if (generator._currentConfigService.isForceCalculate()) known.reset();
      generator._registerFormulas(Object.keys(formulas), formulas, units, trees);
      generator._registerOtherFormulas(others, Object.keys(others), trees);
      generator._registerFeatureFormulas(trees);
      let findsCells = false;
      for (const [at, tree] of trees.entries()) {
        if (at % FORMULAS_PER_CHECK === 0) await pauseIfDue();
        if (!tree.formula) continue;
        const node = generator._getTreeNode(tree);
        tree.isDirty = generator._includeTree(tree, node) || readsBeyondReferences(tree.formula);
        const finding = generator._getAddressFunctionNodeList(node);
        if (finding.length > 0) tree.addressFunctionNodes = finding;
        findsCells ||= finding.length > 0;
        if (tree.isVirtual) continue;
        engine.setCurrent(tree.row, tree.column, tree.rowCount, tree.columnCount, tree.subUnitId, tree.unitId);
        const { refOffsetX, refOffsetY } = tree;
        tree.pushRangeList(await generator._getRangeListByNode({ node, refOffsetX, refOffsetY }));
      }
      for (const [at, tree] of trees.entries()) {
        if (at % FORMULAS_PER_CHECK === 0) await pauseIfDue();
        if (!tree.isCache) known.addDependencyRTreeCache(tree);
      }
      if (findsCells) await generator._calculateListByFunctionRefNode(trees);
      await pauseIfDue();
      return trees;
    }),
    // A formula that builds its references, as with INDIRECT, may read another such formula, and so on through a long
    // list.
    wrapMethod(generator, "_calculateAddressFunction", (find) => async (known, tree) => {
      if (++found % FORMULAS_PER_CHECK === 0) await pauseIfDue();
      return find(known, tree);
    }),
    wrapMethod(service, "generate", () => async (isModel) => {
      sliceEnd = performance.now() + SLICE_MS;
      [readEarly, onResult] = [new Set(), undefined];
      const {
        _currentConfigService: config,
        _otherFormulaManagerService: others,
        _dependencyManagerService: known,
      } = generator;
      function forget(): void {
        generator._dependencyTreeCache.clear();
        generator._dependencyRTreeCacheForAddressFunction.clear();
        known.closeKdTree();
        engine.clearArrayObjectCache();
      }
      try {
        generator._updateRangeFlatten();
        await generator._generateTreeList(config.getFormulaData(), others.getOtherFormulaData(), config.getUnitData());
        known.openKdTree();
        const inOrder: Tree[] = [];
        for (const tree of generator._traverse(generator._getUpdateTreeListAndMakeDependency(), new Set())) {
          if (inOrder.push(tree) % FORMULAS_PER_CHECK === 0) await pauseIfDue();
        }
        const places = new Map(inOrder.map(({ treeId }, at) => [treeId, at]));
        const circular: Tree[] = [];
        const circle = { first: inOrder.length, last: 0 };
        let isLonger = false;
        for (const [at, tree] of inOrder.entries()) {
          if (at % FORMULAS_PER_CHECK === 0) await pauseIfDue();
          if (!isOfCell(tree)) continue;
          // The list is computed from its end, so formulas that come later in it are computed earlier.
          const early = [...known.searchDependency(tree.toRTreeItem())].filter((id) => (places.get(id) ?? -1) >= at);
          if (early.length === 0) continue;
          circular.push(tree);
          circle.first = Math.min(circle.first, at);
          for (const id of early) circle.last = Math.max(circle.last, places.get(id) ?? at);
          isLonger ||= early.some((id) => id !== tree.treeId);
        }
        const all = [...generator._dependencyTreeCache.values()];
        if (isModel) engine.setDependencyTreeModelData(generator._getAllDependencyJson(all));
        forget();
        const iteration = lazyWorkbookRef.current?.file.iteration;
        if (circular.length > 0 && iteration) {
          const round = inOrder.slice(circle.first, circle.last + 1);
          readEarly = new Set(round.filter(isOfCell).map(placeOfTree));
          onResult = repeated(inOrder, circle, iteration);
        }
        const hasOrder = circular.length === 0 || iteration !== undefined;
        return (hasOrder ? inOrder : withCircles(inOrder, circular, isLonger)) as unknown as IFormulaDependencyTree[];
      } catch (error) {
        if (!(error instanceof Cancelled)) throw error;
        forget();
        // The engine needs at least one formula. It notices that it was stopped before it computes this one.
        const any = new FormulaDependencyTree(0);
        any.formula = "=0";
        return [any];
      }
    }),
  ]);
}

const isEmpty = (record: object | undefined) => !record || Object.keys(record).length === 0;

type Rules = IFormulaDatasetConfig["dirtyUnitOtherFormulaMap"];

/** Joins two records of rules whose formulas have to be computed, by workbook and sheet. */
function joinedRules(before: Rules = {}, next: Rules = {}): Rules {
  const all: Rules = { ...before };
  for (const [unitId, sheets] of Object.entries(next)) {
    const ofUnit: NonNullable<Rules[string]> = { ...all[unitId] };
    for (const [sheetId, rules] of Object.entries(sheets ?? {})) ofUnit[sheetId] = { ...ofUnit[sheetId], ...rules };
    all[unitId] = ofUnit;
  }
  return all;
}

/** How long an edit may take to start the next calculation, before an unfinished one is resumed without it. */
const NEXT_CALCULATION_MS = 300;

function installQueue(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = runtime.univer.__getInjector();
  const calculation = injector.get(ICalculateFormulaService);
  const lock = calculation as unknown as Lock;
  const engine = injector.get(IFormulaRuntimeService);
  const formulas = injector.get(FormulaDataModel);
  const commands = injector.get(ICommandService);
  const watched = injector.get(IActiveDirtyManagerService);
  const units = injector.get(IUniverInstanceService);
  let running: IFormulaDatasetConfig | undefined;
  let waiting: IFormulaDatasetConfig | undefined;
  let unfinished: IFormulaDatasetConfig | undefined;
  let isBusy = false;
  let isMoved = false;
  /** Whether cells have moved since `waiting` was requested, so that its ranges name their old places. */
  let isBehind = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isOver = false;

  /** The whole sheets of these ranges, for cells that have moved elsewhere on their sheet since. */
  function wholeSheets(ranges: readonly IUnitRange[]): IUnitRange[] {
    const sheets = new Map(ranges.map(({ unitId, sheetId }) => [`${unitId} ${sheetId}`, { unitId, sheetId }]));
    return [...sheets.values()].flatMap(({ unitId, sheetId }) => {
      const sheet = units.getUnit<Workbook>(unitId)?.getSheetBySheetId(sheetId);
      if (!sheet) return [];
      const [endRow, endColumn] = [sheet.getRowCount() - 1, sheet.getColumnCount() - 1];
      return { unitId, sheetId, range: { startRow: 0, startColumn: 0, endRow, endColumn } };
    });
  }

  const afterMoves = (ranges: IUnitRange[]) => (isMoved && !onlySorted(ranges) ? wholeSheets(ranges) : ranges);

  function joined(before: IFormulaDatasetConfig, next: IFormulaDatasetConfig): IFormulaDatasetConfig {
    const hasMore = [
      before.dirtyNameMap,
      before.dirtyDefinedNameMap,
      before.dirtySuperTableMap,
      before.dirtyUnitFeatureMap,
    ].some((changes) => !isEmpty(changes));
    return {
      ...next,
      forceCalculate: next.forceCalculate || before.forceCalculate || hasMore,
      dirtyRanges: [...new Set([...afterMoves(before.dirtyRanges), ...next.dirtyRanges])],
      dirtyUnitOtherFormulaMap: joinedRules(before.dirtyUnitOtherFormulaMap, next.dirtyUnitOtherFormulaMap),
    };
  }

  const movesCells = ({ id, params }: Readonly<ICommandInfo>) =>
    id !== SetRangeValuesMutation.id || sortedAreaOf(params ?? {}) !== undefined;

  const listener = commands.onCommandExecuted((command, options) => {
    if (command.type !== CommandType.MUTATION || options?.onlyLocal || !watched.get(command.id)) return;
    if (movesCells(command)) [isMoved, isBehind] = [true, true];
    if (running) calculation.stopFormulaExecution();
  });

  const trigger = () => injector.get(TriggerCalculationController) as unknown as Trigger;

  /** Resumes a cancelled calculation, unless the edit that cancelled it is about to start one that includes it. */
  function resumeUnfinished(): void {
    const left = unfinished;
    if (!left || isOver) return;
    timer = setTimeout(() => {
      if (trigger()._waitingCommandQueue.length > 0) resumeUnfinished();
      else void calculation.execute(left);
    }, NEXT_CALCULATION_MS);
  }

  /** A calculation may still be running when its grid goes. */
  function end(): void {
    isOver = true;
    clearTimeout(timer);
  }
  runtime.univer.onDispose(end);

  pendingChanges.set(runtime, () => {
    const changes = trigger()._waitingCommandQueue;
    const { forceCalculation, ...dirty } = trigger()._generateDirty(changes);
    const last = changes.length > 0 ? { ...dirty, forceCalculate: forceCalculation } : undefined;
    return [running, waiting, unfinished, last].flatMap((one) =>
      one ? { ...one, dirtyRanges: afterMoves(one.dirtyRanges) } : [],
    );
  });

  /**
   * Removes spilled results whose formula no longer exists. They remain if a formula is undone while its results
   * arrive, and would block other formulas from spilling there.
   */
  function forgetLeftResults(data: IFormulaData): void {
    for (const [unitId, sheets] of Object.entries(formulas.getArrayFormulaRange()))
      for (const [subUnitId, filled] of Object.entries(sheets ?? {})) {
        const withOuterResults: FormulaPlace[] = [];
        new ObjectMatrix(filled ?? {}).forValue((row, column) => {
          if (!data[unitId]?.[subUnitId]?.[row]?.[column]) withOuterResults.push({ row, column });
        });
        if (withOuterResults.length > 0) forgetOuterResults(injector, { unitId, subUnitId, withOuterResults });
      }
  }

  return inReverse([
    () => pendingChanges.delete(runtime),
    // The controller reads all formulas for `execute`, which reads them itself once it runs.
    wrapMethod(injector.get(CalculateController) as unknown as Starter, "_calculate", (calculate) => (changes) => {
      const restore = wrapMethod(formulas, "getFormulaData", () => () => {
        restore();
        return {};
      });
      return calculate(changes);
    }),
    wrapMethod(calculation, "execute", (execute) => async (config) => {
      clearTimeout(timer);
      waiting = waiting ? joined(waiting, config) : config;
      isBehind = trigger()._waitingCommandQueue.some(movesCells);
      if (isBusy) return;
      isBusy = true;
      try {
        while (waiting) {
          // Each step of a long operation would cancel the calculation again.
          if (isAtLongWork()) await afterLongWork();
          const workbook = lazyWorkbookRef.current;
          await readFormulaTexts(formulasToCompute(runtime), workbook ? nameResolverOf(runtime, workbook) : undefined);
          const next = isBehind ? { ...waiting, dirtyRanges: wholeSheets(waiting.dirtyRanges) } : waiting;
          running = unfinished ? joined(unfinished, next) : next;
          [unfinished, waiting, isMoved] = [undefined, undefined, false];
          let isStopped = false;
          const ended = calculation.executionCompleteListener$.subscribe(({ functionsExecutedState }) => {
            isStopped ||= functionsExecutedState === FormulaExecutedStateType.STOP_EXECUTION;
          });
          // The formulas may have changed since the calculation was requested.
          const formulaData = formulasToCompute(runtime);
          forgetLeftResults(formulaData);
          await execute({ ...running, formulaData });
          await lock._executeLock.acquire("FORMULA_EXECUTION_LOCK", () => {});
          ended.unsubscribe();
          if (isStopped) unfinished = running;
          running = undefined;
        }
      } finally {
        running = undefined;
        isBusy = false;
      }
      resumeUnfinished();
    }),
    // The service's own method takes a cancelled calculation for a finished one.
    wrapMethod(
      injector.get(FormulaCalculationSessionService),
      "waitForLatestApplied",
      (wait) =>
        async (maxMs = Number.POSITIVE_INFINITY, beginsWithinMs) => {
          const deadline = performance.now() + maxMs;
          // The next calculation may be requested only after the page has been drawn.
          do {
            const left = deadline - performance.now();
            await wait(Number.isFinite(left) ? Math.max(0, left) : undefined, beginsWithinMs);
          } while (running || waiting || unfinished || trigger()._waitingCommandQueue.length > 0);
        },
    ),
    // An asynchronous formula may end after the calculation was cancelled.
    wrapMethod(engine, "markedAsSuccessfullyExecuted", (succeed) => () => {
      if (engine.isStopExecution()) engine.markedAsStopFunctionsExecuted();
      else succeed();
    }),
    () => listener.dispose(),
    end,
  ]);
}

export function installCalculationSlices(runtime: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  return inReverse([installSlices(runtime, lazyWorkbookRef), installQueue(runtime, lazyWorkbookRef)]);
}
