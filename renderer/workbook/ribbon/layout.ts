/** Where every command stands. A feature brings its tabs, groups and menus, and they are put in place here. */
import { commandsOf, type MenuEntry, type RibbonTab } from "../../ui-kit/index.ts";
import { hasFile, hasWorkbook, sends } from "./send.ts";
import type { RibbonState, WorkbookCommand } from "./state.ts";
import { ALIGNMENT_GROUP } from "./tabs/alignment-group.ts";
import { CELLS_GROUP } from "./tabs/cells-group.ts";
import { CLIPBOARD_GROUP } from "./tabs/clipboard-group.ts";
import { DATA_TAB } from "./tabs/data-tab.ts";
import { EDITING_GROUP } from "./tabs/editing-group.ts";
import { FONT_GROUP } from "./tabs/font-group.tsx";
import { FORMULAS_TAB } from "./tabs/formulas-tab.ts";
import { INSERT_TAB } from "./tabs/insert-tab.ts";
import { t } from "./tabs/messages.ts";
import { NUMBER_GROUP } from "./tabs/number-group.ts";
import { PAGE_TAB } from "./tabs/page-tab.ts";
import { PIVOT_TAB, TABLE_TAB, TABLES_GROUP } from "./tabs/pivot-tab.ts";
import { REVIEW_TAB } from "./tabs/review-tab.ts";
import { STYLES_GROUP } from "./tabs/styles-group.tsx";
import { VIEW_TAB } from "./tabs/view-tab.ts";
import { CHART_TAB, VISUAL_GROUPS } from "./tabs/visuals-groups.tsx";

export const TABS: readonly RibbonTab<RibbonState>[] = [
  {
    id: "home",
    label: t.home,
    groups: [CLIPBOARD_GROUP, FONT_GROUP, ALIGNMENT_GROUP, NUMBER_GROUP, STYLES_GROUP, CELLS_GROUP, EDITING_GROUP],
  },
  { ...INSERT_TAB, groups: [TABLES_GROUP, ...VISUAL_GROUPS, ...INSERT_TAB.groups] },
  PAGE_TAB,
  FORMULAS_TAB,
  DATA_TAB,
  REVIEW_TAB,
  VIEW_TAB,
  TABLE_TAB,
  PIVOT_TAB,
  CHART_TAB,
];

const save = sends("save", { label: t.save, icon: "save", keys: ["Mod+S"], enabled: hasFile });

export const FILE_MENU: readonly MenuEntry<RibbonState>[] = [
  sends("new", { label: t.newWorkbook, icon: "newFile", keys: ["Mod+N"], enabled: () => true }),
  sends("open", { label: t.open, icon: "open", keys: ["Mod+O"], enabled: () => true }),
  sends("open-recent", { label: t.openRecent, icon: "history", enabled: () => true }),
  "separator",
  save,
  sends("save-as", { label: t.saveAs, icon: "saveAs", keys: ["Mod+Shift+S"], enabled: hasFile }),
  "separator",
  sends("export-pdf", { label: t.exportPdf, icon: "filePdf", enabled: hasWorkbook }),
  sends("print", { label: t.print, icon: "print", keys: ["Mod+P"], enabled: hasWorkbook }),
];

export const QUICK_COMMANDS: readonly WorkbookCommand[] = [
  save,
  sends("undo", { label: t.undo, icon: "undo", keys: ["Mod+Z"], enabled: (state) => state.canUndo }),
  sends("redo", { label: t.redo, icon: "redo", keys: ["Mod+Y"], enabled: (state) => state.canRedo }),
];

/** For their keys. */
export const COMMANDS = commandsOf(TABS, FILE_MENU, QUICK_COMMANDS);
