/** Every change made to the opened workbook since it was opened or last saved. A save is written from it. */
import type {
  CellScalar,
  RichRun,
  SheetTable,
  VisualObject,
  WorkbookChartEdit,
  WorkbookPageSetupState,
  WorkbookPivotAdd,
  WorkbookSavePayload,
  WorkbookStructuralOp,
  WorkbookStyleEdit,
  WorkbookTableAdd,
  WorkbookVisualEdit,
} from "../../../shared/workbook/index.ts";
import type { CellEdits } from "./cell-edits.ts";

/** The grid's id of a sheet, which the file's sheet has too. */
export type SheetId = string;

/** Row, colon, column, both from zero. */
export type CellKey = string;

export function cellKeyOf(row: number, column: number): CellKey {
  return `${row}:${column}`;
}

export interface JournalCell {
  readonly row: number;
  readonly column: number;
  /** False for a change of format alone: the content stays as it is stored. */
  readonly hasValue: boolean;
  /** Null for an emptied cell, and for one with a formula. */
  readonly value: CellScalar;
  /** Begins with "=". */
  readonly formula?: string;
  /** Only what changed. */
  readonly style?: WorkbookStyleEdit;
  readonly rich?: readonly RichRun[];
  /** The cell loses its format before `style` applies. */
  readonly styleReset?: true;
}

type WithoutSheet<Op> = Op extends unknown ? Omit<Op, "sheetId"> : never;
export type StructuralOp = WithoutSheet<WorkbookStructuralOp>;

export type ChartEdit = Omit<WorkbookChartEdit, "chartPath">;

export interface VisualEdit extends WorkbookVisualEdit {
  readonly sheetId: SheetId;
}

/** Described as the file's own ones are, so that both are drawn alike. */
export type AddedVisual = VisualObject;

export interface AddedTable extends Omit<WorkbookTableAdd, "isMoved"> {
  /** For one that has moved with its cells: as the file has it, in the list of that sheet's tables. */
  readonly inFile?: { readonly sheetId: SheetId; readonly at: number; readonly table: SheetTable };
}
type TableRemoval = WorkbookSavePayload["tableRemovals"][number];
export type TableGrowth = WorkbookSavePayload["tableGrowths"][number];

type SparklineAddition = WorkbookSavePayload["sparklineAdditions"][number];
export interface SparklineChange extends SparklineAddition {
  readonly id: string;
  /** The group that it replaces. */
  readonly groupId?: string;
}

export interface AddedSheet {
  readonly name: string;
  readonly sourceSheetId?: SheetId;
  /** A copy's own, as they are where the file has its source's. */
  readonly tables?: SheetTable[];
  /** By the names in the file of its source's tables, those of its own. */
  readonly tableNames?: ReadonlyMap<string, string>;
  /** A copy's own, which the file's has from its source. */
  readonly visuals?: readonly VisualObject[];
  /** By the paths in the file of its source's drawings and charts, those of its own. */
  readonly partNames?: ReadonlyMap<string, string>;
  /** What the host called it before a save took it out of the file. */
  readonly formerId?: string;
}

export type PageSetup = Omit<WorkbookPageSetupState, "sheetId">;

type ThemeState = NonNullable<WorkbookSavePayload["themeState"]>;
export type PivotRefreshUpdate = WorkbookSavePayload["pivotRefreshUpdates"][number];

export interface EditJournal {
  readonly cells: Map<SheetId, CellEdits>;
  /** In the order in which they happened, each in the coordinates that those before it left. No list is changed in place. */
  readonly structuralOps: Map<SheetId, readonly StructuralOp[]>;
  /** By the path of the chart's part. */
  readonly chartEdits: Map<string, ChartEdit>;
  readonly visualAdds: AddedVisual[];
  /** What was copied last. No save writes it, but it follows its cells until it is pasted. */
  readonly clipboard: { visual: AddedVisual | undefined };
  /** By the visual's id. */
  readonly visualEdits: Map<string, VisualEdit>;
  readonly tableAdds: AddedTable[];
  /** Of the file's tables, which the view knows no more. */
  readonly tableRemovals: TableRemoval[];
  /** Of the file's tables, which the view knows in their new size. By sheet and name. */
  readonly tableGrowths: Map<string, TableGrowth>;
  readonly pivotAdds: WorkbookPivotAdd[];
  readonly sparklineAdds: SparklineChange[];
  readonly sheets: {
    readonly added: Map<SheetId, AddedSheet>;
    /** In the order in which they went, each with the sheet that it stood behind. */
    readonly removed: Map<SheetId, SheetId | undefined>;
    readonly renamed: Map<SheetId, string>;
    readonly hidden: Map<SheetId, boolean>;
    /** Null takes the tab's colour away. */
    readonly tabColors: Map<SheetId, string | null>;
    orderDirty: boolean;
  };
  readonly filterDirty: Set<SheetId>;
  readonly cfDirty: Set<SheetId>;
  readonly dvDirty: Set<SheetId>;
  readonly sheetProtection: Map<SheetId, { readonly protected: boolean }>;
  readonly workbookProtection: { desired: { readonly lockStructure: boolean } | null };
  readonly protectedRangesDirty: Set<SheetId>;
  readonly theme: { colors?: NonNullable<ThemeState["colors"]>; fonts?: NonNullable<ThemeState["fonts"]> };
  readonly definedNames: {
    dirty: boolean;
    /** Of single sheets' names, those whose cells were moved alone: what they stand for now. By sheet and name. */
    readonly moved: Map<string, string>;
  };
  /** Null for a link that was taken away. */
  readonly hyperlinks: Map<SheetId, Map<CellKey, string | null>>;
  readonly pageSetup: Map<SheetId, PageSetup>;
  readonly noteDirty: Set<SheetId>;
  readonly pivotCacheRefresh: Set<string>;
  /** By the path of the pivot's part. */
  readonly pivotRefreshUpdates: Map<string, PivotRefreshUpdate>;
}

export function createEditJournal(): EditJournal {
  return {
    cells: new Map(),
    structuralOps: new Map(),
    chartEdits: new Map(),
    visualAdds: [],
    clipboard: { visual: undefined },
    visualEdits: new Map(),
    tableAdds: [],
    tableRemovals: [],
    tableGrowths: new Map(),
    pivotAdds: [],
    sparklineAdds: [],
    sheets: {
      added: new Map(),
      removed: new Map(),
      renamed: new Map(),
      hidden: new Map(),
      tabColors: new Map(),
      orderDirty: false,
    },
    filterDirty: new Set(),
    cfDirty: new Set(),
    dvDirty: new Set(),
    sheetProtection: new Map(),
    workbookProtection: { desired: null },
    protectedRangesDirty: new Set(),
    theme: {},
    definedNames: { dirty: false, moved: new Map() },
    hyperlinks: new Map(),
    pageSetup: new Map(),
    noteDirty: new Set(),
    pivotCacheRefresh: new Set(),
    pivotRefreshUpdates: new Map(),
  };
}
