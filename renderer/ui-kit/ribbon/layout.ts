import type { ComponentType, ReactNode } from "react";
import type { Appearance, Command, MenuItems, PopupContent } from "../commands/command.ts";
import type { IconName } from "../icons/icon-table.ts";
import type { Text } from "../messages.ts";

/** "large" has the icon above the label, and "small" beside it. "icon" shows the label only as a tooltip. */
export type ControlSize = "large" | "small" | "icon";

/** The content of the pop-up of a control: a menu, or a component such as a colour picker. */
export type Dropdown<State> = { readonly items: MenuItems<State> } | { readonly popup: PopupContent };

interface GalleryItem {
  readonly id: string;
  readonly label: Text;
  readonly preview: ReactNode;
}

export interface GallerySection {
  readonly title?: Text;
  readonly items: readonly GalleryItem[];
}

export interface GalleryShape {
  readonly columns: number;
  readonly itemWidth: number;
  readonly itemHeight: number;
  /** Shows each label below its preview. */
  readonly captions?: boolean;
}

export interface RibbonGallery<State> extends Appearance<State>, GalleryShape {
  readonly kind: "gallery";
  readonly size?: ControlSize;
  /**
   * The maximum number of items that are shown in the ribbon itself. By default, the gallery is a button with a pop-up.
   */
  readonly inline?: number;
  readonly sections: (state: State) => readonly GallerySection[];
  readonly selected?: (state: State) => string | undefined;
  readonly pick: (id: string, state: State) => unknown;
  readonly footer?: readonly Command<State>[];
}

interface Sized<State> {
  readonly size?: ControlSize;
  /** The CSS colour of a bar below the icon. */
  readonly swatch?: (state: State) => string | undefined;
}

export type RibbonMenu<State> = { readonly kind: "menu" } & Appearance<State> & Sized<State> & Dropdown<State>;
export type RibbonSplit<State> = { readonly kind: "split"; readonly command: Command<State> } & Sized<State> &
  Dropdown<State>;

/** A control of the ribbon. By default, it is large in a group, small in a stack, and an icon in rows. */
export type RibbonItem<State> =
  | Command<State>
  | { readonly kind: "button"; readonly command: Command<State>; readonly size: ControlSize }
  | RibbonMenu<State>
  | RibbonSplit<State>
  | RibbonGallery<State>
  | { readonly kind: "custom"; readonly component: ComponentType }
  /** With `ticks`, the commands are switches, and have checkboxes instead of icons if there is enough space. */
  | { readonly kind: "stack"; readonly ticks?: true; readonly items: readonly RibbonItem<State>[] }
  | { readonly kind: "rows"; readonly rows: readonly (readonly RibbonItem<State>[])[] }
  | "separator";

export interface RibbonGroup<State> {
  readonly id: string;
  readonly label: Text;
  /** The icon of the button that replaces the group in a narrow window. */
  readonly icon: IconName;
  readonly items: readonly RibbonItem<State>[];
  /** The command of the small arrow in the corner, which opens a dialog or pane for the group. */
  readonly launcher?: Command<State>;
  readonly hidden?: (state: State) => boolean;
}

export interface RibbonTab<State> {
  readonly id: string;
  readonly label: Text;
  readonly groups: readonly RibbonGroup<State>[];
  /** The condition under which a contextual tab is visible. Other tabs have none. */
  readonly when?: (state: State) => boolean;
}

function commandsOfMenu<State>(items: MenuItems<State>): Command<State>[] {
  if (typeof items === "function") return [];
  return items.flatMap((entry) => {
    if (entry === "separator") return [];
    if ("run" in entry) return [entry];
    return entry.kind === "submenu" ? commandsOfMenu(entry.items) : [];
  });
}

function commandsOfItem<State>(item: RibbonItem<State>): readonly Command<State>[] {
  if (item === "separator") return [];
  if ("run" in item) return [item];
  switch (item.kind) {
    case "button":
      return [item.command];
    case "split":
      return [item.command, ...("items" in item ? commandsOfMenu(item.items) : [])];
    case "menu":
      return "items" in item ? commandsOfMenu(item.items) : [];
    case "gallery":
      return item.footer ?? [];
    case "stack":
      return item.items.flatMap(commandsOfItem);
    case "rows":
      return item.rows.flat().flatMap(commandsOfItem);
    case "custom":
      return [];
  }
}

/**
 * All commands of the tabs and menus, without duplicates, for handling their keys. Menus that are created by a function
 * are left out.
 */
export function commandsOf<State>(tabs: readonly RibbonTab<State>[], ...menus: MenuItems<State>[]): Command<State>[] {
  const inTabs = tabs
    .flatMap((tab) => tab.groups)
    .flatMap((group) => [...group.items.flatMap(commandsOfItem), ...(group.launcher ? [group.launcher] : [])]);
  return [...new Set([...inTabs, ...menus.flatMap(commandsOfMenu)])];
}
