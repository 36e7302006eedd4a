/** Dialogs as forms. The main process describes them, and the window's own document draws them above all views. */
import type { FolderEntry } from "./folder-listing.ts";
import type { Place } from "./usual-places.ts";

export type ColorScheme = "light" | "dark";

export interface Form {
  readonly title: string;
  readonly tone?: "info" | "question" | "warning" | "error";
  /** The colour scheme. By default, it is that of the system. */
  readonly colorScheme?: ColorScheme;
  readonly message?: string;
  readonly detail?: string;
  /**
   * The labels of radio buttons. The first one is selected, and the index of the selected one is returned as the value
   * "option".
   */
  readonly options?: readonly string[];
  readonly fields?: readonly FormField[];
  /** A list of files, which follows the first field. The name of a selected file is written to the field "name". */
  readonly folder?: FolderView;
  /** The buttons. The first one is the main action, which is displayed last, like in the dialogs of the pages. */
  readonly buttons: readonly string[];
  readonly defaultButton: number;
}

export type FormField = { readonly name: string; readonly label: string } & (
  | { readonly kind: "text"; readonly value: string; readonly reportsEnter?: boolean }
  | { readonly kind: "choice"; readonly value: string; readonly options: readonly string[] }
  | { readonly kind: "checkbox"; readonly checked: boolean }
);

export interface FolderView {
  readonly path: string;
  /** The parent folder. Undefined at the top. */
  readonly parent?: string;
  readonly places: readonly Place[];
  readonly entries: readonly FolderEntry[];
  /** The text if there are no entries. */
  readonly emptyText: string;
  readonly multiple: boolean;
}

export interface FormState {
  /** The values by field name. A checkbox gives "on" or an empty string. */
  readonly values: Readonly<Record<string, string>>;
  /** The indexes of the selected entries in the folder. */
  readonly selected: readonly number[];
}

export type FormAnswer =
  | { readonly kind: "dismissed" }
  | (FormState &
      (
        | { readonly kind: "button"; readonly index: number }
        | { readonly kind: "visit"; readonly folder: string }
        | { readonly kind: "field"; readonly name: string }
      ));

export type AskUser = (form: Form) => Promise<FormAnswer>;

export interface SystemPickerOptions {
  /** The extensions without the dot. "*" or an empty list means all files. */
  readonly extensions: readonly string[];
  readonly multiple: boolean;
}

/** Shows the system's own file picker. Undefined if there is none. */
export type PickFiles = (options: SystemPickerOptions) => Promise<string[] | undefined>;

export type MenuItem = { readonly label: string; readonly enabled?: boolean } | "separator";
