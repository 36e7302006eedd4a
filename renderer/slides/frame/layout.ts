/** The places of all commands: the ribbon's tabs, the File menu, and the keys. Each feature brings its own groups. */
import type { MenuCommand } from "../../../pptx-runtime/contract/index.ts";
import { commandsOf, defineMessages, type MenuEntry, type RibbonTab } from "../../ui-kit/index.ts";
import { ANIMATIONS_TAB } from "../animations/index.ts";
import { ARRANGE_KEYS } from "../arrange/index.ts";
import { CHART_TAB } from "../charts/index.ts";
import { CLIPBOARD_GROUP, copy, cut, paste } from "../clipboard/index.ts";
import { DESIGN_TAB, THEME_GROUPS } from "../design/index.ts";
import type { EditorCommand, EditorState } from "../editor/index.ts";
import { autoSave, saveEarlierVersion } from "../files/autosave.ts";
import { newBlank, open, openRecent } from "../files/opening.ts";
import { exportImages, exportPdf, print } from "../files/output/index.ts";
import { save, saveAs } from "../files/saving.ts";
import { DRAWING_GROUP, SHAPE_TAB } from "../format/index.ts";
import { redo, undo } from "../history/commands.ts";
import { DRAW_TAB, INK_GROUP } from "../ink/index.ts";
import { INSERT_TAB } from "../insert/index.ts";
import { editLink } from "../links/index.ts";
import { MASTER_TAB, VIEWS_GROUP } from "../master/index.ts";
import { PICTURE_TAB } from "../pictures/index.ts";
import { REVIEW_TAB } from "../review/index.ts";
import { SHOW_TAB } from "../show/index.ts";
import { AID_KEYS, AidSwitches, STAGE_KEYS } from "../stage/index.ts";
import { TABLE_KEYS, TABLE_TAB } from "../tables/index.ts";
import { copyFormat, EDITING_GROUP, FONT_GROUP, PARAGRAPH_GROUP, pasteFormat } from "../text/index.ts";
import { TRANSITIONS_TAB } from "../transitions/index.ts";
import { toggleNotes } from "../view/commands.ts";
import { fitToWindow, zoomIn, zoomOut } from "../view/zoom.ts";
import { SLIDES_GROUP } from "../whole-slides/index.ts";

const t = defineMessages({
  home: ["开始", "Home"],
  view: ["视图", "View"],
  show: ["显示", "Show"],
  zoom: ["缩放", "Zoom"],
});

export const TABS: readonly RibbonTab<EditorState>[] = [
  {
    id: "home",
    label: t.home,
    groups: [CLIPBOARD_GROUP, SLIDES_GROUP, FONT_GROUP, PARAGRAPH_GROUP, DRAWING_GROUP, EDITING_GROUP],
  },
  INSERT_TAB,
  DRAW_TAB,
  DESIGN_TAB,
  TRANSITIONS_TAB,
  ANIMATIONS_TAB,
  SHOW_TAB,
  { ...REVIEW_TAB, groups: [...REVIEW_TAB.groups, INK_GROUP] },
  {
    id: "view",
    label: t.view,
    groups: [
      VIEWS_GROUP,
      { id: "show", label: t.show, icon: "eye", items: [{ kind: "custom", component: AidSwitches }, toggleNotes] },
      { id: "zoom", label: t.zoom, icon: "zoomIn", items: [zoomIn, zoomOut, fitToWindow] },
    ],
  },
  SHAPE_TAB,
  PICTURE_TAB,
  TABLE_TAB,
  CHART_TAB,
  { ...MASTER_TAB, groups: [...THEME_GROUPS, ...MASTER_TAB.groups] },
];

export const FILE_MENU: readonly MenuEntry<EditorState>[] = [
  newBlank,
  open,
  openRecent,
  "separator",
  save,
  saveAs,
  autoSave,
  saveEarlierVersion,
  "separator",
  exportPdf,
  exportImages,
  print,
];

export const QUICK_COMMANDS = [save, undo, redo];

/** Commands that have keys but no place in the ribbon. */
const KEYS_ONLY: readonly EditorCommand[] = [
  ...TABLE_KEYS,
  ...ARRANGE_KEYS,
  ...STAGE_KEYS,
  ...AID_KEYS,
  copyFormat,
  pasteFormat,
  editLink,
];

export const COMMANDS = commandsOf(TABS, FILE_MENU, QUICK_COMMANDS, KEYS_ONLY);

/** The main process takes these commands' keys before the page sees them, and sends their names. */
export const MENU_COMMANDS: Partial<Record<MenuCommand, EditorCommand>> = {
  open,
  save,
  "save-as": saveAs,
  "export-pdf": exportPdf,
  "export-images": exportImages,
  print,
  undo,
  redo,
  cut,
  copy,
  paste,
  "zoom-in": zoomIn,
  "zoom-out": zoomOut,
  "zoom-reset": fitToWindow,
};
