import { useEffect } from "react";
import { flushSync } from "react-dom";
import { NavLink } from "react-router";
import {
  type Command,
  CommandProvider,
  formatKeys,
  guardOverlay,
  Icon,
  IconButton,
  type IconName,
  Tooltip,
} from "../../ui-kit/index.ts";
import { navigateTo, PATHS, usePath } from "../base/index.ts";
import { NEW_THREAD, setPendingChatInsert } from "../chat/index.ts";
import { keepDocumentFocus, returnFocusToDocument } from "../desktop/index.ts";
import { editsDocuments, goToDocuments } from "../documents/index.ts";
import { VersionUpdate } from "../updates/index.ts";
import { ListTools, SEARCH_BOX_ID } from "./list-tools.tsx";
import { MorePages } from "./more-pages.tsx";
import styles from "./sidebar.module.css";
import { select, setExpanded, stopFloating, useIsExpanded, useSidebar } from "./sidebar-state.ts";
import { t } from "./texts.ts";
import { ThreadList } from "./thread-list.tsx";
import { useThreadGroups } from "./use-thread-groups.ts";
import { UserMenu } from "./user-menu.tsx";

const NEW_THREAD_KEYS = "Mod+Shift+O";

/** Opens the home screen for a new conversation. If it is open already, its composer gets the focus. */
function startThread(): void {
  navigateTo(PATHS.home);
  setPendingChatInsert({ threadId: NEW_THREAD, text: "" });
}

function startSearch(): void {
  flushSync(() => {
    select(undefined);
    setExpanded(true);
  });
  document.getElementById(SEARCH_BOX_ID)?.focus();
}

const COMMANDS: readonly Command<ReturnType<typeof useSidebar.getState>>[] = [
  { id: "threads.new", label: t.newThread, keys: [NEW_THREAD_KEYS], run: startThread },
  { id: "threads.search", label: t.search, keys: ["Mod+K", "Mod+F"], run: startSearch },
  {
    id: "sidebar.leave",
    label: t.done,
    keys: ["Escape"],
    enabled: ({ selection, isFloating }) => selection !== undefined || isFloating,
    run: ({ selection }) => (selection ? select(undefined) : stopFloating()),
  },
];

interface MenuItemProps {
  readonly to: string;
  readonly icon: IconName;
  readonly label: string;
  readonly keys?: string;
  /** Is called instead of opening the address. */
  readonly run?: () => void;
}

function MenuItem({ to, icon, label, keys, run }: MenuItemProps) {
  const isExpanded = useIsExpanded();
  return (
    <Tooltip content={label} keys={keys && formatKeys(keys)} side="right" disabled={isExpanded && !keys}>
      <NavLink
        to={to}
        end={to === PATHS.home}
        aria-label={label}
        draggable={false}
        className={styles.item}
        onClick={(event) => {
          stopFloating();
          if (!run) return;
          event.preventDefault();
          run();
        }}
      >
        <Icon name={icon} size={18} />
        <span className={styles.label}>{label}</span>
      </NavLink>
    </Tooltip>
  );
}

function Threads() {
  const { groups, isSearching } = useThreadGroups();
  return (
    <>
      <ListTools groups={groups} />
      <ThreadList groups={groups} isSearching={isSearching} />
    </>
  );
}

export function Sidebar() {
  const isExpanded = useIsExpanded();
  const isFloating = useSidebar((sidebar) => sidebar.isFloating);
  useEffect(() => usePath.subscribe(stopFloating), []);
  function fold() {
    setExpanded(!isExpanded);
    // A floating sidebar keeps the focus.
    if (!useSidebar.getState().isNarrow) void returnFocusToDocument();
  }
  return (
    <CommandProvider source={useSidebar} commands={COMMANDS}>
      <div className={styles.room} data-expanded={isExpanded} data-floating={isFloating}>
        {isFloating && <div aria-hidden className={styles.scrim} onClick={stopFloating} />}
        <aside
          ref={isFloating ? guardOverlay : undefined}
          data-ui-modal=""
          aria-label={t.sidebar()}
          className={styles.sidebar}
          onMouseDown={keepDocumentFocus}
        >
          <div className={styles.top}>
            {isExpanded && <img src="/images/Lumaro.svg" alt="Lumaro" height={24} draggable={false} />}
            <IconButton
              icon={<Icon name="panelLeft" size={18} />}
              label={isExpanded ? t.collapse() : t.expand()}
              onClick={fold}
            />
          </div>
          <div className={styles.items}>
            <MenuItem to={PATHS.home} icon="newChat" label={t.newThread()} keys={NEW_THREAD_KEYS} run={startThread} />
            {editsDocuments() && (
              <MenuItem to={PATHS.ownDocuments} icon="file" label={t.documents()} run={goToDocuments} />
            )}
            <MenuItem to={PATHS.inspiration} icon="idea" label={t.inspiration()} />
            <MenuItem to={PATHS.schedule} icon="calendar" label={t.schedule()} />
            <MorePages />
            {!isExpanded && (
              <IconButton icon={<Icon name="search" size={18} />} label={t.search()} onClick={startSearch} />
            )}
          </div>
          {isExpanded && <Threads />}
          <div className={styles.bottom}>
            <VersionUpdate className={styles.user} labelClassName={styles.label} />
            <UserMenu />
          </div>
        </aside>
      </div>
    </CommandProvider>
  );
}
