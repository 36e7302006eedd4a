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
  /** The state of a command that switches something on and off. */
  readonly checked?: (state: State) => boolean;
  readonly hidden?: (state: State) => boolean;
  /** The reason why the command is disabled, for its tooltip. */
  readonly whyUnavailable?: StateText<State>;
}

export interface Command<State> extends Appearance<State> {
  readonly id: string;
  /**
   * Whether the keys work while a text field has the focus. By default, the field gets the keys for typing (plain keys,
   * clipboard, undo, select all, moving the caret), and the command all others. With "formatted", the keys only work in
   * fields with formatted text. This is for commands that format text: in a plain field, they would change the document
   * without being noticed.
   */
  readonly inTextFields?: boolean | "formatted";
  readonly danger?: boolean;
  /**
   * May return a promise. Errors go to the `onError` of the provider. A button also gives the number of clicks in a row,
   * which is 2 for the second one of a double click.
   */
  readonly run: (state: State, clicks?: number) => unknown;
}

export interface Submenu<State> extends Appearance<State> {
  readonly kind: "submenu";
  readonly items: MenuItems<State>;
}

export type MenuEntry<State> =
  Command<State> | Submenu<State> | { readonly kind: "heading"; readonly label: StateText<State> } | "separator";

/** A function is called each time the menu opens. */
export type MenuItems<State> = readonly MenuEntry<State>[] | ((state: State) => readonly MenuEntry<State>[]);

/**
 * The content of a pop-up. `close` also returns the focus to the document, so it has to be called before the action.
 */
export type PopupContent = ComponentType<{ close: () => void }>;

/** The state on which commands depend, such as a Zustand store. */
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
