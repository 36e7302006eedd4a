/** An entry of the menu bar of macOS. */
export type ApplicationMenuItem =
  | "separator"
  | ({ readonly label: string } & (
      | { readonly submenu: readonly ApplicationMenuItem[] }
      /** A standard action, with its standard key. */
      | { readonly role: string }
      /** An action of the text system, sent to the focused text. */
      | { readonly selector: string; readonly isCheckItem?: true }
      | { readonly onClick: () => void }
    ));
