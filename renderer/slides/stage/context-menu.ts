/** The stage's menus. By the time one opens, what was pressed is selected. Hidden commands are left out. */
import type { MenuEntry } from "../../ui-kit/index.ts";
import { ARRANGE_ENTRIES, deleteSelection, duplicateSelection } from "../arrange/index.ts";
import { CHART_ENTRIES } from "../charts/index.ts";
import { CLIPBOARD_ENTRIES } from "../clipboard/index.ts";
import { formatBackground } from "../design/index.ts";
import type { EditorState, Point } from "../editor/index.ts";
import { changeShapeAt, openFormatPane } from "../format/index.ts";
import { editLink } from "../links/index.ts";
import { PICTURE_ENTRIES } from "../pictures/index.ts";
import { refineRegion } from "../review/index.ts";
import { selectedTable, TABLE_ENTRIES } from "../tables/index.ts";
import { editText } from "../text/index.ts";
import { layoutSubmenu, resetSlide } from "../whole-slides/index.ts";
import { selectAll } from "./commands.ts";

type Entries = readonly MenuEntry<EditorState>[];

/** The entries for the selected kind of element: crop, table rows, chart data, link, format pane… */
const ON_ELEMENTS: Entries = [...PICTURE_ENTRIES, ...TABLE_ENTRIES, ...CHART_ENTRIES, editLink, openFormatPane];

/** The entries for the slide itself: layout, reset, background… */
const ON_SLIDE: Entries = [layoutSubmenu, resetSlide, formatBackground];

export const elementMenu = (point: Point): Entries => [
  ...CLIPBOARD_ENTRIES,
  duplicateSelection,
  // A table has a menu of its own for deleting.
  { ...deleteSelection, hidden: (state) => selectedTable(state) !== undefined },
  "separator",
  ...ARRANGE_ENTRIES,
  "separator",
  editText,
  changeShapeAt(point),
  ...ON_ELEMENTS,
  refineRegion,
];
/** The menu for a place without an element. */
export const STAGE_MENU: Entries = [...CLIPBOARD_ENTRIES, selectAll, "separator", ...ON_SLIDE];
