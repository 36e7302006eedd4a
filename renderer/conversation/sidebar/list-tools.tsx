/** The tools above the list of threads: search and filter, or the actions on selected threads. */
import type { KeyboardEvent } from "react";
import {
  BatchCheckbox,
  Button,
  IconButton,
  isComposing,
  Menu,
  type MenuEntry,
  Tag,
  TextInput,
} from "../../ui-kit/index.ts";
import { archiveThreads, deleteThreads, showNextMatch } from "../threads/index.ts";
import { SHELVES } from "./shelves.ts";
import styles from "./sidebar.module.css";
import { select, stopFloating, useCollapsedGroups, useSidebar } from "./sidebar-state.ts";
import { t } from "./texts.ts";
import { GROUP_KEYS, type ThreadGroup } from "./thread-groups.ts";

export const SEARCH_BOX_ID = "thread-search";

const LIST_MENU: readonly MenuEntry<unknown>[] = [
  ...(["all", "favorites", "unread", "running"] as const).map((filter) => ({
    id: `threads.filter.${filter}`,
    label: t[filter],
    checked: () => useSidebar.getState().filter === filter,
    run: () => useSidebar.setState({ filter }),
  })),
  "separator",
  { id: "threads.expandAll", label: t.expandAll, run: () => useCollapsedGroups.setState([], true) },
  { id: "threads.collapseAll", label: t.collapseAll, run: () => useCollapsedGroups.setState(GROUP_KEYS, true) },
  "separator",
  { id: "threads.batch", label: t.batch, icon: "task", run: () => select([]) },
  ...SHELVES,
];

function onSearchKey(event: KeyboardEvent): void {
  if (isComposing(event.nativeEvent)) return;
  if (event.key === "Escape" && !useSidebar.getState().query) stopFloating();
  else if (event.key === "Escape") useSidebar.setState({ query: "" });
  if (event.key === "Enter") showNextMatch();
}

function SearchTools() {
  const { query, filter } = useSidebar();
  return (
    <>
      <div className={styles.tools}>
        <TextInput
          id={SEARCH_BOX_ID}
          type="search"
          icon="search"
          label={t.search()}
          placeholder={t.search()}
          autoComplete="off"
          value={query}
          onValueChange={(next) => useSidebar.setState({ query: next })}
          onKeyDown={onSearchKey}
          className={styles.search}
        />
        <Menu items={LIST_MENU} trigger={<IconButton icon="options" label={t.listOptions()} />} />
      </div>
      {filter !== "all" && (
        <div className={styles.filter}>
          <Tag color="blue">{t[filter]()}</Tag>
          <IconButton
            icon="close"
            size="xs"
            label={t.showAll()}
            onClick={() => useSidebar.setState({ filter: "all" })}
          />
        </div>
      )}
    </>
  );
}

export function ListTools({ groups }: { readonly groups: readonly ThreadGroup[] }) {
  const selection = useSidebar((sidebar) => sidebar.selection);
  if (!selection) return <SearchTools />;
  const listed = groups.flatMap(({ threads }) => threads.map(({ id }) => id));
  const chosen = listed.filter((id) => selection.has(id));
  const isEmpty = chosen.length === 0;
  const isAll = !isEmpty && chosen.length === listed.length;
  function finishWith(action: (ids: readonly string[]) => unknown) {
    select(undefined);
    action(chosen);
  }
  return (
    <div className={styles.tools} data-selecting="">
      <BatchCheckbox
        label={t.selectAll()}
        checked={isAll}
        indeterminate={!isEmpty && !isAll}
        onChange={() => select(isAll ? [] : listed)}
      />
      <span className={styles.count}>{t.selected({ n: chosen.length })}</span>
      <IconButton
        icon="archive"
        label={t.archiveSelected()}
        disabled={isEmpty}
        onClick={() => finishWith(archiveThreads)}
      />
      <IconButton
        icon="delete"
        label={t.deleteSelected()}
        disabled={isEmpty}
        onClick={() => finishWith(deleteThreads)}
      />
      <Button variant="link" onClick={() => select(undefined)}>
        {t.done()}
      </Button>
    </div>
  );
}
