/** The journal: all changes since the workbook was opened or last saved. A save is made from it. */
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

/** The id of a sheet, which is the same in the grid and in the file's records. */
export type SheetId = string;

/** The place of a cell, as `cellKey` gives it. */
export type CellKey = number;

export { cellKey, placeOfKey } from "../../../shared/workbook/index.ts";

export interface JournalCell {
  readonly row: number;
  readonly column: number;
  /** Whether the content has changed, and not only the format. */
  readonly hasValue: boolean;
  /** The new value. Null for an emptied cell, and for one with a formula. */
  readonly value: CellScalar;
  /** The formula, beginning with "=". */
  readonly formula?: string;
  /** The changed properties of the format. */
  readonly style?: WorkbookStyleEdit;
  readonly rich?: readonly RichRun[];
  /** Whether the cell's format is reset before `style` is applied. */
  readonly styleReset?: true;
}

type WithoutSheet<Op> = Op extends unknown ? Omit<Op, "sheetId"> : never;
export type StructuralOp = WithoutSheet<WorkbookStructuralOp>;

export type ChartEdit = Omit<WorkbookChartEdit, "chartPath">;

export interface VisualEdit extends WorkbookVisualEdit {
  readonly sheetId: SheetId;
}

/**
 * An added chart, picture or shape. It has the same form as those of the file, so that both are drawn in the same way.
 */
export type AddedVisual = VisualObject;

export interface AddedTable extends Omit<WorkbookTableAdd, "isMoved"> {
  /** For a moved table: its sheet in the file, its index among the tables there, and its original record. */
  readonly inFile?: { readonly sheetId: SheetId; readonly at: number; readonly table: SheetTable };
}
type TableRemoval = WorkbookSavePayload["tableRemovals"][number];
export type TableGrowth = WorkbookSavePayload["tableGrowths"][number];

type SparklineAddition = WorkbookSavePayload["sparklineAdditions"][number];
export interface SparklineChange extends SparklineAddition {
  readonly id: string;
  /** The id of the group that the new one replaces. */
  readonly groupId?: string;
}

export interface AddedSheet {
  readonly name: string;
  readonly sourceSheetId?: SheetId;
  /** The tables of a copied sheet, in the places where the file has those of the source. */
  readonly tables?: SheetTable[];
  /** The names of the copied tables, by those of the originals in the file. */
  readonly tableNames?: ReadonlyMap<string, string>;
  /** The charts, pictures and shapes of a copied sheet. */
  readonly visuals?: readonly VisualObject[];
  /** The paths of the copied drawings, charts and changed pivot tables, by those of the originals in the file. */
  readonly partNames?: ReadonlyMap<string, string>;
  /** The host's id for the sheet before a save removed it from the file. */
  readonly formerId?: string;
}

export type PageSetup = Omit<WorkbookPageSetupState, "sheetId">;

type ThemeState = NonNullable<WorkbookSavePayload["themeState"]>;
export type PivotRefreshUpdate = WorkbookSavePayload["pivotRefreshUpdates"][number];

export interface EditJournal {
  readonly cells: Map<SheetId, CellEdits>;
  /**
   * Inserted, removed and moved rows and columns, and merges, in their order. Each uses the coordinates after the
   * previous ones. Lists aren't changed in place.
   */
  readonly structuralOps: Map<SheetId, readonly StructuralOp[]>;
  /** Changes of charts, by the path of the chart's part. */
  readonly chartEdits: Map<string, ChartEdit>;
  readonly visualAdds: AddedVisual[];
  /** The object that was copied last. It isn't saved, but follows moving cells until it is pasted. */
  readonly clipboard: { visual: AddedVisual | undefined };
  /** Changes of objects, by their ids. */
  readonly visualEdits: Map<string, VisualEdit>;
  readonly tableAdds: AddedTable[];
  /** The removed tables of the file. */
  readonly tableRemovals: TableRemoval[];
  /** Changed sizes of the file's tables, by sheet and name. */
  readonly tableGrowths: Map<string, TableGrowth>;
  readonly pivotAdds: WorkbookPivotAdd[];
  readonly sparklineAdds: SparklineChange[];
  readonly sheets: {
    readonly added: Map<SheetId, AddedSheet>;
    /** The removed sheets in order, each with the sheet before it. */
    readonly removed: Map<SheetId, SheetId | undefined>;
    readonly renamed: Map<SheetId, string>;
    readonly hidden: Map<SheetId, boolean>;
    /** The changed colours of tabs. Null removes the colour. */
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
    /** The new meanings of sheets' own names whose cells were moved, by sheet and name. */
    readonly moved: Map<string, string>;
  };
  /** The changed links. Null for a removed one. */
  readonly hyperlinks: Map<SheetId, Map<CellKey, string | null>>;
  readonly pageSetup: Map<SheetId, PageSetup>;
  readonly noteDirty: Set<SheetId>;
  readonly pivotCacheRefresh: Set<string>;
  /** Changes of the file's pivot tables, by the path of their part. */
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
