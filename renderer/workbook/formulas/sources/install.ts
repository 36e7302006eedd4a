/**
 * Computes formulas while the grid has only a part of the workbook. If a calculation needs other cells, it gives no
 * results. The missing values are read from the file, and the calculation runs again.
 */
import {
  BaseReferenceObject,
  FormulaDataModel,
  ICalculateFormulaService,
  type IFormulaDatasetConfig,
  IFormulaRuntimeService,
} from "@univerjs/engine-formula";
import { pause, sumOf } from "../../../../shared/index.ts";
import { type CellArea, cellCountOf, MAX_RANGE_CELLS } from "../../../../shared/workbook/index.ts";
import { type Disposer, type GridRuntime, wrapMethod } from "../../grid/index.ts";
import { readScreen } from "../../reading/index.ts";
import { type LazyWorkbook, type Ref, unitIdOf } from "../../view/index.ts";
import { ColumnSpans } from "./column-spans.ts";
import { FileValues } from "./file-values.ts";
import { SheetSources } from "./sheet-sources.ts";

/** The most cells that are read for formulas, since the page has to keep them all in memory. */
const MAX_CELLS_READ = 4_000_000;
/** How long to wait for the host, which may still be indexing the file. */
const INDEX_WAIT = { pauseMs: 400, attempts: 40 } as const;

export function installFileSources({ univer }: GridRuntime, lazyWorkbookRef: Ref<LazyWorkbook>): Disposer {
  const injector = univer.__getInjector();
  const calculation = injector.get(ICalculateFormulaService);
  const results = injector.get(IFormulaRuntimeService);
  const missing = new ColumnSpans();
  let values = new FileValues();
  let valuesOf = "";
  /** Calculations that are still without results. */
  let unfinished: IFormulaDatasetConfig[] = [];
  let latest: IFormulaDatasetConfig | undefined;
  let isReading = false;

  const partlyLoaded = () => {
    const workbook = lazyWorkbookRef.current;
    return workbook && !workbook.flags.preloadComplete && !workbook.disposed ? workbook : undefined;
  };

  async function readMissing(workbook: LazyWorkbook): Promise<void> {
    const areas = missing.areas();
    missing.clear();
    if (sumOf(areas.map(({ area }) => cellCountOf(area))) > MAX_CELLS_READ) {
      unfinished = [];
      return;
    }
    for (const { sheetId, area } of areas) {
      const height = Math.max(1, Math.floor(MAX_RANGE_CELLS / (area.endColumn - area.startColumn + 1)));
      for (let startRow = area.startRow; startRow <= area.endRow; startRow += height) {
        const part = { ...area, startRow, endRow: Math.min(area.endRow, startRow + height - 1) };
        const cells = await readIndexed(workbook, sheetId, part);
        if (!cells) throw new Error("The sources of a formula could not be read.");
        values.put(sheetId, part, cells);
      }
    }
  }

  async function finish(workbook: LazyWorkbook): Promise<void> {
    if (isReading) return;
    isReading = true;
    try {
      await readMissing(workbook);
    } catch (error) {
      unfinished = [];
      console.warn("[xlsx] formula sources failed", error);
    } finally {
      isReading = false;
    }
    const again = unfinished;
    unfinished = [];
    if (lazyWorkbookRef.current !== workbook) return;
    // The updates are joined to one calculation. It may find further missing cells, so this may be repeated.
    for (const one of again) void calculation.execute(one);
  }

  const completed = calculation.executionCompleteListener$.subscribe(() => {
    const workbook = partlyLoaded();
    // The whole workbook was loaded meanwhile. Edited cells and rules are computed again in this case, so nothing is
    // missing.
    if (!workbook) missing.clear();
    if (missing.isEmpty || !workbook || !latest) return;
    unfinished.push(latest);
    void finish(workbook);
  });

  const disposers = [
    wrapMethod(calculation, "execute", (execute) => (config) => {
      latest = config;
      return execute(config);
    }),
    wrapMethod(injector.get(FormulaDataModel), "getCalculateData", (getData) => () => {
      const data = getData();
      const workbook = partlyLoaded();
      const sheets = workbook && data.allUnitData[unitIdOf(workbook.file)];
      if (!workbook || !sheets) return data;
      const key = JSON.stringify([
        workbook.file.sessionId,
        workbook.generation,
        ...[...workbook.editJournal.structuralOps].map(([id, ops]) => [id, ops.length]),
      ]);
      if (key !== valuesOf) [values, valuesOf] = [new FileValues(), key];
      for (const { id } of workbook.file.sheets) {
        const sheet = sheets[id];
        if (sheet) sheet.cellData = new SheetSources(sheet.cellData, id, { workbook, values, missing });
      }
      return data;
    }),
    wrapMethod(results, "setRuntimeData", (setResult) => (result) => {
      const isPartly = partlyLoaded() !== undefined;
      // If the result is a reference, its cells haven't been read yet.
      if (isPartly && result instanceof BaseReferenceObject) result.iterator(() => undefined);
      if (!isPartly || missing.isEmpty) setResult(result);
    }),
    // A rule gets no result as long as cells are missing. It would otherwise reject values that its list offers a
    // moment later.
    wrapMethod(results, "setRuntimeOtherData", (setResult) => (formulaId, x, y, result) => {
      const isPartly = partlyLoaded() !== undefined;
      if (isPartly && result.isReferenceObject()) (result as BaseReferenceObject).iterator(() => undefined);
      if (!isPartly || missing.isEmpty) setResult(formulaId, x, y, result);
    }),
  ];
  return () => {
    completed.unsubscribe();
    for (const dispose of disposers.reverse()) dispose();
  };
}

/** Reads values from the file. Undefined if the workbook was closed, or if the host didn't finish indexing in time. */
async function readIndexed(workbook: LazyWorkbook, sheetId: string, area: CellArea) {
  for (let attempt = 0; attempt < INDEX_WAIT.attempts; attempt++) {
    const read = await readScreen(workbook, sheetId, area);
    if (!read) return undefined;
    if (read.raw.indexingComplete || (read.indexedThroughScreen ?? -1) >= area.endRow) return read.screen.cells;
    await pause(INDEX_WAIT.pauseMs);
  }
  return undefined;
}
