import { z } from "zod";
import { create } from "zustand";
import { storedState } from "../base/index.ts";
import { type Filter, GROUP_KEYS, type GroupKey } from "./thread-groups.ts";

/** In a narrower window the sidebar is reduced to a rail. When it is opened, it floats above the screen. */
const NARROW = window.matchMedia("(max-width: 899px)");
const NARROW_FOR_EDITOR = window.matchMedia("(max-width: 1699px)");

interface SidebarState {
  readonly query: string;
  readonly filter: Filter;
  /** The ids of the selected threads. Undefined unless the person is selecting several. */
  readonly selection: ReadonlySet<string> | undefined;
  readonly isNarrow: boolean;
  readonly isFloating: boolean;
}

export const useSidebar = create<SidebarState>(() => ({
  query: "",
  filter: "all",
  selection: undefined,
  isNarrow: NARROW.matches,
  isFloating: false,
}));
let isEditorShown = false;

function fitWindow(): void {
  useSidebar.setState({ isNarrow: (isEditorShown ? NARROW_FOR_EDITOR : NARROW).matches, isFloating: false });
}
for (const query of [NARROW, NARROW_FOR_EDITOR]) query.addEventListener("change", fitWindow);

/** Makes room for an editor, for which the sidebar is reduced earlier. The returned function ends that. */
export function makeRoomForEditor(): () => void {
  isEditorShown = true;
  fitWindow();
  return () => {
    isEditorShown = false;
    fitWindow();
  };
}

const useDocked = storedState("quorvel-sidebar-open", z.boolean(), true);

export function useIsExpanded(): boolean {
  const isDocked = useDocked();
  return useSidebar(({ isNarrow, isFloating }) => (isNarrow ? isFloating : isDocked));
}

export function setExpanded(expanded: boolean): void {
  if (useSidebar.getState().isNarrow) useSidebar.setState({ isFloating: expanded });
  else useDocked.setState(expanded);
}

export function stopFloating(): void {
  useSidebar.setState({ isFloating: false });
}

export const useCollapsedGroups = storedState<readonly GroupKey[]>(
  "quorvel-sidebar-collapsed-groups",
  z.array(z.enum(GROUP_KEYS)),
  [],
);

export function setGroupCollapsed(key: GroupKey, collapsed: boolean): void {
  const others = useCollapsedGroups.getState().filter((other) => other !== key);
  useCollapsedGroups.setState(collapsed ? [...others, key] : others, true);
}

export function select(ids: Iterable<string> | undefined): void {
  useSidebar.setState({ selection: ids && new Set(ids) });
}

export function toggleSelected(id: string): void {
  const selection = new Set(useSidebar.getState().selection);
  if (!selection.delete(id)) selection.add(id);
  select(selection);
}
