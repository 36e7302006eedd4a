import { type ReactNode, useState } from "react";
import { isFoundIn } from "../../../shared/index.ts";
import { NoSearchResultsState } from "../../ui-kit/index.ts";
import { CardGrid } from "../screen-kit/index.ts";
import styles from "./extensions.module.css";
import { ExtensionPageActions } from "./page-actions.tsx";

interface View<Item> {
  readonly value: string;
  readonly label: string;
  readonly holds: (item: Item) => boolean;
}

interface ExtensionCardsProps<Item> {
  readonly items: readonly Item[];
  readonly label: string;
  /** The first one is open at first. */
  readonly views: readonly [View<Item>, ...View<Item>[]];
  readonly searchLabel: string;
  /** By which an item can be found. */
  readonly textsOf: (item: Item) => readonly string[];
  readonly buttons: ReactNode;
  /** Stands in a view that holds nothing. */
  readonly empty: (view: string) => ReactNode;
  readonly children: (item: Item) => ReactNode;
}

/** The cards of a tab, narrowed by a view and a search. */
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
