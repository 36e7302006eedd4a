/** The arranging commands, as groups of the ribbon and entries of menus. */
import type { MenuEntry, RibbonGroup, RibbonItem, Submenu } from "../../ui-kit/index.ts";
import type { EditorCommand, EditorState } from "../editor/index.ts";
import { ON_SELECTION } from "./availability.ts";
import { deleteSelection } from "./delete.ts";
import { duplicateSelection } from "./duplicate.ts";
import { group, ungroup } from "./group.ts";
import { ORDER_COMMANDS } from "./order.ts";
import { ALIGN_COMMANDS, ARROW_COMMANDS, DISTRIBUTE_COMMANDS, TURN_COMMANDS } from "./positions.ts";
import { t } from "./texts.ts";

type Entries = readonly MenuEntry<EditorState>[];

function submenu(label: () => string, icon: NonNullable<EditorCommand["icon"]>, items: Entries): Submenu<EditorState> {
  return { kind: "submenu", label, icon, items, ...ON_SELECTION };
}

const order = submenu(t.order, "layers", ORDER_COMMANDS);
const grouping = submenu(t.group, "group", [group, ungroup]);
const align = submenu(t.align, "objectsLeft", [...ALIGN_COMMANDS, "separator", ...DISTRIBUTE_COMMANDS]);
const rotate = submenu(t.rotate, "rotateRight", TURN_COMMANDS);

export const ARRANGE_ENTRIES: Entries = [order, grouping, align, rotate];

export const arrangeMenu = {
  kind: "menu",
  label: t.arrange,
  icon: "layers",
  items: [...ORDER_COMMANDS, "separator", group, ungroup, "separator", align, rotate],
  ...ON_SELECTION,
} as const satisfies RibbonItem<EditorState>;

const inRibbon = (menu: Submenu<EditorState>): RibbonItem<EditorState> => ({ ...menu, kind: "menu" });

export const ARRANGE_GROUP: RibbonGroup<EditorState> = {
  id: "arrange",
  label: t.arrange,
  icon: "layers",
  items: [inRibbon(order), { kind: "stack", items: [align, grouping, rotate].map(inRibbon) }],
};

export const ARRANGE_KEYS: readonly EditorCommand[] = [
  deleteSelection,
  duplicateSelection,
  group,
  ungroup,
  ...ORDER_COMMANDS,
  ...ARROW_COMMANDS,
];
