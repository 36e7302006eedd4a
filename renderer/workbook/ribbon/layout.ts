/** The layout of the ribbon: puts the tabs, groups and menus of all features in their places. */
import { commandsOf, defineMessages, type RibbonTab } from "../../ui-kit/index.ts";
import { ALIGNMENT_GROUP } from "./commands/alignment.ts";
import { CELLS_GROUP } from "./commands/cells.tsx";
import { CLIPBOARD_GROUP } from "./commands/clipboard.ts";
import { DATA_TAB } from "./commands/data.tsx";
import { EDITING_GROUP } from "./commands/editing.tsx";
import { FILE_MENU, QUICK_COMMANDS } from "./commands/files.ts";
import { FONT_GROUP } from "./commands/font.tsx";
import { FORMULAS_TAB } from "./commands/formulas.tsx";
import { INSERT_TAB } from "./commands/insert.tsx";
import { NUMBER_GROUP } from "./commands/number.tsx";
import { PAGE_TAB } from "./commands/page.tsx";
import { REVIEW_TAB } from "./commands/review.tsx";
import { STYLES_GROUP } from "./commands/styles.tsx";
import { PIVOT_TAB, TABLE_TAB, TABLES_GROUP } from "./commands/tables.tsx";
import { VIEW_TAB } from "./commands/view.ts";
import { CHART_TAB, VISUAL_GROUPS } from "./commands/visuals.tsx";
import type { RibbonState } from "./state.ts";

const t = defineMessages({ home: ["开始", "Home"] });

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

/** All commands of the ribbon. The view listens for their keys. */
export const COMMANDS = commandsOf(TABS, FILE_MENU, QUICK_COMMANDS);
