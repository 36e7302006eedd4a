/** An entry of the menu bar of macOS. */
export type ApplicationMenuItem =
  | "separator"
  | ({ readonly label: string } & (
      | { readonly submenu: readonly ApplicationMenuItem[] }
      /** A standard action with its usual key. */
      | { readonly role: string }
      /** An action for the focused text. */
      | { readonly selector: string; readonly isCheckItem?: true }
      | { readonly onClick: () => void }
    ));
