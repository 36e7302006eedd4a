import type { ComponentType } from "react";
import type { IconName } from "../icons/icon-table.ts";

/** A text that may depend on the page's state. A message without parameters is one. */
type StateText<State> = string | ((state: State) => string);

/** The appearance of a control that runs a command or opens a menu. */
export interface Appearance<State> {
  readonly label: StateText<State>;
  readonly icon?: IconName;
  /** A sentence under the label in the tooltip. */
  readonly description?: StateText<State>;
  /**
   * Keys such as "Mod+Shift+Z", "F5" and "Delete". "Mod" is Cmd on macOS and Ctrl elsewhere. The first one is
   * displayed.
   */
  readonly keys?: readonly string[];
  readonly enabled?: (state: State) => boolean;
  /** Makes it a toggle. */
  readonly checked?: (state: State) => boolean;
  readonly hidden?: (state: State) => boolean;
  /** Shown in the tooltip while it is not enabled. */
  readonly whyUnavailable?: StateText<State>;
}

export interface Command<State> extends Appearance<State> {
  readonly id: string;
  /**
   * Whether its keys act while a text is being typed. Left out, the field keeps what typing needs (plain keys,
   * clipboard, undo, select all, caret moves) and the command gets the rest. What formats a text acts in "formatted"
   * ones alone: in a plain field, it would change something that nobody is looking at.
   */
  readonly inTextFields?: boolean | "formatted";
  readonly danger?: boolean;
  /** May return a promise; a failure goes to the provider's `onError`. */
  readonly run: (state: State) => unknown;
}

export interface Submenu<State> extends Appearance<State> {
  readonly kind: "submenu";
  readonly items: MenuItems<State>;
}

export type MenuEntry<State> =
  Command<State> | Submenu<State> | { readonly kind: "heading"; readonly label: StateText<State> } | "separator";

/** The function form is asked each time the menu opens. */
export type MenuItems<State> = readonly MenuEntry<State>[] | ((state: State) => readonly MenuEntry<State>[]);

/** The content of a pop-up. `close` also gives focus back to the document, so call it before acting. */
export type PopupContent = ComponentType<{ close: () => void }>;

/** A Zustand store is one. */
export interface StateSource<State> {
  getState(): State;
  subscribe(listener: () => void): () => void;
}

export function textIn<State>(text: StateText<State>, state: State): string {
  return typeof text === "string" ? text : text(state);
}

export function isAvailable<State>(control: Appearance<State>, state: State): boolean {
  return !control.hidden?.(state) && (control.enabled?.(state) ?? true);
}
