/** The interface for reading and changing the visible workbook. Agents and the view's own assistant use it. */
import type { CellArea, PowerQuery, WorkbookOperation } from "../../../shared/workbook/index.ts";
import type { CreatedObject } from "../plans/index.ts";
import type { CellRecord } from "../reading/index.ts";
import type { FormatRecord } from "./reading/format-record.ts";
import type { ValueStatistics } from "./reading/statistics.ts";

export interface SheetEntry {
  readonly id: string;
  readonly name: string;
  /** The name of the sheet in the file. Undefined if it hasn't been saved yet. */
  readonly fileName?: string;
}

export interface SheetList {
  /** The sheets in tab order. */
  readonly sheets: readonly SheetEntry[];
  readonly activeId: string;
}

export interface WorkbookInfo {
  readonly workbook: string;
  readonly activeSheetId: string;
  readonly selection?: string;
  readonly sheets: readonly {
    readonly id: string;
    readonly name: string;
    readonly rows: number;
    readonly columns: number;
    readonly hidden?: true;
  }[];
  readonly definedNames: readonly { readonly name: string; readonly ref: string }[];
  readonly definedNamesLeftOut?: number;
  /** The queries from which tables were imported. They can't be run here. */
  readonly powerQueries?: readonly PowerQuery[];
}

/** The features of a sheet, such as filters, rules and objects. Empty lists are left out. */
export interface SheetFeatures {
  readonly sheetId: string;
  readonly name: string;
  readonly [kind: string]: unknown;
}

export interface FindQuery {
  readonly query: string;
  readonly regex: boolean;
  readonly lookIn: "values" | "formulas" | "both";
  readonly sheetId?: string;
  readonly errorsOnly: boolean;
  readonly maxResults: number;
}

export interface FoundCell extends CellRecord {
  readonly sheetName: string;
  readonly address: string;
}

interface Search {
  readonly truncated: boolean;
  /** The sheets that were only partly searched. */
  readonly incompleteSheets: readonly string[];
  readonly error?: string;
}

export interface FindResult extends Search {
  readonly matches: readonly FoundCell[];
}

export interface DependentsResult extends Search {
  readonly dependents: readonly FoundCell[];
}

export interface Precedent {
  readonly sheetName: string;
  readonly range: string;
  /** The cell's record, when a single cell is selected. */
  readonly cell?: CellRecord;
}

export interface PrecedentsResult {
  readonly formula?: string;
  readonly precedents: readonly Precedent[];
  readonly error?: string;
}

export type SelectionResult =
  { readonly ok: true; readonly sheetName: string } | { readonly ok: false; readonly error: string };

export interface ProposedOperations {
  readonly operations: readonly WorkbookOperation[];
  readonly summary: string;
  /** The host's permission to write. It changes with every start of the view's agent runtime. */
  readonly capability?: string;
  /** The id of an earlier write that is repeated after a crash. */
  readonly operationId?: string;
  /** The revision of the workbook for which the plan was made. */
  readonly expectedRevision?: number;
}

export type PlanOutcome =
  | {
      readonly ok: true;
      readonly revision: number;
      readonly changes: string;
      /** The objects that the plan has created, with the ids by which later plans name them. */
      readonly created: readonly CreatedObject[];
      readonly warnings: readonly string[];
    }
  | {
      readonly ok: false;
      readonly revision: number;
      readonly code: string;
      readonly message: string;
      /** The operations before the refused one were carried out. */
      readonly partiallyApplied?: true;
    };

/** By default, a request refers to the active sheet. */
export interface XlsxToolHost {
  getActiveSheetInfo(): WorkbookInfo | undefined;
  aggregateRange(range: string, sheetId?: string, topValues?: number): Promise<ValueStatistics>;
  /** Loads cells into the grid. Returns false if that isn't possible. */
  ensureRangeLoaded(area: CellArea, sheetId?: string): Promise<boolean>;
  readCells(addresses: readonly string[], sheetId?: string): Promise<ReadonlyMap<string, CellRecord>>;
  /** Cells with the default format are left out. */
  readFormats(addresses: readonly string[], sheetId?: string): Promise<ReadonlyMap<string, FormatRecord>>;
  readSheetFeatures(sheetId?: string): Promise<SheetFeatures>;
  findCells(query: FindQuery): Promise<FindResult>;
  selectRange(sheetId: string | undefined, area: CellArea): Promise<SelectionResult>;
  tracePrecedents(sheetId: string | undefined, address: string): Promise<PrecedentsResult>;
  traceDependents(sheetId: string | undefined, address: string): Promise<DependentsResult>;
  proposeOperations(input: ProposedOperations): Promise<PlanOutcome>;
}
