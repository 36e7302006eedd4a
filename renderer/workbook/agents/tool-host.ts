/** The one interface through which agents, and the view's own assistant, read and change the shown workbook. */

import type { CellArea, PowerQuery, WorkbookOperation } from "../../../shared/workbook/index.ts";
import type { CreatedObject } from "../plans/index.ts";
import type { CellRecord } from "../reading/index.ts";
import type { FormatRecord } from "./reading/format-record.ts";
import type { ValueStatistics } from "./reading/statistics.ts";

export interface SheetEntry {
  readonly id: string;
  readonly name: string;
  /** What the sheet is called in the workbook's file; absent for sheets that the file doesn't have yet. */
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
  /** The queries that have filled tables from elsewhere. They can't be run here. */
  readonly powerQueries?: readonly PowerQuery[];
}

/** What a sheet has besides its cells. Kinds of which it has none are left out. */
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
  /** Sheets that could not be looked through to their end. */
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
  /** The id of an earlier write that is made again after a crash. */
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
      /** Operations before the refused one stay done. */
      readonly partiallyApplied?: true;
    };

/** An absent sheet id means the active sheet. */
export interface XlsxToolHost {
  getActiveSheetInfo(): WorkbookInfo | undefined;
  aggregateRange(range: string, sheetId?: string, topValues?: number): Promise<ValueStatistics>;
  /** Loads the cells into the grid. Gives false when that isn't possible. */
  ensureRangeLoaded(area: CellArea, sheetId?: string): Promise<boolean>;
  readCells(addresses: readonly string[], sheetId?: string): Promise<ReadonlyMap<string, CellRecord>>;
  /** Only cells with a format of their own. */
  readFormats(addresses: readonly string[], sheetId?: string): Promise<ReadonlyMap<string, FormatRecord>>;
  readSheetFeatures(sheetId?: string): Promise<SheetFeatures>;
  findCells(query: FindQuery): Promise<FindResult>;
  selectRange(sheetId: string | undefined, area: CellArea): Promise<SelectionResult>;
  tracePrecedents(sheetId: string | undefined, address: string): Promise<PrecedentsResult>;
  traceDependents(sheetId: string | undefined, address: string): Promise<DependentsResult>;
  proposeOperations(input: ProposedOperations): Promise<PlanOutcome>;
}
