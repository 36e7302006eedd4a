/** What the view knows about the opened file. The file itself stays with the host, and is read in windows of cells. */
import type {
  CellArea,
  CellScalar,
  WorkbookFile,
  WorkbookPivotDefinition,
  WorkbookRangeResult,
  WorkbookRowRecord,
} from "../../../shared/workbook/index.ts";
import { createLeaseRecord, type LeaseRecord } from "../grid/index.ts";
import { type CellKey, createEditJournal, type EarlierArea, type EditJournal, type SheetId } from "../journal/index.ts";
import type { FormulaIndex } from "./formula-index.ts";

/** A result that the host has computed after an edit. */
export interface ComputedCell {
  readonly formula?: string;
  readonly value?: CellScalar;
}

interface FilterOrigin {
  readonly origin: "worksheet" | "table";
  /** The range in the file's coordinates. */
  readonly range: CellArea;
}

/** A table or a total that was extended because an agent wrote cells next to it. The agent is told about it. */
type GrownWithPlan = { readonly table: string } | EarlierArea;

export interface PageBreaks {
  readonly rowBreaks: readonly number[];
  readonly colBreaks: readonly number[];
}

export type SheetProtection = NonNullable<WorkbookRangeResult["sheetProtection"]>;
export type ProtectedRange = WorkbookRangeResult["protectedRanges"][number];

/**
 * The opened workbook. "File" coordinates are those in the file. "Current" ones include rows and columns that were
 * inserted and removed since.
 */
export interface LazyWorkbook {
  file: WorkbookFile;
  /** Together with the file's session and digest, this identifies the state for which a formula index is valid. */
  generation: number;
  /** Whether the workbook was replaced or closed. Answers that arrive later are ignored. */
  disposed: boolean;
  /** Whether the grid has all formulas and computes them. Otherwise, results come from the file or the host. */
  formulaMode: boolean;
  readonly flags: {
    /** Whether all sheets are loaded completely. */
    preloadComplete: boolean;
    /** Whether loading the sheets has failed. The rest of them will never come then. */
    preloadFailed: boolean;
    /** Whether an agent's plan is being applied. Only pivot tables and array formulas are protected from it. */
    appliesPlan: boolean;
    /** Whether a command is running that may write into pivot tables, which can't be edited directly. */
    runsCommand: boolean;
    /** The reason why a change of the latest plan or command was refused. */
    refusal: { readonly forPeople: string; readonly forAgents: string } | undefined;
    /** Whether the file was saved without the results of some formulas. */
    lacksResults: boolean;
  };
  /** The tables and totals that the latest plan has extended. */
  readonly grownWithPlan: GrownWithPlan[];
  /**
   * The areas in which the latest plan has added records, including those that were inserted above the totals of
   * tables.
   */
  readonly addedWithPlan: EarlierArea[];
  readonly editJournal: EditJournal;
  readonly lease: LeaseRecord;
  /** The loaded area of each sheet, in current coordinates. */
  readonly loadedRanges: Map<SheetId, CellArea>;
  readonly formulaIndexes: Map<SheetId, FormulaIndex>;
  /** The formulas of the file, in file coordinates. */
  readonly formulaText: Map<SheetId, Map<CellKey, string>>;
  readonly cachedFormulaValues: Map<SheetId, Map<CellKey, CellScalar>>;
  /**
   * The cells whose formulas came with the file and weren't rewritten since, in file coordinates. Unlike typed
   * formulas, these give a single value, unless the file marks them as array formulas.
   */
  readonly formulasOfFile: Map<SheetId, Map<CellKey, string>>;
  readonly recalc: {
    timer?: ReturnType<typeof setTimeout>;
    failures: number;
    /** Whether people were told that some results are outdated. */
    hasWarned?: true;
    /** The results that the host has computed after edits, at their places in the file. */
    readonly overlay: Map<SheetId, Map<CellKey, ComputedCell>>;
    /**
     * The edits that are saved by now, at their places in the file. In a large file, formulas that weren't visible
     * since still have their old results, and have to be computed with these edits.
     */
    readonly savedInputs: Map<SheetId, Map<CellKey, string>>;
  };
  readonly closure: { status: "available" | "unavailable" };
  /** Keys of the ranges that were last read for frozen columns and rows. */
  readonly frozenStripKeys: Map<string, string>;
  readonly rowRecords: Map<SheetId, Map<number, WorkbookRowRecord>>;
  readonly appliedRowKeys: Map<SheetId, Set<string>>;
  readonly appliedMerges: Map<SheetId, Set<string>>;
  readonly appliedFilterSheets: Set<SheetId>;
  readonly appliedDvSheets: Set<SheetId>;
  readonly appliedCfSheets: Set<SheetId>;
  readonly filterOrigins: Map<SheetId, FilterOrigin>;
  /** The defined names that the grid doesn't accept. */
  readonly uninstalledDefinedNames: Set<string>;
  readonly sheetProtections: Map<SheetId, SheetProtection>;
  readonly sheetPageBreaks: Map<SheetId, PageBreaks>;
  readonly sheetProtectedRanges: Map<SheetId, readonly ProtectedRange[]>;
  /** The targets of the file's links, in current coordinates. */
  readonly hyperlinkTargets: Map<SheetId, Map<CellKey, string>>;
  /** The definitions of pivot tables, by the path of their part. */
  readonly pivotDefinitions: Map<string, WorkbookPivotDefinition>;
  /** The id of the previous workbook in the grid, while opening this one ends the editing there. */
  relayUnitId?: string;
}

export function createLazyWorkbook(file: WorkbookFile, formulaMode: boolean): LazyWorkbook {
  return {
    file,
    generation: 0,
    disposed: false,
    formulaMode,
    flags: {
      preloadComplete: false,
      preloadFailed: false,
      appliesPlan: false,
      runsCommand: false,
      refusal: undefined,
      lacksResults: false,
    },
    grownWithPlan: [],
    addedWithPlan: [],
    editJournal: createEditJournal(),
    lease: createLeaseRecord(),
    loadedRanges: new Map(),
    formulaIndexes: new Map(),
    formulaText: new Map(),
    cachedFormulaValues: new Map(),
    formulasOfFile: new Map(),
    recalc: { failures: 0, overlay: new Map(), savedInputs: new Map() },
    closure: { status: formulaMode ? "available" : "unavailable" },
    frozenStripKeys: new Map(),
    rowRecords: new Map(),
    appliedRowKeys: new Map(),
    appliedMerges: new Map(),
    appliedFilterSheets: new Set(),
    appliedDvSheets: new Set(),
    appliedCfSheets: new Set(),
    filterOrigins: new Map(),
    uninstalledDefinedNames: new Set(),
    sheetProtections: new Map(),
    sheetPageBreaks: new Map(),
    sheetProtectedRanges: new Map(),
    hyperlinkTargets: new Map(),
    pivotDefinitions: new Map(),
  };
}

const keptUnits = new WeakMap<object, string>();

/**
 * The id of a file's workbook in the grid. It is different each time a file is opened, since the grid keeps data by id
 * after a workbook is closed.
 */
export function unitIdOf(file: Pick<WorkbookFile, "sessionId">): string {
  return keptUnits.get(file) ?? `file-${file.sessionId}`;
}

/** Keeps the id after a save. */
export function keepUnit(saved: WorkbookFile, before: WorkbookFile): void {
  keptUnits.set(saved, unitIdOf(before));
}
