/** Dialogs are forms that the main process describes and a window's shell draws, over all of its views. */

export type ColorScheme = "light" | "dark";

export interface Form {
  readonly title: string;
  readonly tone?: "info" | "question" | "warning" | "error";
  /** The system's by default. */
  readonly colorScheme?: ColorScheme;
  readonly message?: string;
  readonly detail?: string;
  /** Radio buttons, the first one chosen. Its index comes back as the value "option". */
  readonly options?: readonly string[];
  readonly fields?: readonly FormField[];
  readonly list?: { readonly rows: readonly FormRow[]; readonly multiple: boolean };
  /** The first is what the form is for. It stands last, as in the pages' own dialogs. */
  readonly buttons: readonly string[];
  readonly defaultButton: number;
}

export type FormField = { readonly name: string; readonly label: string } & (
  | { readonly kind: "text"; readonly value: string; readonly reportsEnter?: boolean }
  | { readonly kind: "choice"; readonly value: string; readonly options: readonly string[] }
  | { readonly kind: "checkbox"; readonly checked: boolean }
);

interface FormRow {
  readonly label: string;
  /** Choosing the row puts this into the field "name". */
  readonly fillsName?: string;
}

export interface FormState {
  /** By field name; a checkbox gives "on" or the empty text. */
  readonly values: Readonly<Record<string, string>>;
  readonly selectedRows: readonly number[];
}

export type FormAnswer =
  | { readonly kind: "dismissed" }
  | (FormState &
      (
        | { readonly kind: "button"; readonly index: number }
        | { readonly kind: "row"; readonly index: number }
        | { readonly kind: "field"; readonly name: string }
      ));

export type AskUser = (form: Form) => Promise<FormAnswer>;

export type MenuItem = { readonly label: string; readonly enabled?: boolean } | "separator";
