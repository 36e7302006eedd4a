import type { KeyboardEvent, ReactNode } from "react";
import { Icon, TextInput } from "../../../ui-kit/index.ts";
import { menus } from "../../screen-kit/index.ts";

interface SearchedMenuProps {
  readonly searchLabel: string;
  readonly query: string;
  readonly onQueryChange: (query: string) => void;
  readonly onKeyDown?: (event: KeyboardEvent) => void;
  readonly children: readonly ReactNode[];
  /** Is shown when there are no rows. */
  readonly emptyText: string;
  readonly manageLabel: string;
  readonly onManage: () => void;
}

/** A menu with a search field above its rows, and below them a link to the page where these are managed. */
export function SearchedMenu(props: SearchedMenuProps) {
  const { searchLabel, query, onQueryChange, onKeyDown, children, emptyText, manageLabel, onManage } = props;
  return (
    <>
      <TextInput
        icon="search"
        label={searchLabel}
        placeholder={searchLabel}
        value={query}
        onValueChange={onQueryChange}
        onKeyDown={onKeyDown}
      />
      <div className={menus.options}>
        {children.length > 0 ? children : <div className={`${menus.row} ${menus.remark}`}>{emptyText}</div>}
      </div>
      <ManageRow label={manageLabel} onClick={onManage} />
    </>
  );
}

export function ManageRow({ label, onClick }: { readonly label: string; readonly onClick: () => void }) {
  return (
    <>
      <hr className={menus.separator} />
      <button type="button" className={menus.row} onClick={onClick}>
        <Icon name="settings" size={18} />
        {label}
      </button>
    </>
  );
}
