import { type ReactNode, useState } from "react";
import { isFoundIn } from "../../../shared/index.ts";
import { NoSearchResultsState, SegmentedControl } from "../../ui-kit/index.ts";
import { CardGrid, SearchField } from "../screen-kit/index.ts";
import styles from "./extensions.module.css";
import { t } from "./texts.ts";

interface View<Item> {
  readonly value: string;
  readonly label: string;
  readonly holds: (item: Item) => boolean;
}

interface ExtensionCardsProps<Item> {
  readonly items: readonly Item[];
  readonly label: string;
  /** The views between which the person can switch, beginning with the default. */
  readonly views: readonly [View<Item>, ...View<Item>[]];
  readonly searchLabel: string;
  /** The texts in which the search looks for an item. */
  readonly textsOf: (item: Item) => readonly string[];
  readonly buttons: ReactNode;
  /** Is shown in a view without any items. */
  readonly empty: (view: string) => ReactNode;
  readonly children: (item: Item) => ReactNode;
}

/** The cards of a tab, filtered by a view and a search. */
export function ExtensionCards<Item>(props: ExtensionCardsProps<Item>) {
  const { items, label, views, searchLabel, textsOf, buttons, empty, children } = props;
  const [value, setValue] = useState(views[0].value);
  const [search, setSearch] = useState("");
  const { holds } = views.find((view) => view.value === value) ?? views[0];
  const held = items.filter(holds);
  const found = held.filter((item) => isFoundIn(textsOf(item), search));
  return (
    <>
      <ExtensionPageActions
        label={label}
        items={views}
        value={value}
        onChange={setValue}
        search={search}
        onSearchChange={setSearch}
        searchLabel={searchLabel}
      >
        {buttons}
      </ExtensionPageActions>
      {found.length > 0 && <CardGrid>{found.map(children)}</CardGrid>}
      {found.length === 0 && held.length > 0 && (
        <NoSearchResultsState className={styles.empty} onClear={() => setSearch("")} />
      )}
      {held.length === 0 && empty(value)}
    </>
  );
}

interface ExtensionPageActionsProps<Value extends string> {
  readonly label: string;
  readonly items: readonly { readonly value: Value; readonly label: string }[];
  readonly value: Value;
  readonly onChange: (value: Value) => void;
  readonly search: string;
  readonly onSearchChange: (search: string) => void;
  readonly searchLabel: string;
  /** Buttons at the end of the row. */
  readonly children: ReactNode;
}

function ExtensionPageActions<Value extends string>(props: ExtensionPageActionsProps<Value>) {
  const { label, items, value, onChange, search, onSearchChange, searchLabel, children } = props;
  return (
    <div className={styles.actions}>
      <SegmentedControl label={label} items={items} value={value} onChange={onChange} itemWidth={88} />
      <SearchField label={searchLabel} placeholder={t.searchHint()} query={search} onChange={onSearchChange} />
      {children}
    </div>
  );
}
