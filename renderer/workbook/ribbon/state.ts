/** The state of the ribbon, the name box and the menus. The window sets its own switches; the rest follows the grid. */
import { createStore, useStore } from "zustand";
import type { VisualObject } from "../../../shared/workbook/index.ts";
import { type Command, defineMessages } from "../../ui-kit/index.ts";
import { NOTHING_SELECTED, type SelectionState } from "../panels/index.ts";
import type { ViewCommandContext } from "../view/index.ts";

/** The functions that the window provides for the ribbon. */
export interface RibbonHost {
  /** Makes a new context for each command. */
  readonly commandContext: () => ViewCommandContext;
  /** Opens a workbook: a recent one by its path, a new one for null, or else one that the person picks. */
  readonly openWorkbook: (wanted?: string | null) => unknown;
  readonly save: (mode: "save" | "save-as") => unknown;
  /** Whether the workbook is busy, so that commands are refused. */
  readonly isBusy: () => boolean;
  /** The element that the grid is drawn in. */
  readonly gridElement: () => HTMLElement | null;
  readonly focusGrid: () => void;
}

/** "compact" hides the names of the groups, and "hidden" everything but the tabs. */
type RibbonLook = "full" | "compact" | "hidden";

export interface ContextMenuPlace {
  readonly x: number;
  readonly y: number;
  readonly over: "cells" | "rows" | "columns" | "sheets" | "pasting";
}

export interface RibbonState extends SelectionState {
  readonly host: RibbonHost | null;
  readonly canUndo: boolean;
  readonly canRedo: boolean;
  /** Whether the format painter is active. */
  readonly painting: boolean;
  readonly formulaBarVisible: boolean;
  readonly crossHighlight: boolean;
  readonly calcManual: boolean;
  readonly watchWindowOpen: boolean;
  /** The sheets whose cells show their formulas. */
  readonly formulaSheets: ReadonlySet<string>;
  /** The sheets with a preview of their page breaks. */
  readonly breakPreviews: ReadonlySet<string>;
  /** The last colours that were picked. The colour buttons apply them. */
  readonly lastColors: { readonly font: string; readonly fill: string; readonly border: string };
  readonly contextMenu: ContextMenuPlace | null;
  /** The selected chart, picture or shape. */
  readonly selectedVisual: VisualObject | null;
  readonly ribbonTab: string;
  readonly ribbonLook: RibbonLook;
}

/** A command, which is created by `defineCommand`. */
export type WorkbookCommand = Command<RibbonState>;

/** Whether cells are selected. If an object is selected, the cells below it don't count. */
export const hasSelection = (state: RibbonState) => state.activeCell !== "" && !state.selectedVisual;
export const hasVisual = (state: RibbonState) => state.selectedVisual !== null;
export const hasWorkbook = (state: RibbonState) => state.hasWorkbook;
export const hasFile = (state: RibbonState) => state.hasFile;

const t = defineMessages({
  needsFile: ["打开工作簿文件后可用。", "Available once a workbook file is open."],
});
/** The condition for commands whose effect only exists in a file. */
export const WITH_FILE = { enabled: hasFile, whyUnavailable: t.needsFile };
export const ON_CELLS_OF_FILE = {
  enabled: (state: RibbonState) => hasFile(state) && hasSelection(state),
  whyUnavailable: t.needsFile,
};

export const ribbonStore = createStore<RibbonState>(() => ({
  ...NOTHING_SELECTED,
  host: null,
  canUndo: false,
  canRedo: false,
  painting: false,
  formulaBarVisible: true,
  crossHighlight: false,
  calcManual: false,
  watchWindowOpen: false,
  formulaSheets: new Set(),
  breakPreviews: new Set(),
  lastColors: { font: "#C00000", fill: "#FFF2CC", border: "#000000" },
  contextMenu: null,
  selectedVisual: null,
  ribbonTab: "home",
  ribbonLook: "full",
}));

export function useRibbon<Value>(selector: (state: RibbonState) => Value): Value {
  return useStore(ribbonStore, selector);
}
