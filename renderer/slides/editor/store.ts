/** The state of the editor. The document is in the main process, and the page only has its slides as drawn. */
import { createStore, useStore } from "zustand";
import type {
  AnimationItem,
  RenderSlide,
  SectionInfo,
  SizeEmu,
  SlidesResult,
  SlidesRuntimeBootstrap,
  TransitionKind,
} from "../../../pptx-runtime/contract/index.ts";
import type { Command } from "../../ui-kit/index.ts";

/** Every length that the page gets or sends is in pixels of a slide this wide. */
export const RENDER_FIT_WIDTH_PX = 960;
export const FIT_WIDTH = { fitWidthPx: RENDER_FIT_WIDTH_PX } as const;

export type Pane = "format" | "background" | "animations" | "comments" | "ai";

/** The tool that determines what a press on the stage does. */
export type Tool =
  | { readonly kind: "select" }
  /** `shape` is "textbox", a kind of line or the name of a preset. */
  | { readonly kind: "insert"; readonly shape: string }
  | { readonly kind: "ink"; readonly pen: "pen" | "highlighter" | "eraser" }
  | { readonly kind: "crop"; readonly sourceId: string };

export interface MasterView {
  readonly items: Readonly<NonNullable<SlidesResult<"masterEnter">>["items"]>;
  readonly index: number;
}

export type Layout = NonNullable<SlidesResult<"getLayouts">>["layouts"][number];

export interface CellAddress {
  readonly row: number;
  readonly col: number;
}

export interface EditorState {
  /** Increases whenever another document is opened. What was stored about the previous one isn't valid then. */
  readonly documentKey: number;
  /** Rises with every change of the document, whoever made it. */
  readonly revision: number;
  /** The path of the file. Empty while the document has none. */
  readonly path: string;
  readonly slides: readonly RenderSlide[];
  readonly size: SizeEmu;
  readonly sections: readonly SectionInfo[];
  /** The theme of the current slide in the gallery. Only known while the Design tab is visible. */
  readonly themeId: string | undefined;
  readonly layouts: readonly Layout[];
  readonly defaultFont: string | null;
  readonly dirty: boolean;
  readonly canUndo: boolean;
  readonly canRedo: boolean;
  /** The steps of the text that is being typed. They come before the document's. */
  readonly typedSteps: { readonly canUndo: boolean; readonly canRedo: boolean };
  readonly autoSave: boolean;
  readonly capabilities: SlidesRuntimeBootstrap["capabilities"] | null;

  readonly current: number;
  /** The slides picked in the strip; see `selectedSlideIndices`. */
  readonly chosenSlideIds: readonly string[];
  readonly collapsedSectionIds: readonly string[];
  /** Whether the strip has the focus, or has only lent it to the ribbon or a menu. */
  readonly inStrip: boolean;
  /** While this is set, the stage shows a master or layout in place of the current slide. */
  readonly master: MasterView | null;

  /** The selected elements of the shown slide. All are at its top level, or all are members of the entered group. */
  readonly selectedIds: readonly string[];
  readonly enteredGroupId: string | null;
  /** The element whose text is being typed. */
  readonly editing: { readonly sourceId: string } | null;
  readonly editingCell: { readonly sourceId: string; readonly row: number; readonly col: number } | null;
  /** The corners of the block of cells that is chosen in the selected table; see `activeRange`. */
  readonly chosenCells: { readonly sourceId: string; readonly from: CellAddress; readonly to: CellAddress } | null;
  readonly tool: Tool;

  /** The transition and the animations of the current slide. */
  readonly transition: TransitionKind;
  readonly animations: readonly AnimationItem[];
  /** Whether new animations take a text one paragraph at a time. */
  readonly animByParagraph: boolean;

  /** The size of a slide's pixel in screen pixels. */
  readonly zoom: number;
  /** Whether the zoom is fitted to the size of the stage. */
  readonly fitsWindow: boolean;
  readonly showsNotes: boolean;
  readonly showsOutline: boolean;
  readonly ribbonTab: string;
  readonly pane: Pane | null;
  readonly status: string;
}

export type EditorCommand = Command<EditorState>;

export const NOTHING_SELECTED = {
  selectedIds: [],
  enteredGroupId: null,
  editing: null,
  editingCell: null,
  chosenCells: null,
} as const satisfies Partial<EditorState>;

export const NO_STEPS: EditorState["typedSteps"] = { canUndo: false, canRedo: false };

export const editor = createStore<EditorState>(() => ({
  documentKey: 0,
  revision: 0,
  path: "",
  slides: [],
  size: { cx: 12_192_000, cy: 6_858_000 },
  sections: [],
  themeId: undefined,
  layouts: [],
  defaultFont: null,
  dirty: false,
  canUndo: false,
  canRedo: false,
  typedSteps: NO_STEPS,
  autoSave: false,
  capabilities: null,
  current: 0,
  chosenSlideIds: [],
  collapsedSectionIds: [],
  inStrip: false,
  master: null,
  ...NOTHING_SELECTED,
  tool: { kind: "select" },
  transition: "none",
  animations: [],
  animByParagraph: false,
  zoom: 1,
  fitsWindow: true,
  showsNotes: true,
  showsOutline: false,
  ribbonTab: "home",
  pane: null,
  status: "",
}));

export function useEditor<Value>(selector: (state: EditorState) => Value): Value {
  return useStore(editor, selector);
}

export function togglePane(pane: Pane): void {
  editor.setState((state) => ({ pane: state.pane === pane ? null : pane }));
}

export function closePane(): void {
  editor.setState({ pane: null });
}
